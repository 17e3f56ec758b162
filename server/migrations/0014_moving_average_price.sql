CREATE TABLE "stock_day" (
	"team_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"day" date NOT NULL,
	"in_qty" numeric(24, 4) DEFAULT '0' NOT NULL,
	"in_amount" numeric(24, 2) DEFAULT '0' NOT NULL,
	"out_qty" numeric(24, 4) DEFAULT '0' NOT NULL,
	"cost" numeric DEFAULT '0',
	"qty" numeric(24, 4) DEFAULT '0',
	"value" numeric DEFAULT '0',
	"price" numeric,
	CONSTRAINT "stock_day_team_id_prod_id_day_pk" PRIMARY KEY("team_id","prod_id","day")
);
--> statement-breakpoint
DROP VIEW "public"."stock_move";--> statement-breakpoint
ALTER TABLE "stock_total" ADD COLUMN "value" numeric DEFAULT '0' NOT NULL;--> statement-breakpoint
ALTER TABLE "stock_total" ADD COLUMN "price" numeric DEFAULT '0' NOT NULL;--> statement-breakpoint
ALTER TABLE "stock_total" DROP COLUMN "in_qty";--> statement-breakpoint
ALTER TABLE "stock_total" DROP COLUMN "in_amount";--> statement-breakpoint
CREATE VIEW "public"."stock_move" AS (
  select team_id, prod_id, 'init' as rec_type, null::bigint as rec_id, date '0001-01-01' as rec_date,
    null::bigint as ref_id, init_qty as qty, round(init_qty * init_price, 2) as amount
  from goods where init_qty <> 0 and if_goods = 'Y'
  union all
  select line.team_id, line.prod_id, note.direction, note.note_id, note.note_date, note.ref_id,
    case note.direction when 'in' then line.qty else -line.qty end,
    case note.direction when 'in' then round(line.qty * line.price, 2) end
  from stock_note_line line join stock_note note using (team_id, note_id)
  union all
  select team_id, prod_id, 'out', coalesce(sd_id, sale_id), left_on, sale_id, -qty, null
  from sale_line where left_on is not null
  union all
  select line.team_id, line.prod_id, 'out', lend_id, lend_date::date, null, -lend_qty, null
  from lend_line line join lend using (lend_id) where lend_date is not null and lend_qty <> 0
  union all
  select team_id, prod_id, 'in', lend_id, return_day, null, qty, null from lend_return);--> statement-breakpoint

-- Drops the functions that `keep_total` created for `stock_total`, with their triggers: from now on, it follows from
-- `stock_day`.
DO $do$ BEGIN
  EXECUTE (SELECT string_agg(format('DROP FUNCTION %I CASCADE;', proname), '') FROM pg_proc WHERE proname LIKE 'stock\_total\_%');
END $do$;
--> statement-breakpoint

-- Values the stock at the end of a day. `before` is the previous day on which these goods moved; it is null for the first
-- one. What comes in counts before what leaves.
CREATE FUNCTION value_next_day(before stock_day, today stock_day) RETURNS stock_day LANGUAGE plpgsql IMMUTABLE AS $$
DECLARE
  had numeric := coalesce(before.qty, 0);
  was_worth numeric := coalesce(before.value, 0);
  -- The price is averaged over these pieces.
  available numeric := greatest(had, 0) + today.in_qty;
  paid numeric := CASE WHEN had > 0 THEN was_worth ELSE 0 END + today.in_amount;
  -- Pieces that left earlier but still haven't come in, as a number below zero. They keep the price at which they left;
  -- once they come in, the difference is part of that day's cost. Loans that return make `out_qty` negative.
  missing numeric := least(had + today.in_qty - least(today.out_qty, 0), 0);
BEGIN
  -- `value_stock` passes a day that is already valued first, because the following days depend on it.
  IF before IS NULL AND today.value IS NOT NULL THEN RETURN today; END IF;
  today.qty := had + today.in_qty - today.out_qty;
  today.price := CASE WHEN today.in_qty > 0 THEN paid / available ELSE before.price END;
  today.value := coalesce(round(CASE
    WHEN missing < 0 THEN was_worth * missing / had - greatest(today.out_qty, 0) * today.price
    -- Multiplies before it divides: a rounded price such as 10 / 3 could make the value wrong by a cent.
    WHEN today.in_qty > 0 THEN today.qty * paid / available
    ELSE today.qty * today.price
  END, 2), 0);
  today.cost := was_worth + today.in_amount - today.value;
  RETURN today;
END $$;
--> statement-breakpoint

-- `valued(stock_day) OVER (PARTITION BY team_id, prod_id ORDER BY day)` returns each day with its cost and its stock.
CREATE AGGREGATE valued(stock_day) (SFUNC = value_next_day, STYPE = stock_day);
--> statement-breakpoint

