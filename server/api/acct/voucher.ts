/*
 * Searches, reads, prints, numbers, books, corrects, deletes and approves the vouchers of a team.
 * Reading goes through `selectLines`, which gives one row per voucher line with the names already
 * joined. Each change calls `lockBooks` before it writes: `create` directly, the others through
 * `requireOpen`. A voucher can be edited or deleted only while its month isn't closed and nobody
 * has approved it; `unApprove` lifts the second obstacle, never the first.
 */
import { and, asc, desc, eq, exists, gte, lte, ne, sql } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import { sumMoney } from '../../../rules/money'
import { formatMoney } from '../../../rules/numbers'
import { command, deleted, overwrite, query, saved, view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, permit } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { noteResponse, printFields } from '../../printing/note'
import { contains, orEmpty } from '../../database/sqlText'
import {
  accountNumber,
  amountOrEmpty,
  bookedAmount,
  isWithinAccount,
  lockBooks,
  optionalAccountNumber,
  period,
  periodOf,
} from '../../domain/acct/books'
import { addVoucher, nextVoucherNo, replaceLines } from '../../domain/acct/vouchers'
import { acctAccount, acctLine, acctVoucher } from '../../tables/acct'
import { dictionaryEntry } from '../../tables/dictionary'
import { teamMember } from '../../tables/teams'

/**
 * A line can refer to three entries of the same dictionary table. Each join needs an alias of its
 * own to tell them apart.
 */
const [project, dept, clerk] = ['project', 'dept', 'clerk'].map((kind) => alias(dictionaryEntry, kind)) as [
  typeof dictionaryEntry,
  typeof dictionaryEntry,
  typeof dictionaryEntry,
]
const approver = alias(teamMember, 'approver')

/**
 * Approval is not stored as a flag: a voucher counts as approved exactly when it has an approver.
 */
const ifApprove = sql<'Y' | 'N'>`case when ${acctVoucher.approverId} is null then 'N' else 'Y' end`

/**
 * Projects, departments and clerks are optional, hence the left joins: with inner joins, lines
 * without one would vanish. The voucher's own columns are repeated on each of its lines.
 */
const selectLines = (db: Database) =>
  db
    .select({
      vId: acctVoucher.vId,
      vNo: acctVoucher.vNo,
      vDate: acctVoucher.vDate,
      ifApprove,
      flag: acctVoucher.flag,
      position: acctLine.position,
      acId: acctLine.acId,
      acName: acctAccount.acName,
      debit: amountOrEmpty(acctLine.debit),
      credit: amountOrEmpty(acctLine.credit),
      detail: acctLine.detail,
      projectId: orEmpty(acctLine.projectId),
      projectName: orEmpty(project.name),
      deptId: orEmpty(acctLine.deptId),
      deptName: orEmpty(dept.name),
      clerkId: orEmpty(acctLine.clerkId),
      clerkName: orEmpty(clerk.name),
    })
    .from(acctVoucher)
    .innerJoin(acctLine, eq(acctLine.vId, acctVoucher.vId))
    .innerJoin(acctAccount, and(eq(acctAccount.teamId, acctLine.teamId), eq(acctAccount.acId, acctLine.acId)))
    .leftJoin(project, eq(project.entryId, acctLine.projectId))
    .leftJoin(dept, eq(dept.entryId, acctLine.deptId))
    .leftJoin(clerk, eq(clerk.entryId, acctLine.clerkId))

const optionalPeriod = v.optional(v.union([v.literal(''), period], '请选择期间'), '')

const filters = {
  startPeriod: optionalPeriod,
  endPeriod: optionalPeriod,
  ifApprove: fields.yesNoOrBoth,
  /** Finds vouchers by a part of their number or of a line's summary. */
  detail: fields.text('关键字'),
  acId: optionalAccountNumber,
  projectId: fields.optionalId,
  deptId: fields.optionalId,
  clerkId: fields.optionalId,
}

