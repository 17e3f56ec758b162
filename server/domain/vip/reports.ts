/*
 * Computes the sales and prepayment reports, the figures of the home page and the text of the
 * daily report. A ranked report first builds a subquery with one row per goods, customer or
 * salesperson, then joins the names to it and reads a page, the largest amount first. Sales and
 * prepayments give subqueries of the same shape, so the reports by customer and by salesperson
 * serve both. The home page and the daily report query the tables directly.
 */
import { and, countDistinct, desc, eq, isNull, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { today } from '../../../rules/dates'
import { compare } from '../../../rules/decimals'
import type { Money } from '../../../rules/money'
import { formatMoney } from '../../../rules/numbers'
import type { Team } from '../../calls/guards'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { isBetween, moneyText, plainNumber } from '../../database/sqlText'
import type { EntryPeriod } from '../../products/types'
import { goods, stockNote } from '../../tables/goods'
import { charge, customer, payment, sale, saleLine } from '../../tables/vip'
import { teamMember } from '../../tables/teams'
import { stockDay, stockTotal } from '../../tables/totals'
import { withPicture } from '../goods/goods'
import { documentsMatching, goodsColumns, type DocumentFilters } from '../goods/documents'

/**
 * Price at which goods left the stock. Goods that left before any had come in take the first price that became known,
 * unshipped ones today's. Services cost nothing.
 */
const costPrice = sql`coalesce(
  ${stockDay.price},
  (select later.price from stock_day later where later.team_id = ${saleLine.teamId} and later.prod_id = ${saleLine.prodId}
    and later.day > ${saleLine.leftOn} and later.price is not null order by later.day limit 1),
  ${stockTotal.price},
  0)`

/** The figures that sales reports can show: the price paid for sold goods, and what is left after their cost. */
const salesFigures = {
  amount: sql`${saleLine.saleAmt}`,
  margin: sql`${saleLine.saleAmt} - round(${saleLine.qty} * ${costPrice}, 2)`,
}
type AmountOrMargin = keyof typeof salesFigures

/** Sums of sold lines, grouped by a column. */
function sumsOfSales(db: Database, team: Team, by: PgColumn, figure: AmountOrMargin, wanted: DocumentFilters) {
  // The left joins keep lines of goods without stock records, whose cost ends up as 0. While
  // `leftOn` is null, neither the joined day nor a later one can match, so `costPrice` falls
  // through to the price in `stockTotal`. For a margin, 3 pieces sold for 100 at a cost of 12.345
  // each leave 100 - 37.04 = 62.96.
  return db
    .select({
      id: sql<string>`${by}`.as('id'),
      qty: sql<string>`sum(${saleLine.qty})`.as('qty'),
      amount: sql<Money>`sum(${salesFigures[figure]})`.as('amount'),
    })
    .from(saleLine)
    .innerJoin(sale, eq(sale.saleId, saleLine.saleId))
    .leftJoin(stockTotal, and(eq(stockTotal.teamId, saleLine.teamId), eq(stockTotal.prodId, saleLine.prodId)))
    .leftJoin(
      stockDay,
      and(
        eq(stockDay.teamId, saleLine.teamId),
        eq(stockDay.prodId, saleLine.prodId),
        eq(stockDay.day, saleLine.leftOn),
      ),
    )
    .where(
      and(
        documentsMatching(sale, sale.saleDate, team, wanted),
        eq(sale.bizType, 'amt'),
        wanted.prodId ? eq(saleLine.prodId, wanted.prodId) : undefined,
      ),
    )
    .groupBy(by)
    .as('sums')
}

/**
 * Sums of prepayments by a column. Here `qty` is the number of prepayments, not of goods. The
 * column names and the alias must stay the same as in `sumsOfSales`, because the result is passed
 * on as `Sums`.
 */
const sumsOfCharges = (db: Database, by: PgColumn, matches: SQL | undefined) =>
  db
    .select({
      id: sql<string>`${by}`.as('id'),
      qty: sql<string>`count(*)`.as('qty'),
      amount: sql<Money>`sum(${charge.chargeAmt})`.as('amount'),
    })
    .from(charge)
    .where(matches)
    .groupBy(by)
    .as('sums')

type Sums = ReturnType<typeof sumsOfSales>

/**
 * The window function runs before the limit, so each row carries the total of all pages: with
 * groups of 50, 30 and 20 and two rows per page, both rows of the first page have the total 100.
 * It runs after the joins, so a group that a join drops isn't counted.
 */
const amounts = (sums: Sums) => ({
  amount: moneyText(sums.amount),
  total: moneyText(sql`sum(${sums.amount}) over ()`),
})

/** Reads a page of rows, and returns it with the total of all pages. */
async function onPage<Row extends { total: Money }>(
  { page, rows }: Paging,
  read: (limit: number, offset: number) => Promise<Row[]>,
) {
  const found = await read(rows, (page - 1) * rows)
  // A page past the end has no row to take the total from, so the very first row is read for it.
  // With 25 rows, page 3 of 20 starts at offset 40 and is empty, but still returns the full total.
  // An empty first page means that there is nothing at all, hence "0.00".
  const [any] = found.length || page === 1 ? found : await read(1, 0)
  return { list: found, amt: any?.total ?? '0.00' }
}

/**
 * Ranks goods by sales or margin. `asked` both filters the lines and chooses the page. Equal
 * amounts are sorted by id, so that goods don't move between pages.
 */
export async function salesByGoods(db: Database, team: Team, figure: AmountOrMargin, asked: DocumentFilters & Paging) {
  const sums = sumsOfSales(db, team, saleLine.prodId, figure, asked)
  const { list, amt } = await onPage(asked, (limit, offset) =>
    db
      .select({ ...goodsColumns, saleQty: plainNumber(sums.qty), ...amounts(sums) })
      .from(sums)
      .innerJoin(goods, eq(goods.prodId, sums.id))
      .orderBy(desc(sums.amount), desc(sums.id))
      .limit(limit)
      .offset(offset),
  )
  return { list: list.map(withPicture), amt }
}

/**
 * Joins customers to the sums and returns a page of them. It takes sums of sales as well as of
 * prepayments, as long as their `id` is a customer's.
 */
const byCustomer = (db: Database, sums: Sums, asked: Paging) =>
  onPage(asked, (limit, offset) =>
    db
      .select({ cusId: customer.cusId, cusName: customer.cusName, cusNo: customer.cusNo, ...amounts(sums) })
      .from(sums)
      .innerJoin(customer, eq(customer.cusId, sums.id))
      .orderBy(desc(sums.amount), desc(sums.id))
      .limit(limit)
      .offset(offset),
  )

/** Amounts by salesperson. Documents without one have a row of their own, so that the rows add up. */
const bySales = (db: Database, { teamId }: Team, sums: Sums, asked: Paging) =>
  onPage(asked, (limit, offset) =>
    db
      .select({ userName: sql<string>`coalesce(${teamMember.userName}, '无业务员')`, ...amounts(sums) })
      .from(sums)
      .leftJoin(teamMember, and(eq(teamMember.teamId, teamId), eq(teamMember.userId, sums.id)))
      .orderBy(desc(sums.amount), desc(sums.id))
      .limit(limit)
      .offset(offset),
  )

/**
 * The customer comes from the sale, so all of its lines count for the same one.
 */
export const salesByCustomer = (db: Database, team: Team, figure: AmountOrMargin, asked: DocumentFilters & Paging) =>
  byCustomer(db, sumsOfSales(db, team, sale.cusId, figure, asked), asked)

/**
 * Groups by the salesperson saved on the sale. Sales without one form a group whose id is null,
 * which `bySales` keeps and names.
 */
export const salesBySalesperson = (db: Database, team: Team, figure: AmountOrMargin, asked: DocumentFilters & Paging) =>
  bySales(db, team, sumsOfSales(db, team, sale.salesId, figure, asked), asked)

/** How much each of the store's members has paid for prepaid services. */
export const timesChargesByCustomer = (db: Database, team: Team, asked: DocumentFilters & Paging) =>
  byCustomer(
    db,
    sumsOfCharges(
      db,
      charge.cusId,
      and(documentsMatching(charge, charge.chargeDate, team, asked), eq(charge.chargeType, 'times')),
    ),
    asked,
  )

/** Returns the prepayments by salesperson: money credited to cards, and prepaid services. */
export const chargesBySalesperson = (db: Database, team: Team, asked: DocumentFilters & Paging) =>
  bySales(db, team, sumsOfCharges(db, charge.salesId, documentsMatching(charge, charge.chargeDate, team, asked)), asked)

/** Figures for the home page: today's sales and prepayments, and all open debts and shipments. */
export async function homePageFigures(db: Database, { teamId }: Team, day = today()) {
  // Used for the sales amount only. It doesn't look at `bizType`, whereas `sumsOfSales` takes only
  // sales of type "amt".
  const ofDay = and(eq(sale.teamId, teamId), eq(sale.saleDate, day))
  const [sold] = await db
    .select({ saleAmt: moneyText(sql`coalesce(sum(${sale.saleAmt}), 0)`) })
    .from(sale)
    .where(ofDay)
  // Counts sales, not lines: a sale with three lines still to be shipped counts once. Like the
  // debts below, these aren't limited to `day`.
  const [waiting] = await db
    .select({ waitSdQty: countDistinct(saleLine.saleId) })
    .from(saleLine)
    .where(and(eq(saleLine.teamId, teamId), eq(saleLine.ifSo, 'Y'), isNull(saleLine.sdId)))
  return {
    ...sold!,
    chargeQty: await db.$count(charge, and(eq(charge.teamId, teamId), eq(charge.chargeDate, day))),
    debtQty: await db.$count(sale, and(eq(sale.teamId, teamId), sql`${sale.arAmt} > 0`)),
    ...waiting!,
  }
}

/** Text for the daily report: total amounts of the sales, payments, prepayments and purchases entered in its period. */
export async function moneyReportText(db: Database, { teamId }: Team, entered: EntryPeriod) {
  // Sums one column over the report's period. The table is taken from `amount`, so `time` and
  // `matches` must belong to the same table, and it must have a `team_id` column. Without any rows
  // the sum is 0, not null.
  const sumOf = async (amount: PgColumn, time: PgColumn, matches?: SQL) => {
    const [found] = await db
      .select({ sum: moneyText(sql`coalesce(sum(${amount}), 0)`) })
      .from(amount.table as PgTable)
      .where(and(sql`team_id = ${teamId}`, isBetween(time, entered), matches))
    return found!.sum
  }
  // The keys are the words of the report, in the order in which they appear. Sales count by the
  // time they were entered, not by their `saleDate`. Payments share a table and are told apart by
  // `kind`, so a sale on credit adds to "销售" at once, but to "收款" only when it is paid.
  const parts = {
    销售: await sumOf(sale.saleAmt, sale.createDate),
    收款: await sumOf(payment.amount, payment.paidAt, eq(payment.kind, 'sale')),
    充值: await sumOf(payment.amount, payment.paidAt, eq(payment.kind, 'charge')),
    进货: await sumOf(stockNote.amount, stockNote.createDate, eq(stockNote.noteType, '采购入库')),
  }
  // `compare` gives 0 for an amount of zero, which drops that part. Negative totals stay.
  const told = Object.entries(parts).filter(([, amount]) => compare(amount, '0'))
  // If all amounts are zero, the function returns undefined rather than an empty text.
  if (told.length) return `${told.map(([what, amount]) => `${what}${formatMoney(amount)}元`).join('，')}`
}
