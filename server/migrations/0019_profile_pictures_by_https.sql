-- The phone app can't show WeChat's pictures by the http addresses that were stored. Pictures that people have uploaded
-- keep their address: it begins like that of the bucket.
UPDATE account
SET avatar_url = replace(avatar_url, 'http://', 'https://'), small_avatar_url = replace(small_avatar_url, 'http://', 'https://')
WHERE avatar_url LIKE 'http://%' AND avatar_url !~ '/0/[0-9a-f]{32}[.]jpg$';
