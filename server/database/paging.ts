import { sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Database } from './handle'

/**
 * Condition for the rows of one page: of those that match, in this order. `limit` and `offset` on a query with joins would
 * join all rows of the earlier pages as well, only to drop them.
 */
export function isOnPage(
  db: Database,
  key: PgColumn,
  matches: SQL | undefined,
  order: readonly SQL[],
  { page, rows }: { page: number; rows: number },
): SQL {
  const keys = db
    .select({ key })
    .from(key.table)
    .where(matches)
    .orderBy(...order)
    .limit(rows)
    .offset((page - 1) * rows)
  // Planning `in (…)` together with the joins takes the database twice as long as planning an array.
  return sql`${key} = any(array(${keys}))`
}
