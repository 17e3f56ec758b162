-- Removes the server's name from the stored addresses of its own pictures; see `pictureAddress` in
-- server/database/columns.ts.
UPDATE account SET
  avatar_url = regexp_replace(avatar_url, '^https?://[^/]+', ''),
  small_avatar_url = regexp_replace(small_avatar_url, '^https?://[^/]+', '')
WHERE avatar_url ~ '^https?://[^/]+/files/0/[0-9a-f]{32}[.]jpg$';--> statement-breakpoint

-- Texts may also show pictures from other servers like this one: only change addresses of files that are stored here.
CREATE FUNCTION pg_temp.without_server(html text) RETURNS text LANGUAGE plpgsql AS $$
DECLARE found text[];
BEGIN
  FOR found IN
    SELECT DISTINCT picture FROM regexp_matches(html, '(="https?://[^/"]+)(/files/\d+/([0-9a-f]{32}[.0-9a-z]*))', 'g') picture
  LOOP
    IF EXISTS (SELECT FROM stored_file WHERE file_id = found[3]) THEN
      html := replace(html, found[1] || found[2], '="' || found[2]);
    END IF;
  END LOOP;
  RETURN html;
END $$;--> statement-breakpoint
UPDATE notice SET detail = pg_temp.without_server(detail) WHERE detail LIKE '%="http%/files/%';--> statement-breakpoint
UPDATE goods SET detail = pg_temp.without_server(detail) WHERE detail LIKE '%="http%/files/%';
