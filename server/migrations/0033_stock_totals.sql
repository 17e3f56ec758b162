CREATE TABLE "stock_total" (
	"team_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"qty" numeric(24, 4) DEFAULT '0' NOT NULL,
	"in_qty" numeric(24, 4) DEFAULT '0' NOT NULL,
	"in_amount" numeric(24, 2) DEFAULT '0' NOT NULL,
	CONSTRAINT "stock_total_team_id_prod_id_pk" PRIMARY KEY("team_id","prod_id")
);--> statement-breakpoint
-- From now on whatever changes the table `source` changes `total` with it, in the same transaction. `moves` selects what
-- the rows of `changed` add to it: the columns of `total`, in their order.
CREATE PROCEDURE keep_total(total text, keys text[], source text, moves text) LANGUAGE plpgsql AS $procedure$
DECLARE
  sums text[] := ARRAY(SELECT attname FROM pg_attribute
    WHERE attrelid = total::regclass AND attnum > 0 AND attname <> ALL (keys) ORDER BY attnum);
  key_columns text := array_to_string(keys, ', ');
  sum_columns text := array_to_string(sums, ', ');
  added_up text := (SELECT string_agg(format('sum(sign * %I)', name), ', ') FROM unnest(sums) name);
  increased text := (SELECT string_agg(format('%1$I = total.%1$I + excluded.%1$I', name), ', ') FROM unnest(sums) name);
  plus text := format('SELECT 1, * FROM (WITH changed AS (SELECT * FROM added) %s) added', moves);
  minus text := format('SELECT -1, * FROM (WITH changed AS (SELECT * FROM removed) %s) removed', moves);
  event text;
  tables text;
  change text;
  name text;
BEGIN
  FOR event, tables, change IN VALUES
    ('INSERT', 'NEW TABLE AS added', plus),
    ('DELETE', 'OLD TABLE AS removed', minus),
    ('UPDATE', 'OLD TABLE AS removed NEW TABLE AS added', plus || ' UNION ALL ' || minus)
  LOOP
    name := concat_ws('_', total, source, lower(event));
    -- All change totals in the order of their keys, or two would wait for each other. The settings are for plans that
    -- were made while tables were small, and serve until the connection ends.
    EXECUTE format('CREATE FUNCTION %I() RETURNS trigger LANGUAGE plpgsql
      SET enable_seqscan = off SET enable_hashjoin = off SET enable_mergejoin = off AS $function$ BEGIN
        INSERT INTO %I AS total (%s)', name, total, key_columns || ', ' || sum_columns)
      || format('
        SELECT %1$s, %2$s FROM (%3$s) moves (sign, %1$s, %4$s)
        GROUP BY %1$s HAVING 0 <> ANY (ARRAY[%2$s]) ORDER BY %1$s
        ON CONFLICT (%1$s) DO UPDATE SET %5$s;
        RETURN NULL;
      END $function$', key_columns, added_up, change, sum_columns, increased);
    EXECUTE format('CREATE TRIGGER %1$I AFTER %2$s ON %3$I REFERENCING %4$s FOR EACH STATEMENT EXECUTE FUNCTION %1$I()',
      name, event, source, tables);
  END LOOP;
END $procedure$;--> statement-breakpoint
DO $$
DECLARE
  note_lines text := 'SELECT line.team_id, prod_id, CASE direction WHEN ''in'' THEN line.qty ELSE -line.qty END AS qty,
    round(line.qty * line.price, 2) AS amount FROM %I line JOIN %I note USING (note_id)';
  lend_lines text := 'SELECT line.team_id, prod_id, CASE WHEN lend_date IS NULL THEN 0 ELSE -lend_qty END AS qty, 0 AS amount
    FROM %1$I line JOIN %2$I lend USING (lend_id)
    UNION ALL SELECT line.team_id, prod_id, return_qty, 0 FROM %1$I line JOIN %2$I lend USING (lend_id)';
  source text;
  moves text;
BEGIN
  FOR source, moves IN VALUES
    ('goods', 'SELECT team_id, prod_id, init_qty AS qty, round(init_qty * init_price, 2) AS amount FROM changed
      WHERE if_goods = ''Y'''),
    ('stock_note_line', format(note_lines, 'changed', 'stock_note')),
    ('stock_note', format(note_lines, 'stock_note_line', 'changed')),
    ('sale_line', 'SELECT team_id, prod_id, -qty AS qty, -amt AS amount FROM changed WHERE left_on IS NOT NULL'),
    ('lend_line', format(lend_lines, 'changed', 'lend')),
    ('lend', format(lend_lines, 'lend_line', 'changed'))
  LOOP
    CALL keep_total('stock_total', '{team_id,prod_id}', source, format('SELECT team_id, prod_id, qty,
      CASE WHEN qty > 0 THEN qty ELSE 0 END, CASE WHEN qty > 0 THEN amount ELSE 0 END FROM (%s) moves', moves));
  END LOOP;
END $$;--> statement-breakpoint
INSERT INTO stock_total
SELECT team_id, prod_id, sum(qty), coalesce(sum(qty) FILTER (WHERE qty > 0), 0),
  coalesce(sum(amount) FILTER (WHERE qty > 0), 0)
FROM stock_move GROUP BY team_id, prod_id;
