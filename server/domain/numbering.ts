import { and, eq, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { today } from '../../rules/dates'
import type { Database } from '../database'
import { lastNumber } from '../tables/numbering'

/** The next number for a team's documents of one kind, such as "RK20261225001": prefix, date and counter. */
export async function nextDocumentNumber(db: Database, teamId: string, prefix: string, day = today()) {
  const start = prefix + day.replaceAll('-', '')
  return start + String(await countUp(db, teamId, start)).padStart(3, '0')
}

/** The next number for a record of a form that the team has designed. */
export const nextRecordNumber = (db: Database, { teamId, formId }: { teamId: string; formId: string }) =>
  countUp(db, teamId, formId)

/** A simultaneous call waits until this transaction has ended, and gets the number after it. */
async function countUp(db: Database, teamId: string, start: string) {
  const [given] = await db
    .insert(lastNumber)
    .values({ teamId, start, counter: 1 })
    .onConflictDoUpdate({
      target: [lastNumber.teamId, lastNumber.start],
      set: { counter: sql`${lastNumber.counter} + 1` },
    })
    .returning({ counter: lastNumber.counter })
  return given!.counter
}

/**
 * Proposes a code for a new record, such as "100012": the highest code in this format plus one. Each prefix has its own
 * series, such as "CRM100012".
 */
export async function nextCode(db: Database, teamId: string, column: PgColumn, prefix = '') {
  const proposed = and(eq((column.table as any).teamId, teamId), sql`${column} ~ ${`^${prefix}1\\d{5}$`}`)
  const [found] = await db
    .select({ highest: sql<string | null>`max(${column})` })
    .from(column.table)
    .where(proposed)
  return prefix + (Number(found?.highest?.slice(prefix.length) ?? 100_000) + 1)
}
