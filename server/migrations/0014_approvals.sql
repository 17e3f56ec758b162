CREATE TABLE "appr_apply" (
	"apply_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"form_id" bigint NOT NULL,
	"version_id" bigint NOT NULL,
	"subject" text NOT NULL,
	"main" jsonb NOT NULL,
	"items" jsonb NOT NULL
);
--> statement-breakpoint
CREATE TABLE "appr_favor_form" (
	"user_id" bigint NOT NULL,
	"form_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	CONSTRAINT "appr_favor_form_user_id_form_id_pk" PRIMARY KEY("user_id","form_id")
);
--> statement-breakpoint
CREATE TABLE "appr_form" (
	"form_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"form_name" text NOT NULL,
	"group_name" text NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"version_id" bigint NOT NULL,
	"approvers" jsonb NOT NULL,
	"ccer_ids" jsonb NOT NULL,
	"rule_list" jsonb NOT NULL,
	"if_fix_approver" text DEFAULT 'N' NOT NULL,
	"if_fix_ccer" text DEFAULT 'N' NOT NULL,
	"if_need_sign" text DEFAULT 'N' NOT NULL,
	"if_value" text DEFAULT 'Y' NOT NULL,
	"deleted_at" timestamp(0),
	"created_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "appr_form_version" (
	"version_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"form_id" bigint NOT NULL,
	"main_list" jsonb NOT NULL,
	"item_list" jsonb NOT NULL
);
--> statement-breakpoint
CREATE INDEX "appr_apply_team" ON "appr_apply" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "appr_apply_form" ON "appr_apply" USING btree ("form_id");--> statement-breakpoint
CREATE INDEX "appr_favor_form_team" ON "appr_favor_form" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "appr_form_team" ON "appr_form" USING btree ("team_id","group_name");--> statement-breakpoint
CREATE INDEX "appr_form_version_team" ON "appr_form_version" USING btree ("team_id");