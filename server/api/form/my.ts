import { eq } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import { anyoneWithTeamLink } from '../../calls/guards'
import { account } from '../../tables/people'

/** Who the caller is in the team. People outside it fill in forms too, and are told that they are none of it. */
export const getSysInfo = query(anyoneWithTeamLink, {}, async ({ db, userId, member }) => {
  const isMember = member?.ifValue === 'Y'
  const [person] = await db.select({ userName: account.userName }).from(account).where(eq(account.userId, userId))
  return {
    sysTeamUser: {
      userId,
      userName: isMember ? member.userName : person!.userName,
      role: isMember ? member.role : '',
      ifMember: member ? ('Y' as const) : ('N' as const),
      ifValue: member?.ifValue ?? ('N' as const),
    },
  }
})
