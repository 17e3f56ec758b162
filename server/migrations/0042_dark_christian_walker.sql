ALTER TABLE "crm_deal_line" ALTER COLUMN "qty" SET DATA TYPE numeric(16, 2);--> statement-breakpoint
ALTER TABLE "crm_deal_line" ALTER COLUMN "price" SET DATA TYPE numeric(16, 2);--> statement-breakpoint
ALTER TABLE "crm_record" ADD COLUMN "inviter_id" bigint;--> statement-breakpoint
ALTER TABLE "crm_record" ADD COLUMN "lead_creator_id" bigint;--> statement-breakpoint
CREATE INDEX "crm_record_entered" ON "crm_record" USING btree ("team_id","create_date");--> statement-breakpoint
CREATE INDEX "crm_record_entered_as_lead" ON "crm_record" USING btree ("team_id","lead_date") WHERE "crm_record"."lead_date" is not null;