import { desc, eq } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import { signedIn } from '../../calls/guards'
import { account } from '../../tables/people'

/** The people who came through the caller's cards, the newest first. */
export const getList = query(signedIn, {}, async ({ db, userId }) => {
  const people = await db
    .select({ avatarUrl: account.avatarUrl, userName: account.userName, createdAt: account.createdAt })
    .from(account)
    .where(eq(account.invitedBy, userId))
    .orderBy(desc(account.createdAt))
  return people.map(({ createdAt, ...person }) => ({ ...person, regDate: `/Date(${Date.parse(createdAt)})/` }))
})
