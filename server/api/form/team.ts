import { and, asc, eq } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import { signedIn } from '../../calls/guards'
import { isWithinDemoLimits } from '../../calls/samplePeople'
import { team, teamMember } from '../../tables/teams'

/**
 * The caller's teams of this product. A notice can link a form: its author first chooses one of these teams, then the
 * form.
 */
export const getList = query(signedIn, {}, ({ db, userId }) =>
  db
    .select({ teamId: team.teamId, teamName: team.teamName })
    .from(teamMember)
    .innerJoin(team, eq(team.teamId, teamMember.teamId))
    .where(
      and(
        eq(teamMember.userId, userId),
        eq(teamMember.ifValue, 'Y'),
        eq(team.ifValue, 'Y'),
        eq(team.projectId, 'form'),
        isWithinDemoLimits(teamMember.userId, team.adminId),
      ),
    )
    .orderBy(asc(teamMember.sort), asc(teamMember.joinedAt), asc(team.teamId)),
)
