CREATE TABLE "acct_total" (
	"team_id" bigint NOT NULL,
	"period" text NOT NULL,
	"ac_id" text NOT NULL,
	"flag" text NOT NULL,
	"debit" numeric(24, 2) DEFAULT '0' NOT NULL,
	"credit" numeric(24, 2) DEFAULT '0' NOT NULL,
	CONSTRAINT "acct_total_team_id_period_ac_id_flag_pk" PRIMARY KEY("team_id","period","ac_id","flag")
);
--> statement-breakpoint
CREATE TABLE "cash_total" (
	"ac_id" bigint PRIMARY KEY NOT NULL,
	"balance" numeric(24, 2) DEFAULT '0' NOT NULL
);
--> statement-breakpoint
CALL keep_total('acct_total', '{team_id,period,ac_id,flag}', 'acct_line',
  'SELECT team_id, counted.period, ac_id, flag, debit, credit
    FROM changed, unnest(ARRAY[changed.period, '''']) counted(period)');--> statement-breakpoint
CALL keep_total('cash_total', '{ac_id}', 'cash_record',
  'SELECT ac_id, CASE is_in_out WHEN ''in'' THEN amount ELSE -amount END FROM changed WHERE ac_id IS NOT NULL');--> statement-breakpoint
INSERT INTO acct_total
SELECT team_id, counted.period, ac_id, flag, sum(debit), sum(credit)
FROM acct_line line, unnest(ARRAY[line.period, '']) counted(period) GROUP BY team_id, counted.period, ac_id, flag;--> statement-breakpoint
INSERT INTO cash_total
SELECT ac_id, sum(CASE is_in_out WHEN 'in' THEN amount ELSE -amount END) FROM cash_record WHERE ac_id IS NOT NULL GROUP BY ac_id;--> statement-breakpoint
-- What went through each account and those below it, by month. All before `first` is in one row with the period ''.
-- `carried` is the part of debit minus credit that only carried profit and loss forward. With an `entry_type` the rows
-- are also by auxiliary item of that kind, which only the lines know.
CREATE OR REPLACE FUNCTION acct_balances(team bigint, first text, last text, entry_type text DEFAULT '')
RETURNS TABLE (ac_id text, entry_id bigint, period text, debit numeric, credit numeric, carried numeric)
LANGUAGE sql STABLE AS $$
  WITH moved AS (
    SELECT total.ac_id, NULL::bigint AS entry_id, total.period, flag, total.debit, total.credit
    FROM acct_total total
    WHERE entry_type = '' AND team_id = team AND (total.period = '' OR total.period BETWEEN first AND last)
    UNION ALL
    -- What came before is all there is, less what has come since.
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
