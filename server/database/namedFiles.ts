import { sql } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Database } from './handle'
import { cabinetFavorite, cabinetLink, cabinetLog } from '../tables/filing'
import { storedFile } from '../tables/files'
import { accessLog } from '../tables/traces'
import { teamTables } from './teamTables'
import { syncTriggers } from './triggers'

/** Tables whose rows don't keep a file available, even if they contain its id. */
const ignored: readonly PgTable[] = [storedFile, accessLog, cabinetFavorite, cabinetLog, cabinetLink]
const naming = teamTables.map(({ table }) => table).filter((table) => !ignored.includes(table))

/**
 * Creates the triggers that count in `times_named` how often a file's id occurs in the rows of all teams: a text may be
 * copied into another team. Once no row contains it, the file is no longer served, unless its own team attaches it again
 * (server/domain/files.ts). Returns true if a table has just got its trigger: its existing rows must still be counted.
 */
export async function createFileTriggers(db: Database) {
  await db.execute(dropOldTriggers)
  for (const definition of functions) await db.execute(sql.raw(definition))
  await syncTriggers(
    db,
    'close_file',
    [storedFile],
    (table) => sql`create constraint trigger close_file after update on ${table} deferrable initially deferred
      for each row when (old.times_named > 0 and new.times_named = 0) execute function close_file()`,
  )
  return syncTriggers(
    db,
    'count_file_names',
    naming,
    (table) => sql`create trigger count_file_names after insert or update or delete on ${table} for each row
      execute function count_file_names()`,
  )
}

const namesIn = (content: string) => `regexp_matches(${content}, '([0-9a-f]{32}([.][0-9a-z]+)?)', 'g')`

/**
 * Older versions of the server counted a file's uses in its own team only. If one of them has run on this database, its
 * triggers must go: all uses are then counted anew.
 */
const dropOldTriggers = sql`do $$ begin
  if to_regprocedure('change_times_named(bigint, text, text)') is not null then
    drop function change_times_named(bigint, text, text);
    drop function count_file_names() cascade;
  end if;
end $$`

const functions = [
  // A connection keeps its query plans while tables grow. Without the `enable_…` settings, it could go on reading whole
  // tables, as it did when they were small.
  `create or replace function change_times_named(former text, content text) returns void language plpgsql
  set enable_seqscan = off set enable_hashjoin = off set enable_mergejoin = off as $$ begin
    update stored_file set times_named = times_named + change
    from (
      select file, sum(times) as change
      from (select (${namesIn('former')})[1], -1 union all select (${namesIn('content')})[1], 1) named (file, times)
      group by file having sum(times) <> 0
    ) changed
    where file_id = file;
  end $$`,

  // Skips rows without anything like a file's id: applying the `enable_…` settings of `change_times_named` takes time.
  `create or replace function count_file_names() returns trigger language plpgsql as $$ begin
    if concat(old::text, ' ', new::text) ~ '[0-9a-f]{32}' then
      perform change_times_named(old::text, new::text);
    end if;
    return null;
  end $$`,

  // Marks a file as dropped when no row contains its id any more. Runs only at the end of the transaction: saving a
  // document deletes its lines, which may contain the id, and inserts them again.
  `create or replace function close_file() returns trigger language plpgsql as $$ begin
    update stored_file set dropped_at = localtimestamp where file_id = new.file_id and times_named = 0;
    return null;
  end $$`,
]

/** Query that counts how often each file's id occurs in all rows. The column `times_named` must equal it. */
export const fileUseCounts = sql`
  select file_id, count(*) as times_named from stored_file join (${sql.join(
    naming.map(
      (table) => sql`select found_file[1] as file_id from ${table} kept, ${sql.raw(namesIn('kept::text'))} found_file`,
    ),
    sql` union all `,
  )}) named using (file_id) group by file_id`
