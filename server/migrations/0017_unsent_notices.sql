CREATE TABLE "unsent_notice" (
	"notice_id" uuid PRIMARY KEY DEFAULT gen_random_uuid() NOT NULL,
	"user_ids" jsonb NOT NULL,
	"text" text NOT NULL,
	"page" text NOT NULL,
	"created_at" timestamp with time zone DEFAULT now() NOT NULL,
	"next_try_at" timestamp with time zone DEFAULT now() NOT NULL,
	"unanswered" integer DEFAULT 0 NOT NULL
);
--> statement-breakpoint
CREATE INDEX "unsent_notice_next" ON "unsent_notice" USING btree ("next_try_at");--> statement-breakpoint
ALTER TABLE "reminder" DROP COLUMN "first_tried_at";--> statement-breakpoint
ALTER TABLE "reminder" DROP COLUMN "last_tried_at";