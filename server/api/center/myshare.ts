import { and, desc, eq, sql } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import { signedIn } from '../../calls/guards'
import { mayReach } from '../../calls/samplePeople'
import { account } from '../../tables/people'

/** The people who came through the caller's cards, the newest first. Visitors of the demo read no real people's names. */
export const getList = query(signedIn, {}, async ({ db, userId }) => {
  const people = await db
    .select({ avatarUrl: account.avatarUrl, userName: account.userName, createdAt: account.createdAt })
    .from(account)
    .where(and(eq(account.invitedBy, userId), mayReach(sql`${userId}`, account.userId)))
    .orderBy(desc(account.createdAt))
  return people.map(({ createdAt, ...person }) => ({ ...person, regDate: `/Date(${Date.parse(createdAt)})/` }))
})
