/*
 * Keeps track of who is signed in. `openSession` hands out a random token but stores only its
 * hash, so the table alone doesn't reveal a token that works. The other functions hash the token
 * they are given and find the row by that.
 */
import { eq, sql } from 'drizzle-orm'
import { createHash, randomBytes } from 'node:crypto'
import type { Database } from './database'
import { session } from './tables/people'

/**
 * Without a salt, because the same token must give the same hash for the row to be found.
 */
const hash = (token: string) => createHash('sha256').update(token).digest('hex')

export async function openSession(db: Database, userId: string) {
  const token = randomBytes(24).toString('base64url')
  await db.insert(session).values({ tokenHash: hash(token), userId })
  return token
}

/**
 * Drizzle sends the query only once the result is awaited. An unknown token deletes nothing.
 */
export const closeSession = (db: Database, token: string) =>
  db.delete(session).where(eq(session.tokenHash, hash(token)))

export async function findSignedIn(db: Database, token: string) {
  const [found] = await db
    .select({ userId: session.userId, rested: sql<boolean>`${session.seenAt} < localtimestamp - interval '1 day'` })
    .from(session)
    .where(eq(session.tokenHash, hash(token)))
  // Saves a write on most requests: a session seen 3 hours ago stays as it is, one seen 25 hours
  // ago is set to now.
  if (found?.rested) {
    await db
      .update(session)
      .set({ seenAt: sql`localtimestamp` })
      .where(eq(session.tokenHash, hash(token)))
  }
  // Undefined if no session has this token.
  return found?.userId
}
