/*
 * Reads inspections and their groups for replies, and prepares notices and monthly reports about
 * them. The functions are independent of each other and share no state. Where related rows are
 * needed, they are read for all subjects in one query and then matched in memory with
 * `createGroupFinder`, so the number of queries doesn't grow with the number of groups, members or
 * points.
 */
import { and, asc, eq, getTableColumns, sql } from 'drizzle-orm'
import type { ItemResult } from '../../../rules/check'
import { isSupervisor, type Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { createGroupFinder } from '../../createGroupFinder'
import { isAmong, orEmpty } from '../../database/sqlText'
import { isInTeam } from '../members'
import { excerpt } from '../noticeTexts'
import { checkGroup, checkPoint, checkRecord } from '../../tables/check'
import { account } from '../../tables/people'
import { teamMember } from '../../tables/teams'

type Group = typeof checkGroup.$inferSelect

/**
 * Leaves the deletion mark and the creator out of the columns that other queries select.
 */
const { ifValue: _, creatorId: __, ...pointColumns } = getTableColumns(checkPoint)
export { pointColumns }

/**
 * Adds to each inspection group its points and the members who inspect them, in the order in which they were chosen.
 * Deleted points and former members are left out.
 */
export async function groupsWithPointsAndMembers(db: Database, groups: readonly Group[]) {
  const points = await db
    .select({
      pointId: checkPoint.pointId,
      teamId: checkPoint.teamId,
      pointNo: checkPoint.pointNo,
      pointName: checkPoint.pointName,
    })
    .from(checkPoint)
    .where(
      and(
        eq(checkPoint.ifValue, 'Y'),
        isAmong(
          checkPoint.pointId,
          groups.flatMap(({ pointIds }) => pointIds),
        ),
      ),
    )
  // Only the first group's team is asked for, so all groups must belong to the same team. Without
  // groups, "0" merely completes the query: the result is empty anyway.
  const members = await db
    .select({
      teamId: teamMember.teamId,
      userId: teamMember.userId,
      userName: teamMember.userName,
      avatarUrl: account.smallAvatarUrl,
    })
    .from(teamMember)
    .innerJoin(account, eq(account.userId, teamMember.userId))
    .where(
      and(
        isInTeam(groups[0]?.teamId ?? '0'),
        isAmong(
          teamMember.userId,
          groups.flatMap(({ userIds }) => userIds),
        ),
      ),
    )
  const pointsWith = createGroupFinder(points, 'pointId')
  const membersWith = createGroupFinder(members, 'userId')
  return groups.map((group) => {
    // Going through the group's own ids keeps the chosen order, and an id without a row adds
    // nothing. With points 7, 3 and 5, of which 3 is deleted, `pointIds` becomes "7,5".
    const pointList = group.pointIds.flatMap(pointsWith)
    const userList = group.userIds.flatMap(membersWith)
    return {
      ...group,
      pointIds: pointList.map(({ pointId }) => pointId).join(),
      userIds: userList.map(({ userId }) => userId).join(),
      pointList,
      userList,
    }
  })
}

/**
 * Measured by the database's clock: an inspection of 10:00:00 can be deleted until just before
 * 10:06:00.
 */
const minutesToDelete = 6

/** Supervisors may delete any inspection, others only their own within `minutesToDelete`. */
export const isDeletableBy = (membership: Membership) =>
  isSupervisor(membership)
    ? sql<boolean>`true`
    : sql<boolean>`${checkRecord.userId} = ${membership.member.userId}
        and ${checkRecord.checkDate} > localtimestamp - ${minutesToDelete} * interval '1 minute'`

/**
 * The left join keeps inspections whose inspector has no member row, with an empty name.
 * `$dynamic` lets callers add conditions, order and paging.
 */
export const selectInspections = (db: Database) =>
  db
    .select({
      checkId: checkRecord.checkId,
      teamId: checkRecord.teamId,
      pointId: checkRecord.pointId,
      pointNo: checkPoint.pointNo,
      pointName: checkPoint.pointName,
      userId: checkRecord.userId,
      userName: orEmpty(teamMember.userName),
      checkResult: checkRecord.checkResult,
      checkDate: checkRecord.checkDate,
    })
    .from(checkRecord)
    .innerJoin(checkPoint, eq(checkPoint.pointId, checkRecord.pointId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, checkRecord.teamId), eq(teamMember.userId, checkRecord.userId)))
    .$dynamic()

