ALTER TABLE "sms_code" ADD COLUMN "address" text DEFAULT '' NOT NULL;--> statement-breakpoint
CREATE INDEX "sms_code_address" ON "sms_code" USING btree ("address","sent_at");