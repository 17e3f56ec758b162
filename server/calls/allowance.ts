import { lt, lte, sql } from 'drizzle-orm'
import { today } from '../../rules/dates'
import type { Database } from '../database'
import { usedAllowance } from '../tables/limits'
import { refuse } from './refusal'

/** What each person or team may use up in a day. */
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
 * Allows so many calls a minute. Each process counts for itself in memory: a flood of calls never reaches the database.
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

export const forgetOldAllowances = (db: Database) => db.delete(usedAllowance).where(lt(usedAllowance.day, today()))
