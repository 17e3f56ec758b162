import type { Database } from '../database'

/**
 * A query that every call makes: its SQL is put together once for the server. Transactions are handles of their own
 * and put it together anew.
 */
export function prepared<Query>(build: (db: Database) => Query) {
  const ready = new WeakMap<Database, Query>()
  return (db: Database) => {
    const query = ready.get(db) ?? build(db)
    ready.set(db, query)
    return query
  }
}
