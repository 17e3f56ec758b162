import dayjs from 'dayjs'
import { and, asc, desc, eq, gte, inArray, isNotNull, isNull, lt, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { formatDate } from '../../../rules/dates'
import { parsePay } from '../../../rules/paySheet'
import { comparableTicks, maxColumns, maxPayslips, type Ticks } from '../../../rules/salary'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { recordGuard, supervisor } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { notify, requireNotices } from '../../external/notices'
import { orEmpty } from '../../database/sqlText'
import { currentMembersAmong, isInTeam, requireMember } from '../../domain/members'
import { dateIfNameRepeats, findNewMembers, wholeSlip } from '../../domain/salary/payslips'
import { payroll, payslip } from '../../tables/salary'
import { teamMember } from '../../tables/teams'

const monthsAgo = (months: number) => dayjs().subtract(months, 'month').format('YYYY-MM-DD')

/**
 * Payrolls uploaded in a year. The current year's list covers the last twelve months: otherwise it would be empty in
 * early January. A phone whose clock is already in the next year gets the same list.
 */
const uploadedIn = (year: number) =>
  and(
    gte(payroll.createDate, year >= dayjs().year() ? monthsAgo(12) : `${year}-01-01`),
    lt(payroll.createDate, `${year + 1}-01-01`),
  )

/** The payrolls that were uploaded in a year, newest first. */
export const getMainList = query(
  supervisor,
  { year: fields.wholeNumber('年份', 2000, 9998), ...fields.paging },
  async ({ db, team }, { year, page, rows }) => {
    const list = await db
      .select({
        payId: payroll.payId,
        payName: payroll.payName,
        payAmt: sql<string>`coalesce(sum(${payslip.payAmt}), 0.00)::text`,
        createDate: dateIfNameRepeats,
        /** Older versions of the app read the ticks here. */
        ticks: payroll.ticks,
      })
      .from(payroll)
      .leftJoin(payslip, eq(payslip.payId, payroll.payId))
      .where(and(eq(payroll.teamId, team.teamId), uploadedIn(year)))
      .groupBy(payroll.payId)
      .orderBy(desc(payroll.payId))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list }
  },
)

/** The columns of the newest payroll, however old it is. Its ticks include those of earlier payrolls. */
async function newestColumns(db: Database, teamId: string) {
  const { userNameField, payAmtField, ticks } = payroll
  const [newest] = await db
    .select({ userNameField, payAmtField, ticks })
    .from(payroll)
    .where(eq(payroll.teamId, teamId))
    .orderBy(desc(payroll.payId))
    .limit(1)
  return newest ?? { userNameField: '', payAmtField: '', ticks: {} }
}

export const getNewestColumns = query(supervisor, {}, ({ db, team }) => newestColumns(db, team.teamId))

/** Older versions of the app call this instead of `getNewestColumns`. */
export const getTicks = query(supervisor, {}, async ({ db, team }) => (await newestColumns(db, team.teamId)).ticks)

/**
 * Payrolls with this name from the last eleven months. With twelve, this year's "1月工资" would clash with last year's if
 * it is uploaded on an earlier day of the month.
 */
const hasName = (teamId: string, payName: string) =>
  and(eq(payroll.teamId, teamId), eq(payroll.payName, payName), gte(payroll.createDate, monthsAgo(11)))

const sentFrom = (db: Database) => db.$count(payslip, and(eq(payslip.payId, payroll.payId), eq(payslip.ifSend, 'Y')))

/** Finds an unsent payroll that the upload would replace, whoever uploaded it, so that the page can ask first. */
export const getColleaguesSheet = query(
  supervisor,
  { payName: fields.requiredText('名称', 50) },
  async ({ db }, { teamId, payName }) => {
    const [unsent] = await db
      .select({ creatorName: teamMember.userName, createDate: payroll.createDate })
      .from(payroll)
      .innerJoin(teamMember, and(eq(teamMember.teamId, payroll.teamId), eq(teamMember.userId, payroll.creatorId)))
      .where(and(hasName(teamId, payName), eq(sentFrom(db), 0)))
      .limit(1)
    return unsent ?? null
  },
)

const payrollOfTeam = recordGuard(payroll, 'payId', supervisor)
const isRead = (ifRead: 'Y' | 'N') => (ifRead === 'Y' ? isNotNull : isNull)(payslip.readDate)

