import { lt, lte, sql } from 'drizzle-orm'
import { today } from '../../rules/dates'
import type { Database } from '../database'
import { settings } from '../settings'
import { usedAllowance } from '../tables/limits'
import type { Call } from './endpoint'
import { refuse } from './refusal'

/**
 * Returns a function that adds up how much of something, such as backups, a person or team uses in a day. It refuses
 * calls that would exceed `most`.
 */
export const dailyLimiter =
  (kind: string, most: number, refusal: string) =>
  async (db: Database, who: string, amount = 1) => {
    const used = sql`${usedAllowance.used} + ${amount}`
    const counted = await db
      .insert(usedAllowance)
      .values({ kind, who, day: today(), used: amount })
      .onConflictDoUpdate({
        target: [usedAllowance.kind, usedAllowance.who, usedAllowance.day],
        set: { used },
        setWhere: lte(used, most),
      })
      .returning()
    if (!counted.length) refuse(refusal)
  }

/**
 * Returns a function that counts a caller's calls, and refuses those beyond `most` in a minute. It counts in this
 * process's memory, so that a flood of calls never reaches the database.
 */
export function minuteLimiter(most: number, refusal: string) {
  const used = new Map<string, number>()
  let countedMinute = 0
  return (who: string) => {
    const minute = Math.floor(Date.now() / 60_000)
    if (minute !== countedMinute) used.clear()
    countedMinute = minute
    const amount = (used.get(who) ?? 0) + 1
    if (amount > most) refuse(refusal)
    used.set(who, amount)
  }
}

type Caller = Pick<Call, 'userId' | 'isSamplePerson' | 'address'>

const isVisitor = ({ isSamplePerson }: Caller) => !!isSamplePerson && !!settings.publicUrl

/**
 * The key under which a caller's allowance is counted: the user id, or the IP address for visitors of a public demo,
 * because they share a few accounts.
 */
export const allowanceKey = (caller: Caller) => (isVisitor(caller) ? caller.address : caller.userId!)

/**
 * Returns a function that gives each caller a daily allowance; see `dailyLimiter`. Visitors of a public demo get a
 * smaller one.
 */
export function callerLimiter(kind: string, most: { person: number; visitor: number }, refusal: string) {
  const [ofPerson, ofVisitor] = [dailyLimiter(kind, most.person, refusal), dailyLimiter(kind, most.visitor, refusal)]
  return (db: Database, caller: Caller, amount: number) =>
    (isVisitor(caller) ? ofVisitor : ofPerson)(db, allowanceKey(caller), amount)
}

export const forgetOldAllowances = (db: Database) => db.delete(usedAllowance).where(lt(usedAllowance.day, today()))
