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
ALTER TABLE "crm_record" ADD COLUMN "birthday" integer GENERATED ALWAYS AS ((extract(month from birthdate) * 100 + extract(day from birthdate))::integer) STORED;--> statement-breakpoint
ALTER TABLE "sms_code" ADD COLUMN "purpose" text DEFAULT '' NOT NULL;--> statement-breakpoint
CREATE INDEX "inventory_customer_team" ON "inventory_customer" USING btree ("team_id","cus_no");--> statement-breakpoint
CREATE INDEX "inventory_level_team" ON "inventory_level" USING btree ("team_id","sort");--> statement-breakpoint
CREATE INDEX "inventory_sale_customer" ON "inventory_sale" USING btree ("cus_id","kind","doc_date");--> statement-breakpoint
CREATE INDEX "crm_record_birthday" ON "crm_record" USING btree ("team_id","birthday");