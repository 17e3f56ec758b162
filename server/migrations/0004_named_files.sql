DROP INDEX "stored_file_dropped";--> statement-breakpoint
ALTER TABLE "stored_file" ADD COLUMN "times_named" integer DEFAULT 0 NOT NULL;--> statement-breakpoint
CREATE INDEX "stored_file_unnamed" ON "stored_file" USING btree ("signed_at") WHERE times_named = 0;--> statement-breakpoint
ALTER TABLE "stored_file" DROP COLUMN "needed_at";