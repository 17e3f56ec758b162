ALTER TABLE "dictionary_entry" ADD COLUMN "details" jsonb DEFAULT '{}'::jsonb NOT NULL;--> statement-breakpoint
UPDATE "dictionary_entry" SET "details" = jsonb_build_object('inOut', "is_in_out") WHERE "is_in_out" <> '';--> statement-breakpoint
ALTER TABLE "dictionary_entry" DROP COLUMN "is_in_out";