/*
 * Takes a lending request from creation through approval or refusal to handing out and return.
 * Goods are either borrowed, with `ifNeedReturn` at "Y", or kept for good, which ends with handing
 * out. Each step on an existing request passes a guard for the role and then `requireAct`, which
 * compares the step with the present status, before anything is written. Lines are always replaced
 * as a whole by `writeLines`, and deleting, handing out and taking back write inside
 * `changeStock`. Notices go out last, once the request and its lines are stored.
 */
import { and, eq, inArray, lt, sql } from 'drizzle-orm'
import type { PgUpdateSetSource } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import { today } from '../../../rules/dates'
import { compare, subtract } from '../../../rules/decimals'
import { lendActions, lendStatuses, type LendAction, type LendStatus } from '../../../rules/lend'
import { formatUpToFourDecimals } from '../../../rules/numbers'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import {
  anyMember,
  isAdministrator,
  isSupervisor,
  stricterGuard,
  recordGuard,
  supervisor,
  type Membership,
} from '../../calls/guards'
import { refuse, refuseAccess } from '../../calls/refusal'
import type { Database } from '../../database'
import { notifyOfRequest } from '../../domain/lend/notices'
import { linesOf, requestsVisibleTo, selectRequests, selectUnreturnedLines } from '../../domain/lend/requests'
import { requireMember } from '../../domain/members'
import { nextDocumentNumber } from '../../domain/numbering'
import { changeStock, lockGoods, prodIdsOf, withStock } from '../../domain/goods/stock'
import { lend, lendLine, lendReturn } from '../../tables/lend'
import { settingsOf } from '../../domain/teamRecord'

type Lend = typeof lend.$inferSelect
/**
 * What a caller of `writeLines` supplies for a line. A new request leaves out `returnQty`, and the
 * column's default applies.
 */
type Line = Pick<typeof lendLine.$inferInsert, 'prodId' | 'lendQty' | 'returnQty' | 'remark'>

export const getList = query(
  anyMember,
  {
    lendUserId: fields.optionalId,
    lendStatus: v.optional(v.picklist(['', ...lendStatuses], '状态不正确'), ''),
    ...fields.paging,
  },
  async ({ db, ...membership }, { lendUserId, lendStatus, ...paging }) => {
    // The caller's visibility is combined with the filters, so asking for another member's
    // requests narrows the list and can't widen it.
    const matches = and(
      requestsVisibleTo(membership),
      lendUserId ? eq(lend.lendUserId, lendUserId) : undefined,
      lendStatus ? eq(lend.lendStatus, lendStatus) : undefined,
    )
    return { list: await selectRequests(db, matches, paging) }
  },
)

/**
 * Admits the member for whom the request is made, and supervisors. It decides only who may touch
 * the record. Whether its status allows a step is left to `requireAct`.
 */
const owned = stricterGuard(
  recordGuard(lend, 'lendId'),
  'who asks for the goods, or supervisor',
  ({ record, ...membership }) => record.lendUserId === membership.member.userId || isSupervisor(membership),
)

export const getInfo = query(owned, {}, async ({ db, record: { lendId } }) => {
  const [found] = await selectRequests(db, eq(lend.lendId, lendId))
  return { ...found!, itemList: await linesOf(db, lendId) }
})

/** Numbers of requests that wait for approval, for handing out and for return. */
async function countWaiting(db: Database, { teamId }: Membership['team'], lendUserId?: string) {
  // Counts one status with a filter, so a single query gives all three numbers. Postgres counts in
  // bigint, which drivers usually return as text, hence the cast to int.
  const waiting = (status: LendStatus) => sql<number>`(count(*) filter (where ${lend.lendStatus} = ${status}))::int`
  const isWaiting = inArray(lend.lendStatus, ['待审批', '待出库', '待归还'])
  // Without grouping, an aggregate returns one row even if nothing matches, so `counts` exists and
  // holds zeros in that case.
  const [counts] = await db
    .select({ noApproveQty: waiting('待审批'), noLendOutQty: waiting('待出库'), noReturnQty: waiting('待归还') })
    .from(lend)
    .where(and(eq(lend.teamId, teamId), isWaiting, lendUserId ? eq(lend.lendUserId, lendUserId) : undefined))
  return counts!
}
/**
 * Counts only the caller's own requests, for supervisors too.
 */
