CREATE TABLE "crm_act" (
	"act_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"cus_id" bigint NOT NULL,
	"act_date" date NOT NULL,
	"act_type" text NOT NULL,
	"detail" text NOT NULL,
	"editor_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE INDEX "crm_act_record" ON "crm_act" USING btree ("cus_id","act_date");