DROP INDEX "stored_file_dropped";--> statement-breakpoint
ALTER TABLE "stored_file" ADD COLUMN "times_named" integer DEFAULT 0 NOT NULL;--> statement-breakpoint
CREATE INDEX "stored_file_unnamed" ON "stored_file" USING btree ("signed_at") WHERE times_named = 0;--> statement-breakpoint
ALTER TABLE "stored_file" DROP COLUMN "needed_at";--> statement-breakpoint

-- What all quotations come to.
CALL keep_total('document_total', '{team_id,kind,owner_id}', 'quotation',
  $$ SELECT team_id, 'quotation', 0, 1, tax_amt FROM changed $$);
