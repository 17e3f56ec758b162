CREATE TABLE "crm_total" (
	"team_id" bigint NOT NULL,
	"sales_id" bigint NOT NULL,
	"if_cus" text NOT NULL,
	"if_public" text NOT NULL,
	"list" text NOT NULL,
	"name" text NOT NULL,
	"qty" integer DEFAULT 0 NOT NULL,
	CONSTRAINT "crm_total_team_id_sales_id_if_cus_if_public_list_name_pk" PRIMARY KEY("team_id","sales_id","if_cus","if_public","list","name")
);
--> statement-breakpoint
CREATE TABLE "document_total" (
	"team_id" bigint NOT NULL,
	"kind" text NOT NULL,
	"owner_id" bigint NOT NULL,
	"qty" integer DEFAULT 0 NOT NULL,
	"amount" numeric(24, 2) DEFAULT '0' NOT NULL,
	CONSTRAINT "document_total_team_id_kind_owner_id_pk" PRIMARY KEY("team_id","kind","owner_id")
);
--> statement-breakpoint
DROP INDEX "comment_team";--> statement-breakpoint
DROP INDEX "project_task_owner";--> statement-breakpoint
CREATE INDEX "project_task_listed" ON "project_task" USING btree ("team_id","if_finish","due_date");--> statement-breakpoint
CREATE INDEX "project_task_finished" ON "project_task" USING btree ("team_id","owner_user_id","finished_at");--> statement-breakpoint
CREATE INDEX "work_report_written" ON "work_report" USING btree ("team_id","create_date");--> statement-breakpoint
CREATE INDEX "comment_team" ON "comment" USING btree ("team_id","reply_date");--> statement-breakpoint
CREATE INDEX "project_task_owner" ON "project_task" USING btree ("team_id","owner_user_id","if_finish","due_date");--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'crm_act',
  'SELECT team_id, ''crm_act'', editor_id, 1, 0 FROM changed');--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'crm_deal',
  'SELECT team_id, ''crm_deal'', sales_id, 1, amount FROM changed');--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'sale',
  'SELECT team_id, ''sale'', 0, 1, sale_amt FROM changed');--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'charge',
  'SELECT team_id, ''charge'', 0, 1, charge_amt FROM changed');--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'form_record',
  'SELECT team_id, ''form_record'', form_id, 1, 0 FROM changed');--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'stock_note',
  'SELECT team_id, ''stock_'' || direction, 0, 1, amount FROM changed');--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'flow',
  'SELECT team_id, ''flow'', applicant_id, 1, 0 FROM changed
    UNION ALL SELECT changed.team_id, ''flow_copy'', user_id, 1, 0
    FROM changed JOIN flow_copy USING (doc_id) WHERE apply_status <> ''草稿''');--> statement-breakpoint
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'flow_copy',
  'SELECT flow.team_id, ''flow_copy'', user_id, 1, 0
    FROM changed JOIN flow USING (doc_id) WHERE apply_status <> ''草稿''');--> statement-breakpoint
CALL keep_total('crm_total', '{team_id,sales_id,if_cus,if_public,list,name}', 'crm_record',
  'SELECT team_id, coalesce(sales_id, 0), if_cus, if_public, list, name, 1 FROM changed CROSS JOIN LATERAL (
    VALUES ('''', ''''), (''status'', cus_status), (''level'', level) UNION ALL SELECT ''tag'', unnest(tags)
  ) listed (list, name)');--> statement-breakpoint
INSERT INTO document_total SELECT team_id, 'crm_act', editor_id, count(*), 0 FROM crm_act GROUP BY 1, 3;--> statement-breakpoint
INSERT INTO document_total SELECT team_id, 'crm_deal', sales_id, count(*), sum(amount) FROM crm_deal GROUP BY 1, 3;--> statement-breakpoint
INSERT INTO document_total SELECT team_id, 'sale', 0, count(*), sum(sale_amt) FROM sale GROUP BY 1;--> statement-breakpoint
INSERT INTO document_total SELECT team_id, 'charge', 0, count(*), sum(charge_amt) FROM charge GROUP BY 1;--> statement-breakpoint
INSERT INTO document_total SELECT team_id, 'form_record', form_id, count(*), 0 FROM form_record GROUP BY 1, 3;--> statement-breakpoint
INSERT INTO document_total SELECT team_id, 'stock_' || direction, 0, count(*), sum(amount) FROM stock_note GROUP BY 1, 2;--> statement-breakpoint
INSERT INTO document_total SELECT team_id, 'flow', applicant_id, count(*), 0 FROM flow GROUP BY 1, 3;--> statement-breakpoint
INSERT INTO document_total
SELECT flow.team_id, 'flow_copy', user_id, count(*), 0
FROM flow JOIN flow_copy USING (doc_id) WHERE apply_status <> '草稿' GROUP BY 1, 3;--> statement-breakpoint
INSERT INTO crm_total
SELECT team_id, coalesce(sales_id, 0), if_cus, if_public, list, name, count(*)
FROM crm_record CROSS JOIN LATERAL (
  VALUES ('', ''), ('status', cus_status), ('level', level) UNION ALL SELECT 'tag', unnest(tags)
) listed (list, name)
GROUP BY 1, 2, 3, 4, 5, 6;
