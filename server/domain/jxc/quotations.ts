/*
 * Reads an inventory team's quotations as pages or single records, reshapes a record for the
 * customer's link and for printing, and deletes quotations. `findQuotation` renames the amounts
 * and adds the names behind the ids; both `shownToCustomer` and `toPrintedQuotation` take its
 * result, so a field changed there affects both. It adds no team condition of its own, so its
 * caller must pass one that fits.
 */
import { and, desc, eq, gte, inArray, lte, sql, type SQL } from 'drizzle-orm'
import { formatMoney } from '../../../rules/numbers'
import type { Period } from '../../../rules/dates'
import type { Team } from '../../calls/guards'
import type { YesNo } from '../../database/columns'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import type { PrintedNote } from '../../printing/printedNote'
import { dictionaryEntry } from '../../tables/dictionary'
import { inventoryCustomer, quotation } from '../../tables/jxc'
import { teamMember } from '../../tables/teams'
import { removeReactions } from '../comments'
import { totalOfDocuments } from '../documentTotals'
import { contains, moneyText, orEmpty, plainNumber } from '../../database/sqlText'

/**
 * An empty or missing date, approval state or id leaves its condition out of the search.
 */
interface Filters extends Paging, Period {
  keyword: string
  ifApprove: YesNo | ''
  cusId?: string
  salesId?: string
  branchId?: string
}

/** A page of the quotations that match, newest first, with the total amount of all. */
export async function listQuotations(db: Database, { teamId }: Team, filters: Filters) {
  const { keyword, startDate, endDate, ifApprove, cusId, salesId, branchId, page, rows } = filters
  // `and` skips undefined conditions and returns undefined if none remains, which the choice of
  // the total below depends on. The team's condition must therefore stay out of this one.
  const filtered = and(
    contains(keyword, quotation.quoNo),
    startDate ? gte(quotation.quoDate, startDate) : undefined,
    endDate ? lte(quotation.quoDate, endDate) : undefined,
    ifApprove ? eq(quotation.ifApprove, ifApprove) : undefined,
    cusId ? eq(quotation.cusId, cusId) : undefined,
    salesId ? eq(quotation.salesId, salesId) : undefined,
    branchId ? eq(quotation.branchId, branchId) : undefined,
  )
  const matches = and(eq(quotation.teamId, teamId), filtered)
  // The id decides the order among quotations of the same day, so that rows don't move between
  // pages. Page 3 with 20 rows skips (3 - 1) * 20 = 40.
  const list = await db
    .select({
      quoId: quotation.quoId,
      quoNo: quotation.quoNo,
      quoDate: quotation.quoDate,
      cusName: orEmpty(inventoryCustomer.cusName),
      quoTaxAmt: quotation.taxAmt,
      ifApprove: quotation.ifApprove,
    })
    .from(quotation)
    .leftJoin(inventoryCustomer, eq(inventoryCustomer.cusId, quotation.cusId))
    .where(matches)
    .orderBy(desc(quotation.quoDate), desc(quotation.quoId))
    .limit(rows)
    .offset((page - 1) * rows)
  // Without a filter, the total comes from `totalOfDocuments`, and the quotations needn't be
  // summed here.
  if (!filtered) return { list, quoTaxAmt: (await totalOfDocuments(db, { teamId }, 'quotation')).amount }
  // A sum without grouping gives one row even if nothing matches, so `totals` is there; `coalesce`
  // turns its null into 0.
  const [totals] = await db
    .select({ quoTaxAmt: moneyText(sql`coalesce(sum(${quotation.taxAmt}), 0)`) })
    .from(quotation)
    .where(matches)
  return { list, ...totals! }
}

export async function findQuotation(db: Database, matches: SQL | undefined) {
  const [found] = await db
    .select({
      quotation,
      vatRate: plainNumber(quotation.vatRate),
      cusName: orEmpty(inventoryCustomer.cusName),
      salesName: orEmpty(teamMember.userName),
      branchName: orEmpty(dictionaryEntry.name),
    })
    .from(quotation)
    .leftJoin(inventoryCustomer, eq(inventoryCustomer.cusId, quotation.cusId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, quotation.teamId), eq(teamMember.userId, quotation.salesId)))
    .leftJoin(dictionaryEntry, eq(dictionaryEntry.entryId, quotation.branchId))
    .where(matches)
  if (!found) return undefined
  const { quotation: own, ...named } = found
  const { amt, taxAmt, itemList, ...head } = own
  // `named` must come after `head`: both have a `vatRate`, and the one formatted by `plainNumber`
  // has to win.
  return {
    ...head,
    ...named,
    quoAmt: amt,
    quoTaxAmt: taxAmt,
    itemAmt: amt,
    itemTaxAmt: taxAmt,
    itemList: itemList.map((line) => ({ ...line, img: line.imgUrl })),
  }
}
/**
 * Excludes the undefined that `findQuotation` returns if nothing matches, so callers must handle
 * that case first.
 */
type QuotationRecord = NonNullable<Awaited<ReturnType<typeof findQuotation>>>

/** Leaves only the parts of a quotation that its customer may read by the link. */
export const shownToCustomer = ({ guid, quoNo, quoDate, cusName, remark, quoTaxAmt, itemList }: QuotationRecord) => ({
  guid,
  quoNo,
  quoDate,
  cusName,
  remark,
  quoTaxAmt,
  itemList: itemList.map(({ prodName, prodSpec, unit, qty, taxPrice, taxAmt, remark, img }) => {
    // Fields are picked by name, so one that is added to the lines later stays hidden until it is
    // listed here. The price and amount without tax are left out.
    return { prodName, prodSpec, unit, qty, taxPrice, taxAmt, remark, img }
  }),
})

/**
 * The texts in `numbers` must equal keys of `lines`, so rename them together. Empty parts of the
 * goods' text are dropped to avoid blank lines, and a quantity of 3 with the unit 箱 becomes "3箱".
 */
export const toPrintedQuotation = ({ teamName, settings }: Team, record: QuotationRecord): PrintedNote => ({
  teamName,
  title: '报价单',
  head: {
    单号: record.quoNo,
    日期: record.quoDate,
    客户: record.cusName,
    业务员: record.salesName,
    店铺: settings.ifEnableBranch === 'Y' ? record.branchName : '',
    税率: settings.ifEnableVat === 'Y' ? `${record.vatRate}%` : '',
  },
  lines: record.itemList.map(({ prodName, prodSpec, remark, qty, unit, taxPrice, taxAmt }) => ({
    商品: [prodName, prodSpec, remark].filter(Boolean).join('\n'),
    数量: qty + unit,
    单价: taxPrice,
    金额: formatMoney(taxAmt),
  })),
  numbers: ['数量', '单价', '金额'],
  foot: { 合计: `￥${formatMoney(record.quoTaxAmt)}`, 备注: record.remark },
})

/** Deletes these quotations of the team, with their comments and likes. */
export async function removeQuotations(db: Database, teamId: string, quoIds: readonly string[]) {
  await removeReactions(db, ...quoIds)
  await db.delete(quotation).where(and(eq(quotation.teamId, teamId), inArray(quotation.quoId, [...quoIds])))
}
