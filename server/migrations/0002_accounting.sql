-- Refuses any change to lines after which debit and credit of a voucher differ.
CREATE FUNCTION acct_refuse_unbalanced() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
  IF EXISTS (
    SELECT FROM acct_line WHERE v_id IN (SELECT v_id FROM changed) GROUP BY v_id HAVING sum(debit) <> sum(credit)
  ) THEN
    RAISE 'debit and credit of a voucher differ' USING ERRCODE = 'check_violation';
  END IF;
  RETURN NULL;
END $$;
--> statement-breakpoint
CREATE TRIGGER acct_inserted_balance AFTER INSERT ON acct_line REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION acct_refuse_unbalanced();
--> statement-breakpoint
CREATE TRIGGER acct_updated_balance AFTER UPDATE ON acct_line REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION acct_refuse_unbalanced();
--> statement-breakpoint
CREATE TRIGGER acct_deleted_balance AFTER DELETE ON acct_line REFERENCING OLD TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION acct_refuse_unbalanced();
--> statement-breakpoint

-- Debit and credit of each account by month, including the accounts below it: all ledgers and reports are built on
-- this. Rows with the period '' contain the opening balance and all months before `first`. `carried` is the part of
-- debit minus credit that comes from carrying profit and loss forward.
-- With the `entry_type` 项目, 部门 or 职员, rows are also split by project, department or employee. The amounts then come
-- from `acct_line`, because `acct_total` isn't split in this way.
CREATE FUNCTION acct_balances(team bigint, first text, last text, entry_type text DEFAULT '')
RETURNS TABLE (ac_id text, entry_id bigint, period text, debit numeric, credit numeric, carried numeric)
LANGUAGE sql STABLE AS $$
  WITH moved AS (
    SELECT total.ac_id, NULL::bigint AS entry_id, total.period, flag, total.debit, total.credit
    FROM acct_total total
    WHERE entry_type = '' AND team_id = team AND (total.period = '' OR total.period BETWEEN first AND last)
    UNION ALL
    -- The sum before `first` is the total of all months minus those from `first` on.
    SELECT since.ac_id, NULL, '', flag, -since.debit, -since.credit
    FROM acct_total since WHERE entry_type = '' AND team_id = team AND since.period >= first
    UNION ALL
    SELECT line.ac_id,
      CASE entry_type WHEN '项目' THEN project_id WHEN '部门' THEN dept_id WHEN '职员' THEN clerk_id END,
      line.period, flag, line.debit, line.credit
    FROM acct_line line WHERE entry_type <> '' AND team_id = team AND line.period <= last
  ), booked AS (
    SELECT moved.ac_id, moved.entry_id, CASE WHEN moved.period >= first THEN moved.period ELSE '' END AS period,
      sum(moved.debit) AS debit, sum(moved.credit) AS credit,
      coalesce(sum(moved.debit - moved.credit) FILTER (WHERE flag = 'carry'), 0) AS carried
    FROM moved GROUP BY 1, 2, 3
    UNION ALL
    SELECT opening.ac_id, NULL, '', opening.debit, opening.credit, 0
    FROM acct_opening opening WHERE team_id = team
  )
  SELECT above, booked.entry_id, booked.period, sum(booked.debit), sum(booked.credit), sum(booked.carried)
  FROM booked
  JOIN acct_account account ON account.team_id = team AND account.ac_id = booked.ac_id
  CROSS JOIN unnest((string_to_array(account.path, '-'))[2:]) above
  GROUP BY 1, 2, 3
$$;
