ALTER TABLE "appr_apply" ADD COLUMN "option_version_id" bigint;--> statement-breakpoint
ALTER TABLE "appr_form_version" ADD COLUMN "renamed_options" jsonb DEFAULT '[]'::jsonb NOT NULL;