-- These functions counted a file's uses in its own team only. The server creates them anew after the migrations. As no
-- table has the trigger any more, it then recounts the uses of all files (server/database/namedFiles.ts).
DROP FUNCTION IF EXISTS count_file_names() CASCADE;--> statement-breakpoint
DROP FUNCTION IF EXISTS change_times_named(bigint, text, text);
