import { and, asc, eq, sql } from 'drizzle-orm'
import { sum } from '../../../rules/decimals'
import { periodsIn, shortPeriodName, type ReportType } from '../../../rules/workrept'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { teamMember } from '../../tables/teams'
import { workReport } from '../../tables/workrept'
import { isInPeriods, teamReportItems, reportsReadableBy } from './reports'

interface Asked {
  reptType: ReportType
  /** The month or year to show: "2024年3月" or "2024年". */
  reptDate: string
}

/** Each row is an object whose keys are the names of the columns. */
interface Table {
  columnList: string[]
  list: Record<string, string>[]
}

/** The data items of a member's reports, by period; null if the caller may not read the report. */
type Reports = Record<string, (typeof workReport.$inferSelect)['dataList'] | null>

async function readReports(db: Database, membership: Membership, { reptType, reptDate: listed }: Asked) {
  const periods = periodsIn(reptType, listed)
  const { creatorId, reptDate, dataList } = workReport
  // Reads one row per member: a large team's month as thousands of rows would keep all other requests waiting.
  const found = await db
    .select({
      creatorId,
      reports: sql<Reports>`json_object_agg(${reptDate}, case when ${reportsReadableBy(membership)} then ${dataList} end)`,
    })
    .from(workReport)
    .where(and(eq(workReport.teamId, membership.team.teamId), isInPeriods(reptType, periods)))
    .groupBy(creatorId)
  const reportsBy = new Map(found.map(({ creatorId, reports }) => [creatorId, reports]))
  const members = await db
    .select({ userId: teamMember.userId, userName: teamMember.userName, ifValue: teamMember.ifValue })
    .from(teamMember)
    .where(eq(teamMember.teamId, membership.team.teamId))
    .orderBy(asc(teamMember.yjm), asc(teamMember.userId))
  return {
    /** Current members, and former ones who reported in that time. */
    members: members
      .filter(({ userId, ifValue }) => ifValue === 'Y' || reportsBy.has(userId))
      .map(({ userId, userName }) => ({ userName, reports: reportsBy.get(userId) ?? {} })),
    columns: periods.map(({ reptDate }) => ({ reptDate, title: shortPeriodName(reptType, reptDate, listed) })),
  }
}

/** Shows for which periods each member has reported. Members with the most reports come first. */
export async function tableOfReportedPeriods(db: Database, membership: Membership, asked: Asked) {
  const { members, columns } = await readReports(db, membership, asked)
  const list = members.map(({ userName, reports }) => {
    const cells = columns.map(({ reptDate, title }) => [title, reptDate in reports ? 'Y' : 'N'])
    return { 姓名: userName, 合计: Object.keys(reports).length, ...Object.fromEntries(cells) }
  })
  list.sort((one, other) => other.合计 - one.合计)
  return { columnList: ['姓名', '合计', ...columns.map(({ title }) => title)], list }
}

/**
 * The values of the data items in the reports that the caller may read: a row for each member and item. `firstColumn`
 * decides whether rows are grouped by member ("姓名") or by item ("项目").
 */
export async function tableOfValues(
  db: Database,
  membership: Membership,
  asked: Asked,
  firstColumn: '姓名' | '项目',
): Promise<Table> {
  const { members, columns } = await readReports(db, membership, asked)
  const second = firstColumn === '姓名' ? '项目' : '姓名'
  const items = await teamReportItems(db, membership.team.teamId)
  const withoutValues = Object.fromEntries(columns.map(({ title }) => [title, '0']))
  const rows = members.flatMap(({ userName, reports }) => {
    if (!Object.values(reports).some(Boolean)) return []
    return items.map(({ fieldId, fieldName }) => {
      const named: Record<string, string> = { 姓名: userName, 项目: fieldName }
      // Keep this order: clients may read a row's values by position, not only by column name.
      const row: Record<string, string> = {
        [firstColumn]: named[firstColumn]!,
        [second]: named[second]!,
        合计: '0',
        ...withoutValues,
      }
      const entered: string[] = []
      for (const { reptDate, title } of columns) {
        const value = reports[reptDate]?.find((one) => one.fieldId === fieldId)?.value
        if (!value) continue
        row[title] = value
        entered.push(value)
      }
      row.合计 = sum(entered)
      return { fieldId, row }
    })
  })
  const ordered =
    firstColumn === '姓名' ? rows : items.flatMap(({ fieldId }) => rows.filter((row) => row.fieldId === fieldId))
  return {
    columnList: [firstColumn, second, '合计', ...columns.map(({ title }) => title)],
    list: ordered.map(({ row }) => row),
  }
}
