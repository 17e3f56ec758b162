CREATE SEQUENCE "public"."record_ids" INCREMENT BY 1 MINVALUE 1 MAXVALUE 9223372036854775807 START WITH 100100 CACHE 1;--> statement-breakpoint
CREATE TABLE "cash_record" (
	"rec_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"is_in_out" text NOT NULL,
	"amount" numeric(16, 2) NOT NULL,
	"ac_id" bigint,
	"type_id" bigint,
	"rec_date" date NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"editor_id" bigint,
	"edit_date" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "comment" (
	"reply_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"doc_type" text NOT NULL,
	"doc_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"detail" text NOT NULL,
	"file_id" text DEFAULT '' NOT NULL,
	"file_name" text DEFAULT '' NOT NULL,
	"reply_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "liking" (
	"doc_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"liked_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "liking_doc_id_user_id_pk" PRIMARY KEY("doc_id","user_id")
);
--> statement-breakpoint
CREATE TABLE "dictionary_entry" (
	"entry_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"list" text NOT NULL,
	"name" text NOT NULL,
	"is_in_out" text DEFAULT '' NOT NULL,
	"created_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "attachment" (
	"rec_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"team_id" bigint NOT NULL,
	"file_id" text NOT NULL,
	"file_name" text NOT NULL,
	CONSTRAINT "attachment_rec_id_position_pk" PRIMARY KEY("rec_id","position")
);
--> statement-breakpoint
CREATE TABLE "stored_file" (
	"file_id" text PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"file_type" text NOT NULL,
	"file_size" integer NOT NULL,
	"signed_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"stored_at" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "notice" (
	"notice_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"subject" text NOT NULL,
	"notice_type" text DEFAULT '' NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"reader_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"if_top" text DEFAULT 'N' NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"edit_date" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "notice_reading" (
	"notice_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"read_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "notice_reading_notice_id_user_id_pk" PRIMARY KEY("notice_id","user_id")
);
--> statement-breakpoint
CREATE TABLE "account" (
	"user_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"user_name" text NOT NULL,
	"yjm" text DEFAULT '' NOT NULL,
	"avatar_url" text DEFAULT '' NOT NULL,
	"small_avatar_url" text DEFAULT '' NOT NULL,
	"mobile" text DEFAULT '' NOT NULL,
	"invited_by" bigint,
	"if_subscribe_wxmp" text DEFAULT 'N' NOT NULL,
	"created_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "account_login" (
	"provider" text NOT NULL,
	"subject" text NOT NULL,
	"user_id" bigint NOT NULL,
	CONSTRAINT "account_login_provider_subject_pk" PRIMARY KEY("provider","subject")
);
--> statement-breakpoint
CREATE TABLE "session" (
	"token_hash" text PRIMARY KEY NOT NULL,
	"user_id" bigint NOT NULL,
	"created_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"seen_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "sms_code" (
	"code_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"user_id" bigint NOT NULL,
	"mobile" text NOT NULL,
	"code_hash" text NOT NULL,
	"tries" integer DEFAULT 0 NOT NULL,
	"sent_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"proven_at" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "exam_score" (
	"user_id" bigint NOT NULL,
	"project_id" text NOT NULL,
	"score" double precision NOT NULL,
	CONSTRAINT "exam_score_user_id_project_id_pk" PRIMARY KEY("user_id","project_id")
);
--> statement-breakpoint
CREATE TABLE "service_message" (
	"message_id" text PRIMARY KEY NOT NULL,
	"user_open_id" text NOT NULL,
	"project_id" text NOT NULL,
	"content" text NOT NULL,
	"at" timestamp(0) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "company" (
	"co_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"co_name" text NOT NULL,
	"owner_id" bigint NOT NULL,
	"created_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "team" (
	"team_id" bigint PRIMARY KEY NOT NULL,
	"co_id" bigint,
	"project_id" text NOT NULL,
	"team_name" text NOT NULL,
	"img_url" text DEFAULT '' NOT NULL,
	"admin_id" bigint NOT NULL,
	"if_value" text DEFAULT 'Y' NOT NULL,
	"ym_printer_id" text DEFAULT '' NOT NULL,
	"settings" jsonb DEFAULT '{}'::jsonb NOT NULL,
	"reported_on" date,
	"created_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "team_apply" (
	"apply_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"user_name" text NOT NULL,
	"mobile" text DEFAULT '' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"status" text DEFAULT 'pending' NOT NULL,
	"decided_by" bigint,
	"decided_at" timestamp(0),
	"applied_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "team_member" (
	"team_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"user_name" text NOT NULL,
	"yjm" text DEFAULT '' NOT NULL,
	"role" text NOT NULL,
	"group_name" text DEFAULT '' NOT NULL,
	"supervisor_user_id" bigint,
	"permit_acts" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"permit_user_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"if_subscribe_report" text DEFAULT 'N' NOT NULL,
	"if_value" text DEFAULT 'Y' NOT NULL,
	"out_by" text,
	"if_hidden" text DEFAULT 'N' NOT NULL,
	"sort" integer DEFAULT 0 NOT NULL,
	"joined_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "team_member_team_id_user_id_pk" PRIMARY KEY("team_id","user_id")
);
--> statement-breakpoint
CREATE TABLE "access_log" (
	"log_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"rec_id" text DEFAULT '' NOT NULL,
	"page" text NOT NULL,
	"at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "answered_form" (
	"user_id" bigint NOT NULL,
	"form_id" text NOT NULL,
	"reply" jsonb,
	"answered_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "answered_form_user_id_form_id_pk" PRIMARY KEY("user_id","form_id")
);
--> statement-breakpoint
CREATE INDEX "cash_record_date" ON "cash_record" USING btree ("team_id","rec_date","rec_id");--> statement-breakpoint
CREATE INDEX "cash_record_account" ON "cash_record" USING btree ("ac_id");--> statement-breakpoint
CREATE INDEX "cash_record_type" ON "cash_record" USING btree ("type_id");--> statement-breakpoint
CREATE INDEX "comment_document" ON "comment" USING btree ("doc_id");--> statement-breakpoint
CREATE INDEX "comment_team" ON "comment" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "liking_team" ON "liking" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "dictionary_entry_list" ON "dictionary_entry" USING btree ("team_id","list");--> statement-breakpoint
CREATE INDEX "attachment_team" ON "attachment" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "stored_file_team" ON "stored_file" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "notice_team" ON "notice" USING btree ("team_id","if_top","notice_id");--> statement-breakpoint
CREATE INDEX "notice_reading_team" ON "notice_reading" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "session_user" ON "session" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "sms_code_mobile" ON "sms_code" USING btree ("mobile","sent_at");--> statement-breakpoint
CREATE INDEX "sms_code_user" ON "sms_code" USING btree ("user_id","sent_at");--> statement-breakpoint
CREATE INDEX "service_message_person" ON "service_message" USING btree ("user_open_id","project_id","at");--> statement-breakpoint
CREATE UNIQUE INDEX "team_apply_pending" ON "team_apply" USING btree ("team_id","user_id") WHERE "team_apply"."status" = 'pending';--> statement-breakpoint
CREATE INDEX "team_apply_user" ON "team_apply" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "team_member_user" ON "team_member" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "access_log_team" ON "access_log" USING btree ("team_id","at");--> statement-breakpoint
CREATE INDEX "answered_form_at" ON "answered_form" USING btree ("answered_at");