CREATE TABLE "attend_clock" (
	"team_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"rec_date" date NOT NULL,
	"place" integer NOT NULL,
	"minute" integer NOT NULL,
	"due" integer,
	"clocked_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"point_type" text NOT NULL,
	"longitude" numeric(9, 6),
	"latitude" numeric(9, 6),
	"location" text DEFAULT '' NOT NULL,
	"wifi_ssid" text DEFAULT '' NOT NULL,
	"wifi_bssid" text DEFAULT '' NOT NULL,
	CONSTRAINT "attend_clock_team_id_user_id_rec_date_place_pk" PRIMARY KEY("team_id","user_id","rec_date","place")
);
--> statement-breakpoint
CREATE TABLE "attend_leave_day" (
	"team_id" bigint NOT NULL,
	"year" integer NOT NULL,
	"day" text NOT NULL,
	CONSTRAINT "attend_leave_day_team_id_year_pk" PRIMARY KEY("team_id","year")
);
--> statement-breakpoint
ALTER TABLE "team" ADD COLUMN "gps_list" jsonb DEFAULT '[]'::jsonb NOT NULL;--> statement-breakpoint
CREATE INDEX "attend_clock_day" ON "attend_clock" USING btree ("team_id","rec_date");