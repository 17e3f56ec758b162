import { PgDialect } from 'drizzle-orm/pg-core'
import { afterAll, expect } from 'vitest'

const found = new Set<string>()

// Replaces the method by hand: `vi.restoreAllMocks()`, which many tests call, would remove a spy.
const { sqlToQuery } = PgDialect.prototype
PgDialect.prototype.sqlToQuery = function (...given) {
  const query = sqlToQuery.apply(this, given)
  if (comparesColumnWithItself(query.sql)) found.add(query.sql)
  return query
}

/** Finds `where "user_id" = "user_id"`, but allows the assignment `set "name" = "name"`. */
function comparesColumnWithItself(statement: string) {
  const comparisons = [...statement.matchAll(/(?<!\.)("\w+")\s*(?:[<>]=?|<>|=)\s*\1(?!\.)/g)]
  return comparisons.some(({ index }) => clauseAt(statement, index) !== 'set')
}

const clauseAt = (statement: string, index: number) =>
  /.*\b(set|select|from|where|when|returning)\b/is.exec(statement.slice(0, index))?.[1]?.toLowerCase()

/**
 * Fails the test file if one of its statements compares a column with itself, which is true for every row. This happens
 * because Drizzle leaves out the table's name for columns in the `sql` of a selected field.
 */
export function failOnSelfComparisons() {
  found.clear()
  afterAll(() => expect([...found], 'statements that compare a column with itself').toEqual([]))
}
