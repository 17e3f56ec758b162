ALTER TABLE "reminder" ADD COLUMN "first_tried_at" timestamp(0);--> statement-breakpoint
ALTER TABLE "reminder" ADD COLUMN "last_tried_at" timestamp(0);