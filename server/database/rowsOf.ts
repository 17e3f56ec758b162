import type { SQL } from 'drizzle-orm'
import type { Database } from './handle'

/** What a statement of one's own finds; the library knows its rows only when it has written the statement itself. */
export const rowsOf = async <Row = Record<string, string>>(db: Database, query: SQL) =>
  ((await db.execute(query)) as unknown as { rows: Row[] }).rows
