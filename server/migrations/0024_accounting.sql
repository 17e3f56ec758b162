CREATE TABLE "acct_account" (
	"team_id" bigint NOT NULL,
	"ac_id" text NOT NULL,
	"p_id" text DEFAULT '' NOT NULL,
	"path" text NOT NULL,
	"self_name" text NOT NULL,
	"ac_name" text NOT NULL,
	"type" text NOT NULL,
	"dc" integer NOT NULL,
	CONSTRAINT "acct_account_team_id_ac_id_pk" PRIMARY KEY("team_id","ac_id")
);
--> statement-breakpoint
CREATE TABLE "acct_line" (
	"v_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"team_id" bigint NOT NULL,
	"period" text NOT NULL,
	"flag" text DEFAULT '' NOT NULL,
	"ac_id" text NOT NULL,
	"debit" numeric(16, 2) DEFAULT '0' NOT NULL,
	"credit" numeric(16, 2) DEFAULT '0' NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"project_id" bigint,
	"dept_id" bigint,
	"clerk_id" bigint,
	CONSTRAINT "acct_line_v_id_position_pk" PRIMARY KEY("v_id","position"),
	CONSTRAINT "acct_line_side" CHECK ("acct_line"."debit" = 0 or "acct_line"."credit" = 0)
);
--> statement-breakpoint
CREATE TABLE "acct_opening" (
	"team_id" bigint NOT NULL,
	"ac_id" text NOT NULL,
	"debit" numeric(16, 2) DEFAULT '0' NOT NULL,
	"credit" numeric(16, 2) DEFAULT '0' NOT NULL,
	CONSTRAINT "acct_opening_team_id_ac_id_pk" PRIMARY KEY("team_id","ac_id"),
	CONSTRAINT "acct_opening_side" CHECK ("acct_opening"."debit" = 0 or "acct_opening"."credit" = 0)
);
--> statement-breakpoint
CREATE TABLE "acct_voucher" (
	"v_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"period" text NOT NULL,
	"v_no" integer NOT NULL,
	"v_date" date NOT NULL,
	"flag" text DEFAULT '' NOT NULL,
	"approver_id" bigint,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE INDEX "acct_line_account" ON "acct_line" USING btree ("team_id","ac_id","period");--> statement-breakpoint
CREATE INDEX "acct_line_project" ON "acct_line" USING btree ("project_id");--> statement-breakpoint
CREATE INDEX "acct_line_dept" ON "acct_line" USING btree ("dept_id");--> statement-breakpoint
CREATE INDEX "acct_line_clerk" ON "acct_line" USING btree ("clerk_id");--> statement-breakpoint
CREATE UNIQUE INDEX "acct_voucher_number" ON "acct_voucher" USING btree ("team_id","period","v_no");--> statement-breakpoint
-- Whatever writes lines: debit equals credit in each voucher that it touches.
CREATE FUNCTION acct_refuse_unbalanced() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
  IF EXISTS (
    SELECT FROM acct_line WHERE v_id IN (SELECT v_id FROM changed) GROUP BY v_id HAVING sum(debit) <> sum(credit)
  ) THEN
    RAISE 'debit and credit of a voucher differ' USING ERRCODE = 'check_violation';
  END IF;
  RETURN NULL;
END $$;--> statement-breakpoint
CREATE TRIGGER acct_inserted_balance AFTER INSERT ON acct_line REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION acct_refuse_unbalanced();--> statement-breakpoint
CREATE TRIGGER acct_updated_balance AFTER UPDATE ON acct_line REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION acct_refuse_unbalanced();--> statement-breakpoint
CREATE TRIGGER acct_deleted_balance AFTER DELETE ON acct_line REFERENCING OLD TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION acct_refuse_unbalanced();--> statement-breakpoint
-- What went through each account and those below it, by month. All before `first` is in one row with the period ''.
-- `carried` is the part of debit minus credit that only carried profit and loss forward. With an `entry_type` the rows
-- are also by auxiliary item of that kind.
CREATE FUNCTION acct_balances(team bigint, first text, last text, entry_type text DEFAULT '')
RETURNS TABLE (ac_id text, entry_id bigint, period text, debit numeric, credit numeric, carried numeric)
LANGUAGE sql STABLE AS $$
  WITH booked AS (
    SELECT line.ac_id,
      CASE entry_type WHEN '项目' THEN project_id WHEN '部门' THEN dept_id WHEN '职员' THEN clerk_id END AS entry_id,
      CASE WHEN line.period >= first THEN line.period ELSE '' END AS period,
      sum(line.debit) AS debit, sum(line.credit) AS credit,
      coalesce(sum(line.debit - line.credit) FILTER (WHERE flag = 'carry'), 0) AS carried
    FROM acct_line line WHERE team_id = team AND line.period <= last
    GROUP BY 1, 2, 3
    UNION ALL
    SELECT opening.ac_id, NULL, '', opening.debit, opening.credit, 0
    FROM acct_opening opening WHERE team_id = team
  )
  SELECT above, booked.entry_id, booked.period, sum(booked.debit), sum(booked.credit), sum(booked.carried)
  FROM booked
  JOIN acct_account account ON account.team_id = team AND account.ac_id = booked.ac_id
  CROSS JOIN unnest((string_to_array(account.path, '-'))[2:]) above
  GROUP BY 1, 2, 3
$$;--> statement-breakpoint
-- Teams that are older than their books begin them now.
UPDATE team SET settings = settings || jsonb_build_object('startPeriod', to_char(localtimestamp, 'YYYYMM'),
  'nowPeriod', to_char(localtimestamp, 'YYYYMM'), 'nowPeriodDateYM', to_char(localtimestamp, 'YYYY年FMMM月'))
WHERE project_id = 'acct';
