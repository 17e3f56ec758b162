import { eq, lt, sql } from 'drizzle-orm'
import { createHash, randomBytes } from 'node:crypto'
import type { Database } from '../database'
import { session } from '../tables/people'
import { prepared } from './prepared'

/** A session ends when nobody has used it for so long. */
export const sessionDays = 400

const hash = (token: string) => createHash('sha256').update(token).digest('hex')

/** Opens a session in place of the one that the caller had. */
export async function openSession(db: Database, userId: string, replaced = '') {
  const token = randomBytes(24).toString('base64url')
  await db.execute(sql`
    with ended as (delete from ${session} where ${session.tokenHash} = ${hash(replaced)})
    insert into ${session} (token_hash, user_id) values (${hash(token)}, ${userId})`)
  return token
}

export const forgetOldSessions = (db: Database) =>
  db.delete(session).where(lt(session.seenAt, sql`localtimestamp - ${sessionDays} * interval '1 day'`))

const sessionOf = prepared((db) =>
  db
    .select({ userId: session.userId, rested: sql<boolean>`${session.seenAt} < localtimestamp - interval '1 day'` })
    .from(session)
    .where(eq(session.tokenHash, sql.placeholder('tokenHash')))
    .prepare('session_of_token'),
)

export async function findSignedIn(db: Database, token: string) {
  const tokenHash = hash(token)
  const [found] = await sessionOf(db).execute({ tokenHash })
  if (found?.rested) {
    await db
      .update(session)
      .set({ seenAt: sql`localtimestamp` })
      .where(eq(session.tokenHash, tokenHash))
  }
  return found?.userId
}