/** Lines of the matching vouchers, newest voucher first. */
export const getList = query(anyMember, { ...filters, ...fields.paging }, async ({ db, team }, asked) => {
  const { startPeriod, endPeriod, detail, acId, projectId, deptId, clerkId, page, rows } = asked
  const line = alias(acctLine, 'matching')
  // These conditions must hold for one and the same line: account 1002 and a department find a
  // voucher only if a single line has both. The voucher is then listed with all its lines, not
  // just the matching one.
  const ofLine = [
    acId ? isWithinAccount(line.acId, team.teamId, acId) : undefined,
    projectId ? eq(line.projectId, projectId) : undefined,
    deptId ? eq(line.deptId, deptId) : undefined,
    clerkId ? eq(line.clerkId, clerkId) : undefined,
    contains(detail, sql`${acctVoucher.vNo}::text`, line.detail),
  ].filter(Boolean)
  // drizzle's `and` ignores undefined entries, so a filter left empty doesn't restrict the search.
  const matches = and(
    eq(acctVoucher.teamId, team.teamId),
    startPeriod ? gte(acctVoucher.period, startPeriod) : undefined,
    endPeriod ? lte(acctVoucher.period, endPeriod) : undefined,
    asked.ifApprove ? eq(ifApprove, asked.ifApprove) : undefined,
    ofLine.length
      ? exists(
          db
            .select({ one: sql`1` })
            .from(line)
            .where(and(eq(line.vId, acctVoucher.vId), ...ofLine)),
        )
      : undefined,
  )
  // Used for picking the vouchers and for sorting their lines. If the two orders differed, a page
  // could need lines of vouchers that the limit has cut off.
  const newestFirst = [desc(acctVoucher.period), desc(acctVoucher.vNo)]
  // Finds the vouchers before joining their lines: otherwise the search would run again for each line. `rows` is the
  // number of lines on a page. Each voucher has at least one, so the newest `page * rows` vouchers are enough.
  const newest = db
    .select({ vId: acctVoucher.vId })
    .from(acctVoucher)
    .where(matches)
    .orderBy(...newestFirst)
    .limit(page * rows)
    .as('newest')
  // Page 2 with 20 rows looks at the 40 newest vouchers, skips 20 lines and takes the next 20. The
  // lines of a voucher can therefore be spread over two pages.
  const list = await selectLines(db)
    .innerJoin(newest, eq(newest.vId, acctVoucher.vId))
    .orderBy(...newestFirst, asc(acctLine.position))
    .limit(rows)
    .offset((page - 1) * rows)
  return { list }
})

export const getInfo = query(recordGuard(acctVoucher, 'vId'), {}, ({ db, record }) => readVoucher(db, record))

export const printNote = view(recordGuard(acctVoucher, 'vId'), printFields, async ({ db, team, record }, asked) => {
  const { vNo, vDate, approverName, itemList } = await readVoucher(db, record)
  // Zero amounts come as "" and stay blank in print instead of being formatted as a number.
  const shown = (amount: string) => (amount ? formatMoney(amount) : '')
  // Adds up the debit column alone. Credit lines have an empty debit, which counts as 0.
  const total = formatMoney(sumMoney(itemList.map(({ debit }) => debit || '0')))
  const lines = itemList.map(({ detail, acId, acName, projectName, deptName, clerkName, debit, credit }) => ({
    摘要: detail,
    会计科目: `${acId} ${acName}`,
    核算项目: [projectName, deptName, clerkName].filter(Boolean).join(' '),
    借方: shown(debit),
    贷方: shown(credit),
  }))
  return noteResponse(
    {
      teamName: team.teamName,
      title: '记账凭证',
      head: { 凭证号: `No.${vNo}`, 日期: vDate },
      lines,
      numbers: ['借方', '贷方'],
      foot: { 借贷合计: total, 审批人: approverName || '未审批' },
    },
    asked,
  )
})

async function readVoucher(db: Database, record: Voucher) {
  const { vId, teamId, vNo, vDate, period, flag, approverId } = record
  const [approvedBy] = approverId
    ? await db
        .select({ userName: approver.userName })
        .from(approver)
        .where(and(eq(approver.teamId, teamId), eq(approver.userId, approverId)))
    : []
  const lines = await selectLines(db).where(eq(acctVoucher.vId, vId)).orderBy(acctLine.position)
  // Number, date and approval state are given once for the voucher, so they are taken off the
  // lines.
  return {
    vId,
    vNo,
    vDate,
    period,
    flag,
    approverName: approvedBy?.userName ?? '',
    ifApprove: approverId ? ('Y' as const) : ('N' as const),
    itemList: lines.map(({ vId: _, vNo: __, vDate: ___, ifApprove: ____, ...line }) => line),
  }
}

const vDate = fields.date('凭证日期')

/**
 * The number is only a proposal. Someone else may use it before the voucher is saved, and `create`
 * deals with that.
 */
export const getNewNo = query(anyMember, { vDate }, ({ db, team }, { vDate }) => nextVoucherNo(db, team.teamId, vDate))

const content = {
  vDate,
  vNo: fields.wholeNumber('凭证号', 1),
  itemList: v.pipe(
    v.array(
      v.object({
        acId: accountNumber,
        debit: bookedAmount('借方金额'),
        credit: bookedAmount('贷方金额'),
        detail: fields.text('摘要', 500),
        projectId: fields.optionalId,
        deptId: fields.optionalId,
        clerkId: fields.optionalId,
      }),
      '请添加分录',
    ),
    v.maxLength(500, '一张凭证最多500条分录'),
  ),
}

