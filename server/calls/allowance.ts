import { lt, lte, sql } from 'drizzle-orm'
import { today } from '../../rules/dates'
import type { Database } from '../database'
import { settings } from '../settings'
import { usedAllowance } from '../tables/limits'
import type { Call } from './endpoint'
import { refuse } from './refusal'

/** Returns a function that counts what a person or team uses in a day, and refuses more than `most`. */
export const dailyAllowance =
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
 * Allows `most` calls a minute. Each process counts for itself in memory: a flood of calls never reaches the database.
 */
export function minuteAllowance(most: number, refusal: string) {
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
 * The name under which a caller's use is counted. Visitors of a public demo share a few accounts, so each address
 * counts for itself.
 */
export const limitedAs = (caller: Caller) => (isVisitor(caller) ? caller.address : caller.userId!)

/** A daily allowance of the caller's own, which is smaller for visitors of a public demo. */
export function callerAllowance(kind: string, most: { person: number; visitor: number }, refusal: string) {
  const [ofPerson, ofVisitor] = [
    dailyAllowance(kind, most.person, refusal),
    dailyAllowance(kind, most.visitor, refusal),
  ]
  return (db: Database, caller: Caller, amount: number) =>
    (isVisitor(caller) ? ofVisitor : ofPerson)(db, limitedAs(caller), amount)
}

export const forgetOldAllowances = (db: Database) => db.delete(usedAllowance).where(lt(usedAllowance.day, today()))
