-- Totals that triggers update as documents change, so that lists needn't add up a company's whole past.
-- server/database/runningTotals.ts defines what each must equal; `npm run recount` corrects wrong ones.

-- Creates triggers that update the table `total` whenever the table `source` changes. The query `moves` reads the
-- changed rows from `changed`. It returns the columns `keys`, which identify a row of `total`, and then the amounts to
-- add to that row. Calling the procedure again replaces `moves`.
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
    -- Updating totals in the order of their keys avoids deadlocks. A connection keeps its query plans while
    -- tables grow: the `enable_…` settings make PostgreSQL plan with indexes from the beginning.
    EXECUTE format('CREATE OR REPLACE FUNCTION %I() RETURNS trigger LANGUAGE plpgsql
      SET enable_seqscan = off SET enable_hashjoin = off SET enable_mergejoin = off AS $function$ BEGIN
        INSERT INTO %I AS total (%s)', name, total, key_columns || ', ' || sum_columns)
      || format('
        SELECT %1$s, %2$s FROM (%3$s) moves (sign, %1$s, %4$s)
        GROUP BY %1$s HAVING 0 <> ANY (ARRAY[%2$s]) ORDER BY %1$s
        ON CONFLICT (%1$s) DO UPDATE SET %5$s;
        RETURN NULL;
      END $function$', key_columns, added_up, change, sum_columns, increased);
    EXECUTE format('CREATE OR REPLACE TRIGGER %1$I AFTER %2$s ON %3$I REFERENCING %4$s
      FOR EACH STATEMENT EXECUTE FUNCTION %1$I()', name, event, source, tables);
  END LOOP;
END $procedure$;
--> statement-breakpoint

-- Balances of a cash book's accounts.
CALL keep_total('cash_total', '{ac_id}', 'cash_record', $$
  SELECT ac_id, CASE is_in_out WHEN 'in' THEN amount ELSE -amount END FROM changed WHERE ac_id IS NOT NULL
$$);
--> statement-breakpoint

-- Debit and credit of each ledger account by month. The month '' stands for all months together.
CALL keep_total('acct_total', '{team_id,period,ac_id,flag}', 'acct_line', $$
  SELECT team_id, counted.period, ac_id, flag, debit, credit
  FROM changed, unnest(ARRAY[changed.period, '']) counted(period)
$$);
--> statement-breakpoint

-- Stock of goods. A document's lines have the quantities, and the document itself says whether goods came in or went
-- out: a change to either updates the stock.
DO $do$
DECLARE
  note_lines text := $$
    SELECT line.team_id, prod_id, CASE direction WHEN 'in' THEN line.qty ELSE -line.qty END AS qty,
      round(line.qty * line.price, 2) AS amount
    FROM %I line JOIN %I note USING (note_id) $$;
  lend_lines text := $$
    SELECT line.team_id, prod_id, CASE WHEN lend_date IS NULL THEN 0 ELSE -lend_qty END AS qty, 0 AS amount
    FROM %1$I line JOIN %2$I lend USING (lend_id)
    UNION ALL SELECT line.team_id, prod_id, return_qty, 0 FROM %1$I line JOIN %2$I lend USING (lend_id) $$;
  source text;
  moves text;
BEGIN
  FOR source, moves IN VALUES
    ('goods', $$
      SELECT team_id, prod_id, init_qty AS qty, round(init_qty * init_price, 2) AS amount
      FROM changed WHERE if_goods = 'Y' $$),
    ('sale_line', 'SELECT team_id, prod_id, -qty AS qty, -amt AS amount FROM changed WHERE left_on IS NOT NULL'),
    ('stock_note_line', format(note_lines, 'changed', 'stock_note')),
    ('stock_note', format(note_lines, 'stock_note_line', 'changed')),
    ('lend_line', format(lend_lines, 'changed', 'lend')),
    ('lend', format(lend_lines, 'lend_line', 'changed'))
  LOOP
    CALL keep_total('stock_total', '{team_id,prod_id}', source, format($$
      SELECT team_id, prod_id, qty, CASE WHEN qty > 0 THEN qty ELSE 0 END, CASE WHEN qty > 0 THEN amount ELSE 0 END
      FROM (%s) moves $$, moves));
  END LOOP;
END $do$;
--> statement-breakpoint

-- Number and total amount of documents. The kind `flow_copy` counts the applications for approval of which a person
-- gets a copy, without drafts.
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'crm_act',
  $$ SELECT team_id, 'crm_act', editor_id, 1, 0 FROM changed $$);
--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'crm_deal',
  $$ SELECT team_id, 'crm_deal', sales_id, 1, amount FROM changed $$);
--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'sale',
  $$ SELECT team_id, 'sale', 0, 1, sale_amt FROM changed $$);