export const getStatusReportForUser = query(anyMember, {}, ({ db, team, member }) =>
  countWaiting(db, team, member.userId),
)
export const getStatusReportForTeam = query(supervisor, {}, ({ db, team }) => countWaiting(db, team))

export const getNoReturnItemList = query(
  anyMember,
  { prodId: fields.optionalId, ...fields.paging },
  async ({ db, ...membership }, { prodId, ...paging }) => {
    const matches = and(requestsVisibleTo(membership), prodId ? eq(lendLine.prodId, prodId) : undefined)
    return { list: await selectUnreturnedLines(db, matches, paging) }
  },
)
/**
 * The end date must lie before today. A request without an end date never matches, because in SQL
 * a comparison with null isn't true.
 */
export const getOverdueItemList = query(anyMember, fields.paging, async ({ db, ...membership }, paging) => ({
  list: await selectUnreturnedLines(db, and(requestsVisibleTo(membership), lt(lend.endDate, today())), paging),
}))

/**
 * Shared by `create` and `update`. `ifNeedReturn` isn't part of it, so an edit can't turn
 * borrowing into taking for good.
 */
const content = {
  /** Member who gets the goods. Ignored unless the caller is a supervisor: others can only request for themselves. */
  lendUserId: fields.optionalId,
  startDate: fields.optionalDate('借用开始日期'),
  endDate: fields.optionalDate('借用结束日期'),
  remark: fields.text('备注', 5000),
  itemList: v.pipe(
    v.array(
      v.object({ prodId: fields.id, lendQty: fields.decimal('数量'), remark: fields.text('备注', 500) }),
      '请选择物品',
    ),
    v.minLength(1, '请选择物品'),
    v.maxLength(1000, '一次最多申请1000种物品'),
  ),
}
type Content = v.InferOutput<v.ObjectSchema<typeof content, undefined>>

export const create = command(
  anyMember,
  { ifNeedReturn: fields.yesNo, ...content },
  async ({ db, ...membership }, { ifNeedReturn, ...body }) => {
    const { team, member } = membership
    const { teamId } = team
    // The caller stands in as the former borrower, so the request is theirs unless a supervisor
    // names somebody else.
    const head = await headOf(db, membership, { lendUserId: member.userId, ifNeedReturn }, body)
    // Both checks come before a document number is drawn and anything is written.
    await checkLines(db, membership, ifNeedReturn, body.itemList)
    const lendNo = await nextDocumentNumber(db, teamId, ifNeedReturn === 'Y' ? 'JY' : 'LY')
    const [created] = await db
      .insert(lend)
      .values({ ...head, teamId, ifNeedReturn, lendNo })
      .returning({ lendId: lend.lendId, teamId: lend.teamId })
    await writeLines(db, created!, body.itemList)
    // The notice gets only the id, so the request and its lines must be stored first.
    await notifyOfRequest(db, membership, created!.lendId)
    return saved({ lendId: created!.lendId })
  },
)

/**
 * Works out the fields of the request itself for a new or an edited one. The name of another
 * member counts only if a supervisor sends it. Otherwise, the former borrower stays.
 */
async function headOf(
  db: Database,
  membership: Membership,
  { lendUserId: former, ifNeedReturn }: Pick<Lend, 'lendUserId' | 'ifNeedReturn'>,
  { lendUserId: wanted, startDate, endDate, remark }: Content,
) {
  const lendUserId = (isSupervisor(membership) && wanted) || former
  // Membership is checked only when the borrower changes, so editing other fields doesn't depend
  // on it.
  if (lendUserId !== former) await requireMember(db, membership.team, lendUserId)
  // Goods that are kept have no lending period, so dates sent with them are dropped.
  if (ifNeedReturn === 'N') return { lendUserId, remark }
  const start = startDate || today()
  // Dates in the form YYYY-MM-DD sort correctly as text. If no start date is given, today counts,
  // so an end date of yesterday is refused. An empty end date is stored as null.
  if (endDate && endDate < start) refuse('借用结束日期不能早于开始日期', 'endDate')
  return { lendUserId, remark, startDate: start, endDate: endDate || null }
}

