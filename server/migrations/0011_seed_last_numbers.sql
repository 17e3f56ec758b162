-- The numbers of documents from before `last_number` was introduced: the newest one may be deleted at any time.
INSERT INTO last_number (team_id, start, counter)
SELECT team_id, left(number, 10), max(substr(number, 11)::integer) FROM (
  SELECT team_id, note_no AS number FROM stock_note
  UNION ALL SELECT team_id, sale_no FROM sale
  UNION ALL SELECT team_id, charge_no FROM charge
  UNION ALL SELECT team_id, lend_no FROM lend
) document WHERE number ~ '^[A-Z]{2}[0-9]{11,}$' GROUP BY 1, 2
ON CONFLICT (team_id, start) DO UPDATE SET counter = greatest(last_number.counter, excluded.counter);
