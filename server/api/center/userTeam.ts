import { and, asc, eq, sql } from 'drizzle-orm'
import { products } from '../../../products'
import type { YesNo } from '../../columns'
import type { Database } from '../../database'
import { command, query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, signedIn } from '../../calls/guards'
import { miniProgramOf } from '../../outside/customerService'
import { company, team, teamMember } from '../../tables/teams'

/** The person's teams, company by company, in the person's own order. */
async function joinedTeams(db: Database, userId: string) {
  const joined = await db
    .select({
      coId: sql<string>`coalesce(${company.coId}::text, '')`,
      coName: sql<string>`coalesce(${company.coName}, '')`,
      teamId: team.teamId,
      teamName: team.teamName,
      projectId: team.projectId,
      ifHidden: teamMember.ifHidden,
    })
    .from(teamMember)
    .innerJoin(team, eq(team.teamId, teamMember.teamId))
    .leftJoin(company, eq(company.coId, team.coId))
    .where(and(eq(teamMember.userId, userId), eq(teamMember.ifValue, 'Y'), eq(team.ifValue, 'Y')))
    .orderBy(sql`${company.coId} nulls last`, asc(teamMember.sort), asc(teamMember.joinedAt), asc(team.teamId))
  return joined.map((entry) => {
    const { title, color } = products[entry.projectId]!
    return { ...entry, projectName: title, bgColor: color, wxappOriId: miniProgramOf(entry.projectId) }
  })
}

type JoinedTeam = Awaited<ReturnType<typeof joinedTeams>>[number]

export const getJoinedTeamList = query(signedIn, {}, ({ db, userId }) => joinedTeams(db, userId))

/** The caller's companies, each with the caller's teams in it. */
export const getJoinedTeamListByCo2 = query(signedIn, {}, async ({ db, userId }) => {
  const joined = await joinedTeams(db, userId)
  const owned = await db
    .select({ coId: company.coId, coName: company.coName })
    .from(company)
    .where(eq(company.ownerId, userId))
    .orderBy(company.coId)

  const companies = new Map<string, { coId: string; coName: string; teamList: JoinedTeam[] }>()
  const companyOf = ({ coId, coName }: { coId: string; coName: string }) => {
    if (!companies.has(coId)) companies.set(coId, { coId, coName, teamList: [] })
    return companies.get(coId)!
  }
  for (const entry of joined) companyOf(entry).teamList.push(entry)
  owned.forEach(companyOf)
  return [...companies.values()]
})

export const setHidden = command(anyMember, {}, ({ db, member }) => hide(db, member, 'Y'))
export const setUnHidden = command(anyMember, {}, ({ db, member }) => hide(db, member, 'N'))

async function hide(db: Database, member: { teamId: string; userId: string }, ifHidden: YesNo) {
  await db
    .update(teamMember)
    .set({ ifHidden })
    .where(and(eq(teamMember.teamId, member.teamId), eq(teamMember.userId, member.userId)))
}

/** `teamIds` holds the teams of one company in their new order, joined by commas. */
export const updateSort = command(
  signedIn,
  { teamIds: fields.text('团队', 20_000) },
  async ({ db, userId }, { teamIds }) => {
    const ids = teamIds.split(',').filter((teamId) => /^\d{1,18}$/.test(teamId))
    // Two calls that each held rows the other wants would never end: whoever comes second waits here.
    const ownRows = eq(teamMember.userId, userId)
    await db.select({ sort: teamMember.sort }).from(teamMember).where(ownRows).orderBy(teamMember.teamId).for('update')
    await db.execute(sql`
      update ${teamMember} set sort = placed.position
      from jsonb_array_elements_text(${JSON.stringify(ids)}::jsonb) with ordinality as placed (team_id, position)
      where ${teamMember.teamId} = placed.team_id::bigint and ${ownRows}`)
  },
)