/**
 * Refuses goods of other teams, quantities of 0 and, if the team forbids them, quantities above the stock. Some goods
 * can only be borrowed, others only be kept: refuses them in a request of the other kind.
 */
async function checkLines(
  db: Database,
  { team }: Membership,
  ifNeedReturn: Lend['ifNeedReturn'],
  itemList: Content['itemList'],
  /** Ids of goods whose quantity an approver has set to 0. It may stay 0. */
  mayBeZero: readonly string[] = [],
) {
  const wanted = new Map(itemList.map(({ prodId, lendQty }) => [prodId, lendQty]))
  // The map keeps one entry for each id: two lines with the same goods give a size of 1 against a
  // length of 2. Without this check, the first quantity would be lost silently.
  if (wanted.size < itemList.length) refuse('同一物品不能重复添加，请合并成一行')
  const found = await withStock(db, team.teamId, await lockGoods(db, team, [...wanted.keys()]))
  const isAllZero = itemList.every(({ lendQty }) => lendQty === '0')
  // The type that doesn't fit this request. Goods that allow both ways have another type and pass.
  const otherWay = ifNeedReturn === 'Y' ? 'DRAW' : 'LEND'
  for (const { prodId, prodName, prodType, unit, stockQty } of found) {
    const lendQty = wanted.get(prodId)!
    // If an approver set the sandpaper to 0, it may stay 0 beside 2 drills. If every line is 0,
    // this exception ends and the next check refuses the request.
    if (lendQty === '0' && mayBeZero.includes(prodId) && !isAllZero) continue
    if (!lendQty || compare(lendQty, '0') <= 0) refuse(`“${prodName}”的数量必须大于0`)
    if (prodType === otherWay) refuse(`“${prodName}”${ifNeedReturn === 'Y' ? '仅限领用' : '仅限借用'}`)
    // Quantities are decimals in text form, so they go through `compare`; as plain text, "10"
    // would sort before "9". Asking for exactly the stock is allowed: 5 of 5 passes, 6 doesn't.
    if (settingsOf(team).ifEnableNegativeStockApply !== 'Y' && compare(lendQty, stockQty) > 0) {
      refuse(`“${prodName}”库存数量不足，现有${formatUpToFourDecimals(stockQty)}${unit}`)
    }
  }
}

/**
 * Deletes the stored lines and inserts the given ones, numbered by their place in the array.
 * Callers must pass the complete list, with the returned quantities if there are any, because
 * whatever is left out is gone. The list mustn't be empty, since drizzle throws on an insert
 * without rows.
 */
async function writeLines(db: Database, { lendId, teamId }: Pick<Lend, 'lendId' | 'teamId'>, lines: readonly Line[]) {
  await db.delete(lendLine).where(eq(lendLine.lendId, lendId))
  await db.insert(lendLine).values(
    lines.map(({ prodId, lendQty, returnQty, remark }, position) => ({
      lendId,
      teamId,
      prodId,
      position,
      lendQty,
      returnQty,
      remark,
    })),
  )
}

const goodsIn = async (db: Database, { lendId }: Lend) => prodIdsOf(await linesOf(db, lendId))

const anyRequest = recordGuard(lend, 'lendId', supervisor)
/**
 * A viewer with every role. For it, `lendActions` gives whatever the status allows to anyone at
 * all.
 */
const anybody = { isApplicant: true, isSupervisor: true, isAdministrator: true }

