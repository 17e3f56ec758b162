CREATE TABLE "added_formula" (
	"task_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"form_id" bigint NOT NULL,
	"field_ids" jsonb NOT NULL,
	"rec_no" integer NOT NULL
);--> statement-breakpoint
-- Forms that got a formula before now: their earlier records lack its results, too.
INSERT INTO added_formula (form_id, field_ids, rec_no)
SELECT form_id, jsonb_path_query_array(field_list, '$[*] ? (@.fieldType == "公式框").fieldId'), max(rec_no)
FROM custom_form JOIN form_record USING (form_id)
WHERE field_list @> '[{"fieldType": "公式框"}]'
GROUP BY form_id, field_list;
