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
CREATE UNIQUE INDEX "quotation_number" ON "quotation" USING btree ("team_id","quo_no");--> statement-breakpoint
CREATE INDEX "quotation_date" ON "quotation" USING btree ("team_id","quo_date","quo_id");--> statement-breakpoint
CREATE UNIQUE INDEX "inventory_sale_number" ON "inventory_sale" USING btree ("team_id","kind","doc_no");