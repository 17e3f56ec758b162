import { and, eq, exists, or } from 'drizzle-orm'
import type { Database } from '../database'
import { company, team, teamMember } from '../tables/teams'

/** The companies that the person owns, or has a team in. */
export const companiesOf = (db: Database, userId: string) =>
  db
    .select({ coId: company.coId, coName: company.coName })
    .from(company)
    .where(
      or(
        eq(company.ownerId, userId),
        exists(
          db
            .select({ teamId: team.teamId })
            .from(team)
            .innerJoin(teamMember, eq(teamMember.teamId, team.teamId))
            .where(
              and(
                eq(team.coId, company.coId),
                eq(team.ifValue, 'Y'),
                eq(teamMember.userId, userId),
                eq(teamMember.ifValue, 'Y'),
              ),
            ),
        ),
      ),
    )
    .orderBy(company.coId)
