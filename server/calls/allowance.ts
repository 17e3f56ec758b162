import { lt, sql } from 'drizzle-orm'
import { today } from '../../rules/dates'
import type { Database } from '../database'
import { settings } from '../settings'
import { usedAllowance } from '../tables/limits'
import type { Call } from './call'
import { refuse } from './refusal'

/** Adds to what somebody has used today, and returns the new total. */
export async function addToTotal(db: Database, kind: string, who: string, amount: number) {
  const [total] = await db
    .insert(usedAllowance)
    .values({ kind, who, day: today(), used: amount })
    .onConflictDoUpdate({
      target: [usedAllowance.kind, usedAllowance.who, usedAllowance.day],
      set: { used: sql`${usedAllowance.used} + ${amount}` },
    })
    .returning({ used: usedAllowance.used })
  return total!.used
}

/**
 * Returns a function that adds up how much of something, such as backups, a person or team uses in a day. It refuses
 * calls that would exceed `most`. Call it in a transaction: otherwise, refused calls would count, too.
 */
export const dailyLimiter =
  (kind: string, most: number, refusal: string) =>
  async (db: Database, who: string, amount = 1) => {
    if ((await addToTotal(db, kind, who, amount)) > most) refuse(refusal)
  }

/**
 * Returns a function that counts a caller's calls, and refuses those beyond `most` in a minute. It counts in this
 * process's memory, so that a flood of calls never reaches the database. The function returns another one that takes the
 * call back, for limits on failures.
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
    return () => {
      if (minute === countedMinute) used.set(who, used.get(who)! - 1)
    }
  }
}

export type Caller = Pick<Call, 'userId' | 'isSamplePerson' | 'address'>

/** True for visitors of a public demo, who share a few accounts. */
export const isVisitor = ({ isSamplePerson }: Caller) => !!isSamplePerson && !!settings.publicUrl

/** All visitors together may use as much as this number of IP addresses: one visitor can have many. */
const mostVisitors = 50

/**
 * Daily allowances to which a caller's use counts. Visitors of a public demo share a few accounts: they are counted by
 * IP address, and all together.
 */
export const allowancesOf = (caller: Caller, most: { person: number; visitor: number }) =>
  isVisitor(caller)
    ? [
        { who: caller.address, most: most.visitor },
        { who: 'all visitors', most: most.visitor * mostVisitors },
      ]
    : [{ who: caller.userId!, most: most.person }]

/**
 * Like `dailyLimiter`, but counts by caller: real people each have their own allowance, even if they share an IP
 * address.
 */
export const dailyLimiterOfCallers =
  (kind: string, most: { person: number; visitor: number }, refusal: string) =>
  async (db: Database, caller: Caller, amount = 1) => {
    for (const allowance of allowancesOf(caller, most)) {
      await dailyLimiter(kind, allowance.most, refusal)(db, allowance.who, amount)
    }
  }

export const forgetOldAllowances = (db: Database) => db.delete(usedAllowance).where(lt(usedAllowance.day, today()))