/** Refuses a step that somebody else has taken already, or that the caller may not take. */
function requireAct(membership: Membership & { record: Lend }, act: LendAction) {
  const { record, member } = membership
  const isApplicant = record.lendUserId === member.userId
  // Asks first whether the status allows the step to anyone. If two people hand out the same
  // request, the second finds it at “待归还” and learns this, instead of being told that they lack
  // the right.
  if (!lendActions(record.lendStatus, anybody).includes(act))
    refuse(`该记录已被更新，现在是“${record.lendStatus}”，请查看后再操作`)
  const viewer = { isApplicant, isSupervisor: isSupervisor(membership), isAdministrator: isAdministrator(membership) }
  // Borrowers may change their request only until it is approved.
  if (!lendActions(record.lendStatus, viewer).includes(act)) {
    refuseAccess(isApplicant ? `该记录现在是“${record.lendStatus}”，您不能再操作` : '')
  }
}

/**
 * Writes without looking at the status, so callers must have called `requireAct` before.
 */
const change = (db: Database, { lendId }: Lend, values: PgUpdateSetSource<typeof lend>) =>
  db.update(lend).set(values).where(eq(lend.lendId, lendId))

export const update = overwrite(owned, content, async ({ db, ...context }, body) => {
  const { record } = context
  requireAct(context, 'edit')
  const head = await headOf(db, context, record, body)
  // Must be read before `writeLines` replaces the lines, since the quantities set by the approver
  // are stored nowhere else.
  const approvedAtZero = (await linesOf(db, record.lendId)).filter(({ lendQty }) => lendQty === '0')
  await checkLines(db, context, record.ifNeedReturn, body.itemList, prodIdsOf(approvedAtZero))
  // Changing a refused request submits it again.
  const asksAnew = { lendStatus: '待审批', approveDate: null, approveRemark: '' } as const
  const wasRefused = record.lendStatus === '已拒绝'
  // Unless the request was refused, the spread adds nothing, and an edit leaves the status and the
  // approval as they are.
  await change(db, record, { ...head, ...(wasRefused && asksAnew) })
  await writeLines(db, record, body.itemList)
  if (wasRefused) await notifyOfRequest(db, context, record.lendId)
  return saved()
})

const remove = command(owned, {}, async ({ db, ...context }) => {
  requireAct(context, 'delete')
  const { team, record } = context
  // The ids of the goods are collected before the callback runs. Once the lines are deleted, they
  // couldn't be found any more.
  await changeStock(db, team, await goodsIn(db, record), async () => {
    // The request goes last, after the returns and lines that carry its id.
    for (const table of [lendReturn, lendLine, lend]) await db.delete(table).where(eq(table.lendId, record.lendId))
  })
  return deleted()
})
export { remove as delete }

/**
 * The database's clock, without a time zone. In Postgres, it stands still during a transaction.
 */
const now = sql`localtimestamp`

export const approve = command(
  anyRequest,
  {
    approveRemark: fields.text('说明', 500),
    itemList: v.array(v.object({ prodId: fields.id, lendQty: fields.decimalFromZero('数量') })),
  },
  async ({ db, ...context }, { approveRemark, itemList }) => {
    const { record } = context
    requireAct(context, 'approve')
    // Starts from the stored lines, so the approver can't add goods. Goods missing from the call
    // get 0: with 2 drills and 2 sheets stored and only the drills sent as 1, the result is 1 and
    // 0. Such lines stay in the request.
    const approved = (await linesOf(db, record.lendId)).map((line) => ({
      ...line,
      lendQty: itemList.find(({ prodId }) => prodId === line.prodId)?.lendQty || '0',
    }))
    if (approved.every(({ lendQty }) => lendQty === '0')) refuse('数量全部为0，不同意请点“拒绝”')
    await writeLines(db, record, approved)
    await change(db, record, { lendStatus: '待出库', approveDate: now, approveRemark })
    await notifyOfRequest(db, context, record.lendId)
    return saved(null, '已审批')
  },
)

export const reject = command(
  anyRequest,
  { approveRemark: fields.text('说明', 500) },
  async ({ db, ...context }, { approveRemark }) => {
    // Refusing is the other answer to the same question, so it needs the same action as approving.
    // The quantities stay, ready to be edited and submitted again.
    requireAct(context, 'approve')
    await change(db, context.record, { lendStatus: '已拒绝', approveDate: now, approveRemark })
    await notifyOfRequest(db, context, context.record.lendId)
    return saved(null, '已拒绝')
  },
)

