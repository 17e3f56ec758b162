import { and, eq, gt, or, sql } from 'drizzle-orm'
import { createHash, randomBytes } from 'node:crypto'
import type { Database } from '../database'
import { rowsOf } from '../database/rowsOf'
import { settings } from '../settings'
import { account, session } from '../tables/people'
import { prepared } from './prepared'
import { isSamplePerson } from './samplePeople'

/** A session ends when nobody has used it for so long. */
export const sessionDays = 400

const hash = (token: string) => createHash('sha256').update(token).digest('hex')

/** Opens a session in place of the one that the caller had; none for an account that doesn't exist. */
export async function openSession(db: Database, userId: string, replaced = '') {
  const token = randomBytes(24).toString('base64url')
  const rows = await rowsOf(
    db,
    sql`with ended as (delete from ${session} where ${session.tokenHash} = ${hash(replaced)})
      insert into ${session} (token_hash, user_id)
      select ${hash(token)}, user_id from ${account} where ${account.userId} = ${userId} returning user_id`,
  )
  return rows.length ? token : undefined
}

/** Visitors of a public demo leave their sessions behind. */
const demoSessionDays = 1

/** After how many days without use the session of this person ends. */
const daysOf = (isSamplePerson: boolean) => (isSamplePerson && settings.publicUrl ? demoSessionDays : sessionDays)

const idleDays = sql<number>`extract(epoch from localtimestamp - ${session.seenAt})::float / 86400`

export const forgetOldSessions = (db: Database) =>
  db
    .delete(session)
    .where(or(gt(idleDays, daysOf(false)), and(gt(idleDays, daysOf(true)), isSamplePerson(session.userId))))

const sessionOf = prepared((db) =>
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
 * Who calls, whether their session lasts longer from now on, and the state of the database before anything else of the call
 * is read; see database/outdated.ts.
 */
export async function findSignedIn(db: Database, token: string) {
  const tokenHash = hash(token)
  const [found] = await sessionOf(db).execute({ tokenHash })
  if (!found) return
  // While there is no demo, nobody goes on as one of its people; what they have begun waits for it.
  if (found.isSamplePerson && !settings.demo.isOpen) return
  const { idleDays, ...caller } = found
  const days = daysOf(caller.isSamplePerson)
  if (idleDays > days) return
  // Writing with every call would cost more than the call. A short session is renewed more often, or it would end in use.
  const isRenewed = idleDays > Math.min(1, days / 24)
  if (isRenewed) {
    await db
      .update(session)
      .set({ seenAt: sql`localtimestamp` })
      .where(eq(session.tokenHash, tokenHash))
  }
  return { ...caller, isRenewed }
}
