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
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"lead_date" timestamp(0),
	"last_act_type" text DEFAULT '' NOT NULL,
	"last_act_date" date,
	"last_act_detail" text DEFAULT '' NOT NULL,
	"status_since" date DEFAULT current_date NOT NULL,
	"owned_since" date DEFAULT current_date NOT NULL,
	"moved_on" date GENERATED ALWAYS AS (greatest(status_since, owned_since, last_act_date)) STORED
);
--> statement-breakpoint
CREATE INDEX "crm_claim_record" ON "crm_claim" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "crm_contact_record" ON "crm_contact" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "crm_contact_team" ON "crm_contact" USING btree ("team_id","man_id");--> statement-breakpoint
CREATE INDEX "crm_field_team" ON "crm_field" USING btree ("team_id","sort");--> statement-breakpoint
CREATE INDEX "crm_focus_record" ON "crm_focus" USING btree ("cus_id");--> statement-breakpoint
CREATE INDEX "crm_record_created" ON "crm_record" USING btree ("team_id","if_cus","if_public","create_date","cus_id");--> statement-breakpoint
CREATE INDEX "crm_record_followed" ON "crm_record" USING btree ("team_id","if_cus","if_public","last_act_date" NULLS FIRST,"cus_id");--> statement-breakpoint
CREATE INDEX "crm_record_of_sales" ON "crm_record" USING btree ("team_id","sales_id","if_cus","create_date","cus_id");--> statement-breakpoint
CREATE INDEX "crm_record_status" ON "crm_record" USING btree ("team_id","cus_status","status_since");--> statement-breakpoint
CREATE INDEX "crm_record_number" ON "crm_record" USING btree ("team_id","cus_no");--> statement-breakpoint
CREATE INDEX "crm_record_name" ON "crm_record" USING btree ("team_id","cus_name");--> statement-breakpoint
CREATE INDEX "crm_record_mobile" ON "crm_record" USING btree ("team_id","mobile");--> statement-breakpoint
CREATE INDEX "crm_record_tel" ON "crm_record" USING btree ("team_id","tel");