import { and, desc, eq, gt, gte, inArray, lte, not, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Period } from '../../../rules/dates'
import * as fields from '../../calls/fields'
import type { Team } from '../../calls/guards'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { moneyText, orEmpty, plainNumber } from '../../database/sqlText'
import { createGroupFinder } from '../../createGroupFinder'
import { goods, openingDate, partner, stockMove } from '../../tables/goods'
import { customer, sale } from '../../tables/vip'
import { stockDay, stockTotal } from '../../tables/totals'
import { goodsMatching, type GoodsFilters } from './goods'
import { isStockOfGoods } from './stock'

export const periodFields = { startDate: fields.optionalDate('开始日期'), endDate: fields.optionalDate('结束日期') }

const figures = ['openQty', 'openAmt', 'inQty', 'inAmt', 'outQty', 'outAmt', 'closeQty', 'closeAmt'] as const
type Figures = Record<(typeof figures)[number], string>
const figureText = (figure: string, value: SQL) => (figure.endsWith('Qty') ? plainNumber(value) : moneyText(value))

/**
 * For each of the goods that match: opening stock, incoming goods, outgoing goods and closing stock of a period, with
 * totals.
 */
export async function periodReport(db: Database, team: Team, wanted: GoodsFilters & Period & Paging) {
  const { page, rows } = wanted
  const moved = movedIn(db, wanted, and(goodsMatching(team.teamId, wanted), eq(goods.ifGoods, 'Y')))
  const select = (value: (name: keyof Figures) => SQL) =>
    Object.fromEntries(figures.map((name) => [name, figureText(name, value(name))])) as Record<
      keyof Figures,
      SQL<string>
    >
  const found = await db
    .select({
      prodId: moved.prodId,
      row: select((name) => sql`${moved[name]}`),
      // Each row has the totals, because a second query for them would take as long as the first.
      totals: select((name) => sql`sum(${moved[name]}) over ()`),
    })
    .from(moved)
    .orderBy(desc(moved.prodId))
    .limit(rows)
    .offset((page - 1) * rows)
  const { prodId, prodName, prodSpec, unit } = goods
  const prodIds = found.map((row) => row.prodId)
  const names = await db.select({ prodId, prodName, prodSpec, unit }).from(goods).where(inArray(prodId, prodIds))
  const namesOf = createGroupFinder(names, 'prodId')
  const nothing = Object.fromEntries(figures.map((name) => [name, name.endsWith('Qty') ? '0' : '0.00'])) as Figures
  return {
    list: found.map(({ prodId, row }) => ({ ...namesOf(prodId)[0]!, ...row })),
    ...(found[0]?.totals ?? nothing),
  }
}

/**
 * Stock figures of a period for the goods that match `wanted`. Starts from today's stock and takes off the days since,
 * so that a company's whole past needn't be read, and opening stock + in - out = closing stock.
 */
