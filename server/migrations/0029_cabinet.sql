CREATE TABLE "cabinet_favorite" (
	"user_id" bigint NOT NULL,
	"file_id" text NOT NULL,
	"team_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	CONSTRAINT "cabinet_favorite_user_id_file_id_pk" PRIMARY KEY("user_id","file_id")
);
--> statement-breakpoint
CREATE TABLE "cabinet_item" (
	"item_id" text PRIMARY KEY DEFAULT nextval('record_ids')::text NOT NULL,
	"team_id" bigint NOT NULL,
	"kind" text NOT NULL,
	"item_name" text NOT NULL,
	"root_id" text NOT NULL,
	"parent_id" text NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "cabinet_link" (
	"link_id" text PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"file_id" text NOT NULL,
	"user_id" bigint NOT NULL,
	"password_hash" text DEFAULT '' NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "cabinet_log" (
	"log_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"file_id" text NOT NULL,
	"user_id" bigint,
	"act_type" text NOT NULL,
	"act_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "cabinet_root" (
	"root_id" text PRIMARY KEY DEFAULT nextval('record_ids')::text NOT NULL,
	"team_id" bigint NOT NULL,
	"root_name" text NOT NULL,
	"root_type" text NOT NULL,
	"owner_id" bigint NOT NULL,
	"reader_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"editor_ids" jsonb DEFAULT '[]'::jsonb NOT NULL,
	"notice_after_upload" text DEFAULT '' NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE INDEX "cabinet_favorite_file" ON "cabinet_favorite" USING btree ("file_id");--> statement-breakpoint
CREATE INDEX "cabinet_favorite_team" ON "cabinet_favorite" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "cabinet_item_parent" ON "cabinet_item" USING btree ("parent_id");--> statement-breakpoint
CREATE INDEX "cabinet_item_root" ON "cabinet_item" USING btree ("root_id");--> statement-breakpoint
CREATE INDEX "cabinet_item_team" ON "cabinet_item" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "cabinet_link_file" ON "cabinet_link" USING btree ("file_id");--> statement-breakpoint
CREATE INDEX "cabinet_link_team" ON "cabinet_link" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "cabinet_log_file" ON "cabinet_log" USING btree ("file_id","log_id");--> statement-breakpoint
CREATE INDEX "cabinet_log_team" ON "cabinet_log" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "cabinet_root_team" ON "cabinet_root" USING btree ("team_id");