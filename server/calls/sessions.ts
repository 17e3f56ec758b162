import { and, eq, lt, not, sql } from 'drizzle-orm'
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

export const forgetOldSessions = (db: Database) =>
  db.delete(session).where(lt(session.seenAt, sql`localtimestamp - ${sessionDays} * interval '1 day'`))

/** While there is no demo, nobody goes on as one of its people; what they have begun waits for it. */
const isWelcome = () => (settings.demo.isOpen ? undefined : not(isSamplePerson(session.userId)))

const sessionOf = prepared((db) =>
  db
    .select({
      userId: session.userId,
      isSamplePerson: isSamplePerson(session.userId),
      rested: sql<boolean>`${session.seenAt} < localtimestamp - interval '1 day'`,
      asOf: sql<string>`pg_current_snapshot()::text`,
    })
    .from(session)
    .where(and(eq(session.tokenHash, sql.placeholder('tokenHash')), isWelcome()))
    .prepare('session_of_token'),
)

/**
 * Who calls, whether their session lasts longer from now on, and the state of the database before anything else of the call
 * is read; see database/outdated.ts.
 */
export async function findSignedIn(db: Database, token: string) {
  const tokenHash = hash(token)
  const [found] = await sessionOf(db).execute({ tokenHash })
  if (found?.rested) {
    await db
      .update(session)
      .set({ seenAt: sql`localtimestamp` })
      .where(eq(session.tokenHash, tokenHash))
  }
  return found && { ...found, isRenewed: found.rested }
}
