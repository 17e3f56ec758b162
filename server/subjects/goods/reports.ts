import { and, desc, eq, gt, gte, lte, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import * as fields from '../../calls/fields'
import type { Team } from '../../calls/guards'
import type { Database } from '../../database'
import { moneyText, orEmpty, plainNumber } from '../../database/sqlText'
import { goods, openingDate, partner, stockMove } from '../../tables/goods'
import { customer, sale } from '../../tables/vip'
import { stockTotal } from '../../tables/totals'
import { goodsMatching, type GoodsFilters } from './goods'
import { valueOf } from './stock'

export const periodFields = { startDate: fields.optionalDate('开始日期'), endDate: fields.optionalDate('结束日期') }
interface Period {
  startDate: string
  endDate: string
}
interface Paging {
  page: number
  rows: number
}

const figures = ['openQty', 'openAmt', 'inQty', 'inAmt', 'outQty', 'outAmt', 'closeQty', 'closeAmt'] as const
type Figures = Record<(typeof figures)[number], string>
const figureText = (figure: string, value: SQL) => (figure.endsWith('Qty') ? plainNumber(value) : moneyText(value))

/**
 * What each of the goods that match began a period with, what came in, what left, and what was there at its end, with
 * the totals of all. Stock is valued at the average price of all that had come in; what left is the difference, so that
 * every row adds up.
 */
export async function periodReport(db: Database, team: Team, wanted: GoodsFilters & Period & Paging) {
  const { page, rows } = wanted
  const moved = movedIn(db, team, wanted)
  const figure = (name: keyof Figures) => sql`${moved[name]}`
  const select = (value: (name: keyof Figures) => SQL) =>
    Object.fromEntries(figures.map((name) => [name, figureText(name, sql`coalesce(${value(name)}, 0)`)])) as Record<
      keyof Figures,
      SQL<string>
    >
  const found = await db
    .select({
      row: {
        prodId: goods.prodId,
        prodName: goods.prodName,
        prodSpec: goods.prodSpec,
        unit: goods.unit,
        ...select(figure),
      },
      // Beside each row, since adding everything up a second time takes as long as the first.
      totals: select((name) => sql`sum(${figure(name)}) over ()`),
    })
    .from(goods)
    .leftJoin(moved, eq(moved.prodId, goods.prodId))
    .where(and(goodsMatching(team.teamId, wanted), eq(goods.ifGoods, 'Y')))
    .orderBy(desc(goods.prodId))
    .limit(rows)
    .offset((page - 1) * rows)
  const nothing = Object.fromEntries(figures.map((name) => [name, name.endsWith('Qty') ? '0' : '0.00'])) as Figures
  return { list: found.map(({ row }) => row), ...(found[0]?.totals ?? nothing) }
}

/** Reckons back from what is there now: a period costs as much as has moved since, not as a company's whole past. */
function movedIn(db: Database, { teamId }: Team, { startDate, endDate, prodId }: Period & { prodId?: string }) {
  const { qty, amount, recDate } = stockMove
  // Without a first day, the period begins after the opening stock.
  const isSinceStart = startDate ? gte(recDate, startDate) : gt(recDate, openingDate)
  const isAfterEnd = endDate ? gt(recDate, endDate) : sql`false`
  const cameIn = gt(qty, '0')
  const sum = (column: typeof qty | typeof amount, condition = sql`true`) =>
    sql`sum(${column}) filter (where ${condition})`
  const since = db
    .select({
      prodId: stockMove.prodId,
      qty: sum(qty).as('moved_qty'),
      inQty: sum(qty, cameIn).as('moved_in_qty'),
      inAmount: sum(amount, cameIn).as('moved_in_amount'),
      laterQty: sum(qty, isAfterEnd).as('later_qty'),
      laterInQty: sum(qty, and(isAfterEnd, cameIn)).as('later_in_qty'),
      laterInAmount: sum(amount, and(isAfterEnd, cameIn)).as('later_in_amount'),
    })
    .from(stockMove)
    .where(
      and(
        eq(stockMove.teamId, teamId),
        prodId ? eq(stockMove.prodId, prodId) : undefined,
        endDate && endDate < startDate ? isAfterEnd : isSinceStart,
      ),
    )
    .groupBy(stockMove.prodId)
    .as('since')

  const before = (total: PgColumn, moved: SQLWrapper) => sql`(${total} - coalesce(${moved}, 0))`
  const open = {
    qty: before(stockTotal.qty, since.qty),
    inQty: before(stockTotal.inQty, since.inQty),
    inAmount: before(stockTotal.inAmount, since.inAmount),
  }
  const close = {
    qty: before(stockTotal.qty, since.laterQty),
    inQty: before(stockTotal.inQty, since.laterInQty),
    inAmount: before(stockTotal.inAmount, since.laterInAmount),
  }
  return db
    .select({
      prodId: stockTotal.prodId,
      openQty: sql`${open.qty}`.as('open_qty'),
      openAmt: valueOf(open).as('open_amt'),
      inQty: sql`${close.inQty} - ${open.inQty}`.as('in_qty'),
      inAmt: sql`${close.inAmount} - ${open.inAmount}`.as('in_amt'),
      outQty: sql`${open.qty} + ${close.inQty} - ${open.inQty} - ${close.qty}`.as('out_qty'),
      closeQty: sql`${close.qty}`.as('close_qty'),
      closeAmt: valueOf(close).as('close_amt'),
      outAmt: sql`${valueOf(open)} + ${close.inAmount} - ${open.inAmount} - ${valueOf(close)}`.as('out_amt'),
    })
    .from(stockTotal)
    .leftJoin(since, eq(since.prodId, stockTotal.prodId))
    .where(and(eq(stockTotal.teamId, teamId), prodId ? eq(stockTotal.prodId, prodId) : undefined))
    .as('moved')
}

/** The moves of all goods or of one, newest first, with how much came in and left in all. */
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
  // Only the moves on the page get names.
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
      // Pages have two words for it.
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
  const moved = movedIn(db, team, wanted)
  // Without a first day, what was there at first counts as having come in.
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
