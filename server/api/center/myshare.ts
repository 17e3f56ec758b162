import { and, desc, eq, sql } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import { signedIn } from '../../calls/guards'
import { isWithinDemoLimits } from '../../calls/samplePeople'
import { account } from '../../tables/people'

/**
 * People who signed up through a link that the caller had shared, newest first. The demo account sees no real people.
 */
export const getList = query(signedIn, {}, async ({ db, userId }) => {
  const people = await db
    .select({ avatarUrl: account.avatarUrl, userName: account.userName, createdAt: account.createdAt })
    .from(account)
    .where(and(eq(account.invitedBy, userId), isWithinDemoLimits(sql`${userId}`, account.userId)))
    .orderBy(desc(account.createdAt))
  return people.map(({ createdAt, ...person }) => ({ ...person, regDate: `/Date(${Date.parse(createdAt)})/` }))
})
