ALTER TABLE "stored_file" ADD COLUMN "needed_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL;--> statement-breakpoint
ALTER TABLE "stored_file" ADD COLUMN "dropped_at" timestamp(0);--> statement-breakpoint
CREATE INDEX "attachment_file" ON "attachment" USING btree ("file_id");--> statement-breakpoint
CREATE INDEX "stored_file_dropped" ON "stored_file" USING btree ("dropped_at","needed_at");