-- Values the stock at the end of a day. `before` is the previous day on which these goods moved; it is null for the first
-- one. What comes in counts before what leaves.
CREATE OR REPLACE FUNCTION value_next_day(before stock_day, today stock_day) RETURNS stock_day LANGUAGE plpgsql IMMUTABLE AS $$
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
  today.price := CASE
    -- Rounds up, to 30 decimals. If 10.01 / 6 were rounded down, three pieces would be worth 5.00 instead of 5.01.
    WHEN today.in_qty > 0 THEN ceil(round(paid, 30) * 1e30 / available) * 1e-30
    ELSE before.price
  END;
  today.value := coalesce(round(CASE
    -- PostgreSQL divides to as many decimals as the dividend has.
    WHEN missing < 0 THEN round(was_worth, 40) * missing / had - greatest(today.out_qty, 0) * today.price
    ELSE today.qty * today.price
  END, 2), 0);
  today.cost := was_worth + today.in_amount - today.value;
  RETURN today;
END $$;
--> statement-breakpoint

-- Clearing the value of the first day makes the trigger `value_stock` value all later days, too.
UPDATE stock_day SET value = NULL
WHERE (team_id, prod_id, day) IN (SELECT team_id, prod_id, min(day) FROM stock_day GROUP BY team_id, prod_id);
