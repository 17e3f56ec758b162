/*
 * Decides who may see or edit deals with customers, and reads, totals, writes and deletes them.
 * Callers build a condition with `dealsMatching` and pass it to `readDeals`, which fetches one
 * page and has `withLines` attach the lines through `readLines`. `dealTotals` takes the same
 * filters, so a list and its totals cover the same deals. A deal's lines are replaced as a whole,
 * apart from its amount. The functions here open no transaction, so the caller must provide one
 * where several statements have to succeed together.
 */
import { and, asc, desc, eq, gte, lte, or, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { lineAmount } from '../../../rules/goods'
import * as fields from '../../calls/fields'
import { isSupervisor, stricterGuard, recordGuard, type Membership, type Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Period } from '../../../rules/dates'
import type { Database } from '../../database'
import { contains, moneyText, orEmpty, plainNumber } from '../../database/sqlText'
import { crmRecord } from '../../tables/crm'
import { goods } from '../../tables/goods'
import { crmDeal, crmDealLine } from '../../tables/crmDeals'
import { teamMember } from '../../tables/teams'
import { documentTotal } from '../../tables/totals'
import { removeReactions } from '../comments'
import { isOfVisibleMember, visibleTo } from './records'
import { withLines, type DocumentPaging } from '../documentLines'
import { totalOfDocuments } from '../documentTotals'
import { withPicture } from '../goods/goods'
import { lockGoods, prodIdsOf, refuseHuge } from '../goods/stock'
import { goodsColumns, isSalespersonOf } from '../goods/documents'

type Deal = typeof crmDeal.$inferSelect

/**
 * Refers to the deal of the surrounding query, so it works only in queries on `crmDeal`. Where
 * that query joins `crmRecord` too, as `readDeals` does, the name still means the subquery's own
 * row in here.
 */
const isOfVisibleCustomer = (membership: Membership) =>
  sql`exists (select from ${crmRecord} where ${crmRecord.cusId} = ${crmDeal.cusId} and ${visibleTo(membership)})`

/**
 * Either way in is enough: the deal's salesperson or its customer is visible to the member. An
 * unknown `recId` counts 0 and gives false.
 */
export async function maySeeDeal(db: Database, membership: Membership, { recId }: Pick<Deal, 'recId'>) {
  const isSeen = or(isOfVisibleMember(membership, crmDeal.salesId), isOfVisibleCustomer(membership))
  return (await db.$count(crmDeal, and(eq(crmDeal.recId, recId), isSeen))) > 0
}

export const dealReader = stricterGuard(
  recordGuard(crmDeal, 'recId'),
  'member who sees the deal',
  ({ record, ...membership }, db) => maySeeDeal(db, membership, record),
)
/**
 * Narrower than reading: seeing the customer isn't enough to change a deal. The loaded record
 * suffices for this, without another query.
 */
export const dealEditor = stricterGuard(
  recordGuard(crmDeal, 'recId'),
  'salesperson of the deal',
  ({ record, ...membership }) => isSupervisor(membership) || record.salesId === membership.member.userId,
)

interface DealFilters extends Partial<Period> {
  keyword?: string
  cusId?: string
  salesId?: string
}

/**
 * Condition for the deals that match the filters and that the caller may see: all deals with the customer `cusId` if
 * the caller sees this customer, otherwise those of members whose work the caller sees.
 */
export const dealsMatching = (membership: Membership, asked: DealFilters) =>
  and(
    eq(crmDeal.teamId, membership.team.teamId),
    or(isOfVisibleMember(membership, crmDeal.salesId), asked.cusId ? isOfVisibleCustomer(membership) : undefined),
    narrowedTo(asked),
  )

/**
 * Returns undefined if no filter is set, because `and` drops undefined parts; `dealTotals` relies
 * on this. Empty strings count as not set, and both dates are inclusive.
 */
const narrowedTo = ({ keyword, startDate, endDate, cusId, salesId }: DealFilters) =>
  and(
    cusId ? eq(crmDeal.cusId, cusId) : undefined,
    salesId ? eq(crmDeal.salesId, salesId) : undefined,
    startDate ? gte(crmDeal.recDate, startDate) : undefined,
    endDate ? lte(crmDeal.recDate, endDate) : undefined,
    keyword
      ? sql`exists (select from ${crmRecord} where ${crmRecord.cusId} = ${crmDeal.cusId}
          and ${contains(keyword, crmRecord.cusName)})`
      : undefined,
  )

/** Number and total amount of the deals that match. */
export async function dealTotals(db: Database, membership: Membership, asked: DealFilters) {
  // Without filters, stored totals replace a sum over all deals. No `cusId` is set here, so
  // `dealsMatching` would also go by the salesperson alone. A new filter must be added to
  // `narrowedTo`, or this branch would ignore it.
  if (!narrowedTo(asked)) {
    const isSeen = isOfVisibleMember(membership, documentTotal.ownerId)
    const { qty: total, amount: amt } = await totalOfDocuments(db, membership.team, 'crm_deal', isSeen)
    return { total, amt }
  }
  const [totals] = await db
    .select({ total: sql<number>`count(*)::integer`, amt: moneyText(sql`coalesce(sum(${crmDeal.amount}), 0)`) })
    .from(crmDeal)
    .where(dealsMatching(membership, asked))
  // An aggregate without grouping yields one row even if no deal matches, with total and amount 0.
  return totals!
}

const linesOfDeals = { table: crmDealLine, id: 'recId' as const, read: readLines }

/** Returns a page of deals with their lines, the latest deal first. `lines` limits the number of lines of each deal. */
export async function readDeals(
  db: Database,
  matches: SQL | undefined,
  { page = 1, rows = 20, lines }: Partial<DocumentPaging> = {},
) {
  // The left join keeps deals whose salesperson has no member entry. Sorting by `recId` as well
  // fixes the order of deals on the same day, so that none is repeated or skipped between pages.
  // Page 3 with 20 rows skips 40 deals.
  const deals = await db
    .select({
      recId: crmDeal.recId,
      teamId: crmDeal.teamId,
      cusId: crmDeal.cusId,
      cusName: crmRecord.cusName,
      salesId: crmDeal.salesId,
      salesName: orEmpty(teamMember.userName),
      recDate: crmDeal.recDate,
      amount: crmDeal.amount,
      detail: crmDeal.detail,
    })
    .from(crmDeal)
    .innerJoin(crmRecord, eq(crmRecord.cusId, crmDeal.cusId))
    .leftJoin(teamMember, isSalespersonOf(crmDeal))
    .where(matches)
    .orderBy(desc(crmDeal.recDate), desc(crmDeal.recId))
    .limit(rows)
    .offset((page - 1) * rows)
  return withLines(db, deals, linesOfDeals, lines)
}

/**
 * Computes each line's amount when reading: quantity 3 at price 2.5 gives 7.5. The sum of the
 * lines may differ from the deal's own amount.
 */
async function readLines(db: Database, matches: SQL) {
  const lines = await db
    .select({
      recId: crmDealLine.recId,
      ...goodsColumns,
      qty: plainNumber(crmDealLine.qty),
      price: plainNumber(crmDealLine.price),
      amt: moneyText(sql`${crmDealLine.qty} * ${crmDealLine.price}`),
      remark: crmDealLine.remark,
    })
    .from(crmDealLine)
    .innerJoin(goods, eq(goods.prodId, crmDealLine.prodId))
    .where(matches)
    .orderBy(asc(crmDealLine.recId), asc(crmDealLine.position))
  return lines.map(withPicture)
}

/** Lines of a deal as forms send them. Amounts are computed from quantity and price; sent amounts are ignored. */
export const dealLinesSchema = v.optional(
  v.pipe(
    v.array(
      v.object({
        prodId: fields.id,
        qty: fields.decimalFromZero('数量'),
        price: v.optional(fields.price('单价'), ''),
        remark: fields.text('备注', 2000),
      }),
      '请选择商品',
    ),
    v.maxLength(1000, '一次最多签1000种商品'),
  ),
  [],
)

/** Replaces all lines of a deal. The deal's amount stays: people enter it themselves. */
export async function writeLines(
  db: Database,
  team: Team,
  recId: string,
  itemList: v.InferOutput<typeof dealLinesSchema>,
) {
  // A price left out arrives as an empty string, which isn't a number to the database, so it
  // becomes 0.
  const lines = itemList.map((line) => ({ ...line, qty: line.qty || '0', price: line.price || '0' }))
  refuseHuge(...lines.map(({ price, qty }) => lineAmount(price, qty)))
  // Keeps the goods from being deleted before the new lines are in place; `refuseGoodsInDeals`
  // expects the same lock from its callers.
  await lockGoods(db, team, prodIdsOf(lines))
  await db.delete(crmDealLine).where(eq(crmDealLine.recId, recId))
  // Comes after the deletion, so an empty list clears the deal's lines. Drizzle refuses an insert
  // without rows.
  if (!lines.length) return
  // `position` counts from 0 in the order sent, and `readLines` sorts by it.
  await db
    .insert(crmDealLine)
    .values(lines.map((line, position) => ({ ...line, position, recId, teamId: team.teamId })))
}

/**
 * Checks no rights itself: callers must have done so, for example with `dealEditor`. The lines go
 * first, so none is left pointing to a deleted deal.
 */
export async function removeDeal(db: Database, { recId }: Deal) {
  await db.delete(crmDealLine).where(eq(crmDealLine.recId, recId))
  await removeReactions(db, recId)
  await db.delete(crmDeal).where(eq(crmDeal.recId, recId))
}

/**
 * Refuses to delete goods that are in a deal. The caller must have locked the goods, so that no new deal can use them.
 */
export async function refuseGoodsInDeals(
  db: Database,
  { prodId, prodName }: Pick<typeof goods.$inferSelect, 'prodId' | 'prodName'>,
) {
  // A single line is enough to refuse, even one with quantity 0.
  if (await db.$count(crmDealLine, eq(crmDealLine.prodId, prodId))) refuse(`“${prodName}”已用于签单记录，不能删除`)
}
