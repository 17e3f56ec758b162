import { and, eq } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import { anyMember } from '../../calls/guards'
import { account } from '../../tables/people'
import { teamMember } from '../../tables/teams'

/** The members of the inventory team to which this team is bound; none while there is no such team. */
export const getJxcSalesList = query(anyMember, {}, async ({ db, team }) => {
  const { jxcTeamId } = team.settings
  if (!jxcTeamId) return []
  return db
    .select({
      userId: teamMember.userId,
      userName: teamMember.userName,
      yjm: teamMember.yjm,
      avatarUrl: account.avatarUrl,
    })
    .from(teamMember)
    .innerJoin(account, eq(account.userId, teamMember.userId))
    .where(and(eq(teamMember.teamId, String(jxcTeamId)), eq(teamMember.ifValue, 'Y')))
    .orderBy(teamMember.yjm)
})
