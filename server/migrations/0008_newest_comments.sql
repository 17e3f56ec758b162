DROP INDEX "comment_document";--> statement-breakpoint
CREATE INDEX "comment_document" ON "comment" USING btree ("doc_id","reply_id");