import { and, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { setImmediate } from 'node:timers/promises'
import type { Database } from './handle'

const rowsAtOnce = 20_000
/** For how many milliseconds a query may look: most searches end with the first. Others wait for several of the rest. */
const [atFirst, later] = [80, 20]

/**
 * The rows `among` these that match, for conditions that read long texts. A single text can take as long as a thousand
 * others: each query looks at as many as it can in a short time, and others are answered before the next. `key` tells
 * the rows apart.
 */
export async function searchLongTexts(db: Database, key: PgColumn, among: SQL, matches: SQL): Promise<SQL> {
  /** Gives the keys of those that match and of those for which there was no time; the first of `keys` is looked at. */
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
  const isOneOf = (keys: readonly string[]) =>
    sql`${key} = any(${sql.param(keys)}::text[]::${sql.raw(key.getSQLType())}[])`

  const { found, unseen } = await look(atFirst, among)
  if (!unseen.length) return and(among, matches)!
  for (let waiting = unseen; waiting.length;) {
    await setImmediate()
    const next = await look(later, isOneOf(waiting.slice(0, rowsAtOnce)), waiting[0])
    found.push(...next.found)
    waiting = [...next.unseen, ...waiting.slice(rowsAtOnce)]
  }
  return isOneOf(found)
}
