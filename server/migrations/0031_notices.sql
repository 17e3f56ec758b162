DROP INDEX "notice_team";--> statement-breakpoint
ALTER TABLE "notice" ALTER COLUMN "notice_id" DROP DEFAULT;--> statement-breakpoint
ALTER TABLE "notice" ADD COLUMN "link_form_id" bigint;--> statement-breakpoint
CREATE INDEX "notice_team" ON "notice" USING btree ("team_id","if_top","create_date","notice_id");