/** Hands out the goods of a request, which leave the stock. */
export const take = command(
  anyRequest,
  { lendRemark: fields.text('说明', 500) },
  async ({ db, ...context }, { lendRemark }) => {
    const { record, team } = context
    requireAct(context, 'lend')
    // Goods to keep are finished here. Only borrowed ones go on to `still`.
    const lendStatus = record.ifNeedReturn === 'Y' ? '待归还' : '已出库'
    const write = () => change(db, record, { lendStatus, lendDate: now, lendRemark })
    // Unlike the other calls of `changeStock`, this one passes the current date, the day on which
    // the goods go out.
    await changeStock(db, team, await goodsIn(db, record), write, sql`current_date`)
    return saved(null, '出库成功')
  },
)

/**
 * Takes goods back. `returnQty` is the quantity returned so far, earlier returns included. The request stays open while
 * goods are missing, unless `ifForceFinish` is "Y".
 */
export const still = command(
  anyRequest,
  {
    returnRemark: fields.text('说明', 500),
    ifForceFinish: v.optional(fields.yesNo, 'N'),
    itemList: v.array(v.object({ prodId: fields.id, returnQty: fields.decimalFromZero('数量') })),
  },
  async ({ db, ...context }, { returnRemark, ifForceFinish, itemList }) => {
    const { record, team } = context
    requireAct(context, 'return')
    const lines = await linesOf(db, record.lendId)
    const returned = lines.map((line) => {
      const { prodName, unit, lendQty } = line
      // Goods missing from the call count as 0, which the check below refuses if some of them have
      // come back before.
      const returnQty = itemList.find(({ prodId }) => prodId === line.prodId)?.returnQty || '0'
      if (compare(returnQty, lendQty) > 0) refuse(`“${prodName}”只借出了${formatUpToFourDecimals(lendQty)}${unit}`)
      // The total can't fall. With 3 lent and 1 returned, it may be from 1 to 3.
      if (compare(returnQty, line.returnQty) < 0) {
        refuse(`“${prodName}”此前已归还${formatUpToFourDecimals(line.returnQty)}${unit}，请填写累计归还的数量`)
      }
      return { ...line, returnQty }
    })
    const { lendId, teamId } = record
    // Turns totals into what came back this time: 2 now and 1 before give 1. `returned` was mapped
    // from `lines`, so the same index means the same goods. Unchanged goods give 0 and are
    // dropped.
    const cameBack = returned
      .map(({ prodId, returnQty }, index) => ({ prodId, qty: subtract(returnQty, lines[index]!.returnQty) }))
      .filter(({ qty }) => compare(qty, '0'))
    await changeStock(db, team, await goodsIn(db, record), async () => {
      // The lines keep the new totals, while `lendReturn` gets a dated row for each part that came
      // back.
      await writeLines(db, record, returned)
      const returns = cameBack.map((line) => ({ ...line, lendId, teamId, returnDay: today() }))
      // Nothing may have come back if the request is only being closed, and drizzle throws on an
      // insert without rows.
      if (returns.length) await db.insert(lendReturn).values(returns)
    })
    if (!cameBack.length && ifForceFinish === 'N') refuse('请填写归还的数量')
    // Complete means that every total equals the quantity lent. Lines approved with 0 are complete
    // from the start.
    const isComplete = returned.every(({ lendQty, returnQty }) => !compare(lendQty, returnQty))
    // If everything is back, `ifForceFinish` is stored as "N" even if "Y" was sent, so "Y" marks a
    // request closed with goods missing. The date and note of the previous return move to
    // `formerReturns` before the new ones replace them: after three returns, two are in the list
    // and the third is on the request. On the first return, there is no earlier date, and the list
    // stays empty.
    await change(db, record, {
      lendStatus: isComplete || ifForceFinish === 'Y' ? '已归还' : '待归还',
      ifForceFinish: isComplete ? 'N' : ifForceFinish,
      returnDate: now,
      returnRemark,
      formerReturns: record.returnDate
        ? [...record.formerReturns, { returnDate: record.returnDate, returnRemark: record.returnRemark }]
        : [],
    })
    return saved(null, '归还成功')
  },
)
