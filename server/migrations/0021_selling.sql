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
	"qty" numeric(16, 4) NOT NULL,
	"price" numeric(16, 4) NOT NULL,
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
ALTER TABLE "crm_act" ADD COLUMN "oppt_id" bigint;--> statement-breakpoint
ALTER TABLE "crm_act" ADD COLUMN "location" text DEFAULT '' NOT NULL;--> statement-breakpoint
ALTER TABLE "crm_act" ADD COLUMN "gps_jd" numeric(9, 6);--> statement-breakpoint
ALTER TABLE "crm_act" ADD COLUMN "gps_wd" numeric(9, 6);--> statement-breakpoint
ALTER TABLE "crm_act" ADD COLUMN "remind_date" timestamp(0);--> statement-breakpoint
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
CREATE INDEX "crm_act_opportunity" ON "crm_act" USING btree ("oppt_id");--> statement-breakpoint
CREATE INDEX "crm_act_created" ON "crm_act" USING btree ("team_id","create_date","act_id");--> statement-breakpoint
CREATE INDEX "crm_act_happened" ON "crm_act" USING btree ("team_id","act_date","act_id");--> statement-breakpoint
CREATE INDEX "crm_act_editor" ON "crm_act" USING btree ("team_id","editor_id","create_date");--> statement-breakpoint
CREATE INDEX "crm_record_place" ON "crm_record" USING btree ("team_id","gps_wd");--> statement-breakpoint
CREATE INDEX "crm_record_agent" ON "crm_record" USING btree ("agent_id");--> statement-breakpoint
UPDATE "crm_act" SET "act_type" = '其它' WHERE "act_type" = '其他';--> statement-breakpoint
UPDATE "crm_record" SET "last_act_type" = '其它' WHERE "last_act_type" = '其他';