export const create = command(
  permit('voucher_edit'),
  {
    ...content,
    /** "Y" if a person typed the number: then a number in use is refused instead of replaced by the next free one. */
    ifTypedNo: v.optional(fields.yesNo, 'N'),
  },
  async ({ db, team: { teamId }, member }, { vDate, vNo, itemList, ifTypedNo }) => {
    const { startPeriod, nowPeriod } = await lockBooks(db, teamId)
    // Only months before the open one are refused. With 202405 open, a date in April fails while
    // one in June passes.
    if (periodOf(vDate) < nowPeriod) {
      // If the open month is also the first, earlier months were never closed but lie before the
      // beginning of the books. The message then points to the way to move that beginning back.
      const isFirst = nowPeriod === startPeriod
      refuse(
        isFirst ? '这个月的账还没有启用，有结账权限的人可以在“结帐”里点“反结账”启用' : '该日期所在的期间已结账',
        'vDate',
      )
    }
    // The new voucher has no id yet, so "0" takes the place of the one that `isNumberTaken` leaves
    // out.
    const isTaken = await isNumberTaken(db, { teamId, period: periodOf(vDate), vId: '0' }, vNo)
    if (isTaken && ifTypedNo === 'Y') refuse('该凭证号已被使用', 'vNo')
    const freeNo = isTaken ? await nextVoucherNo(db, teamId, vDate) : vNo
    const voucher = await addVoucher(db, { teamId, vDate, vNo: freeNo, creatorId: member.userId }, itemList)
    // Returns the number actually used. If two people were both offered 7, the second to save gets
    // the next free number and has to be told.
    return saved({ vId: voucher.vId, vNo: freeNo })
  },
)

const editable = recordGuard(acctVoucher, 'vId', permit('voucher_edit'))

export const update = overwrite(editable, content, async ({ db, record }, { vDate, vNo, itemList }) => {
  await requireOpen(db, record)
  // A set `flag` blocks editing but not deletion, as `remove` doesn't check it. That leaves the
  // way open which the message describes.
  if (record.flag) refuse('结转凭证不能修改，请删除后重新生成')
  // The voucher must stay in its month: numbers are unique per month, and `replaceLines` below
  // receives the record with the period it was loaded with.
  if (periodOf(vDate) !== record.period) refuse('不可更改月份', 'vDate')
  if (await isNumberTaken(db, record, vNo)) refuse('该凭证号已被使用', 'vNo')
  await db.update(acctVoucher).set({ vDate, vNo }).where(eq(acctVoucher.vId, record.vId))
  await replaceLines(db, record, itemList)
  return saved()
})

const remove = command(editable, {}, async ({ db, record }) => {
  await requireOpen(db, record)
  // The lines go first, so at no step do they point to a voucher that is gone.
  await db.delete(acctLine).where(eq(acctLine.vId, record.vId))
  await db.delete(acctVoucher).where(eq(acctVoucher.vId, record.vId))
  return deleted()
})
export { remove as delete }

const approvable = recordGuard(acctVoucher, 'vId', permit('voucher_approve'))

export const approve = command(approvable, {}, async ({ db, record, member }) => {
  // Also refuses a voucher that is already approved, so a second approval can't replace the first
  // approver.
  await requireOpen(db, record)
  await db.update(acctVoucher).set({ approverId: member.userId }).where(eq(acctVoucher.vId, record.vId))
  return saved(null, '审批成功')
})

export const unApprove = command(approvable, {}, async ({ db, record }) => {
  // The copy without an approver skips the approval check but keeps the one for the closed month.
  // With the record itself, each approved voucher would be refused here.
  await requireOpen(db, { ...record, approverId: null })
  await db.update(acctVoucher).set({ approverId: null }).where(eq(acctVoucher.vId, record.vId))
  return saved(null, '已取消审批')
})

type Voucher = typeof acctVoucher.$inferSelect

async function requireOpen(db: Database, { teamId, period, approverId }: Voucher) {
  const { nowPeriod } = await lockBooks(db, teamId)
  // Like `create`, lets months after the open one pass.
  if (period < nowPeriod) refuse('该凭证所在的期间已结账')
  if (approverId) refuse('该凭证已审批，请先取消审批')
}

async function isNumberTaken(
  db: Database,
  { teamId, period, vId }: Pick<Voucher, 'teamId' | 'period' | 'vId'>,
  vNo: number,
) {
  const { teamId: ofTeam, period: ofPeriod, vNo: number, vId: id } = acctVoucher
  // Other teams and other months may use the same number. Leaving out the voucher's own id lets
  // `update` save it with its number unchanged.
  const isOther = and(eq(ofTeam, teamId), eq(ofPeriod, period), eq(number, vNo), ne(id, vId))
  return (await db.$count(acctVoucher, isOther)) > 0
}
