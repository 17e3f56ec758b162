DROP INDEX "goods_name";--> statement-breakpoint
ALTER TABLE "goods_category" ALTER COLUMN "sort" SET DATA TYPE bigint;--> statement-breakpoint
ALTER TABLE "goods_category" ALTER COLUMN "sort" SET DEFAULT nextval('record_ids');--> statement-breakpoint
CREATE INDEX "goods_team" ON "goods" USING btree ("team_id","if_top","prod_id");--> statement-breakpoint
CREATE VIEW "public"."stock_move" AS (
  select team_id, prod_id, 'init' as rec_type, null::bigint as rec_id, date '0001-01-01' as rec_date,
    null::bigint as ref_id, init_qty as qty, round(init_qty * init_price, 2) as amount
  from goods where init_qty <> 0 and if_goods = 'Y'
  union all
  select line.team_id, line.prod_id, note.direction, note.note_id, note.note_date, note.ref_id,
    case note.direction when 'in' then line.qty else -line.qty end,
    case note.direction when 'in' then 1 else -1 end * round(line.qty * line.price, 2)
  from stock_note_line line join stock_note note using (note_id));