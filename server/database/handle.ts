import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core'

/** The handle that endpoints and helpers are given: the open transaction, when there is one. */
export type Database = PgDatabase<PgQueryResultHKT, Record<string, never>>

export interface OpenDatabase {
  db: Database
  close(): Promise<void>
}

export const casing = 'snake_case'

/**
 * By itself the database takes rows here and there for as slow as on a turning disk, and reads all the lines that a
 * company ever wrote rather than those of a month.
 */
export const randomPageCost = 1.1
