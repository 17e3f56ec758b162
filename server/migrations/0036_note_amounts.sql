DROP VIEW "public"."stock_move";--> statement-breakpoint
DROP INDEX "sale_line_stock";--> statement-breakpoint
ALTER TABLE "stock_note" ADD COLUMN "amount" numeric(24, 2) DEFAULT '0' NOT NULL;--> statement-breakpoint
CREATE INDEX "sale_line_goods" ON "sale_line" USING btree ("team_id","prod_id");--> statement-breakpoint
CREATE INDEX "sale_line_left" ON "sale_line" USING btree ("team_id","left_on");--> statement-breakpoint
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
CREATE FUNCTION stock_note_amount() RETURNS trigger LANGUAGE plpgsql
SET enable_seqscan = off SET enable_hashjoin = off SET enable_mergejoin = off AS $$ BEGIN
  UPDATE stock_note SET amount = (
    SELECT coalesce(sum(round(qty * price, 2)), 0) FROM stock_note_line line WHERE line.note_id = stock_note.note_id)
  WHERE note_id IN (SELECT note_id FROM changed);
  RETURN NULL;
END $$;--> statement-breakpoint
CREATE TRIGGER stock_note_amount_insert AFTER INSERT ON stock_note_line REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION stock_note_amount();--> statement-breakpoint
CREATE TRIGGER stock_note_amount_update AFTER UPDATE ON stock_note_line REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION stock_note_amount();--> statement-breakpoint
CREATE TRIGGER stock_note_amount_delete AFTER DELETE ON stock_note_line REFERENCING OLD TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION stock_note_amount();--> statement-breakpoint
UPDATE stock_note SET amount = lines.amount
FROM (SELECT note_id, sum(round(qty * price, 2)) AS amount FROM stock_note_line GROUP BY note_id) lines
WHERE lines.note_id = stock_note.note_id;
