CREATE TABLE "lend_return" (
	"return_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"lend_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"return_day" date NOT NULL,
	"qty" numeric(16, 4) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "last_number" (
	"team_id" bigint NOT NULL,
	"start" text NOT NULL,
	"counter" integer NOT NULL,
	CONSTRAINT "last_number_team_id_start_pk" PRIMARY KEY("team_id","start")
);
--> statement-breakpoint
-- The numbers of documents from before `last_number` was introduced: the newest one may be deleted at any time.
INSERT INTO last_number (team_id, start, counter)
SELECT team_id, left(number, 10), max(substr(number, 11)::integer) FROM (
  SELECT team_id, note_no AS number FROM stock_note
  UNION ALL SELECT team_id, sale_no FROM sale
  UNION ALL SELECT team_id, charge_no FROM charge
  UNION ALL SELECT team_id, lend_no FROM lend
) document WHERE number ~ '^[A-Z]{2}[0-9]{11,}$' GROUP BY 1, 2;
--> statement-breakpoint
INSERT INTO lend_return (lend_id, prod_id, team_id, return_day, qty)
SELECT lend_id, prod_id, stock_move.team_id, rec_date, qty FROM stock_move JOIN lend ON lend_id = rec_id
WHERE rec_type = 'in';
--> statement-breakpoint
DROP VIEW "public"."stock_move";--> statement-breakpoint
CREATE INDEX "lend_return_request" ON "lend_return" USING btree ("lend_id");--> statement-breakpoint
CREATE INDEX "lend_return_goods" ON "lend_return" USING btree ("team_id","prod_id");--> statement-breakpoint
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
  select team_id, prod_id, 'in', lend_id, return_day, null, qty, 0 from lend_return);
--> statement-breakpoint

-- Lent goods leave the stock with their request's lines, and come back with the rows of `lend_return`.
CALL keep_total('stock_total', '{team_id,prod_id}', 'lend_line', $$
  SELECT line.team_id, prod_id, -lend_qty, 0, 0 FROM changed line JOIN lend USING (lend_id) WHERE lend_date IS NOT NULL
$$);
--> statement-breakpoint
CALL keep_total('stock_total', '{team_id,prod_id}', 'lend', $$
  SELECT line.team_id, prod_id, -lend_qty, 0, 0 FROM lend_line line JOIN changed USING (lend_id) WHERE lend_date IS NOT NULL
$$);
--> statement-breakpoint
CALL keep_total('stock_total', '{team_id,prod_id}', 'lend_return', $$
  SELECT team_id, prod_id, qty, qty, 0 FROM changed
$$);
