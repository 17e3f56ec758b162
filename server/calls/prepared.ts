import type { Database } from '../database'

/**
 * Builds the SQL of a frequent query only once for each database handle. A transaction has a handle of its own, and
 * builds it again.
 */
export function preparedQuery<Query>(build: (db: Database) => Query) {
  const ready = new WeakMap<Database, Query>()
  return (db: Database) => {
    const query = ready.get(db) ?? build(db)
    ready.set(db, query)
    return query
  }
}
