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
DROP VIEW "public"."stock_move";--> statement-breakpoint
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
CREATE INDEX "sale_line_shipment" ON "sale_line" USING btree ("sd_id");--> statement-breakpoint
CREATE INDEX "sale_line_to_ship" ON "sale_line" USING btree ("team_id","sale_id") WHERE "sale_line"."if_so" = 'Y' and "sale_line"."sd_id" is null;--> statement-breakpoint
CREATE INDEX "shipment_date" ON "shipment" USING btree ("team_id","sd_date","sd_id");--> statement-breakpoint
CREATE INDEX "shipment_sale" ON "shipment" USING btree ("sale_id");--> statement-breakpoint
CREATE VIEW "public"."card_move" AS (
  select cus_id, charge_amt as amount from charge where charge_type = 'amt'
  union all
  select cus_id, -less_charge_amt from sale where less_charge_amt <> 0);--> statement-breakpoint
CREATE VIEW "public"."times_move" AS (
  select charge.cus_id, line.prod_id, line.qty from charge join charge_line line using (charge_id)
  union all
  select sale.cus_id, line.prod_id, -line.qty from sale join sale_line line using (sale_id) where sale.biz_type = 'times');--> statement-breakpoint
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
  select line.team_id, line.prod_id, 'out', sale.sale_id, sale.sale_date, sale.cus_id, -line.qty, -line.amt
  from sale_line line join sale using (sale_id) join goods using (prod_id) where line.if_so = 'N' and if_goods = 'Y'
  union all
  select line.team_id, line.prod_id, 'out', sd_id, shipment.sd_date, sale.cus_id, -line.qty, -line.amt
  from sale_line line join shipment using (sd_id) join sale on sale.sale_id = line.sale_id
    join goods using (prod_id) where if_goods = 'Y');--> statement-breakpoint
INSERT INTO customer (team_id, cus_name, if_sanke) SELECT team_id, '散客', 'Y' FROM team WHERE project_id = 'vip';