import { eq } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import { anyoneWithTeamLink } from '../../calls/guards'
import { account } from '../../tables/people'

/**
 * The caller's name and role in the team. People outside the team fill in forms, too. `ifMember` is "N" for those who
 * have never been members; former members get "Y", but `ifValue` "N".
 */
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