export const getItemList = query(
  payrollOfTeam,
  { ifSend: fields.yesNoOrBoth, ifRead: fields.yesNoOrBoth, ...fields.paging },
  async ({ db, record }, { ifSend, ifRead, page, rows }) => {
    const matches = and(
      eq(payslip.payId, record.payId),
      ifSend ? eq(payslip.ifSend, ifSend) : undefined,
      ifRead ? isRead(ifRead) : undefined,
    )
    const list = await db
      .select({
        itemId: payslip.itemId,
        payId: payslip.payId,
        teamId: payslip.teamId,
        userId: orEmpty(payslip.userId),
        userName: payslip.userName,
        payAmt: payslip.payAmt,
        ifSend: payslip.ifSend,
      })
      .from(payslip)
      .where(matches)
      .orderBy(asc(payslip.position))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list, total: await db.$count(payslip, matches) }
  },
)

const slipOfTeam = recordGuard(payslip, 'itemId', supervisor)

/** The whole payslip, without marking it as read. */
export const getItemInfo = query(slipOfTeam, {}, ({ db, record }) => wholeSlip(db, record))

const recalled = { ifSend: 'N', readDate: null } as const

export const send = command(slipOfTeam, {}, async ({ db, team, record }) => {
  const { itemId, payId } = record
  const userId = record.userId ?? (await findNewMembers(db, payId)).get(itemId)
  if (!userId)
    refuse('这条工资没有匹配到团队成员，无法发送。请先邀请本人用这个姓名加入团队；如果已经加入，请重新上传工资表')
  await requireMember(db, team, userId)
  await db.update(payslip).set({ userId, ifSend: 'Y' }).where(eq(payslip.itemId, itemId))
  return saved(null, '发送成功')
})

export const recallSend = command(slipOfTeam, {}, async ({ db, record }) => {
  await db.update(payslip).set(recalled).where(eq(payslip.itemId, record.itemId))
  return saved(null, '撤回成功')
})

/** Sends all payslips except those without a current member, and tells how many these are. */
export const sendAll = command(payrollOfTeam, {}, async ({ db, record: { payId, teamId } }) => {
  for (const [itemId, userId] of await findNewMembers(db, payId))
    await db.update(payslip).set({ userId }).where(eq(payslip.itemId, itemId))
  const unsent = and(eq(payslip.payId, payId), eq(payslip.ifSend, 'N'))
  const members = db.select({ userId: teamMember.userId }).from(teamMember).where(isInTeam(teamId))
  const sent = await db
    .update(payslip)
    .set({ ifSend: 'Y' })
    .where(and(unsent, inArray(payslip.userId, members)))
    .returning({ itemId: payslip.itemId })
  const unmatched = await db.$count(payslip, and(unsent, isNull(payslip.userId)))
  const left = await db.$count(payslip, and(unsent, isNotNull(payslip.userId)))
  const reasons = [unmatched && `${unmatched}条未匹配`, left && `${left}人已不在团队`].filter(Boolean).join('、')
  const remark = reasons && `，有${reasons}，不能发送`
  if (!sent.length) refuse(`没有可以发送的工资条${remark}`)
  return saved(null, `发送成功${remark}`)
})

export const recallSendAll = command(payrollOfTeam, {}, async ({ db, record }) => {
  const taken = await db
    .update(payslip)
    .set(recalled)
    .where(and(eq(payslip.payId, record.payId), eq(payslip.ifSend, 'Y')))
    .returning({ itemId: payslip.itemId })
  if (!taken.length) refuse('没有已发送的工资条')
  return saved(null, '撤回成功')
})

export const noticeAllNoRead = command(payrollOfTeam, {}, async ({ db, record }) => {
  requireNotices()
  const unread = await db
    .select({ userId: sql<string>`${payslip.userId}::text` })
    .from(payslip)
    .where(and(eq(payslip.payId, record.payId), eq(payslip.ifSend, 'Y'), isRead('N')))
  if (!unread.length) refuse('没有未查看的工资条')
  const readers = await currentMembersAmong(
    db,
    record.teamId,
    unread.map(({ userId }) => userId),
  )
  if (!readers.length) refuse('未查看的人都已不在团队')
  const notice = { text: `请查看您的工资条：${record.payName}`, page: `/salary/home/main?teamId=${record.teamId}` }
  const userIds = readers.map(({ userId }) => userId)
  await notify(db, userIds, notice)
  return saved(null, '发送成功')
})

