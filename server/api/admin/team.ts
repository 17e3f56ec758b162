/*
 * Finds teams for service staff by keyword, one page at a time, in a single query that also brings
 * the administrator's name and the member count, and then adds product titles from the `products`
 * table in code.
 */
import { and, eq, ilike, or, sql } from 'drizzle-orm'
import { products } from '../../../products'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { serverStaff } from '../../calls/guards'
import { isInTeam } from '../../domain/members'
import { account } from '../../tables/people'
import { company, team, teamMember } from '../../tables/teams'

/** Teams by a part of their name, or by their id. */
export const getList = query(
  serverStaff,
  { keyword: fields.text('团队名称或ID'), ...fields.paging },
  async ({ db }, { keyword, page, rows }) => {
    // The left join keeps a team without a company, with a null coName. Page 3 with 20 rows skips
    // (3 - 1) * 20 = 40 teams, and teamId settles the order of equal names.
    const found = await db
      .select({
        teamId: team.teamId,
        teamName: team.teamName,
        projectId: team.projectId,
        coName: company.coName,
        adminId: team.adminId,
        adminName: account.userName,
        userQty: db.$count(teamMember, isInTeam(team.teamId)),
      })
      .from(team)
      .innerJoin(account, eq(account.userId, team.adminId))
      .leftJoin(company, eq(company.coId, team.coId))
      .where(
        and(
          eq(team.ifValue, 'Y'),
          or(ilike(team.teamName, `%${keyword.replace(/[\\%_]/g, '\\$&')}%`), sql`${team.teamId}::text = ${keyword}`),
        ),
      )
      .orderBy(team.teamName, team.teamId)
      .limit(rows)
      .offset((page - 1) * rows)
    // A projectId without an entry in `products` is shown as it is.
    return { list: found.map((row) => ({ ...row, projectName: products[row.projectId]?.title ?? row.projectId })) }
  },
)
