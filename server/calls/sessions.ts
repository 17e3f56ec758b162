import { and, eq, gt, or, sql } from 'drizzle-orm'
import { createHash, randomBytes } from 'node:crypto'
import type { Database } from '../database'
import { rowsOf } from '../database/rowsOf'
import { settings } from '../settings'
import { account, session } from '../tables/people'
import { preparedQuery } from './prepared'
import { isSamplePerson } from './samplePeople'

/** Days without use after which a session ends. */
export const sessionDays = 400

const hash = (token: string) => createHash('sha256').update(token).digest('hex')

/** Opens a session, ends the caller's former one, and returns the token. Undefined if the account doesn't exist. */
export async function openSession(db: Database, userId: string, formerToken = '') {
  const token = randomBytes(24).toString('base64url')
  const rows = await rowsOf(
    db,
    sql`with ended as (delete from ${session} where ${session.tokenHash} = ${hash(formerToken)})
      insert into ${session} (token_hash, user_id)
      select ${hash(token)}, user_id from ${account} where ${account.userId} = ${userId} returning user_id`,
  )
  return rows.length ? token : undefined
}

/** Sessions in a public demo end sooner, because its visitors don't sign out. */
const demoSessionDays = 1

const mostIdleDays = (isSamplePerson: boolean) => (isSamplePerson && settings.publicUrl ? demoSessionDays : sessionDays)

const idleDays = sql<number>`extract(epoch from localtimestamp - ${session.seenAt})::float / 86400`

export const forgetOldSessions = (db: Database) =>
  db
    .delete(session)
    .where(or(gt(idleDays, mostIdleDays(false)), and(gt(idleDays, mostIdleDays(true)), isSamplePerson(session.userId))))

const sessionOf = preparedQuery((db) =>
  db
    .select({
      userId: session.userId,
      isSamplePerson: isSamplePerson(session.userId),
      idleDays,
      asOf: sql<string>`pg_current_snapshot()::text`,
    })
    .from(session)
    .where(eq(session.tokenHash, sql.placeholder('tokenHash')))
    .prepare('session_of_token'),
)

/**
 * Returns the caller, whether their session was renewed, and the state of the database before the call reads anything
 * else; see database/outdated.ts.
 */
export async function findSession(db: Database, token: string) {
  const tokenHash = hash(token)
  const [found] = await sessionOf(db).execute({ tokenHash })
  if (!found) return
  // While the demo is closed, sessions of sample people don't work. They work again once it opens.
  if (found.isSamplePerson && !settings.demo.isOpen) return
  const { idleDays, ...caller } = found
  const days = mostIdleDays(caller.isSamplePerson)
  if (idleDays > days) return
  // A write with every call would cost more than the call: a session is renewed once a day. Those of the demo's
  // visitors last only a day, and are renewed every hour.
  const isRenewed = idleDays > Math.min(1, days / 24)
  if (isRenewed) {
    await db
      .update(session)
      .set({ seenAt: sql`localtimestamp` })
      .where(eq(session.tokenHash, tokenHash))
  }
  return { ...caller, isRenewed }
}