function movedIn(db: Database, { startDate, endDate }: Period, wanted: SQL | undefined) {
  const { day } = stockDay
  // Without `startDate`, the period contains everything but the opening stock, which has the date `openingDate`.
  const isSinceStart = startDate ? gte(day, startDate) : gt(day, openingDate)
  const isAfterEnd = endDate ? gt(day, endDate) : sql`false`
  const sumOf = (value: SQLWrapper, when: SQL) => sql`coalesce(sum(${value}) filter (where ${when}), 0)`
  const inPeriod = (value: SQLWrapper) => sumOf(value, not(isAfterEnd))
  const since = db
    .select({
      inQty: inPeriod(stockDay.inQty).as('period_in_qty'),
      inAmt: inPeriod(stockDay.inAmount).as('period_in_amt'),
      outQty: inPeriod(stockDay.outQty).as('period_out_qty'),
      outAmt: inPeriod(stockDay.cost).as('period_out_amt'),
      laterQty: sumOf(sql`${stockDay.inQty} - ${stockDay.outQty}`, isAfterEnd).as('later_qty'),
      laterAmt: sumOf(sql`${stockDay.inAmount} - ${stockDay.cost}`, isAfterEnd).as('later_amt'),
    })
    .from(stockDay)
    .where(
      and(
        eq(stockDay.teamId, goods.teamId),
        eq(stockDay.prodId, goods.prodId),
        endDate && endDate < startDate ? isAfterEnd : isSinceStart,
      ),
    )
    .as('since')

  const { inQty, inAmt, outQty, outAmt } = since
  const closeQty = sql`coalesce(${stockTotal.qty}, 0) - ${since.laterQty}`
  const closeAmt = sql`coalesce(${stockTotal.value}, 0) - ${since.laterAmt}`
  return db
    .select({
      prodId: goods.prodId,
      openQty: sql`${closeQty} - ${inQty} + ${outQty}`.as('open_qty'),
      openAmt: sql`${closeAmt} - ${inAmt} + ${outAmt}`.as('open_amt'),
      inQty,
      inAmt,
      outQty,
      outAmt,
      closeQty: closeQty.as('close_qty'),
      closeAmt: closeAmt.as('close_amt'),
    })
    .from(goods)
    .leftJoin(stockTotal, isStockOfGoods)
    .crossJoinLateral(since)
    .where(wanted)
    .as('moved')
}

/**
 * Lists stock movements of all goods or of one, newest first, with the total quantity and value that came in and left.
 */
export async function stockMoves(db: Database, team: Team, wanted: Period & Paging & { prodId?: string }) {
  const { teamId } = team
  const { startDate, endDate, prodId, page, rows } = wanted
  const { recDate } = stockMove
  const matches = and(
    eq(stockMove.teamId, teamId),
    prodId ? eq(stockMove.prodId, prodId) : undefined,
    startDate ? gte(recDate, startDate) : undefined,
    endDate ? lte(recDate, endDate) : undefined,
  )
  // Selects the movements of this page first, so that only these are joined with the names of goods and partners.
  const move = db
    .select()
    .from(stockMove)
    .where(matches)
    .orderBy(desc(recDate), desc(stockMove.recId), desc(stockMove.prodId))
    .limit(rows)
    .offset((page - 1) * rows)
    .as('move')
  const list = await db
    .select({
      prodId: move.prodId,
      prodName: goods.prodName,
      prodSpec: goods.prodSpec,
      unit: goods.unit,
      recType: move.recType,
      recId: orEmpty(move.recId),
      recDate: move.recDate,
      // The same date under a second name, which some clients read.
      docDate: move.recDate,
      refName: sql<string>`coalesce(${partner.refName}, ${customer.cusName}, '')`,
      qty: plainNumber(sql`abs(${move.qty})`),
    })
    .from(move)
    .innerJoin(goods, eq(goods.prodId, move.prodId))
    .leftJoin(partner, eq(partner.refId, move.refId))
    .leftJoin(sale, eq(sale.saleId, move.refId))
    .leftJoin(customer, eq(customer.cusId, sale.cusId))
    .orderBy(desc(move.recDate), desc(move.recId), desc(move.prodId))
  const moved = movedIn(db, wanted, and(eq(goods.teamId, teamId), prodId ? eq(goods.prodId, prodId) : undefined))
  // Without `startDate`, the list includes the opening stock. So the totals count it as incoming, too.
  const cameIn = (inside: SQLWrapper, atFirst: SQLWrapper) =>
    sql`coalesce(sum(${startDate ? inside : sql`${inside} + ${atFirst}`}), 0)`
  const [totals] = await db
    .select({
      inQty: plainNumber(cameIn(moved.inQty, moved.openQty)),
      outQty: plainNumber(sql`coalesce(sum(${moved.outQty}), 0)`),
      inAmt: moneyText(cameIn(moved.inAmt, moved.openAmt)),
      outAmt: moneyText(sql`coalesce(sum(${moved.outAmt}), 0)`),
    })
    .from(moved)
  return { list, ...totals! }
}
