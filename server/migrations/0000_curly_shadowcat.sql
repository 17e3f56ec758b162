CREATE SEQUENCE "public"."record_ids" INCREMENT BY 1 MINVALUE 1 MAXVALUE 9223372036854775807 START WITH 100100 CACHE 1;--> statement-breakpoint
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
CREATE INDEX "session_user" ON "session" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "sms_code_mobile" ON "sms_code" USING btree ("mobile","sent_at");--> statement-breakpoint
CREATE INDEX "sms_code_user" ON "sms_code" USING btree ("user_id","sent_at");--> statement-breakpoint
CREATE INDEX "team_apply_team" ON "team_apply" USING btree ("team_id","status");--> statement-breakpoint
CREATE INDEX "team_apply_user" ON "team_apply" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "team_member_user" ON "team_member" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "access_log_team" ON "access_log" USING btree ("team_id","at");--> statement-breakpoint
CREATE INDEX "answered_form_at" ON "answered_form" USING btree ("answered_at");