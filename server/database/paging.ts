import { sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { Database } from './handle'

export interface Paging {
  page: number
  rows: number
}

/**
 * Condition for the rows of one page, for queries with joins. `matches` and `order` may only use columns of the key's
 * own table. With `limit` and `offset` instead, the database would also join all rows of the earlier pages, only to
 * drop them.
 */
export function isOnPage(
  db: Database,
  key: PgColumn,
  matches: SQL | undefined,
  order: readonly SQL[],
  { page, rows }: Paging,
): SQL {
  const keys = db
    .select({ key })
    .from(key.table)
    .where(matches)
    .orderBy(...order)
    .limit(rows)
    .offset((page - 1) * rows)
  // PostgreSQL takes twice as long to plan the whole query with `in (…)`.
  return sql`${key} = any(array(${keys}))`
}