const title = fields.requiredText('列标题')
const sheet = {
  payName: fields.requiredText('名称', 50),
  userNameField: title,
  payAmtField: title,
  titles: v.pipe(v.array(title), v.maxLength(maxColumns, `最多${maxColumns}列`)),
  /** Also has the columns that employees don't get. Older versions of the app don't send it. */
  ticks: v.optional(v.record(fields.requiredText('列标题', 1000), v.boolean()), {}),
  lines: v.pipe(
    v.array(v.object({ userId: fields.optionalId, cells: v.array(fields.text('单元格', 1000)) })),
    v.nonEmpty('工资表里没有工资'),
    v.maxLength(maxPayslips, `一次最多上传${maxPayslips}人的工资`),
  ),
}

/** Saves a pay sheet. Replaces one of the same name if none of its payslips has been sent. */
export const create = command(supervisor, sheet, async ({ db, team, member }, body) => {
  const { teamId } = team
  const { payName, userNameField, payAmtField, titles, lines } = body
  const [nameColumn, amountColumn] = [titles.indexOf(userNameField), titles.indexOf(payAmtField)]
  if (nameColumn < 0 || amountColumn < 0 || new Set(titles).size < titles.length) refuse('请选择姓名和实发金额所在的列')
  await checkOwners(
    db,
    teamId,
    lines.flatMap(({ userId }) => userId ?? []),
  )
  const ticks = await withEarlierTicks(db, teamId, body.ticks)
  await replaceUnsent(db, teamId, payName)

  const [created] = await db
    .insert(payroll)
    .values({ teamId, payName, userNameField, payAmtField, ticks, creatorId: member.userId })
    .returning({ payId: payroll.payId })
  const { payId } = created!
  const slips = lines.map(({ userId = null, cells }, position) => {
    const [userName, payAmt] = [cells[nameColumn], parsePay(cells[amountColumn] ?? '')]
    if (!userName || !payAmt || cells.length !== titles.length) refuse(`第${position + 1}条工资没有姓名或实发金额`)
    const data = Object.fromEntries(titles.map((title, column) => [title, cells[column]!]))
    return { payId, teamId, position, userId, userName, payAmt, data }
  })
  for (let done = 0; done < slips.length; done += 500) await db.insert(payslip).values(slips.slice(done, done + 500))
  return saved({ payId, payName }, '上传成功')
})

/** Adds the ticks of earlier payrolls, so that a column keeps its tick if it is missing for a month. */
async function withEarlierTicks(db: Database, teamId: string, sent: Ticks) {
  const ticks = comparableTicks(sent)
  // This sheet's columns come first, so that only earlier ones are dropped.
  const all = Object.entries({ ...ticks, ...comparableTicks((await newestColumns(db, teamId)).ticks), ...ticks })
  return Object.fromEntries(all.slice(0, 2 * maxColumns))
}

async function checkOwners(db: Database, teamId: string, userIds: string[]) {
  if (new Set(userIds).size < userIds.length)
    refuse('同一位成员有两条工资，请检查匹配的成员；如果都是这位成员的，请在Excel中合成一行，再重新选择文件')
  const members = await db
    .select({ userId: teamMember.userId })
    .from(teamMember)
    .where(and(isInTeam(teamId), inArray(teamMember.userId, userIds)))
  if (members.length < userIds.length) refuse('有人已经不是团队成员，请重新匹配')
}

async function replaceUnsent(db: Database, teamId: string, payName: string) {
  const former = await db
    .select({ payId: payroll.payId, createDate: payroll.createDate, sent: sentFrom(db) })
    .from(payroll)
    .where(hasName(teamId, payName))
  const kept = former.find(({ sent }) => sent)
  // The date shows if "12月工资" is last year's: whoever recalled it to upload this year's would delete its payslips.
  const date = formatDate(kept?.createDate, 'YYYY年M月D日')
  if (kept) refuse(`同名的工资表（${date}上传）已经发送，请换一个名称；如果要更正它，请先撤回`, 'payName')
  const payIds = former.map(({ payId }) => payId)
  await db.delete(payslip).where(inArray(payslip.payId, payIds))
  await db.delete(payroll).where(inArray(payroll.payId, payIds))
}
