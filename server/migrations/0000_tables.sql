CREATE SEQUENCE "public"."record_ids" INCREMENT BY 1 MINVALUE 1 MAXVALUE 9223372036854775807 START WITH 100100 CACHE 1;--> statement-breakpoint
CREATE TABLE "acct_account" (
	"team_id" bigint NOT NULL,
	"ac_id" text NOT NULL,
	"p_id" text DEFAULT '' NOT NULL,
	"path" text NOT NULL,
	"self_name" text NOT NULL,
	"ac_name" text NOT NULL,
	"type" text NOT NULL,
	"dc" integer NOT NULL,
	CONSTRAINT "acct_account_team_id_ac_id_pk" PRIMARY KEY("team_id","ac_id")
);
--> statement-breakpoint
CREATE TABLE "acct_line" (
	"v_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"team_id" bigint NOT NULL,
	"period" text NOT NULL,
	"flag" text DEFAULT '' NOT NULL,
	"ac_id" text NOT NULL,
	"debit" numeric(16, 2) DEFAULT '0' NOT NULL,
	"credit" numeric(16, 2) DEFAULT '0' NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"project_id" bigint,
	"dept_id" bigint,
	"clerk_id" bigint,
	CONSTRAINT "acct_line_v_id_position_pk" PRIMARY KEY("v_id","position"),
	CONSTRAINT "acct_line_side" CHECK ("acct_line"."debit" = 0 or "acct_line"."credit" = 0)
);
--> statement-breakpoint
CREATE TABLE "acct_opening" (
	"team_id" bigint NOT NULL,
	"ac_id" text NOT NULL,
	"debit" numeric(16, 2) DEFAULT '0' NOT NULL,
	"credit" numeric(16, 2) DEFAULT '0' NOT NULL,
	CONSTRAINT "acct_opening_team_id_ac_id_pk" PRIMARY KEY("team_id","ac_id"),
	CONSTRAINT "acct_opening_side" CHECK ("acct_opening"."debit" = 0 or "acct_opening"."credit" = 0)
);
--> statement-breakpoint
CREATE TABLE "acct_voucher" (
	"v_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"period" text NOT NULL,
	"v_no" integer NOT NULL,
	"v_date" date NOT NULL,
	"flag" text DEFAULT '' NOT NULL,
	"approver_id" bigint,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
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
CREATE TABLE "attend_buka" (
	"buka_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"buka_type" text NOT NULL,
	"start_date" date NOT NULL,
	"start_place" integer NOT NULL,
	"end_date" date NOT NULL,
	"end_place" integer NOT NULL,
	"remark" text DEFAULT '' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "attend_clock" (
	"team_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"rec_date" date NOT NULL,
	"place" integer NOT NULL,
	"minute" integer NOT NULL,
	"due" integer,
	"clocked_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"point_type" text NOT NULL,
	"longitude" numeric(9, 6),
	"latitude" numeric(9, 6),
	"location" text DEFAULT '' NOT NULL,
	"wifi_ssid" text DEFAULT '' NOT NULL,
	"wifi_bssid" text DEFAULT '' NOT NULL,
	CONSTRAINT "attend_clock_team_id_user_id_rec_date_place_pk" PRIMARY KEY("team_id","user_id","rec_date","place")
);
--> statement-breakpoint
CREATE TABLE "attend_leave_day" (
	"team_id" bigint NOT NULL,
	"year" integer NOT NULL,
	"day" text,
	CONSTRAINT "attend_leave_day_team_id_year_pk" PRIMARY KEY("team_id","year")
);
--> statement-breakpoint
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
CREATE TABLE "comment" (
	"reply_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"doc_type" text NOT NULL,
	"doc_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"detail" text NOT NULL,
	"file_id" text DEFAULT '' NOT NULL,
	"file_name" text DEFAULT '' NOT NULL,
	"if_sys" text DEFAULT 'N' NOT NULL,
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
CREATE TABLE "crm_claim" (
	"claim_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"cus_id" bigint NOT NULL,
	"sales_id" bigint NOT NULL,
	"claim_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"finish_status" text DEFAULT '' NOT NULL,
	"finish_reason" text DEFAULT '' NOT NULL,
	"finish_date" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "crm_contact" (
	"man_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"cus_id" bigint,
	"man_name" text NOT NULL,
	"sex" text DEFAULT '男' NOT NULL,
	"department" text DEFAULT '' NOT NULL,
	"post" text DEFAULT '' NOT NULL,
	"mobile" text DEFAULT '' NOT NULL,
	"tel" text DEFAULT '' NOT NULL,
	"fax" text DEFAULT '' NOT NULL,
	"email" text DEFAULT '' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"editor_id" bigint NOT NULL
);
--> statement-breakpoint
CREATE TABLE "crm_field" (
	"field_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"field_name" text NOT NULL,
	"field_type" text NOT NULL,
	"field_data" text DEFAULT '' NOT NULL,
	"if_require" text DEFAULT 'N' NOT NULL,
	"if_cus" text DEFAULT 'N' NOT NULL,
	"if_lead" text DEFAULT 'N' NOT NULL,
	"sort" integer NOT NULL,
	"if_value" text DEFAULT 'Y' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "crm_focus" (
	"user_id" bigint NOT NULL,
	"cus_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	CONSTRAINT "crm_focus_user_id_cus_id_pk" PRIMARY KEY("user_id","cus_id")
);
--> statement-breakpoint
CREATE TABLE "crm_record" (
	"cus_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"if_cus" text DEFAULT 'N' NOT NULL,
	"if_public" text DEFAULT 'N' NOT NULL,
	"sales_id" bigint,
	"cus_no" text DEFAULT '' NOT NULL,
	"cus_name" text NOT NULL,
	"cus_status" text DEFAULT '' NOT NULL,
	"tags" text[] DEFAULT '{}' NOT NULL,
	"level" text DEFAULT '' NOT NULL,
	"man_name" text DEFAULT '' NOT NULL,
	"mobile" text DEFAULT '' NOT NULL,
	"tel" text DEFAULT '' NOT NULL,
	"sex" text DEFAULT '' NOT NULL,
	"birthdate" date,
	"birthday" integer GENERATED ALWAYS AS ((extract(month from birthdate) * 100 + extract(day from birthdate))::integer) STORED,
	"id_card_no" text DEFAULT '' NOT NULL,
	"region" text DEFAULT '' NOT NULL,
	"address" text DEFAULT '' NOT NULL,
	"gps_jd" numeric(9, 6),
	"gps_wd" numeric(9, 6),
	"come_from" text DEFAULT '' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"custom_values" jsonb DEFAULT '{}'::jsonb NOT NULL,
	"agent_id" bigint,
	"company_key" text DEFAULT '' NOT NULL,
	"jxc_cus_id" bigint,
	"creator_id" bigint NOT NULL,
	"inviter_id" bigint,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"lead_date" timestamp(0),
	"lead_creator_id" bigint,
	"search_text" text GENERATED ALWAYS AS (lower(cus_no || ' ' || cus_name || ' ' || man_name || ' ' || mobile || ' ' || tel)) STORED,
	"status_since" date DEFAULT current_date NOT NULL,
	"owned_since" date DEFAULT current_date NOT NULL
);
--> statement-breakpoint
CREATE TABLE "crm_act" (
	"act_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"cus_id" bigint NOT NULL,
	"oppt_id" bigint,
	"act_date" date NOT NULL,
	"act_type" text NOT NULL,
	"detail" text NOT NULL,
	"location" text DEFAULT '' NOT NULL,
	"gps_jd" numeric(9, 6),
	"gps_wd" numeric(9, 6),
	"remind_date" timestamp(0),
	"editor_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "crm_agent" (
	"agent_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"agent_no" text NOT NULL,
	"agent_name" text NOT NULL,
	"mobile" text DEFAULT '' NOT NULL,
	"p_agent_id" bigint
);
--> statement-breakpoint
CREATE TABLE "crm_deal" (
	"rec_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"cus_id" bigint NOT NULL,
	"sales_id" bigint NOT NULL,
	"rec_date" date NOT NULL,
	"amount" numeric(16, 2) NOT NULL,
	"detail" text DEFAULT '' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "crm_deal_line" (
	"rec_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"team_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"qty" numeric(16, 2) NOT NULL,
	"price" numeric(16, 2) NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	CONSTRAINT "crm_deal_line_rec_id_position_pk" PRIMARY KEY("rec_id","position")
);
--> statement-breakpoint
CREATE TABLE "crm_market_act" (
	"act_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"act_name" text NOT NULL,
	"start_date" date NOT NULL,
	"end_date" date NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"editor_id" bigint NOT NULL
);
--> statement-breakpoint
CREATE TABLE "crm_market_cus" (
	"act_id" bigint NOT NULL,
	"cus_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"editor_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "crm_market_cus_act_id_cus_id_pk" PRIMARY KEY("act_id","cus_id")
);
--> statement-breakpoint
CREATE TABLE "crm_oppt" (
	"oppt_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"cus_id" bigint NOT NULL,
	"oppt_name" text NOT NULL,
	"expect_amt" numeric(16, 2),
	"expect_date" date,
	"oppt_type" text DEFAULT '' NOT NULL,
	"oppt_status" text DEFAULT '' NOT NULL,
	"win_rate" text DEFAULT '' NOT NULL,
	"owner_id" bigint NOT NULL,
	"joiner_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"remark" text DEFAULT '' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "reminder" (
	"remind_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"doc_type" text DEFAULT '' NOT NULL,
	"doc_id" bigint,
	"subject" text NOT NULL,
	"remind_date" timestamp(0) NOT NULL,
	"detail" text NOT NULL,
	"if_finish" text DEFAULT 'N' NOT NULL,
	"if_noticed" text DEFAULT 'N' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "dictionary_entry" (
	"entry_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"list" text NOT NULL,
	"name" text NOT NULL,
	"details" jsonb DEFAULT '{}'::jsonb NOT NULL,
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
	"stored_at" timestamp(0),
	"needed_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"dropped_at" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "cabinet_favorite" (
	"user_id" bigint NOT NULL,
	"file_id" text NOT NULL,
	"team_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "cabinet_favorite_user_id_file_id_pk" PRIMARY KEY("user_id","file_id")
);
--> statement-breakpoint
CREATE TABLE "cabinet_item" (
	"item_id" text PRIMARY KEY DEFAULT nextval('record_ids')::text NOT NULL,
	"team_id" bigint NOT NULL,
	"kind" text NOT NULL,
	"item_name" text NOT NULL,
	"root_id" text NOT NULL,
	"parent_id" text NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "cabinet_link" (
	"link_id" text PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"file_id" text NOT NULL,
	"user_id" bigint NOT NULL,
	"password_hash" text DEFAULT '' NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "cabinet_log" (
	"log_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"file_id" text NOT NULL,
	"user_id" bigint,
	"act_type" text NOT NULL,
	"act_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "cabinet_root" (
	"root_id" text PRIMARY KEY DEFAULT nextval('record_ids')::text NOT NULL,
	"team_id" bigint NOT NULL,
	"root_name" text NOT NULL,
	"root_type" text NOT NULL,
	"owner_id" bigint NOT NULL,
	"reader_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"editor_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"notice_after_upload" text DEFAULT '' NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "flow" (
	"doc_id" bigint PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"applicant_id" bigint NOT NULL,
	"apply_status" text DEFAULT '草稿' NOT NULL,
	"step_id" bigint,
	"applied_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "flow_copy" (
	"doc_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"position" integer NOT NULL,
	CONSTRAINT "flow_copy_doc_id_user_id_pk" PRIMARY KEY("doc_id","user_id")
);
--> statement-breakpoint
CREATE TABLE "flow_step" (
	"step_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"doc_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"approver_id" bigint NOT NULL,
	"step_name" text NOT NULL,
	"result" text,
	"remark" text DEFAULT '' NOT NULL,
	"sign_file_id" text DEFAULT '' NOT NULL,
	"opened_at" timestamp(0),
	"acted_at" timestamp(0),
	"if_former" text DEFAULT 'N' NOT NULL
);
--> statement-breakpoint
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
CREATE TABLE "goods" (
	"prod_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"code" text DEFAULT '' NOT NULL,
	"prod_name" text NOT NULL,
	"prod_spec" text DEFAULT '' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"unit" text DEFAULT '' NOT NULL,
	"cat_id" bigint,
	"if_goods" text DEFAULT 'Y' NOT NULL,
	"prod_type" text DEFAULT 'ALL' NOT NULL,
	"std_price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"in_price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"out_price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"init_qty" numeric(16, 4) DEFAULT '0' NOT NULL,
	"init_price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"low_qty" numeric(16, 4),
	"high_qty" numeric(16, 4),
	"img_file_id" text DEFAULT '' NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"if_top" text DEFAULT 'N' NOT NULL,
	"if_value" text DEFAULT 'Y' NOT NULL,
	"if_sale" text DEFAULT 'Y' NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "goods_category" (
	"cat_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"p_id" bigint,
	"cat_name" text NOT NULL,
	"sort" bigint DEFAULT nextval('record_ids') NOT NULL
);
--> statement-breakpoint
CREATE TABLE "goods_level_price" (
	"prod_id" bigint NOT NULL,
	"level_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"price" numeric(16, 4) NOT NULL,
	CONSTRAINT "goods_level_price_prod_id_level_id_pk" PRIMARY KEY("prod_id","level_id")
);
--> statement-breakpoint
CREATE TABLE "partner" (
	"ref_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"ref_name" text NOT NULL,
	"mobile" text DEFAULT '' NOT NULL,
	"tel" text DEFAULT '' NOT NULL,
	"remark" text DEFAULT '' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "stock_note" (
	"note_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"direction" text NOT NULL,
	"note_no" text NOT NULL,
	"note_date" date NOT NULL,
	"note_type" text DEFAULT '' NOT NULL,
	"ref_id" bigint,
	"remark" text DEFAULT '' NOT NULL,
	"amount" numeric(24, 2) DEFAULT '0' NOT NULL,
	"guid" text NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"editor_id" bigint,
	"edit_date" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "stock_note_line" (
	"note_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"team_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"qty" numeric(16, 4) NOT NULL,
	"price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	CONSTRAINT "stock_note_line_note_id_position_pk" PRIMARY KEY("note_id","position")
);
--> statement-breakpoint
CREATE TABLE "inventory_customer" (
	"cus_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"cus_no" text NOT NULL,
	"cus_name" text NOT NULL,
	"mobile" text DEFAULT '' NOT NULL,
	"tel" text DEFAULT '' NOT NULL,
	"sales_id" bigint,
	"level_id" bigint,
	"region" text DEFAULT '' NOT NULL,
	"address" text DEFAULT '' NOT NULL,
	"remark" text DEFAULT '' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "inventory_level" (
	"level_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"level_name" text NOT NULL,
	"sort" integer DEFAULT 0 NOT NULL
);
--> statement-breakpoint
CREATE TABLE "inventory_sale" (
	"doc_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"kind" text NOT NULL,
	"doc_no" text NOT NULL,
	"doc_date" date NOT NULL,
	"cus_id" bigint NOT NULL,
	"tax_amt" numeric(16, 2) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "quotation" (
	"quo_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"quo_no" text NOT NULL,
	"quo_date" date NOT NULL,
	"cus_id" bigint NOT NULL,
	"sales_id" bigint,
	"branch_id" bigint,
	"vat_rate" numeric(16, 4) DEFAULT '0' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"if_approve" text DEFAULT 'N' NOT NULL,
	"amt" numeric(16, 2) NOT NULL,
	"tax_amt" numeric(16, 2) NOT NULL,
	"item_list" jsonb NOT NULL,
	"guid" text NOT NULL,
	"create_user_name" text DEFAULT '' NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"edit_user_name" text DEFAULT '' NOT NULL,
	"edit_date" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "lend" (
	"lend_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"lend_no" text NOT NULL,
	"lend_user_id" bigint NOT NULL,
	"if_need_return" text DEFAULT 'Y' NOT NULL,
	"start_date" date,
	"end_date" date,
	"remark" text DEFAULT '' NOT NULL,
	"lend_status" text DEFAULT '待审批' NOT NULL,
	"apply_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"approve_date" timestamp(0),
	"approve_remark" text DEFAULT '' NOT NULL,
	"lend_date" timestamp(0),
	"lend_remark" text DEFAULT '' NOT NULL,
	"return_date" timestamp(0),
	"return_remark" text DEFAULT '' NOT NULL,
	"former_returns" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"if_force_finish" text DEFAULT 'N' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "lend_line" (
	"lend_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"team_id" bigint NOT NULL,
	"lend_qty" numeric(16, 4) NOT NULL,
	"return_qty" numeric(16, 4) DEFAULT '0' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	CONSTRAINT "lend_line_lend_id_prod_id_pk" PRIMARY KEY("lend_id","prod_id")
);
--> statement-breakpoint
CREATE TABLE "password_tries" (
	"target" text PRIMARY KEY NOT NULL,
	"tries" integer DEFAULT 1 NOT NULL,
	"next_at" timestamp with time zone NOT NULL
);
--> statement-breakpoint
CREATE TABLE "server_secret" (
	"name" text PRIMARY KEY NOT NULL,
	"secret" text NOT NULL
);
--> statement-breakpoint
CREATE TABLE "used_allowance" (
	"kind" text NOT NULL,
	"who" text NOT NULL,
	"day" date NOT NULL,
	"used" bigint NOT NULL,
	CONSTRAINT "used_allowance_kind_who_day_pk" PRIMARY KEY("kind","who","day")
);
--> statement-breakpoint
CREATE TABLE "notice" (
	"notice_id" bigint PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"subject" text NOT NULL,
	"notice_type" text DEFAULT '' NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"reader_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"link_form_id" bigint,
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
CREATE TABLE "outsign" (
	"sign_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"signer_id" bigint NOT NULL,
	"sign_datetime" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"location" text NOT NULL,
	"gps_jd" text NOT NULL,
	"gps_wd" text NOT NULL,
	"detail" text NOT NULL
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
	"address" text DEFAULT '' NOT NULL,
	"code_hash" text NOT NULL,
	"purpose" text DEFAULT '' NOT NULL,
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
CREATE TABLE "project" (
	"project_id" bigint PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"project_name" text NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"owner_user_id" bigint NOT NULL,
	"member_user_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"if_finish" text DEFAULT 'N' NOT NULL,
	"if_set_top" text DEFAULT 'N' NOT NULL,
	"if_private" text DEFAULT 'N' NOT NULL,
	"if_template" text DEFAULT 'N' NOT NULL,
	"last_edit_detail" text DEFAULT '' NOT NULL,
	"last_edit_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "project_bill" (
	"bill_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"task_id" bigint NOT NULL,
	"bill_name" text NOT NULL,
	"if_finish" text DEFAULT 'N' NOT NULL,
	"position" integer NOT NULL
);
--> statement-breakpoint
CREATE TABLE "project_division" (
	"division_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"project_id" bigint NOT NULL,
	"division_name" text NOT NULL
);
--> statement-breakpoint
CREATE TABLE "project_task" (
	"task_id" bigint PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"project_id" bigint NOT NULL,
	"division_id" bigint NOT NULL,
	"task_name" text NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"if_finish" text DEFAULT 'N' NOT NULL,
	"finished_at" timestamp(0),
	"priority" text DEFAULT '普通' NOT NULL,
	"creator_id" bigint NOT NULL,
	"owner_user_id" bigint NOT NULL,
	"member_user_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"start_date" date,
	"due_date" date,
	"position" integer GENERATED BY DEFAULT AS IDENTITY (sequence name "project_task_position_seq" INCREMENT BY 1 MINVALUE 1 MAXVALUE 2147483647 START WITH 1 CACHE 1),
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "payroll" (
	"pay_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"pay_name" text NOT NULL,
	"user_name_field" text NOT NULL,
	"pay_amt_field" text NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "payslip" (
	"item_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"pay_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"user_id" bigint,
	"user_name" text NOT NULL,
	"pay_amt" numeric(16, 2) NOT NULL,
	"data" json NOT NULL,
	"if_send" text DEFAULT 'N' NOT NULL,
	"read_date" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "flower" (
	"star_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"sender_id" bigint NOT NULL,
	"receiver_id" bigint NOT NULL,
	"reason" text NOT NULL,
	"if_real_name" text DEFAULT 'Y' NOT NULL,
	"send_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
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
	"shop_front" jsonb DEFAULT '{}'::jsonb NOT NULL,
	"gps_list" jsonb DEFAULT '[]'::jsonb NOT NULL,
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
	"left_and_back" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"if_hidden" text DEFAULT 'N' NOT NULL,
	"sort" integer DEFAULT 0 NOT NULL,
	"joined_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "team_member_team_id_user_id_pk" PRIMARY KEY("team_id","user_id")
);
--> statement-breakpoint
CREATE TABLE "acct_total" (
	"team_id" bigint NOT NULL,
	"period" text NOT NULL,
	"ac_id" text NOT NULL,
	"flag" text NOT NULL,
	"debit" numeric(24, 2) DEFAULT '0' NOT NULL,
	"credit" numeric(24, 2) DEFAULT '0' NOT NULL,
	CONSTRAINT "acct_total_team_id_period_ac_id_flag_pk" PRIMARY KEY("team_id","period","ac_id","flag")
);
--> statement-breakpoint
CREATE TABLE "cash_total" (
	"ac_id" bigint PRIMARY KEY NOT NULL,
	"balance" numeric(24, 2) DEFAULT '0' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "crm_latest_act" (
	"cus_id" bigint PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"last_act_type" text DEFAULT '' NOT NULL,
	"last_act_date" date,
	"last_act_detail" text DEFAULT '' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "crm_total" (
	"team_id" bigint NOT NULL,
	"sales_id" bigint NOT NULL,
	"if_cus" text NOT NULL,
	"if_public" text NOT NULL,
	"list" text NOT NULL,
	"name" text NOT NULL,
	"qty" integer DEFAULT 0 NOT NULL,
	CONSTRAINT "crm_total_team_id_sales_id_if_cus_if_public_list_name_pk" PRIMARY KEY("team_id","sales_id","if_cus","if_public","list","name")
);
--> statement-breakpoint
CREATE TABLE "document_total" (
	"team_id" bigint NOT NULL,
	"kind" text NOT NULL,
	"owner_id" bigint NOT NULL,
	"qty" integer DEFAULT 0 NOT NULL,
	"amount" numeric(24, 2) DEFAULT '0' NOT NULL,
	CONSTRAINT "document_total_team_id_kind_owner_id_pk" PRIMARY KEY("team_id","kind","owner_id")
);
--> statement-breakpoint
CREATE TABLE "stock_total" (
	"team_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"qty" numeric(24, 4) DEFAULT '0' NOT NULL,
	"in_qty" numeric(24, 4) DEFAULT '0' NOT NULL,
	"in_amount" numeric(24, 2) DEFAULT '0' NOT NULL,
	CONSTRAINT "stock_total_team_id_prod_id_pk" PRIMARY KEY("team_id","prod_id")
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
	"content_hash" text DEFAULT '' NOT NULL,
	"reply" jsonb,
	"answered_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "answered_form_user_id_form_id_pk" PRIMARY KEY("user_id","form_id")
);
--> statement-breakpoint
CREATE TABLE "charge" (
	"charge_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"charge_no" text NOT NULL,
	"charge_type" text NOT NULL,
	"cus_id" bigint NOT NULL,
	"sales_id" bigint,
	"charge_date" date NOT NULL,
	"charge_amt" numeric(16, 2) NOT NULL,
	"rec_amt" numeric(16, 2) NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "charge_line" (
	"charge_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"team_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"qty" numeric(16, 4) NOT NULL,
	"price" numeric(16, 4) NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	CONSTRAINT "charge_line_charge_id_position_pk" PRIMARY KEY("charge_id","position")
);
--> statement-breakpoint
CREATE TABLE "customer" (
	"cus_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"cus_no" text DEFAULT '' NOT NULL,
	"cus_name" text NOT NULL,
	"mobile" text DEFAULT '' NOT NULL,
	"level_id" bigint,
	"sales_id" bigint,
	"birthday" date,
	"remark" text DEFAULT '' NOT NULL,
	"rec_man_name" text DEFAULT '' NOT NULL,
	"rec_mobile" text DEFAULT '' NOT NULL,
	"rec_address" text DEFAULT '' NOT NULL,
	"if_sanke" text DEFAULT 'N' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "customer_level" (
	"level_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"sort_id" integer NOT NULL,
	"level_name" text NOT NULL,
	"dis_rate" numeric(16, 4) DEFAULT '1' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "repayment" (
	"repayment_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"sale_id" bigint NOT NULL,
	"repaid_on" date NOT NULL,
	"rec_amt" numeric(16, 2) NOT NULL,
	"creator_id" bigint NOT NULL
);
--> statement-breakpoint
CREATE TABLE "sale" (
	"sale_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"sale_no" text NOT NULL,
	"sale_guid" text NOT NULL,
	"biz_type" text NOT NULL,
	"if_so" text DEFAULT 'N' NOT NULL,
	"cus_id" bigint NOT NULL,
	"sales_id" bigint,
	"sale_date" date NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"cus_remark" text DEFAULT '' NOT NULL,
	"rec_man_name" text DEFAULT '' NOT NULL,
	"rec_mobile" text DEFAULT '' NOT NULL,
	"rec_address" text DEFAULT '' NOT NULL,
	"total_amt" numeric(16, 2) DEFAULT '0' NOT NULL,
	"freight_amt" numeric(16, 2) DEFAULT '0' NOT NULL,
	"dis_amt" numeric(16, 2) DEFAULT '0' NOT NULL,
	"wx_pay_amt" numeric(16, 2) DEFAULT '0' NOT NULL,
	"less_charge_amt" numeric(16, 2) DEFAULT '0' NOT NULL,
	"rec_amt" numeric(16, 2) DEFAULT '0' NOT NULL,
	"sale_amt" numeric(16, 2) GENERATED ALWAYS AS (total_amt + freight_amt - dis_amt) STORED NOT NULL,
	"ar_amt" numeric(16, 2) GENERATED ALWAYS AS (total_amt + freight_amt - dis_amt - wx_pay_amt - less_charge_amt - rec_amt) STORED NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "sale_line" (
	"sale_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"team_id" bigint NOT NULL,
	"qty" numeric(16, 4) NOT NULL,
	"std_price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"dis_rate" numeric(16, 4) DEFAULT '1' NOT NULL,
	"price" numeric(16, 2) DEFAULT '0' NOT NULL,
	"amt" numeric(16, 2) DEFAULT '0' NOT NULL,
	"sale_amt" numeric(16, 2) DEFAULT '0' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"if_so" text DEFAULT 'N' NOT NULL,
	"sd_id" bigint,
	"left_on" date,
	CONSTRAINT "sale_line_sale_id_prod_id_pk" PRIMARY KEY("sale_id","prod_id")
);
--> statement-breakpoint
CREATE TABLE "shipment" (
	"sd_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"sale_id" bigint NOT NULL,
	"sd_date" date NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"express_no" text DEFAULT '' NOT NULL,
	"express_co" text DEFAULT '' NOT NULL,
	"rec_man_name" text DEFAULT '' NOT NULL,
	"rec_mobile" text DEFAULT '' NOT NULL,
	"rec_address" text DEFAULT '' NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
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
CREATE INDEX "acct_line_account" ON "acct_line" USING btree ("team_id","ac_id","period");--> statement-breakpoint
CREATE INDEX "acct_line_project" ON "acct_line" USING btree ("project_id");--> statement-breakpoint
CREATE INDEX "acct_line_dept" ON "acct_line" USING btree ("dept_id");--> statement-breakpoint
CREATE INDEX "acct_line_clerk" ON "acct_line" USING btree ("clerk_id");--> statement-breakpoint
CREATE UNIQUE INDEX "acct_voucher_number" ON "acct_voucher" USING btree ("team_id","period","v_no");--> statement-breakpoint
CREATE INDEX "appr_apply_team" ON "appr_apply" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "appr_apply_form" ON "appr_apply" USING btree ("form_id");--> statement-breakpoint
CREATE INDEX "appr_favor_form_team" ON "appr_favor_form" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "appr_form_team" ON "appr_form" USING btree ("team_id","group_name");--> statement-breakpoint
CREATE INDEX "appr_form_version_team" ON "appr_form_version" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "attend_buka_days" ON "attend_buka" USING btree ("team_id","end_date");--> statement-breakpoint
CREATE INDEX "attend_clock_day" ON "attend_clock" USING btree ("team_id","rec_date");--> statement-breakpoint
CREATE INDEX "cash_record_date" ON "cash_record" USING btree ("team_id","rec_date","rec_id");--> statement-breakpoint
CREATE INDEX "cash_record_account" ON "cash_record" USING btree ("ac_id");--> statement-breakpoint
CREATE INDEX "cash_record_type" ON "cash_record" USING btree ("type_id");--> statement-breakpoint
CREATE INDEX "check_group_team" ON "check_group" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "check_point_team" ON "check_point" USING btree ("team_id");--> statement-breakpoint
CREATE UNIQUE INDEX "check_point_no" ON "check_point" USING btree ("team_id","point_no") WHERE "check_point"."if_value" = 'Y' and "check_point"."point_no" <> '';--> statement-breakpoint
CREATE INDEX "check_record_date" ON "check_record" USING btree ("team_id","check_date");--> statement-breakpoint
CREATE INDEX "check_record_user" ON "check_record" USING btree ("team_id","user_id","check_date");--> statement-breakpoint
CREATE INDEX "check_record_point" ON "check_record" USING btree ("point_id","check_date");--> statement-breakpoint
CREATE INDEX "comment_document" ON "comment" USING btree ("doc_id");--> statement-breakpoint
CREATE INDEX "comment_team" ON "comment" USING btree ("team_id","reply_date");--> statement-breakpoint
CREATE INDEX "liking_team" ON "liking" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "crm_claim_record" ON "crm_claim" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "crm_contact_record" ON "crm_contact" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "crm_contact_team" ON "crm_contact" USING btree ("team_id","man_id");--> statement-breakpoint
CREATE INDEX "crm_field_team" ON "crm_field" USING btree ("team_id","sort");--> statement-breakpoint
CREATE INDEX "crm_focus_record" ON "crm_focus" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "crm_record_created" ON "crm_record" USING btree ("team_id","if_cus","if_public","create_date","cus_id");--> statement-breakpoint
CREATE INDEX "crm_record_entered" ON "crm_record" USING btree ("team_id","create_date");--> statement-breakpoint
CREATE INDEX "crm_record_entered_as_lead" ON "crm_record" USING btree ("team_id","lead_date") WHERE "crm_record"."lead_date" is not null;--> statement-breakpoint
CREATE INDEX "crm_record_of_sales" ON "crm_record" USING btree ("team_id","sales_id","if_cus","create_date","cus_id");--> statement-breakpoint
CREATE INDEX "crm_record_status" ON "crm_record" USING btree ("team_id","cus_status","status_since");--> statement-breakpoint
CREATE INDEX "crm_record_birthday" ON "crm_record" USING btree ("team_id","birthday");--> statement-breakpoint
CREATE INDEX "crm_record_number" ON "crm_record" USING btree ("team_id","cus_no");--> statement-breakpoint
CREATE INDEX "crm_record_name" ON "crm_record" USING btree ("team_id","cus_name");--> statement-breakpoint
CREATE INDEX "crm_record_mobile" ON "crm_record" USING btree ("team_id","mobile");--> statement-breakpoint
CREATE INDEX "crm_record_tel" ON "crm_record" USING btree ("team_id","tel");--> statement-breakpoint
CREATE INDEX "crm_record_place" ON "crm_record" USING btree ("team_id","gps_wd");--> statement-breakpoint
CREATE INDEX "crm_record_agent" ON "crm_record" USING btree ("agent_id");--> statement-breakpoint
CREATE INDEX "crm_act_record" ON "crm_act" USING btree ("cus_id","act_date");--> statement-breakpoint
CREATE INDEX "crm_act_opportunity" ON "crm_act" USING btree ("oppt_id");--> statement-breakpoint
CREATE INDEX "crm_act_created" ON "crm_act" USING btree ("team_id","create_date","act_id");--> statement-breakpoint
CREATE INDEX "crm_act_happened" ON "crm_act" USING btree ("team_id","act_date","act_id");--> statement-breakpoint
CREATE INDEX "crm_act_editor" ON "crm_act" USING btree ("team_id","editor_id","create_date");--> statement-breakpoint
CREATE INDEX "crm_agent_team" ON "crm_agent" USING btree ("team_id","agent_id");--> statement-breakpoint
CREATE INDEX "crm_agent_above" ON "crm_agent" USING btree ("p_agent_id");--> statement-breakpoint
CREATE INDEX "crm_deal_date" ON "crm_deal" USING btree ("team_id","rec_date","rec_id");--> statement-breakpoint
CREATE INDEX "crm_deal_record" ON "crm_deal" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "crm_deal_sales" ON "crm_deal" USING btree ("team_id","sales_id","rec_date");--> statement-breakpoint
CREATE INDEX "crm_deal_line_goods" ON "crm_deal_line" USING btree ("prod_id");--> statement-breakpoint
CREATE INDEX "crm_market_act_team" ON "crm_market_act" USING btree ("team_id","start_date");--> statement-breakpoint
CREATE INDEX "crm_market_cus_record" ON "crm_market_cus" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "crm_oppt_team" ON "crm_oppt" USING btree ("team_id","oppt_id");--> statement-breakpoint
CREATE INDEX "crm_oppt_record" ON "crm_oppt" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "reminder_of_person" ON "reminder" USING btree ("team_id","user_id","remind_date");--> statement-breakpoint
CREATE INDEX "reminder_of_record" ON "reminder" USING btree ("doc_id");--> statement-breakpoint
CREATE INDEX "reminder_due" ON "reminder" USING btree ("remind_date") WHERE "reminder"."if_noticed" = 'N';--> statement-breakpoint
CREATE INDEX "dictionary_entry_list" ON "dictionary_entry" USING btree ("team_id","list");--> statement-breakpoint
CREATE INDEX "attachment_team" ON "attachment" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "attachment_file" ON "attachment" USING btree ("file_id");--> statement-breakpoint
CREATE INDEX "stored_file_team" ON "stored_file" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "stored_file_dropped" ON "stored_file" USING btree ("dropped_at","needed_at");--> statement-breakpoint
CREATE INDEX "cabinet_favorite_file" ON "cabinet_favorite" USING btree ("file_id");--> statement-breakpoint
CREATE INDEX "cabinet_favorite_team" ON "cabinet_favorite" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "cabinet_item_parent" ON "cabinet_item" USING btree ("parent_id");--> statement-breakpoint
CREATE INDEX "cabinet_item_root" ON "cabinet_item" USING btree ("root_id");--> statement-breakpoint
CREATE INDEX "cabinet_item_team" ON "cabinet_item" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "cabinet_link_file" ON "cabinet_link" USING btree ("file_id");--> statement-breakpoint
CREATE INDEX "cabinet_link_team" ON "cabinet_link" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "cabinet_log_file" ON "cabinet_log" USING btree ("file_id","log_id");--> statement-breakpoint
CREATE INDEX "cabinet_log_team" ON "cabinet_log" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "cabinet_root_team" ON "cabinet_root" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "flow_team" ON "flow" USING btree ("team_id","applied_at");--> statement-breakpoint
CREATE INDEX "flow_applicant" ON "flow" USING btree ("applicant_id","applied_at");--> statement-breakpoint
CREATE INDEX "flow_step_open" ON "flow" USING btree ("step_id");--> statement-breakpoint
CREATE INDEX "flow_copy_user" ON "flow_copy" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "flow_copy_team" ON "flow_copy" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "flow_step_doc" ON "flow_step" USING btree ("doc_id","position");--> statement-breakpoint
CREATE INDEX "flow_step_approver" ON "flow_step" USING btree ("approver_id","acted_at");--> statement-breakpoint
CREATE INDEX "flow_step_team" ON "flow_step" USING btree ("team_id","acted_at");--> statement-breakpoint
CREATE INDEX "custom_form_team" ON "custom_form" USING btree ("team_id","created_at");--> statement-breakpoint
CREATE INDEX "form_notice_team" ON "form_notice" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "form_record_team" ON "form_record" USING btree ("team_id");--> statement-breakpoint
CREATE UNIQUE INDEX "form_record_number" ON "form_record" USING btree ("form_id","rec_no");--> statement-breakpoint
CREATE INDEX "form_record_creator" ON "form_record" USING btree ("creator_user_id","form_id");--> statement-breakpoint
CREATE INDEX "goods_team" ON "goods" USING btree ("team_id","if_top","prod_id");--> statement-breakpoint
CREATE INDEX "goods_of_category" ON "goods" USING btree ("cat_id");--> statement-breakpoint
CREATE UNIQUE INDEX "goods_code" ON "goods" USING btree ("team_id","code") WHERE "goods"."code" <> '';--> statement-breakpoint
CREATE INDEX "goods_category_team" ON "goods_category" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "goods_level_price_team" ON "goods_level_price" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "partner_team" ON "partner" USING btree ("team_id","ref_name");--> statement-breakpoint
CREATE INDEX "stock_note_date" ON "stock_note" USING btree ("team_id","direction","note_date","note_id");--> statement-breakpoint
CREATE UNIQUE INDEX "stock_note_number" ON "stock_note" USING btree ("team_id","direction","note_no");--> statement-breakpoint
CREATE UNIQUE INDEX "stock_note_guid" ON "stock_note" USING btree ("guid");--> statement-breakpoint
CREATE INDEX "stock_note_partner" ON "stock_note" USING btree ("ref_id");--> statement-breakpoint
CREATE INDEX "stock_note_line_goods" ON "stock_note_line" USING btree ("team_id","prod_id");--> statement-breakpoint
CREATE INDEX "inventory_customer_team" ON "inventory_customer" USING btree ("team_id","cus_no");--> statement-breakpoint
CREATE INDEX "inventory_level_team" ON "inventory_level" USING btree ("team_id","sort");--> statement-breakpoint
CREATE INDEX "inventory_sale_customer" ON "inventory_sale" USING btree ("cus_id","kind","doc_date");--> statement-breakpoint
CREATE UNIQUE INDEX "inventory_sale_number" ON "inventory_sale" USING btree ("team_id","kind","doc_no");--> statement-breakpoint
CREATE UNIQUE INDEX "quotation_number" ON "quotation" USING btree ("team_id","quo_no");--> statement-breakpoint
CREATE INDEX "quotation_date" ON "quotation" USING btree ("team_id","quo_date","quo_id");--> statement-breakpoint
CREATE INDEX "lend_status" ON "lend" USING btree ("team_id","lend_status","lend_id");--> statement-breakpoint
CREATE INDEX "lend_applicant" ON "lend" USING btree ("team_id","lend_user_id","lend_id");--> statement-breakpoint
CREATE UNIQUE INDEX "lend_number" ON "lend" USING btree ("team_id","lend_no");--> statement-breakpoint
CREATE INDEX "lend_line_goods" ON "lend_line" USING btree ("team_id","prod_id");--> statement-breakpoint
CREATE INDEX "notice_team" ON "notice" USING btree ("team_id","if_top","create_date","notice_id");--> statement-breakpoint
CREATE INDEX "notice_reading_team" ON "notice_reading" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "outsign_time" ON "outsign" USING btree ("team_id","sign_datetime");--> statement-breakpoint
CREATE INDEX "outsign_signer" ON "outsign" USING btree ("team_id","signer_id","sign_datetime");--> statement-breakpoint
CREATE INDEX "session_user" ON "session" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "sms_code_mobile" ON "sms_code" USING btree ("mobile","sent_at");--> statement-breakpoint
CREATE INDEX "sms_code_user" ON "sms_code" USING btree ("user_id","sent_at");--> statement-breakpoint
CREATE INDEX "sms_code_address" ON "sms_code" USING btree ("address","sent_at");--> statement-breakpoint
CREATE INDEX "service_message_person" ON "service_message" USING btree ("user_open_id","project_id","at");--> statement-breakpoint
CREATE INDEX "project_team" ON "project" USING btree ("team_id","if_template","last_edit_date");--> statement-breakpoint
CREATE INDEX "project_bill_task" ON "project_bill" USING btree ("task_id");--> statement-breakpoint
CREATE INDEX "project_division_project" ON "project_division" USING btree ("project_id");--> statement-breakpoint
CREATE INDEX "project_task_project" ON "project_task" USING btree ("project_id");--> statement-breakpoint
CREATE INDEX "project_task_listed" ON "project_task" USING btree ("team_id","if_finish","due_date");--> statement-breakpoint
CREATE INDEX "project_task_owner" ON "project_task" USING btree ("team_id","owner_user_id","if_finish","due_date");--> statement-breakpoint
CREATE INDEX "project_task_finished" ON "project_task" USING btree ("team_id","owner_user_id","finished_at");--> statement-breakpoint
CREATE INDEX "payroll_date" ON "payroll" USING btree ("team_id","create_date");--> statement-breakpoint
CREATE INDEX "payslip_sheet" ON "payslip" USING btree ("pay_id","position");--> statement-breakpoint
CREATE INDEX "payslip_owner" ON "payslip" USING btree ("team_id","user_id","item_id");--> statement-breakpoint
CREATE INDEX "flower_date" ON "flower" USING btree ("team_id","send_date");--> statement-breakpoint
CREATE INDEX "flower_receiver" ON "flower" USING btree ("team_id","receiver_id","send_date");--> statement-breakpoint
CREATE INDEX "flower_sender" ON "flower" USING btree ("team_id","sender_id","send_date");--> statement-breakpoint
CREATE UNIQUE INDEX "team_apply_pending" ON "team_apply" USING btree ("team_id","user_id") WHERE "team_apply"."status" = 'pending';--> statement-breakpoint
CREATE INDEX "team_apply_user" ON "team_apply" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "team_member_user" ON "team_member" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "crm_latest_act_date" ON "crm_latest_act" USING btree ("team_id","last_act_date" NULLS FIRST,"cus_id");--> statement-breakpoint
CREATE INDEX "access_log_team" ON "access_log" USING btree ("team_id","at");--> statement-breakpoint
CREATE INDEX "answered_form_at" ON "answered_form" USING btree ("answered_at");--> statement-breakpoint
CREATE INDEX "charge_date" ON "charge" USING btree ("team_id","charge_date","charge_id");--> statement-breakpoint
CREATE INDEX "charge_of_customer" ON "charge" USING btree ("cus_id");--> statement-breakpoint
CREATE UNIQUE INDEX "charge_number" ON "charge" USING btree ("team_id","charge_no");--> statement-breakpoint
CREATE INDEX "charge_line_goods" ON "charge_line" USING btree ("team_id","prod_id");--> statement-breakpoint
CREATE INDEX "customer_team" ON "customer" USING btree ("team_id","if_sanke","cus_id");--> statement-breakpoint
CREATE INDEX "customer_of_level" ON "customer" USING btree ("level_id");--> statement-breakpoint
CREATE UNIQUE INDEX "customer_number" ON "customer" USING btree ("team_id","cus_no") WHERE "customer"."cus_no" <> '';--> statement-breakpoint
CREATE UNIQUE INDEX "customer_mobile" ON "customer" USING btree ("team_id","mobile") WHERE "customer"."mobile" <> '';--> statement-breakpoint
CREATE UNIQUE INDEX "customer_walk_in" ON "customer" USING btree ("team_id") WHERE "customer"."if_sanke" = 'Y';--> statement-breakpoint
CREATE INDEX "customer_level_team" ON "customer_level" USING btree ("team_id","sort_id");--> statement-breakpoint
CREATE INDEX "repayment_date" ON "repayment" USING btree ("team_id","repaid_on");--> statement-breakpoint
CREATE INDEX "repayment_sale" ON "repayment" USING btree ("sale_id");--> statement-breakpoint
CREATE INDEX "sale_date" ON "sale" USING btree ("team_id","sale_date","sale_id");--> statement-breakpoint
CREATE INDEX "sale_of_customer" ON "sale" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "sale_from_card" ON "sale" USING btree ("cus_id") WHERE "sale"."less_charge_amt" <> 0 or "sale"."biz_type" = 'times';--> statement-breakpoint
CREATE INDEX "sale_owed" ON "sale" USING btree ("team_id") WHERE "sale"."ar_amt" > 0;--> statement-breakpoint
CREATE UNIQUE INDEX "sale_number" ON "sale" USING btree ("team_id","sale_no");--> statement-breakpoint
CREATE UNIQUE INDEX "sale_guid" ON "sale" USING btree ("sale_guid");--> statement-breakpoint
CREATE INDEX "sale_line_goods" ON "sale_line" USING btree ("team_id","prod_id");--> statement-breakpoint
CREATE INDEX "sale_line_left" ON "sale_line" USING btree ("team_id","left_on");--> statement-breakpoint
CREATE INDEX "sale_line_shipment" ON "sale_line" USING btree ("sd_id");--> statement-breakpoint
CREATE INDEX "sale_line_to_ship" ON "sale_line" USING btree ("team_id","sale_id") WHERE "sale_line"."if_so" = 'Y' and "sale_line"."sd_id" is null;--> statement-breakpoint
CREATE INDEX "shipment_date" ON "shipment" USING btree ("team_id","sd_date","sd_id");--> statement-breakpoint
CREATE INDEX "shipment_sale" ON "shipment" USING btree ("sale_id");--> statement-breakpoint
CREATE INDEX "work_report_latest" ON "work_report" USING btree ("team_id","rept_type","rec_id");--> statement-breakpoint
CREATE INDEX "work_report_written" ON "work_report" USING btree ("team_id","create_date");--> statement-breakpoint
CREATE INDEX "work_report_end" ON "work_report" USING btree ("team_id","rept_type","end_date");--> statement-breakpoint
CREATE INDEX "work_report_item_team" ON "work_report_item" USING btree ("team_id");--> statement-breakpoint
CREATE VIEW "public"."stock_move" AS (
  select team_id, prod_id, 'init' as rec_type, null::bigint as rec_id, date '0001-01-01' as rec_date,
    null::bigint as ref_id, init_qty as qty, round(init_qty * init_price, 2) as amount
  from goods where init_qty <> 0 and if_goods = 'Y'
  union all
  select line.team_id, line.prod_id, note.direction, note.note_id, note.note_date, note.ref_id,
    case note.direction when 'in' then line.qty else -line.qty end,
    case note.direction when 'in' then 1 else -1 end * round(line.qty * line.price, 2)
  from stock_note_line line join stock_note note using (note_id)
  union all
  select team_id, prod_id, 'out', coalesce(sd_id, sale_id), left_on, sale_id, -qty, -amt
  from sale_line where left_on is not null
  union all
  select line.team_id, line.prod_id, 'out', lend_id, lend_date::date, null, -lend_qty, 0
  from lend_line line join lend using (lend_id) where lend_date is not null and lend_qty <> 0
  union all
  select line.team_id, line.prod_id, 'in', lend_id, return_date::date, null, return_qty, 0
  from lend_line line join lend using (lend_id) where return_qty <> 0);--> statement-breakpoint
CREATE VIEW "public"."card_move" AS (
  select cus_id, charge_amt as amount from charge where charge_type = 'amt'
  union all
  select cus_id, -less_charge_amt from sale where less_charge_amt <> 0);--> statement-breakpoint
CREATE VIEW "public"."times_move" AS (
  select charge.cus_id, line.prod_id, line.qty from charge join charge_line line using (charge_id)
  union all
  select sale.cus_id, line.prod_id, -line.qty from sale join sale_line line using (sale_id) where sale.biz_type = 'times');