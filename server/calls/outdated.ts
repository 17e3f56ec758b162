import { sql, type SQL } from 'drizzle-orm'
import type { Database } from '../database'
import { outdatedCode } from '../database/outdated'
import { rowsOf } from '../database/rowsOf'
import { Refusal } from './refusal'

/**
 * Greatest length of the `asOf` that a request sends: enough for the caller's last 100 changes and 800 open
 * transactions. A longer one would slow down every change, because the trigger searches it for each row.
 */
const longestState = 10_000
/** An `asOf` from before all rows were written: each of them counts as changed since then. */
const oldestState = '0:0:'

function validState(asOf: unknown) {
  if (typeof asOf !== 'string') return ''
  if (asOf.length > longestState) return oldestState
  return /^\d{1,18}:\d{1,18}:[\d,]*(:[\d,]*)?$/.test(asOf) ? asOf : ''
}

/**
 * Tells the database which state the caller's page shows, so that this transaction can't overwrite what others have
 * changed since. Returns the transaction's id, by which the app recognizes its own changes.
 */
export async function setSeenState(db: Database, asOf: unknown) {
  const [transaction] = await rowsOf<{ wrote: string }>(
    db,
    sql`select set_config('dizi.as_of', ${validState(asOf)}, true), pg_current_xact_id()::text as wrote`,
  )
  return transaction!.wrote
}

/**
 * Runs `write` even if others have changed its rows since the caller loaded them. Meant for side effects of a call,
 * such as updating a changed name in all records that hold a copy of it.
 */
export async function withoutOutdatedCheck(db: Database, write: () => Promise<unknown>) {
  const [current] = await rowsOf<{ state: string | null }>(db, sql`select current_setting('dizi.as_of', true) as state`)
  const setState = (state: string) => db.execute(sql`select set_config('dizi.as_of', ${state}, true)`)
  await setState('')
  await write()
  await setState(current!.state ?? '')
}

/**
 * Rethrows an endpoint's refusal, such as "already paid". If others have changed the record since the caller loaded it,
 * the refusal also makes the page reload it.
 */
export async function refuseOrReportOutdated(
  db: Database,
  emptyUpdates: readonly SQL[],
  error: unknown,
): Promise<never> {
  if (error instanceof Refusal && !error.about.isGone) {
    for (const write of emptyUpdates) await db.execute(write).catch((cause) => rethrowAsOutdated(cause, error.message))
  }
  throw error
}

/**
 * Turns the database's error for an outdated row into a refusal, which makes the page reload the record. Rethrows any
 * other error.
 */
export function rethrowAsOutdated(error: unknown, message = ''): never {
  const { code } = ((error as Error).cause ?? error) as { code?: string }
  if (code !== outdatedCode) throw error
  throw new Refusal('error', message || '内容刚刚被修改过，请看过现在的内容后再操作', { isOutdated: true })
}
