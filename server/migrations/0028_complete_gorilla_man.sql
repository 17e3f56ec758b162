CREATE TABLE "flower" (
	"star_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"sender_id" bigint NOT NULL,
	"receiver_id" bigint NOT NULL,
	"reason" text NOT NULL,
	"if_real_name" text DEFAULT 'Y' NOT NULL,
	"send_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE INDEX "flower_date" ON "flower" USING btree ("team_id","send_date");--> statement-breakpoint
CREATE INDEX "flower_receiver" ON "flower" USING btree ("team_id","receiver_id","send_date");--> statement-breakpoint
CREATE INDEX "flower_sender" ON "flower" USING btree ("team_id","sender_id","send_date");