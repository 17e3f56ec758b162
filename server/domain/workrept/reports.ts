import { and, asc, eq, inArray, ne, or, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { periodsIn, reportPeriod, reportTypes, type ReportPeriod, type ReportType } from '../../../rules/workrept'
import { isSupervisor, stricterGuard, recordGuard, type Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { account } from '../../tables/people'
import { teamMember } from '../../tables/teams'
import { workReport, workReportItem } from '../../tables/workrept'
import { withComments, withLikes } from '../comments'
import { fileList as filesOfRecord, withFiles, type FileRecord } from '../files'
import { isInTeam } from '../members'

type WorkReport = typeof workReport.$inferSelect

export const reptType = v.picklist(reportTypes, '请选择报告类型')
/** Filter for lists of reports: a type, and a month ("2024年3月", for daily reports) or a year ("2024年"). */
export const reportListFilter = {
  reptType,
  reptDate: v.pipe(v.string('请选择日期'), v.regex(/^\d{4}年((1[0-2]|[1-9])月)?$/, '日期不正确')),
}

/** Attached files. Reports send a file's `id` and `name`; other records send `fileId` and `fileName`. */
export const fileList = v.pipe(
  v.optional(v.array(v.object({ id: v.string(), name: v.string() }), '附件不正确'), []),
  v.transform((files) => files.map(({ id, name }) => ({ fileId: id, fileName: name }))),
  filesOfRecord.wrapped,
)
const reportFile = (file: FileRecord) => ({
  ...file,
  id: file.fileId,
  name: file.fileName,
  ext: file.fileType,
  type: /\.(jpe?g|bmp|png|gif)$/i.test(file.fileType) ? 'img' : 'doc',
  url: file.fileUrl,
})

/**
 * Condition for the reports that a member may read: as author, recipient or supervisor. Queries must also limit the
 * reports to the member's team, because this condition doesn't.
 */
export const reportsReadableBy = (membership: Membership) => {
  if (isSupervisor(membership)) return sql<boolean>`true`
  const { userId } = membership.member
  return sql<boolean>`${or(
    eq(workReport.creatorId, userId),
    eq(workReport.toUserId, userId),
    sql`string_to_array(${workReport.copyToUserIds}, ',') && array['all', ${userId}::text]`,
  )}`
}

/**
 * True if the member may read this report. Callers must check that it belongs to the member's team: supervisors get
 * true for any report.
 */
export const mayReadReport = async (db: Database, membership: Membership, { recId }: Pick<WorkReport, 'recId'>) =>
  (await db.$count(workReport, and(eq(workReport.recId, recId), reportsReadableBy(membership)))) > 0

export const reportReader = stricterGuard(
  recordGuard(workReport, 'recId'),
  'reader of the report',
  ({ record, ...membership }, db) => mayReadReport(db, membership, record),
)

export const selectReports = (db: Database) =>
  db
    .select({
      recId: workReport.recId,
      creatorId: workReport.creatorId,
      reptType: workReport.reptType,
      reptDate: workReport.reptDate,
      endDate: workReport.endDate,
      detail: workReport.detail,
      createDate: workReport.createDate,
      userName: sql<string>`coalesce(${teamMember.userName}, ${account.userName})`,
      avatarUrl: account.smallAvatarUrl,
    })
    .from(workReport)
    .innerJoin(account, eq(account.userId, workReport.creatorId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, workReport.teamId), eq(teamMember.userId, workReport.creatorId)))
    .$dynamic()

/** Adds to each report its files, likes and comments. */
export async function withFilesAndReactions<Row extends { recId: string }>(
  db: Database,
  rows: readonly Row[],
  userId: string,
) {
  const whole = await withLikes(
    db,
    await withComments(db, await withFiles(db, rows, 'recId'), 'recId'),
    'recId',
    userId,
  )
  return whole.map(({ fileList, ...report }) => ({ ...report, tempFiles: fileList.map(reportFile) }))
}

/**
 * All periods of a month or year, each with the member's report. A period without one has a blank report. If the caller
 * may not read a report, it only says "无权查看".
 */
export async function reportOfEachPeriod(
  db: Database,
  membership: Membership,
  { creatorId, reptType, reptDate: listed }: { creatorId: string; reptType: ReportType; reptDate: string },
) {
  const periods = periodsIn(reptType, listed)
  const ofPeriods = and(
    eq(workReport.teamId, membership.team.teamId),
    eq(workReport.creatorId, creatorId),
    isInPeriods(reptType, periods),
  )
  const written = await db.select({ reptDate: workReport.reptDate }).from(workReport).where(ofPeriods)
  const readable = await selectReports(db).where(and(ofPeriods, reportsReadableBy(membership)))
  const reports = await withFilesAndReactions(db, readable, membership.member.userId)
  const blank = { recId: 0 as const, createDate: '', tempFiles: [], replyList: [], zanList: [], ifZan: 'N' as const }
  return periods.map(({ reptDate, endDate }) => {
    const isWritten = written.some((report) => report.reptDate === reptDate)
    const unread = { ...blank, reptType, reptDate, endDate, detail: isWritten ? '无权查看' : '' }
    return reports.find((report) => report.reptDate === reptDate) ?? unread
  })
}

/** A report with everything that its page shows, including its recipients. */
export async function wholeReport(db: Database, { recId, teamId, ...report }: WorkReport, userId: string) {
  const { toUserId, copyToUserIds, push, guid } = report
  const copyToIds = copyToUserIds.split(',').filter((each) => each && each !== 'all')
  const recipients = await db
    .select({ userId: teamMember.userId, userName: teamMember.userName, ifValue: teamMember.ifValue })
    .from(teamMember)
    .where(and(eq(teamMember.teamId, teamId), inArray(teamMember.userId, [...copyToIds, toUserId ?? '0'])))
  const found = await selectReports(db).where(eq(workReport.recId, recId))
  const [whole] = await withFilesAndReactions(db, found, userId)
  const isCreator = report.creatorId === userId
  return {
    ...whole!,
    smallAvatarUrl: whole!.avatarUrl,
    teamId,
    push,
    copyToUserIds,
    toUser: recipients.find((member) => member.userId === toUserId) ?? ({} as Partial<(typeof recipients)[number]>),
    copyToUserList: recipients.filter((member) => copyToIds.includes(member.userId)),
    dataList: await withFieldNames(db, report.dataList),
    subject: `${whole!.userName}的${report.reptType} ${report.reptDate}`,
    ifCreator: isCreator ? ('Y' as const) : ('N' as const),
    /** Secret part of the report's link: only the author can share it. */
    guid: isCreator ? guid : '',
  }
}

async function withFieldNames(db: Database, values: WorkReport['dataList']) {
  const { fieldId, fieldName } = workReportItem
  const fieldIds = values.map((value) => value.fieldId)
  const items = await db.select({ fieldId, fieldName }).from(workReportItem).where(inArray(fieldId, fieldIds))
  return values.map((value) => ({ fieldName: '', ...items.find((item) => item.fieldId === value.fieldId), ...value }))
}

/** How many reports were written on a day, and how many members owe that day's daily report. */
export async function countWrittenAndMissingReports(db: Database, teamId: string, day: string) {
  const ofTeam = eq(workReport.teamId, teamId)
  const { reptDate } = reportPeriod('日报', day)
  const isOfDay = and(ofTeam, eq(workReport.reptType, '日报'), eq(workReport.reptDate, reptDate))
  const hasReported = sql`exists (select from ${workReport} where ${isOfDay} and ${workReport.creatorId} = ${teamMember.userId})`
  const owes = and(isInTeam(teamId), sql`not ${hasReported}`)
  return {
    writtenQty: await db.$count(
      workReport,
      and(ofTeam, sql`${workReport.createDate} >= ${day}::date and ${workReport.createDate} < ${day}::date + 1`),
    ),
    missingQty: await db.$count(teamMember, owes),
  }
}

/** The data items that the team's new reports ask for, besides their text. */
export const teamReportItems = (db: Database, teamId: string) =>
  db
    .select({ fieldId: workReportItem.fieldId, fieldName: workReportItem.fieldName })
    .from(workReportItem)
    .where(and(eq(workReportItem.teamId, teamId), eq(workReportItem.ifValue, 'Y')))
    .orderBy(asc(workReportItem.position))

/** The active members who are notified of a report, as its author has chosen. */
export async function userIdsToNotify(db: Database, { teamId, creatorId, toUserId, copyToUserIds, push }: WorkReport) {
  if (push === 'NONE') return []
  const copyTo = push === 'TO_COPYTO' ? copyToUserIds.split(',') : []
  const told = copyTo.includes('all')
    ? undefined
    : inArray(teamMember.userId, [toUserId ?? '0', ...copyTo.filter(Boolean)])
  const members = await db
    .select({ userId: teamMember.userId })
    .from(teamMember)
    .where(and(isInTeam(teamId), ne(teamMember.userId, creatorId), told))
  return members.map(({ userId }) => userId)
}

export const isInPeriods = (reptType: ReportType, periods: readonly ReportPeriod[]) =>
  and(
    eq(workReport.reptType, reptType),
    inArray(
      workReport.reptDate,
      periods.map(({ reptDate }) => reptDate),
    ),
  )
