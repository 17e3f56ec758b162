/*
 * Creates, changes, deletes and lists work reports. Every endpoint pairs a guard with an input
 * schema, so its handler starts with checked input and a known caller. Lists by period go through
 * `reportOfEachPeriod`, while both searches share `findReports`. `create` and `update` take the
 * same `content` and run the same order: check items and recipients, store the row, then its
 * files, and send notices last, because these steps need the stored row. `update` and `remove`
 * also need the report to be the caller's own and still open for editing.
 */
import { and, desc, eq, inArray } from 'drizzle-orm'
import * as v from 'valibot'
import { today } from '../../../rules/dates'
import { closedForEditingMessage, isOpenForEditing, parseReportPeriod, pushChoices } from '../../../rules/workrept'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import {
  anyMember,
  findTeamAndMember,
  stricterGuard,
  recordGuard,
  signedIn,
  type Membership,
  type Team,
} from '../../calls/guards'
import { refuse, refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { canNotify, notify } from '../../external/notices'
import { randomSecretId } from '../../randomIds'
import { rowsContaining } from '../../database/longTexts'
import { commentsOn, commentPaging, removeReactions } from '../../domain/comments'
import { replaceFiles } from '../../domain/files'
import { requirePastOrPresentMembers } from '../../domain/flow/steps'
import { settingsOf } from '../../domain/teamRecord'
import {
  countWrittenAndMissingReports,
  fileList,
  reportListFilter,
  mayReadReport,
  userIdsToNotify,
  reportsReadableBy,
  reportReader,
  reportOfEachPeriod,
  reptType,
  selectReports,
  wholeReport,
  withFilesAndReactions,
} from '../../domain/workrept/reports'
import { workReport, workReportItem } from '../../tables/workrept'

type WorkReport = typeof workReport.$inferSelect

/** The caller's reports by period, including periods without a report. */
export const getMyList = query(anyMember, reportListFilter, async ({ db, ...membership }, asked) => ({
  recs: await reportOfEachPeriod(db, membership, { ...asked, creatorId: membership.member.userId }),
}))

/**
 * The membership goes along with the other person's id, because the result depends on what the
 * caller may read: a period with an unreadable report stays in the list, with recId 0 and a
 * substitute text.
 */
export const getListByUserId = query(
  anyMember,
  { userId: fields.id, ...reportListFilter },
  async ({ db, ...membership }, { userId, ...asked }) => ({
    recs: await reportOfEachPeriod(db, membership, { ...asked, creatorId: userId }),
  }),
)

/**
 * A missing type becomes '', and `findReports` adds no condition for '', so both mean reports of
 * all types.
 */
const search = {
  reptType: v.optional(v.union([v.literal(''), reptType]), ''),
  keyword: fields.text('搜索内容'),
  userId: fields.optionalId,
  ...fields.paging,
}

/** Reports of the team that the caller may read, latest first. */
export const getList = query(anyMember, search, ({ db, ...membership }, asked) => findReports(db, membership, asked))

/**
 * `userId` comes after the spread, so an id that the caller sends is overwritten by their own.
 */
export const getMyListByKeyword = query(anyMember, search, ({ db, ...membership }, asked) =>
  findReports(db, membership, { ...asked, userId: membership.member.userId }),
)

async function findReports(
  db: Database,
  membership: Membership,
  asked: v.InferOutput<v.ObjectSchema<typeof search, undefined>>,
) {
  const { reptType, keyword, userId, page, rows } = asked
  // `and` skips undefined conditions, so an empty filter drops out. The team's condition is always
  // there, which is why the result can't be undefined.
  const among = and(
    eq(workReport.teamId, membership.team.teamId),
    reptType ? eq(workReport.reptType, reptType) : undefined,
    userId ? eq(workReport.creatorId, userId) : undefined,
    reportsReadableBy(membership),
  )!
  // The order by recId keeps pages in a fixed sequence. Page 3 with 20 rows skips (3 - 1) * 20 =
  // 40 reports.
  const found = await selectReports(db)
    .where(await rowsContaining(db, workReport.recId, among, keyword, workReport.detail))
    .orderBy(desc(workReport.recId))
    .limit(rows)
    .offset((page - 1) * rows)
  return { list: await withFilesAndReactions(db, found, membership.member.userId) }
}

export const getTodayInfo = query(anyMember, {}, ({ db, team }) =>
  countWrittenAndMissingReports(db, team.teamId, today()),
)

/**
 * The guard has already loaded the record and refused callers who may not read it, so nothing is
 * looked up here.
 */
export const getInfo = query(reportReader, {}, ({ db, record, member }) => wholeReport(db, record, member.userId))

/** Opens a report by the link that its author has forwarded, for people outside the team, too. */
export const getInfoByGuid = query(
  signedIn,
  { guid: fields.requiredText('编号'), ...commentPaging },
  async ({ db, userId }, { guid, beforeReplyId }) => {
    // The guid alone identifies the report, so the team comes from the record and not from the
    // caller's input.
    const [record] = await db.select().from(workReport).where(eq(workReport.guid, guid))
    const found = record && (await findTeamAndMember(db, record.teamId, userId))
    // An unknown guid leaves `found` undefined, and so gets the same refusal as a team whose
    // ifValue isn't 'Y'.
    if (found?.team.ifValue !== 'Y') refuseGone()
    const { team, member, mayReach } = found
    const isMember = mayReach && member?.ifValue === 'Y'
    // The order matters: `wholeReport` leaves guid empty for readers other than the author, so the
    // one from the link is put back. With `beforeReplyId`, a page of earlier comments replaces the
    // reply list.
    return {
      ...(await wholeReport(db, record!, userId)),
      guid,
      ...(beforeReplyId && { replyList: await commentsOn(db, [record!.recId], beforeReplyId) }),
      ifMember: isMember ? ('Y' as const) : ('N' as const),
      /** Whether the caller may like and comment. */
      ifReader: isMember && (await mayReadReport(db, { team, member }, record!)) ? ('Y' as const) : ('N' as const),
    }
  },
)

/** Recipients of the caller's last report of this type, without those who have left since. */
export const getLastInfo = query(anyMember, { reptType }, async ({ db, team, member }, { reptType }) => {
  const isOwn = and(eq(workReport.teamId, team.teamId), eq(workReport.creatorId, member.userId))
  const [last] = await db
    .select()
    .from(workReport)
    .where(and(isOwn, eq(workReport.reptType, reptType)))
    .orderBy(desc(workReport.recId))
    .limit(1)
  // Somebody's first report of a type has nothing to start from.
  if (!last) return {}
  const { toUser, copyToUserList, copyToUserIds, push } = await wholeReport(db, last, member.userId)
  const stayed = copyToUserList.filter(({ ifValue }) => ifValue === 'Y')
  // Without a main recipient, `toUser` is an empty object, and its missing ifValue leads to
  // undefined here, too. The ids are rebuilt from those who stayed: if 6 has left, "5,6,7" becomes
  // "5,7". 'all' stays as it is, because it names nobody.
  return {
    toUser: toUser.ifValue === 'Y' ? toUser : undefined,
    copyToUserList: stayed,
    copyToUserIds: copyToUserIds === 'all' ? 'all' : stayed.map(({ userId }) => userId).join(),
    push: canNotify() ? push : ('NONE' as const),
  }
})

/**
 * Fields that `create` and `update` share. `copyToUserIds` ends as text in either case: 'all', or
 * ids with commas between them, which `requireRecipients` splits.
 */
const content = {
  detail: v.pipe(
    v.string('报告内容不能为空'),
    v.nonEmpty('报告内容不能为空'),
    v.maxLength(3000, '报告内容不能超过3000个字'),
  ),
  dataList: v.optional(
    v.pipe(
      v.array(v.object({ fieldId: fields.id, value: v.optional(fields.decimal('数据'), '') }), '数据不正确'),
      v.maxLength(50, '数据项目不能超过50个'),
    ),
    [],
  ),
  toUserId: fields.optionalId,
  copyToUserIds: v.optional(v.pipe(v.union([v.literal('all'), fields.ids]), v.transform(String)), ''),
  push: v.optional(v.picklist(Object.values(pushChoices), '请选择推送'), 'NONE'),
  fileList,
}

export const create = command(
  anyMember,
  { reptType, reptDate: fields.requiredText('报告日期'), ...content },
  async ({ db, member }, { teamId, reptType, reptDate, fileList, ...written }) => {
    // `refuse` doesn't return, so `period` is set from here on. A date that doesn't exist, such as
    // 30 February, ends here.
    const period = parseReportPeriod(reptType, reptDate) ?? refuse('报告日期不正确')
    await requireItems(db, teamId, written.dataList)
    await requireRecipients(db, teamId, written)
    // The table's unique key decides whether the period is taken: a conflict inserts nothing and
    // returns no row. A lookup beforehand would let two simultaneous calls both pass.
    const [created] = await db
      .insert(workReport)
      .values({
        teamId,
        creatorId: member.userId,
        reptType,
        ...period,
        guid: randomSecretId(),
        ...written,
        toUserId: written.toUserId ?? null,
      })
      .onConflictDoNothing()
      .returning()
    if (!created) refuse(`${reptDate}的${reptType}已经写过了，请在首页打开后编辑`)
    await replaceFiles(db, teamId, created.recId, fileList)
    await notify(db, await userIdsToNotify(db, created), noticeOf(created, member.userName))
    return saved({ recId: created.recId }, '提交成功')
  },
)

/**
 * Being able to read a report isn't enough to change it: administrators are refused, too.
 */
const own = stricterGuard(
  recordGuard(workReport, 'recId'),
  'author of the report',
  ({ record, member }) => record.creatorId === member.userId,
)

/**
 * The type and date aren't part of `content`, so a report stays in its period. Omitted fields
 * aren't kept: without `dataList`, the report's items become an empty list.
 */
export const update = overwrite(own, content, async ({ db, team, member, record }, { fileList, ...written }) => {
  requireOpen(team, record)
  await requireItems(db, team.teamId, written.dataList)
  await requireRecipients(db, team.teamId, written)
  // Must run before the update, while the record still has its former recipients and push choice.
  // If push goes from 'TO' to 'TO_COPYTO', only the people in copy are new and get a notice.
  const toldBefore = await userIdsToNotify(db, record)
  // Drizzle leaves out undefined values in `set`, so without the null, a removed recipient would
  // stay in the row.
  const [changed] = await db
    .update(workReport)
    .set({ ...written, toUserId: written.toUserId ?? null })
    .where(eq(workReport.recId, record.recId))
    .returning()
  await replaceFiles(db, team.teamId, record.recId, fileList)
  const newlyTold = (await userIdsToNotify(db, changed!)).filter((userId) => !toldBefore.includes(userId))
  await notify(db, newlyTold, noticeOf(record, member.userName))
  return saved()
})

/**
 * `delete` is a reserved word and can't name a constant, so the export below gives the endpoint
 * its name. Files and reactions go while their report still exists.
 */
const remove = command(own, {}, async ({ db, team, record }) => {
  requireOpen(team, record)
  await replaceFiles(db, team.teamId, record.recId, [])
  await removeReactions(db, record.recId)
  await db.delete(workReport).where(eq(workReport.recId, record.recId))
  return deleted()
})
export { remove as delete }

/**
 * Works from the end of the report's period. With 3 days allowed, a daily report of three days ago
 * is open and one of four days ago is closed; -1 lifts the limit.
 */
function requireOpen(team: Team, { endDate }: WorkReport) {
  if (!isOpenForEditing(endDate, Number(settingsOf(team).allowDelayDay))) refuse(closedForEditingMessage)
}

/**
 * Refuses items of other teams. Items that have been removed from the template are accepted: an older report, or a
 * draft on the phone, may still hold them.
 */
async function requireItems(db: Database, teamId: string, values: WorkReport['dataList']) {
  // Each id counts once, because the query counts matching rows: the same item entered twice would
  // otherwise look like a missing one. Without items, 0 < 0 is false and the check passes.
  const fieldIds = [...new Set(values.map(({ fieldId }) => fieldId))]
  const ofTeam = and(eq(workReportItem.teamId, teamId), inArray(workReportItem.fieldId, fieldIds))
  if ((await db.$count(workReportItem, ofTeam)) < fieldIds.length) refuse('数据项目不存在')
}

/**
 * Splitting an empty text gives one empty id, and 'all' is no id, so both are filtered out before
 * the check.
 */
const requireRecipients = (
  db: Database,
  teamId: string,
  { toUserId, copyToUserIds }: { toUserId?: string; copyToUserIds: string },
) =>
  requirePastOrPresentMembers(
    db,
    teamId,
    [toUserId ?? '', ...copyToUserIds.split(',')].filter((id) => id && id !== 'all'),
  )

const noticeOf = ({ recId, teamId, reptType, reptDate }: WorkReport, userName: string) => ({
  text: `${userName}提交了${reptType}：${reptDate}`,
  page: `/workrept/rept/info?recId=${recId}&teamId=${teamId}`,
})
