CREATE TABLE "custom_form" (
	"form_id" bigint PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"form_name" text NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"rec_status" text DEFAULT '' NOT NULL,
	"field_list" jsonb NOT NULL,
	"owner_user_id" bigint NOT NULL,
	"data_adminer_id" bigint,
	"if_value" text DEFAULT 'Y' NOT NULL,
	"if_allow_public_create" text DEFAULT 'N' NOT NULL,
	"if_allow_all_member_create" text DEFAULT 'N' NOT NULL,
	"create_user_ids" text DEFAULT '' NOT NULL,
	"if_allow_public_read" text DEFAULT 'N' NOT NULL,
	"if_allow_all_member_read" text DEFAULT 'N' NOT NULL,
	"read_user_ids" text DEFAULT '' NOT NULL,
	"if_enable_creator_edit" text DEFAULT 'N' NOT NULL,
	"if_post_only_one" text DEFAULT 'N' NOT NULL,
	"last_rec_no" integer DEFAULT 0 NOT NULL,
	"created_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "form_notice" (
	"notice_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"form_id" bigint NOT NULL,
	"sender_id" bigint NOT NULL,
	"detail" text NOT NULL,
	"user_ids" jsonb NOT NULL,
	"sent_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "form_record" (
	"rec_id" bigint PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"form_id" bigint NOT NULL,
	"rec_no" integer NOT NULL,
	"rec_status" text DEFAULT '' NOT NULL,
	"field_values" jsonb DEFAULT '{}' NOT NULL,
	"creator_user_id" bigint NOT NULL,
	"creator_user_name" text NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE INDEX "custom_form_team" ON "custom_form" USING btree ("team_id","created_at");--> statement-breakpoint
CREATE INDEX "form_notice_team" ON "form_notice" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "form_record_team" ON "form_record" USING btree ("team_id");--> statement-breakpoint
CREATE UNIQUE INDEX "form_record_number" ON "form_record" USING btree ("form_id","rec_no");--> statement-breakpoint
CREATE INDEX "form_record_creator" ON "form_record" USING btree ("creator_user_id","form_id");