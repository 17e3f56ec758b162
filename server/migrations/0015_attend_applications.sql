CREATE TABLE "attend_buka" (
	"buka_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"buka_type" text NOT NULL,
	"start_date" date NOT NULL,
	"start_place" integer NOT NULL,
	"end_date" date NOT NULL,
	"end_place" integer NOT NULL,
	"remark" text DEFAULT '' NOT NULL
);
--> statement-breakpoint
CREATE INDEX "attend_buka_days" ON "attend_buka" USING btree ("team_id","end_date");