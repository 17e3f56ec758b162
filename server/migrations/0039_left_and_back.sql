ALTER TABLE "team_member" ADD COLUMN "left_and_back" jsonb DEFAULT '[]'::jsonb NOT NULL;--> statement-breakpoint
-- Nobody knows when these left: their days with clocks are there, and no others.
UPDATE "team_member" SET "left_and_back" = jsonb_build_array("joined_at"::date) WHERE "if_value" = 'N';
