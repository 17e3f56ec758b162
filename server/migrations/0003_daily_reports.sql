CREATE TABLE "report_reader" (
	"team_id" bigint NOT NULL,
	"user_id" bigint DEFAULT '0' NOT NULL,
	"reported_until" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "report_reader_team_id_user_id_pk" PRIMARY KEY("team_id","user_id")
);
--> statement-breakpoint
INSERT INTO "report_reader" ("team_id", "reported_until")
SELECT "team_id", coalesce("reported_on" + time '20:00', localtimestamp) FROM "team"
WHERE "settings" ->> 'ifEnablePushDailyReport' = 'Y';--> statement-breakpoint
INSERT INTO "report_reader" ("team_id", "user_id", "reported_until")
SELECT "team_id", "user_id", coalesce("reported_on" + time '20:00', localtimestamp)
FROM "team_member" JOIN "team" USING ("team_id") WHERE "if_subscribe_report" = 'Y';--> statement-breakpoint
ALTER TABLE "team" DROP COLUMN "reported_on";--> statement-breakpoint
ALTER TABLE "crm_deal" ADD COLUMN "create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL;--> statement-breakpoint
UPDATE "crm_deal" SET "create_date" = "rec_date";--> statement-breakpoint
ALTER TABLE "repayment" RENAME COLUMN "repaid_on" TO "create_date";--> statement-breakpoint
ALTER TABLE "repayment" ALTER COLUMN "create_date" TYPE timestamp(0);--> statement-breakpoint
ALTER TABLE "repayment" ALTER COLUMN "create_date" SET DEFAULT date_trunc('second', localtimestamp);