--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'charge',
  $$ SELECT team_id, 'charge', 0, 1, charge_amt FROM changed $$);
--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'form_record',
  $$ SELECT team_id, 'form_record', form_id, 1, 0 FROM changed $$);
--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'stock_note',
  $$ SELECT team_id, 'stock_' || direction, 0, 1, amount FROM changed $$);
--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'flow', $$
  SELECT team_id, 'flow', applicant_id, 1, 0 FROM changed
  UNION ALL SELECT changed.team_id, 'flow_copy', user_id, 1, 0
  FROM changed JOIN flow_copy USING (doc_id) WHERE apply_status <> '草稿'
$$);
--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'flow_copy', $$
  SELECT flow.team_id, 'flow_copy', user_id, 1, 0
  FROM changed JOIN flow USING (doc_id) WHERE apply_status <> '草稿'
$$);
--> statement-breakpoint

-- Number of leads and customers of each salesperson, in all and by status, level and tag.
CALL keep_total('crm_total', '{team_id,sales_id,if_cus,if_public,list,name}', 'crm_record', $$
  SELECT team_id, coalesce(sales_id, 0), if_cus, if_public, list, name, 1 FROM changed CROSS JOIN LATERAL (
    VALUES ('', ''), ('status', cus_status), ('level', level) UNION ALL SELECT 'tag', unnest(tags)
  ) listed (list, name)
$$);
--> statement-breakpoint

-- Each stock note stores its own total amount.
CREATE FUNCTION stock_note_amount() RETURNS trigger LANGUAGE plpgsql
SET enable_seqscan = off SET enable_hashjoin = off SET enable_mergejoin = off AS $$ BEGIN
  UPDATE stock_note SET amount = (
    SELECT coalesce(sum(round(qty * price, 2)), 0) FROM stock_note_line line WHERE line.note_id = stock_note.note_id)
  WHERE note_id IN (SELECT note_id FROM changed);
  RETURN NULL;
END $$;
--> statement-breakpoint
CREATE TRIGGER stock_note_amount_insert AFTER INSERT ON stock_note_line REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION stock_note_amount();
--> statement-breakpoint
CREATE TRIGGER stock_note_amount_update AFTER UPDATE ON stock_note_line REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION stock_note_amount();
--> statement-breakpoint
CREATE TRIGGER stock_note_amount_delete AFTER DELETE ON stock_note_line REFERENCING OLD TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION stock_note_amount();
--> statement-breakpoint

-- Each lead and customer has a row in `crm_latest_act` with its latest follow-up. The row is empty before the first
-- one.
CREATE FUNCTION note_record() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
  INSERT INTO crm_latest_act (cus_id, team_id) SELECT cus_id, team_id FROM changed;
  RETURN NULL;
END $$;
--> statement-breakpoint
CREATE TRIGGER note_record AFTER INSERT ON crm_record REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION note_record();
--> statement-breakpoint
CREATE FUNCTION forget_record() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
  DELETE FROM crm_latest_act USING changed WHERE crm_latest_act.cus_id = changed.cus_id;
  RETURN NULL;
END $$;
--> statement-breakpoint
CREATE TRIGGER forget_record AFTER DELETE ON crm_record REFERENCING OLD TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION forget_record();
--> statement-breakpoint
CREATE FUNCTION note_latest_act() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
  UPDATE crm_latest_act SET last_act_type = coalesce(act.act_type, ''), last_act_date = act.act_date,
    last_act_detail = coalesce(act.detail, '')
  FROM (SELECT DISTINCT cus_id FROM changed) changed LEFT JOIN LATERAL (
    SELECT act_type, act_date, detail FROM crm_act WHERE crm_act.cus_id = changed.cus_id
    ORDER BY act_date DESC, act_id DESC LIMIT 1) act ON true
  WHERE crm_latest_act.cus_id = changed.cus_id;
  RETURN NULL;
END $$;
--> statement-breakpoint
CREATE TRIGGER note_act AFTER INSERT ON crm_act REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION note_latest_act();
--> statement-breakpoint
CREATE TRIGGER change_act AFTER UPDATE ON crm_act REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION note_latest_act();
--> statement-breakpoint
CREATE TRIGGER forget_act AFTER DELETE ON crm_act REFERENCING OLD TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION note_latest_act();
