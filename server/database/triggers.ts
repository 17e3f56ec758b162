import { getTableName, sql, type SQL } from 'drizzle-orm'
import type { PgTable } from 'drizzle-orm/pg-core'
import type { Database } from './handle'
import { rowsOf } from './rowsOf'

/**
 * Creates the trigger on each of these tables that lacks it, and drops it from all others. A trigger that exists stays
 * as it is, even if `create` has changed. Returns true if a table lacked it.
 */
export async function syncTriggers(
  db: Database,
  name: string,
  tables: readonly PgTable[],
  create: (table: PgTable) => SQL,
) {
  const rows = await rowsOf<{ name: string }>(
    db,
    sql`select relname as name from pg_trigger join pg_class on pg_class.oid = tgrelid where tgname = ${name}`,
  )
  const known = new Set(rows.map((row) => row.name))
  const names = new Set(tables.map(getTableName))
  for (const table of known) {
    if (!names.has(table)) await db.execute(sql`drop trigger ${sql.identifier(name)} on ${sql.identifier(table)}`)
  }
  const missing = tables.filter((table) => !known.has(getTableName(table)))
  for (const table of missing) await db.execute(create(table))
  return missing.length > 0
}
