CREATE TABLE "goods" (
	"prod_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"code" text DEFAULT '' NOT NULL,
	"prod_name" text NOT NULL,
	"prod_spec" text DEFAULT '' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	"unit" text DEFAULT '' NOT NULL,
	"cat_id" bigint,
	"if_goods" text DEFAULT 'Y' NOT NULL,
	"prod_type" text DEFAULT 'ALL' NOT NULL,
	"std_price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"in_price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"out_price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"init_qty" numeric(16, 4) DEFAULT '0' NOT NULL,
	"init_price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"low_qty" numeric(16, 4),
	"high_qty" numeric(16, 4),
	"img_file_id" text DEFAULT '' NOT NULL,
	"detail" text DEFAULT '' NOT NULL,
	"if_top" text DEFAULT 'N' NOT NULL,
	"if_value" text DEFAULT 'Y' NOT NULL,
	"if_sale" text DEFAULT 'Y' NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL
);
--> statement-breakpoint
CREATE TABLE "goods_category" (
	"cat_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"p_id" bigint,
	"cat_name" text NOT NULL,
	"sort" integer DEFAULT 0 NOT NULL
);
--> statement-breakpoint
CREATE TABLE "goods_level_price" (
	"prod_id" bigint NOT NULL,
	"level_id" bigint NOT NULL,
	"team_id" bigint NOT NULL,
	"price" numeric(16, 4) NOT NULL,
	CONSTRAINT "goods_level_price_prod_id_level_id_pk" PRIMARY KEY("prod_id","level_id")
);
--> statement-breakpoint
CREATE TABLE "partner" (
	"ref_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"ref_name" text NOT NULL,
	"mobile" text DEFAULT '' NOT NULL,
	"tel" text DEFAULT '' NOT NULL,
	"remark" text DEFAULT '' NOT NULL
);
--> statement-breakpoint
CREATE TABLE "stock_note" (
	"note_id" bigint PRIMARY KEY DEFAULT nextval('record_ids') NOT NULL,
	"team_id" bigint NOT NULL,
	"direction" text NOT NULL,
	"note_no" text NOT NULL,
	"note_date" date NOT NULL,
	"note_type" text DEFAULT '' NOT NULL,
	"ref_id" bigint,
	"remark" text DEFAULT '' NOT NULL,
	"guid" text NOT NULL,
	"creator_id" bigint NOT NULL,
	"create_date" timestamp(0) DEFAULT date_trunc('second', localtimestamp) NOT NULL,
	"editor_id" bigint,
	"edit_date" timestamp(0)
);
--> statement-breakpoint
CREATE TABLE "stock_note_line" (
	"note_id" bigint NOT NULL,
	"position" integer NOT NULL,
	"team_id" bigint NOT NULL,
	"prod_id" bigint NOT NULL,
	"qty" numeric(16, 4) NOT NULL,
	"price" numeric(16, 4) DEFAULT '0' NOT NULL,
	"remark" text DEFAULT '' NOT NULL,
	CONSTRAINT "stock_note_line_note_id_position_pk" PRIMARY KEY("note_id","position")
);
--> statement-breakpoint
CREATE INDEX "goods_name" ON "goods" USING btree ("team_id","prod_name","prod_id");--> statement-breakpoint
CREATE INDEX "goods_of_category" ON "goods" USING btree ("cat_id");--> statement-breakpoint
CREATE UNIQUE INDEX "goods_code" ON "goods" USING btree ("team_id","code") WHERE "goods"."code" <> '';--> statement-breakpoint
CREATE INDEX "goods_category_team" ON "goods_category" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "goods_level_price_team" ON "goods_level_price" USING btree ("team_id");--> statement-breakpoint
CREATE INDEX "partner_team" ON "partner" USING btree ("team_id","ref_name");--> statement-breakpoint
CREATE INDEX "stock_note_date" ON "stock_note" USING btree ("team_id","direction","note_date","note_id");--> statement-breakpoint
CREATE UNIQUE INDEX "stock_note_number" ON "stock_note" USING btree ("team_id","direction","note_no");--> statement-breakpoint
CREATE UNIQUE INDEX "stock_note_guid" ON "stock_note" USING btree ("guid");--> statement-breakpoint
CREATE INDEX "stock_note_partner" ON "stock_note" USING btree ("ref_id");--> statement-breakpoint
CREATE INDEX "stock_note_line_goods" ON "stock_note_line" USING btree ("team_id","prod_id");