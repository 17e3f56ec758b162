import { newTeamSettings, products } from '../../products'
import type { Database } from '../database'
import type { Membership } from '../calls/guards'
import { permitsOf } from '../calls/permits'
import { account } from '../tables/people'
import { eq } from 'drizzle-orm'

/** The team as its pages read it: its own fields and settings, and who the caller is in it. */
export async function teamRecord(db: Database, membership: Membership) {
  const { team, member } = membership
  const [person] = await db
    .select({ avatarUrl: account.avatarUrl, smallAvatarUrl: account.smallAvatarUrl })
    .from(account)
    .where(eq(account.userId, member.userId))
  const { settings, createdAt: _, reportedOn: __, ...ownFields } = team
  return {
    // Settings that came to the product after this team have their first values.
    ...(newTeamSettings(products[team.projectId]!) as Record<string, string | number>),
    ...settings,
    ...ownFields,
    ...person!,
    userId: member.userId,
    userName: member.userName,
    role: member.role,
    ifAdmin: team.adminId === member.userId ? ('Y' as const) : ('N' as const),
    permitActs: permitsOf(membership),
  }
}

export type TeamRecord = Awaited<ReturnType<typeof teamRecord>>
