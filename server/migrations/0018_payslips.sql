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
CREATE INDEX "payroll_date" ON "payroll" USING btree ("team_id","create_date");--> statement-breakpoint
CREATE INDEX "payslip_sheet" ON "payslip" USING btree ("pay_id","position");--> statement-breakpoint
CREATE INDEX "payslip_owner" ON "payslip" USING btree ("team_id","user_id","item_id");