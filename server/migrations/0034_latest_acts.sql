CREATE TABLE "crm_latest_act" (
	"cus_id" bigint PRIMARY KEY NOT NULL,
	"team_id" bigint NOT NULL,
	"last_act_type" text DEFAULT '' NOT NULL,
	"last_act_date" date,
	"last_act_detail" text DEFAULT '' NOT NULL
);
--> statement-breakpoint
DROP INDEX "crm_record_followed";--> statement-breakpoint
CREATE INDEX "crm_latest_act_date" ON "crm_latest_act" USING btree ("team_id","last_act_date" NULLS FIRST,"cus_id");--> statement-breakpoint
ALTER TABLE "crm_record" DROP COLUMN "moved_on";--> statement-breakpoint
ALTER TABLE "crm_record" DROP COLUMN "last_act_type";--> statement-breakpoint
ALTER TABLE "crm_record" DROP COLUMN "last_act_date";--> statement-breakpoint
ALTER TABLE "crm_record" DROP COLUMN "last_act_detail";--> statement-breakpoint
ALTER TABLE "custom_form" DROP COLUMN "last_rec_no";--> statement-breakpoint
CREATE FUNCTION note_record() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
  INSERT INTO crm_latest_act (cus_id, team_id) SELECT cus_id, team_id FROM changed;
  RETURN NULL;
END $$;--> statement-breakpoint
CREATE FUNCTION forget_record() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
  DELETE FROM crm_latest_act USING changed WHERE crm_latest_act.cus_id = changed.cus_id;
  RETURN NULL;
END $$;--> statement-breakpoint
CREATE FUNCTION note_latest_act() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN
  UPDATE crm_latest_act SET last_act_type = coalesce(act.act_type, ''), last_act_date = act.act_date,
    last_act_detail = coalesce(act.detail, '')
  FROM (SELECT DISTINCT cus_id FROM changed) changed LEFT JOIN LATERAL (
    SELECT act_type, act_date, detail FROM crm_act WHERE crm_act.cus_id = changed.cus_id
    ORDER BY act_date DESC, act_id DESC LIMIT 1) act ON true
  WHERE crm_latest_act.cus_id = changed.cus_id;
  RETURN NULL;
END $$;--> statement-breakpoint
CREATE TRIGGER note_record AFTER INSERT ON crm_record REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION note_record();--> statement-breakpoint
CREATE TRIGGER forget_record AFTER DELETE ON crm_record REFERENCING OLD TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION forget_record();--> statement-breakpoint
CREATE TRIGGER note_act AFTER INSERT ON crm_act REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION note_latest_act();--> statement-breakpoint
CREATE TRIGGER change_act AFTER UPDATE ON crm_act REFERENCING NEW TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION note_latest_act();--> statement-breakpoint
CREATE TRIGGER forget_act AFTER DELETE ON crm_act REFERENCING OLD TABLE AS changed
  FOR EACH STATEMENT EXECUTE FUNCTION note_latest_act();--> statement-breakpoint
INSERT INTO crm_latest_act
SELECT DISTINCT ON (cus_id) cus_id, record.team_id, coalesce(act_type, ''), act_date, coalesce(act.detail, '')
FROM crm_record record LEFT JOIN crm_act act USING (cus_id)
ORDER BY cus_id, act_date DESC, act_id DESC;
