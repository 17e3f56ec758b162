import { and, asc, eq, sql } from 'drizzle-orm'
import { products } from '../../../products'
import type { YesNo } from '../../database/columns'
import type { Database } from '../../database'
import { overwrite, query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, signedIn } from '../../calls/guards'
import { preparedQuery } from '../../calls/prepared'
import { isWithinDemoLimits } from '../../calls/samplePeople'
import { miniProgramOriginalIdOf } from '../../external/customerService'
import { companiesOf } from '../../domain/companies'
import { team, teamMember } from '../../tables/teams'

/** The person's teams, company by company, in the person's own order. */
const joinedTeams = preparedQuery((db) =>
  db
    .select({
      coId: team.coId,
      teamId: team.teamId,
      teamName: team.teamName,
      projectId: team.projectId,
      ifHidden: teamMember.ifHidden,
    })
    .from(teamMember)
    .innerJoin(team, eq(team.teamId, teamMember.teamId))
    .where(
      and(
        eq(teamMember.userId, sql.placeholder('userId')),
        eq(teamMember.ifValue, 'Y'),
        eq(team.ifValue, 'Y'),
        isWithinDemoLimits(teamMember.userId, team.adminId),
      ),
    )
    .orderBy(asc(team.coId), asc(teamMember.sort), asc(teamMember.joinedAt), asc(team.teamId))
    .prepare('joined_teams'),
)
type JoinedTeam = Awaited<ReturnType<ReturnType<typeof joinedTeams>['execute']>>[number]

/** A team as lists show it, with few fields: some people have hundreds of teams. */
function entryOf({ teamId, teamName, projectId, ifHidden }: JoinedTeam) {
  const { title: projectName, color: bgColor } = products[projectId]!
  return {
    teamId,
    teamName,
    projectId,
    ifHidden,
    projectName,
    bgColor,
    wxappOriId: miniProgramOriginalIdOf(projectId) || undefined,
  }
}

export const getJoinedTeamList = query(signedIn, {}, async ({ db, userId }) =>
  (await joinedTeams(db).execute({ userId })).map(entryOf),
)

/** The caller's companies, each with the caller's teams in it, and last the teams without one. */
export const getJoinedTeamListByCo2 = query(signedIn, {}, async ({ db, userId }) => {
  const joined = await joinedTeams(db).execute({ userId })
  const companies = [...(await companiesOf(db, userId)), { coId: '', coName: '' }].map((company) => ({
    ...company,
    teamList: [] as ReturnType<typeof entryOf>[],
  }))
  const teamsOf = new Map(companies.map(({ coId, teamList }) => [coId, teamList]))
  for (const found of joined) teamsOf.get(found.coId ?? '')?.push(entryOf(found))
  return companies.filter(({ coId, teamList }) => coId || teamList.length)
})

export const setHidden = overwrite(anyMember, {}, ({ db, member }) => hide(db, member, 'Y'))
export const setUnHidden = overwrite(anyMember, {}, ({ db, member }) => hide(db, member, 'N'))

async function hide(db: Database, member: { teamId: string; userId: string }, ifHidden: YesNo) {
  await db
    .update(teamMember)
    .set({ ifHidden })
    .where(and(eq(teamMember.teamId, member.teamId), eq(teamMember.userId, member.userId)))
}

/** `teamIds` holds the teams of one company in their new order, joined by commas. */
export const updateSort = overwrite(
  signedIn,
  { teamIds: fields.text('团队', 20_000) },
  async ({ db, userId }, { teamIds }) => {
    const ids = teamIds.split(',').filter((teamId) => /^\d{1,18}$/.test(teamId))
    // Locks all rows in the same order, so that two calls at once can't deadlock.
    const ownRows = eq(teamMember.userId, userId)
    await db.select({ sort: teamMember.sort }).from(teamMember).where(ownRows).orderBy(teamMember.teamId).for('update')
    await db.execute(sql`
      update ${teamMember} set sort = placed.position
      from jsonb_array_elements_text(${JSON.stringify(ids)}::jsonb) with ordinality as placed (team_id, position)
      where ${teamMember.teamId} = placed.team_id::bigint and ${ownRows}`)
  },
)
