import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core'

/** The database as endpoints and helpers get it: the open transaction, if there is one. */
export type Database = PgDatabase<PgQueryResultHKT, Record<string, never>>

export interface OpenDatabase {
  db: Database
  close(): Promise<void>
}

export const casing = 'snake_case'

/**
 * PostgreSQL's estimate of what it costs to read a row by an index. The default is meant for hard disks: with it, a
 * query for one month would read all rows that a company has ever saved, instead of using the index.
 */
export const randomPageCost = 1.1
