CREATE TABLE "last_number" (
	"team_id" bigint NOT NULL,
	"start" text NOT NULL,
	"counter" integer NOT NULL,
	CONSTRAINT "last_number_team_id_start_pk" PRIMARY KEY("team_id","start")
);
--> statement-breakpoint
DROP VIEW "public"."stock_move";--> statement-breakpoint
ALTER TABLE "lend_line" ADD COLUMN "former_returns" jsonb DEFAULT '[]'::jsonb NOT NULL;--> statement-breakpoint
CREATE VIEW "public"."stock_move" AS (
  select team_id, prod_id, 'init' as rec_type, null::bigint as rec_id, date '0001-01-01' as rec_date,
    null::bigint as ref_id, init_qty as qty, round(init_qty * init_price, 2) as amount
  from goods where init_qty <> 0 and if_goods = 'Y'
  union all
  select line.team_id, line.prod_id, note.direction, note.note_id, note.note_date, note.ref_id,
    case note.direction when 'in' then line.qty else -line.qty end,
    case note.direction when 'in' then 1 else -1 end * round(line.qty * line.price, 2)
  from stock_note_line line join stock_note note using (team_id, note_id)
  union all
  select team_id, prod_id, 'out', coalesce(sd_id, sale_id), left_on, sale_id, -qty, -amt
  from sale_line where left_on is not null
  union all
  select line.team_id, line.prod_id, 'out', lend_id, lend_date::date, null, -lend_qty, 0
  from lend_line line join lend using (lend_id) where lend_date is not null and lend_qty <> 0
  union all
  select team_id, prod_id, 'in', lend_id, day, null, qty, 0
  from lend_line cross join jsonb_to_recordset(former_returns) former (day date, qty numeric)
  union all
  select line.team_id, line.prod_id, 'in', lend_id, return_date::date, null, last_qty, 0
  from lend_line line join lend using (lend_id) cross join lateral (
    select return_qty - coalesce(sum(qty), 0) as last_qty
    from jsonb_to_recordset(line.former_returns) former (qty numeric)
  ) last where last_qty <> 0);