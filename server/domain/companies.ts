/*
 * Finds the id and name of each company that a person owns or works in, sorted by company id.
 * `companiesOf` passes the user's id to a single prepared query.
 */
import { and, eq, exists, or, sql } from 'drizzle-orm'
import type { Database } from '../database'
import { preparedQuery } from '../calls/prepared'
import { isWithinDemoLimits } from '../calls/samplePeople'
import { company, team, teamMember } from '../tables/teams'

/** The companies that the person owns, and those with a team that the person is a member of. */
export const companiesOf = (db: Database, userId: string) => companiesOfPerson(db).execute({ userId })

/**
 * Owners need no team. For others, both the team and the membership must have `ifValue` 'Y' and
 * meet `isWithinDemoLimits`. `exists` instead of a join returns a company once, even if the person
 * is in several of its teams.
 */
const companiesOfPerson = preparedQuery((db) =>
  db
    .select({ coId: company.coId, coName: company.coName })
    .from(company)
    .where(
      or(
        eq(company.ownerId, sql.placeholder('userId')),
        exists(
          db
            .select({ teamId: team.teamId })
            .from(team)
            .innerJoin(teamMember, eq(teamMember.teamId, team.teamId))
            .where(
              and(
                eq(team.coId, company.coId),
                eq(team.ifValue, 'Y'),
                eq(teamMember.userId, sql.placeholder('userId')),
                eq(teamMember.ifValue, 'Y'),
                isWithinDemoLimits(teamMember.userId, team.adminId),
              ),
            ),
        ),
      ),
    )
    .orderBy(company.coId)
    .prepare('companies_of_person'),
)
