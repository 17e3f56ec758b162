import { sql } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Database } from './handle'
import { apprFavorForm } from '../tables/appr'
import { cabinetFavorite, cabinetLink, cabinetLog } from '../tables/filing'
import { like } from '../tables/comments'
import { crmFocus } from '../tables/crm'
import { storedFile } from '../tables/files'
import { noticeReading } from '../tables/notice'
import { reportReader } from '../tables/teams'
import { reminder } from '../tables/crmDeals'
import { acctTotal } from '../tables/totals'
import { accessLog } from '../tables/traces'
import { teamTables } from './teamTables'
import { putTrigger } from './triggers'

/**
 * Nobody changes or deletes a row that others have changed since they looked at it. Every reply tells the state of the
 * database in which it was read, and whoever then writes names the state that they have before them. The database
 * compares by itself, row by row: no endpoint can forget to. Calls that name no state are served as they come.
 *
 * A state is a snapshot, "oldest:next:still open", followed by transactions that the caller knows beside it: their own.
 */
export const outdatedCode = 'DZ001'

/** What people keep for themselves or leave in passing, and files, which are taken and dropped with what names them. */
const unwatched: readonly PgTable[] = [
  ...[storedFile, like, noticeReading, accessLog, reminder, reportReader, crmFocus, apprFavorForm],
  ...[cabinetFavorite, cabinetLog, cabinetLink],
]
/** What the books come to is decided on as a whole: it tells of vouchers that have gone, too. */
const watched = [...teamTables.map(({ table }) => table).filter((table) => !unwatched.includes(table)), acctTotal]

/** From the next start on, whatever changes in what is watched. */
export async function watchRows(db: Database) {
  await db.execute(sql.raw(refuseOutdated))
  await putTrigger(
    db,
    'refuse_outdated',
    watched,
    (table) => sql`create trigger refuse_outdated before update or delete on ${table} for each row
      when (current_setting('dizi.as_of', true) <> '') execute function refuse_outdated()`,
  )
}

/**
 * Rows bear the last 32 bits of the transaction that wrote them, which may have begun after the one that waited for it.
 * What triggers write in turn, such as totals, is nothing that anybody looks at. The lists of transactions are searched as
 * the text that they are: taking them apart for each row would cost more than all the rest.
 */
const refuseOutdated = `
  create or replace function refuse_outdated() returns trigger language plpgsql as $$
  declare
    state text[] := string_to_array(current_setting('dizi.as_of'), ':');
    now bigint := pg_current_xact_id()::text::bigint;
    writer bigint := (now >> 32 << 32) + old.xmin::text::bigint;
  begin
    if writer > now + (1::bigint << 31) then writer := writer - (1::bigint << 32); end if;
    if pg_trigger_depth() = 1
      and (writer >= state[2]::bigint or state[2]::bigint > now + 1
        or strpos(',' || state[3] || ',', ',' || writer || ',') > 0)
      and strpos(',' || coalesce(state[4], '') || ',', ',' || writer || ',') = 0
      and pg_xact_status(writer::text::xid8) = 'committed'
    then raise sqlstate '${outdatedCode}' using message = tg_table_name || ' has changed'; end if;
    return case tg_op when 'DELETE' then old else new end;
  end $$`
