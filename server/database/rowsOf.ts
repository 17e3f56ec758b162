import type { SQL } from 'drizzle-orm'
import type { Database } from './handle'

/** Runs a statement written in SQL, and returns its rows. Drizzle doesn't know their type. */
export const rowsOf = async <Row = Record<string, string>>(db: Database, query: SQL) =>
  ((await db.execute(query)) as unknown as { rows: Row[] }).rows
