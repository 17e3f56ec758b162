import { sql } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Database } from './handle'
import { apprFavorForm } from '../tables/appr'
import { cabinetFavorite, cabinetLink, cabinetLog } from '../tables/filing'
import { like } from '../tables/comments'
import { crmFocus } from '../tables/crm'
import { storedFile } from '../tables/files'
import { noticeReading } from '../tables/notice'
import { lastNumber } from '../tables/numbering'
import { reportReader } from '../tables/teams'
import { reminder } from '../tables/crmDeals'
import { acctTotal } from '../tables/totals'
import { accessLog } from '../tables/traces'
import { teamTables } from './teamTables'
import { syncTriggers } from './triggers'

/**
 * Error code of the trigger that refuses to change a row if others have written it since the caller loaded it; see
 * server/README.md, "Optimistic locking".
 */
export const outdatedCode = 'DZ001'

/**
 * Tables that aren't checked for conflicting changes: people's own likes, favorites and reminders, records of who has
 * read something, numbers given to documents, and files, which change together with the rows that contain their ids.
 */
const unwatched: readonly PgTable[] = [
  ...[storedFile, like, noticeReading, accessLog, reminder, reportReader, crmFocus, apprFavorForm],
  ...[cabinetFavorite, cabinetLog, cabinetLink, lastNumber],
]
/**
 * Tables in which the trigger checks each change. `acctTotal` is among them because closing a month depends on all
 * vouchers, and a deleted voucher has left no row to check.
 */
const watched = [...teamTables.map(({ table }) => table).filter((table) => !unwatched.includes(table)), acctTotal]

/**
 * Creates the trigger that refuses to change or delete a row if others have changed it since the caller loaded it. Runs
 * at every start, so that changes to the list `watched` take effect.
 */
export async function createOutdatedTriggers(db: Database) {
  await db.execute(sql.raw(refuseOutdated))
  await syncTriggers(
    db,
    'refuse_outdated',
    watched,
    (table) => sql`create trigger refuse_outdated before update or delete on ${table} for each row
      when (current_setting('dizi.as_of', true) <> '') execute function refuse_outdated()`,
  )
}

/**
 * `dizi.as_of` is the state of the database that the caller has seen. "750:755:750,753:760": transactions 750, 753 and
 * all from 755 on hadn't ended yet, and 760 is the caller's own.
 *
 * `writer` is the id of the transaction that last wrote the row. The row stores only the lower half of this id, as
 * `xmin`. Changes by other triggers, such as to totals, aren't checked. `strpos` searches the lists of ids in the
 * caller's state as text, because splitting them for each row would be much slower.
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