/** Text for notices about a bad result: the faulty items with their remarks, then the inspection's own remark. */
export function problemsText({ billResultList, remark }: { billResultList: readonly ItemResult[]; remark: string }) {
  const faults = billResultList
    .filter(({ value }) => value === 'N')
    .map(({ name, detail }) => (detail ? `${name}（${detail}）` : name))
  // Drops an empty remark so that no separator is left over: a faulty "灯" with the detail "坏" and
  // a faulty "门" give "异常，灯（坏）；门".
  const problems = excerpt([...faults, remark].filter(Boolean).join('；'), 200)
  return problems ? `异常，${problems}` : '异常'
}

/**
 * Report table of a month's inspections: a row for each member or point, a column for each day. Former members and
 * deleted points appear only if they had any.
 */
export async function inspectionsPerDay(db: Database, teamId: string, month: string, by: 'userId' | 'pointId') {
  // The end is exclusive, because `checkDate` includes the time: "<= the last day" would lose that
  // day's inspections after midnight.
  const ofMonth = and(
    eq(checkRecord.teamId, teamId),
    sql`${checkRecord.checkDate} >= ${`${month}-01`}::date`,
    sql`${checkRecord.checkDate} < ${`${month}-01`}::date + interval '1 month'`,
  )
  const day = sql<number>`extract(day from ${checkRecord.checkDate})::int`
  const counts = await db
    .select({ id: checkRecord[by], day, count: sql<number>`count(*)::int` })
    .from(checkRecord)
    .where(ofMonth)
    .groupBy(checkRecord[by], day)
  const countsOf = createGroupFinder(counts, 'id')
  const subjects =
    by === 'userId'
      ? await db
          .select({ id: teamMember.userId, name: teamMember.userName, ifValue: teamMember.ifValue })
          .from(teamMember)
          .where(eq(teamMember.teamId, teamId))
          .orderBy(asc(teamMember.yjm), asc(teamMember.userId))
      : await db
          .select({ id: checkPoint.pointId, name: checkPoint.pointName, ifValue: checkPoint.ifValue })
          .from(checkPoint)
          .where(eq(checkPoint.teamId, teamId))
          .orderBy(asc(checkPoint.pointNo), asc(checkPoint.pointId))

  const nameColumn = by === 'userId' ? '姓名' : '巡检点'
  // `Date` counts months from 0, so the month's own number means the next month, and day 0 of that
  // is the last day of this one: "2026-02" gives 28.
  const days = Array.from({ length: new Date(+month.slice(0, 4), +month.slice(5), 0).getDate() }, (_, index) =>
    String(index + 1),
  )
  // Days without inspections stay blank instead of showing 0.
  const noneOnAnyDay = Object.fromEntries(days.map((day) => [day, '']))
  const list = subjects.flatMap(({ id, name, ifValue }) => {
    const own = countsOf(id)
    // Leaves out former members and deleted points, unless they have inspections in this month.
    if (ifValue === 'N' && !own.length) return []
    const total = own.reduce((sum, { count }) => sum + count, 0)
    const row: Record<string, string> = { [by]: id, [nameColumn]: name, 合计: String(total), ...noneOnAnyDay }
    for (const { day, count } of own) row[day] = String(count)
    return [row]
  })
  // `columnList` has to give the order of columns, because JavaScript puts number-like keys such
  // as "1" first in an object. Totals are texts and must be compared as numbers, or "9" would rank
  // above "10". Rows with equal totals keep the order of the query.
  return { columnList: [nameColumn, '合计', ...days], list: list.sort((a, b) => Number(b.合计) - Number(a.合计)) }
}