-- Values the changed days and all later ones, and copies the last one to `stock_total`. Days whose `value` is null have
-- changed. The `enable_…` settings make PostgreSQL plan with indexes while the tables are still small, see `keep_total`.
CREATE FUNCTION value_stock() RETURNS trigger LANGUAGE plpgsql
SET enable_seqscan = off SET enable_hashjoin = off SET enable_mergejoin = off AS $$ BEGIN
  -- The update below calls this trigger again, but leaves no value null.
  IF NOT EXISTS (SELECT FROM changed WHERE value IS NULL) THEN RETURN NULL; END IF;
  WITH found AS (
    SELECT (valued(moved) OVER (PARTITION BY moved.team_id, moved.prod_id ORDER BY moved.day)).*
    FROM (SELECT team_id, prod_id, min(day) AS day FROM changed WHERE value IS NULL GROUP BY team_id, prod_id) first
    CROSS JOIN LATERAL (
      SELECT * FROM stock_day WHERE stock_day.team_id = first.team_id AND stock_day.prod_id = first.prod_id
        AND stock_day.day >= coalesce(
          -- The last valued day before the change.
          (SELECT before.day FROM stock_day before
            WHERE before.team_id = first.team_id AND before.prod_id = first.prod_id AND before.day < first.day
              AND before.value IS NOT NULL ORDER BY before.day DESC LIMIT 1),
          first.day)
    ) moved
  ), saved AS (
    UPDATE stock_day SET cost = found.cost, qty = found.qty, value = found.value, price = found.price FROM found
    WHERE stock_day.team_id = found.team_id AND stock_day.prod_id = found.prod_id AND stock_day.day = found.day
      -- Once the stock was sold out, later days often stay as they are.
      AND (stock_day.cost, stock_day.qty, stock_day.value, stock_day.price)
        IS DISTINCT FROM (found.cost, found.qty, found.value, found.price)
  )
  INSERT INTO stock_total (team_id, prod_id, qty, value, price)
  SELECT DISTINCT ON (team_id, prod_id) team_id, prod_id, qty, value, coalesce(price, 0) FROM found
  ORDER BY team_id, prod_id, day DESC
  ON CONFLICT (team_id, prod_id) DO UPDATE SET qty = excluded.qty, value = excluded.value, price = excluded.price;
  RETURN NULL;
END $$;
--> statement-breakpoint
CREATE TRIGGER value_stock_insert AFTER INSERT ON stock_day REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION value_stock();
--> statement-breakpoint
CREATE TRIGGER value_stock_update AFTER UPDATE ON stock_day REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION value_stock();
--> statement-breakpoint

-- Adds up what came in and left each day. A document's lines have the quantities, and the document itself says when and
-- whether goods moved: a change to either counts. As in `stock_move`, `amount` is null for goods that leave, and for loans
-- that return.
DO $do$
DECLARE
  note_lines text := $$
    SELECT line.team_id, prod_id, note_date, CASE direction WHEN 'in' THEN qty ELSE -qty END,
      CASE direction WHEN 'in' THEN round(qty * price, 2) END
    FROM %I line JOIN %I note USING (note_id) $$;
  lend_lines text := $$
    SELECT line.team_id, prod_id, lend_date::date, -lend_qty, NULL::numeric
    FROM %I line JOIN %I lend USING (lend_id) WHERE lend_date IS NOT NULL $$;
  source text;
  moves text;
BEGIN
  FOR source, moves IN VALUES
    ('goods', $$
      SELECT team_id, prod_id, date '0001-01-01', init_qty, round(init_qty * init_price, 2)
      FROM changed WHERE if_goods = 'Y' $$),
    ('sale_line', 'SELECT team_id, prod_id, left_on, -qty, NULL::numeric FROM changed WHERE left_on IS NOT NULL'),
    ('stock_note_line', format(note_lines, 'changed', 'stock_note')),
    ('stock_note', format(note_lines, 'stock_note_line', 'changed')),
    ('lend_line', format(lend_lines, 'changed', 'lend')),
    ('lend', format(lend_lines, 'lend_line', 'changed')),
    ('lend_return', 'SELECT team_id, prod_id, return_day, qty, NULL::numeric FROM changed')
  LOOP
    -- `keep_total` adds these values to the day's row. Adding null clears the four columns that `value_stock` computes.
    CALL keep_total('stock_day', '{team_id,prod_id,day}', source, format($$
      SELECT team_id, prod_id, day, CASE WHEN amount IS NULL THEN 0 ELSE qty END, coalesce(amount, 0),
        CASE WHEN amount IS NULL THEN -qty ELSE 0 END, NULL::numeric, NULL::numeric, NULL::numeric, NULL::numeric
      FROM (%s) moves (team_id, prod_id, day, qty, amount) $$, moves));
  END LOOP;
END $do$;
