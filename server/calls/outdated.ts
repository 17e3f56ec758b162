import { sql, type SQL } from 'drizzle-orm'
import type { Database } from '../database'
import { outdatedCode } from '../database/outdated'
import { rowsOf } from '../database/rowsOf'
import { Refusal } from './refusal'

/**
 * Every row is compared with the state. This length has room for the hundred changes of their own that phones name,
 * and for eight hundred transactions that were open at once.
 */
const longestState = 10_000
/** Older than everything: whatever is there may have changed. */
const oldestState = '0:0:'

function stateNamed(asOf: unknown) {
  if (typeof asOf !== 'string') return ''
  if (asOf.length > longestState) return oldestState
  return /^\d{1,18}:\d{1,18}:[\d,]*(:[\d,]*)?$/.test(asOf) ? asOf : ''
}

/**
 * Tells the database which state of it the caller has before them; what others have changed since can't be written
 * over in this transaction. Gives the transaction's number, by which the caller knows their own changes again.
 */
export async function setSeenState(db: Database, asOf: unknown) {
  const [named] = await rowsOf<{ wrote: string }>(
    db,
    sql`select set_config('dizi.as_of', ${stateNamed(asOf)}, true), pg_current_xact_id()::text as wrote`,
  )
  return named!.wrote
}

/**
 * Writes what only follows from what the caller does, such as a new name in all records that hold it, whatever others
 * have changed in those records.
 */
export async function withoutOutdatedCheck(db: Database, write: () => Promise<unknown>) {
  const [named] = await rowsOf<{ state: string | null }>(db, sql`select current_setting('dizi.as_of', true) as state`)
  const name = (state: string) => db.execute(sql`select set_config('dizi.as_of', ${state}, true)`)
  await name('')
  await write()
  await name(named!.state ?? '')
}

/**
 * What speaks against a call may have come up since its caller looked, such as a debt that was paid meanwhile. Then they
 * are told it together with the records as they are now.
 */
export async function refuseOrReportOutdated(db: Database, held: readonly SQL[], refusal: unknown): Promise<never> {
  if (refusal instanceof Refusal && !refusal.about.isGone) {
    for (const write of held) await db.execute(write).catch((error) => rethrowAsOutdated(error, refusal.message))
  }
  throw refusal
}

/** The page shows the record as it is now, and asks what shall become of what was typed. */
export function rethrowAsOutdated(error: unknown, reason = ''): never {
  const { code } = ((error as Error).cause ?? error) as { code?: string }
  if (code !== outdatedCode) throw error
  throw new Refusal('error', reason || '内容刚刚被修改过，请看过现在的内容后再操作', { isOutdated: true })
}
