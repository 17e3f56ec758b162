-- The numbers of existing records: the newest one may be deleted at any time.
INSERT INTO last_number (team_id, start, counter)
SELECT team_id, form_id, max(rec_no) FROM form_record GROUP BY 1, 2;
