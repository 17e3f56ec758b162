DROP VIEW "public"."stock_move";--> statement-breakpoint
DROP INDEX "sale_line_goods";--> statement-breakpoint
ALTER TABLE "sale_line" ADD COLUMN "left_on" date;--> statement-breakpoint
UPDATE sale_line SET left_on = sale_date FROM sale, goods
  WHERE sale.sale_id = sale_line.sale_id AND goods.prod_id = sale_line.prod_id AND if_goods = 'Y' AND sale_line.if_so = 'N';--> statement-breakpoint
UPDATE sale_line SET left_on = sd_date FROM shipment, goods
  WHERE shipment.sd_id = sale_line.sd_id AND goods.prod_id = sale_line.prod_id AND if_goods = 'Y';--> statement-breakpoint
CREATE INDEX "sale_line_stock" ON "sale_line" USING btree ("team_id","prod_id","left_on","qty","amt");--> statement-breakpoint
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
  from sale_line line left join sale on sale.sale_id = line.sale_id where line.left_on is not null);