CREATE TABLE "work_report" (
	"rec_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"creator_id" bigint NOT NULL,
	"rept_type" text NOT NULL,
	"rept_date" text NOT NULL,
	"end_date" date NOT NULL,
	"detail" text NOT NULL,
	"data_list" jsonb NOT NULL,
	"to_user_id" bigint,
	"copy_to_user_ids" text NOT NULL,
	"push" text NOT NULL,
	"guid" text NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "work_report_guid_unique" UNIQUE("guid"),
	CONSTRAINT "work_report_period" UNIQUE("team_id","creator_id","rept_type","rept_date")
);
--> statement-breakpoint
CREATE TABLE "work_report_item" (
	"field_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"field_name" text NOT NULL,
	"position" integer NOT NULL,
	"if_value" text DEFAULT 'Y' NOT NULL
);
--> statement-breakpoint
CREATE INDEX "work_report_latest" ON "work_report" USING btree ("team_id","rept_type","rec_id");--> statement-breakpoint
CREATE INDEX "work_report_end" ON "work_report" USING btree ("team_id","rept_type","end_date");--> statement-breakpoint
CREATE INDEX "work_report_item_team" ON "work_report_item" USING btree ("team_id");