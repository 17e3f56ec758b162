CREATE TABLE "payment" (
	"team_id" bigint NOT NULL,
	"paid_at" timestamp(0) NOT NULL,
	"kind" text NOT NULL,
	"doc_id" bigint NOT NULL,
	"amount" numeric(16, 2) NOT NULL,
	CONSTRAINT "payment_team_id_paid_at_kind_doc_id_pk" PRIMARY KEY("team_id","paid_at","kind","doc_id")
);
--> statement-breakpoint
-- What a sale says was paid includes its repayments, but these count at their own time.
INSERT INTO payment SELECT team_id, paid_at, kind, doc_id, sum(amount) FROM (
  SELECT team_id, create_date, 'sale', sale_id, rec_amt + wx_pay_amt FROM sale
  UNION ALL SELECT sale.team_id, sale.create_date, 'sale', sale_id, -repayment.rec_amt
    FROM repayment JOIN sale USING (sale_id)
  UNION ALL SELECT team_id, create_date, 'sale', sale_id, rec_amt FROM repayment
  UNION ALL SELECT team_id, create_date, 'charge', charge_id, rec_amt FROM charge
) paid (team_id, paid_at, kind, doc_id, amount)
GROUP BY team_id, paid_at, kind, doc_id HAVING sum(amount) <> 0;
--> statement-breakpoint
DROP TABLE "repayment";
--> statement-breakpoint

-- The current time is part of the key: a change adds a row, and earlier rows stay as they were.
CALL keep_total('payment', '{team_id,paid_at,kind,doc_id}', 'sale', $$
  SELECT team_id, date_trunc('second', localtimestamp), 'sale', sale_id, rec_amt + wx_pay_amt FROM changed
$$);
--> statement-breakpoint
CALL keep_total('payment', '{team_id,paid_at,kind,doc_id}', 'charge', $$
  SELECT team_id, date_trunc('second', localtimestamp), 'charge', charge_id, rec_amt FROM changed
$$);
