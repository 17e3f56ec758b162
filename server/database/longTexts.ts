import { and, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { setImmediate } from 'node:timers/promises'
import type { Database } from './handle'
import { contains, isAmong } from './sqlText'

const rowsAtOnce = 20_000
/** Up to this number, rows are quicker to find again by their keys than by their texts. */
const fewRows = 1000
/**
 * Time limits, in milliseconds, for the first query of a search and for each further one. Most searches need only the
 * first. Further ones are shorter, so that other calls needn't wait long for their turn.
 */
const [atFirst, later] = [80, 20]

/** Longest search term, in characters, that is quick to find even in texts like "aaaa…". */
const quickTerm = 10
/** Longest text, in bytes, in which any search term is quick to find. */
const quickText = 500

/**
 * Returns a condition for the rows of `among` in which one of the texts contains `part`. PostgreSQL may compare every
 * character of a text with the whole term, so long terms need `searchLongTexts` in long texts. Elsewhere, it would only
 * make the search slower.
 */
export async function rowsContaining(
  db: Database,
  key: PgColumn,
  among: SQL,
  part: string | undefined,
  ...texts: SQLWrapper[]
): Promise<SQL> {
  if (!part) return among
  const matches = contains(part, ...texts)!
  if (part.length <= quickTerm) return and(among, matches)!
  const isLong = or(...texts.map((text) => sql`octet_length(${text}) > ${quickText}::int`))!
  const longRows = await searchLongTexts(db, key, and(among, isLong)!, matches)
  return and(among, or(and(sql`(${isLong}) is not true`, matches), longRows))!
}

/**
 * Returns a condition for the rows whose long texts match. Searches them in several short queries, so that other calls
 * needn't wait. `among` selects the rows to search, and `key` is their primary key.
 */
export async function searchLongTexts(db: Database, key: PgColumn, among: SQL, matches: SQL): Promise<SQL> {
  /**
   * Returns the keys of the matching rows (`found`), and of those that it had no time to search (`unseen`). It searches
   * the row `first` even if the time is already up: otherwise, a search on a slow machine might never end.
   */
  async function look(milliseconds: number, wanted: SQL, first = '0') {
    const isInTime = sql`clock_timestamp() < statement_timestamp() + ${milliseconds}::int * interval '1 millisecond'`
    const isMatch = sql`case when ${key} = ${first} or ${isInTime} then coalesce(${matches}, false) end`
    const looked = db
      .select({ key: sql`${key}::text`.as('key'), isMatch: isMatch.as('is_match') })
      .from(key.table)
      .where(wanted)
      .as('looked')
    const keysOf = (those: SQL) =>
      sql`string_agg(${looked.key}, ',') filter (where ${looked.isMatch} ${those})`.mapWith((keys: string) =>
        keys.split(','),
      )
    const [{ found, unseen } = {}] = await db
      .select({ found: keysOf(sql`is true`), unseen: keysOf(sql`is null`) })
      .from(looked)
    return { found: found ?? [], unseen: unseen ?? [] }
  }

  const { found, unseen } = await look(atFirst, among)
  if (!unseen.length && found.length > fewRows) return and(among, matches)!
  for (let waiting = unseen; waiting.length;) {
    await setImmediate()
    const next = await look(later, isAmong(key, waiting.slice(0, rowsAtOnce)), waiting[0])
    found.push(...next.found)
    waiting = [...next.unseen, ...waiting.slice(rowsAtOnce)]
  }
  return isAmong(key, found)
}
