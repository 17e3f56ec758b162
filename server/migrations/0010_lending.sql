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
	"revision" integer DEFAULT 1 NOT NULL,
	"apply_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"approve_date" timestamp(0),
	"approve_remark" text DEFAULT '' NOT NULL,
	"lend_date" timestamp(0),
	"lend_remark" text DEFAULT '' NOT NULL,
	"return_date" timestamp(0),
	"return_remark" text DEFAULT '' NOT NULL,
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
DROP VIEW "public"."stock_move";--> statement-breakpoint
CREATE INDEX "lend_status" ON "lend" USING btree ("team_id","lend_status","lend_id");--> statement-breakpoint
CREATE INDEX "lend_applicant" ON "lend" USING btree ("team_id","lend_user_id","lend_id");--> statement-breakpoint
CREATE UNIQUE INDEX "lend_number" ON "lend" USING btree ("team_id","lend_no");--> statement-breakpoint
CREATE INDEX "lend_line_goods" ON "lend_line" USING btree ("team_id","prod_id");--> statement-breakpoint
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
  select line.team_id, line.prod_id, 'out', coalesce(line.sd_id, line.sale_id), line.left_on, sale.cus_id, -line.qty,
    -line.amt
  from sale_line line left join sale on sale.sale_id = line.sale_id where line.left_on is not null
  union all
  select line.team_id, line.prod_id, 'out', lend_id, lend_date::date, null, -lend_qty, 0
  from lend_line line join lend using (lend_id) where lend_date is not null and lend_qty <> 0
  union all
  select line.team_id, line.prod_id, 'in', lend_id, return_date::date, null, return_qty, 0
  from lend_line line join lend using (lend_id) where return_qty <> 0);