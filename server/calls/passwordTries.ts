import { eq, lt, lte, or, sql } from 'drizzle-orm'
import type { Database } from '../database'
import { passwordTries } from '../tables/limits'
import { refuse } from './refusal'

const freeTries = 5

/**
 * Counts an attempt at a password, and refuses it if it comes too soon: after a few attempts, each doubles the wait, up
 * to about an hour. Call it before checking the password, or many could be checked at the same moment. Call it outside
 * a transaction, whose rollback would undo the count.
 */
export async function countPasswordTry(db: Database, target: string) {
  const now = new Date()
  const wait = sql`interval '1 second' * power(2, least(${passwordTries.tries} + 1 - ${freeTries}, 12))`
  const [counted] = await db
    .insert(passwordTries)
    .values({ target, nextAt: now })
    .onConflictDoUpdate({
      target: passwordTries.target,
      set: { tries: sql`${passwordTries.tries} + 1`, nextAt: sql`${now.toISOString()}::timestamptz + ${wait}` },
      setWhere: or(lt(passwordTries.tries, freeTries), lte(passwordTries.nextAt, now)),
    })
    .returning()
  if (counted) return
  const [waiting] = await db.select().from(passwordTries).where(eq(passwordTries.target, target))
  const seconds = Math.ceil((Number(waiting?.nextAt ?? now) - now.getTime()) / 1000)
  refuse(`尝试次数过多，请${Math.max(seconds, 1)}秒后再试`)
}

export const forgetPasswordTries = (db: Database, target: string) =>
  db.delete(passwordTries).where(eq(passwordTries.target, target))

export const forgetOldPasswordTries = (db: Database) =>
  db.delete(passwordTries).where(lt(passwordTries.nextAt, sql`now() - interval '1 day'`))
