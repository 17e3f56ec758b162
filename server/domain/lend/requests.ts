/*
 * Builds the queries that read requests for goods: the requests themselves, the goods of one
 * request, and the goods still to be returned. `requestsVisibleTo` gives a condition that callers
 * can pass to the two select functions, which don't check any rights themselves. These two return
 * queries that run when awaited, while `linesOf` runs its own and goes by the request's id alone,
 * so its caller must know that the member may see that request.
 */
import { and, asc, desc, eq, sql, type SQL } from 'drizzle-orm'
import { isSupervisor, type Membership } from '../../calls/guards'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { orEmpty, plainNumber } from '../../database/sqlText'
import { goods } from '../../tables/goods'
import { lend, lendLine } from '../../tables/lend'
import { teamMember } from '../../tables/teams'
import { stockTotal } from '../../tables/totals'
import { withPicture } from '../goods/goods'
import { goodsColumns } from '../goods/documents'
import { isStockOfGoods } from '../goods/stock'

/** Condition for the requests that this member may see: supervisors see all, others their own. */
export const requestsVisibleTo = (membership: Membership) =>
  and(
    eq(lend.teamId, membership.team.teamId),
    isSupervisor(membership) ? undefined : eq(lend.lendUserId, membership.member.userId),
  )

/** Requests without their goods, newest first. Without paging, only the newest. */
export const selectRequests = (db: Database, matches: SQL | undefined, { page, rows }: Paging = { page: 1, rows: 1 }) =>
  db
    .select({
      lendId: lend.lendId,
      teamId: lend.teamId,
      lendNo: lend.lendNo,
      lendUserId: lend.lendUserId,
      lendUserName: orEmpty(teamMember.userName),
      ifNeedReturn: lend.ifNeedReturn,
      startDate: orEmpty(lend.startDate),
      endDate: orEmpty(lend.endDate),
      remark: lend.remark,
      lendStatus: lend.lendStatus,
      applyDate: lend.applyDate,
      approveDate: lend.approveDate,
      approveRemark: lend.approveRemark,
      lendDate: lend.lendDate,
      lendRemark: lend.lendRemark,
      returnDate: lend.returnDate,
      returnRemark: lend.returnRemark,
      formerReturns: lend.formerReturns,
      ifForceFinish: lend.ifForceFinish,
    })
    .from(lend)
    .leftJoin(teamMember, and(eq(teamMember.teamId, lend.teamId), eq(teamMember.userId, lend.lendUserId)))
    .where(matches)
    .orderBy(desc(lend.lendId))
    .limit(rows)
    .offset((page - 1) * rows)

/**
 * Shared by `linesOf` and `selectUnreturnedLines`, so a query that uses it must read `lendLine`
 * and join `goods`. The fields after the spread replace any of the same name in `goodsColumns`.
 */
const lineFields = {
  ...goodsColumns,
  lendQty: plainNumber(lendLine.lendQty),
  returnQty: plainNumber(lendLine.returnQty),
  remark: lendLine.remark,
}

/** The goods of a request, in the order in which they were added. */
export async function linesOf(db: Database, lendId: string) {
  // Goods without a stock total stay in the list because of the left join, and `coalesce` shows
  // their stock as 0. A request without lines gives an empty list.
  const lines = await db
    .select({ ...lineFields, stockQty: plainNumber(sql`coalesce(${stockTotal.qty}, 0)`) })
    .from(lendLine)
    .innerJoin(goods, eq(goods.prodId, lendLine.prodId))
    .leftJoin(stockTotal, isStockOfGoods)
    .where(eq(lendLine.lendId, lendId))
    .orderBy(asc(lendLine.position))
  // `map` also passes the index and the whole array, so take care when giving `withPicture` a
  // second parameter. `selectUnreturnedLines` doesn't apply it: its rows come as the query returns
  // them.
  return lines.map(withPicture)
}

/** Goods that are lent and not completely returned, each with its request; the oldest request first. */
export const selectUnreturnedLines = (db: Database, matches: SQL | undefined, { page, rows }: Paging) =>
  db
    .select({ lendId: lend.lendId, lendNo: lend.lendNo, endDate: orEmpty(lend.endDate), ...lineFields })
    .from(lendLine)
    .innerJoin(lend, eq(lend.lendId, lendLine.lendId))
    .innerJoin(goods, eq(goods.prodId, lendLine.prodId))
    .where(and(matches, eq(lend.lendStatus, '待归还'), sql`${lendLine.returnQty} < ${lendLine.lendQty}`))
    .orderBy(asc(lend.lendId), asc(lendLine.position))
    .limit(rows)
    .offset((page - 1) * rows)
