-- Object storage takes "@!wh200" for a part of the file's name. Its thumbnails have another ending; see
-- `thumbnailAddress` in rules/files.ts.
UPDATE account SET small_avatar_url = avatar_url || '?x-oss-process=style/wh200'
WHERE avatar_url ~ '^https?://[^/]+/0/[0-9a-f]{32}[.]jpg$' AND small_avatar_url = avatar_url || '@!wh200';
