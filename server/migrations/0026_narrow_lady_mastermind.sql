CREATE TABLE "check_group" (
	"group_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"group_name" text NOT NULL,
	"point_ids" jsonb NOT NULL,
	"user_ids" jsonb NOT NULL
);
--> statement-breakpoint
CREATE TABLE "check_point" (
	"point_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"point_no" text NOT NULL,
	"point_name" text NOT NULL,
	"detail" text NOT NULL,
	"remark_flag" integer NOT NULL,
	"img_flag" integer NOT NULL,
	"video_flag" integer NOT NULL,
	"bill_list" jsonb NOT NULL,
	"creator_id" bigint NOT NULL,
	"if_value" text DEFAULT 'Y' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "check_record" (
	"check_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"point_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"check_result" text DEFAULT 'Y' NOT NULL,
	"remark" text NOT NULL,
	"bill_result_list" jsonb NOT NULL,
	"check_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE INDEX "check_group_team" ON "check_group" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "check_point_team" ON "check_point" USING btree ("team_id");--> statement-breakpoint
CREATE UNIQUE INDEX "check_point_no" ON "check_point" USING btree ("team_id","point_no") WHERE "check_point"."if_value" = 'Y' and "check_point"."point_no" <> '';--> statement-breakpoint
CREATE INDEX "check_record_date" ON "check_record" USING btree ("team_id","check_date");--> statement-breakpoint
CREATE INDEX "check_record_user" ON "check_record" USING btree ("team_id","user_id","check_date");--> statement-breakpoint
CREATE INDEX "check_record_point" ON "check_record" USING btree ("point_id","check_date");