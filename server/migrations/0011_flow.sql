CREATE TABLE "flow" (
	"doc_id" bigint PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"applicant_id" bigint NOT NULL,
	"apply_status" text DEFAULT '草稿' NOT NULL,
	"step_id" bigint,
	"applied_at" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "flow_copy" (
	"doc_id" bigint NOT NULL,
	"user_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"position" integer NOT NULL,
	CONSTRAINT "flow_copy_doc_id_user_id_pk" PRIMARY KEY("doc_id","user_id")
);
--> statement-breakpoint
CREATE TABLE "flow_step" (
	"step_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"doc_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"approver_id" bigint NOT NULL,
	"step_name" text NOT NULL,
	"result" text,
	"remark" text DEFAULT '' NOT NULL,
	"sign_file_id" text DEFAULT '' NOT NULL,
	"opened_at" timestamp(0),
	"acted_at" timestamp(0),
	"if_former" text DEFAULT 'N' NOT NULL
);
--> statement-breakpoint
ALTER TABLE "comment" ADD COLUMN "if_sys" text DEFAULT 'N' NOT NULL;--> statement-breakpoint
CREATE INDEX "flow_team" ON "flow" USING btree ("team_id","applied_at");--> statement-breakpoint
CREATE INDEX "flow_applicant" ON "flow" USING btree ("applicant_id","applied_at");--> statement-breakpoint
CREATE INDEX "flow_step_open" ON "flow" USING btree ("step_id");--> statement-breakpoint
CREATE INDEX "flow_copy_user" ON "flow_copy" USING btree ("user_id");--> statement-breakpoint
CREATE INDEX "flow_copy_team" ON "flow_copy" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "flow_step_doc" ON "flow_step" USING btree ("doc_id","position");--> statement-breakpoint
CREATE INDEX "flow_step_approver" ON "flow_step" USING btree ("approver_id","acted_at");--> statement-breakpoint
CREATE INDEX "flow_step_team" ON "flow_step" USING btree ("team_id","acted_at");