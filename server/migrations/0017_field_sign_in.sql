CREATE TABLE "outsign" (
	"sign_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"signer_id" bigint NOT NULL,
	"sign_datetime" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"location" text NOT NULL,
	"gps_jd" text NOT NULL,
	"gps_wd" text NOT NULL,
	"detail" text NOT NULL
);
--> statement-breakpoint
CREATE INDEX "outsign_time" ON "outsign" USING btree ("team_id","sign_datetime");--> statement-breakpoint
CREATE INDEX "outsign_signer" ON "outsign" USING btree ("team_id","signer_id","sign_datetime");