DROP VIEW "public"."stock_move";--> statement-breakpoint
DROP INDEX "stored_file_dropped";--> statement-breakpoint
DROP INDEX "stock_note_number";--> statement-breakpoint
ALTER TABLE "stored_file" ADD COLUMN "times_named" integer DEFAULT 0 NOT NULL;--> statement-breakpoint
CREATE INDEX "stored_file_unnamed" ON "stored_file" USING btree ("signed_at") WHERE times_named = 0;--> statement-breakpoint
CREATE INDEX "stock_note_day" ON "stock_note" USING btree ("team_id","note_date");--> statement-breakpoint
CREATE UNIQUE INDEX "stock_note_number" ON "stock_note" USING btree ("team_id","note_no","direction");--> statement-breakpoint
ALTER TABLE "stored_file" DROP COLUMN "needed_at";--> statement-breakpoint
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
  select line.team_id, line.prod_id, 'in', lend_id, return_date::date, null, return_qty, 0
  from lend_line line join lend using (lend_id) where return_qty <> 0);--> statement-breakpoint

-- Number and total amount of quotations.
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'quotation',
  $$ SELECT team_id, 'quotation', 0, 1, tax_amt FROM changed $$);
