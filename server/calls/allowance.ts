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

export const forgetOldAllowances = (db: Database) => db.delete(usedAllowance).where(lt(usedAllowance.day, today()))
