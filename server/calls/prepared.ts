import type { Database } from '../database'

/**
 * Returns a function that gives the query for a database handle; the caller executes it. The SQL of a frequent query is
 * built only once for each handle. A transaction has a handle of its own, and builds it again.
 */
export function preparedQuery<Query>(build: (db: Database) => Query) {
  const ready = new WeakMap<Database, Query>()
  return (db: Database) => {
    const query = ready.get(db) ?? build(db)
    ready.set(db, query)
    return query
  }
}
