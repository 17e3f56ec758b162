import { and, desc, eq, gt, gte, inArray, lte, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import * as fields from '../../calls/fields'
import type { Team } from '../../calls/guards'
import type { Database } from '../../database'
import { moneyText, orEmpty, plainNumber } from '../../database/sqlText'
import { createGroupFinder } from '../../createGroupFinder'
import { goods, openingDate, partner, stockMove } from '../../tables/goods'
import { customer, sale } from '../../tables/vip'
import { stockTotal } from '../../tables/totals'
import { goodsMatching, type GoodsFilters } from './goods'
import { valueAtAverage } from './stock'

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
 * For each of the goods that match: opening stock, incoming goods, outgoing goods and closing stock of a period, with
 * totals. Stock is valued at the average price of everything that had come in until then. The value of outgoing goods
 * is computed from the other three, so that every row adds up.
 */
export async function periodReport(db: Database, team: Team, wanted: GoodsFilters & Period & Paging) {
  const { page, rows } = wanted
  const moved = movedIn(db, team, wanted, and(goodsMatching(team.teamId, wanted), eq(goods.ifGoods, 'Y')))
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
 * Stock figures of a period: for the goods that match `wanted`, for `prodId`, or for all. Starts from today's totals
 * and subtracts what has moved since the period began, so that a company's whole past needn't be read. Uses `union
 * all`, because with joins the database might compute all sums again for each of the goods.
 */
function movedIn(
  db: Database,
  { teamId }: Team,
  { startDate, endDate, prodId }: Period & { prodId?: string },
  wanted?: SQL,
) {
  const { recDate } = stockMove
  // Without `startDate`, the period contains everything but the opening stock, which has the date `openingDate`.
  const isSinceStart = startDate ? gte(recDate, startDate) : gt(recDate, openingDate)
  const isAfterEnd = endDate ? gt(recDate, endDate) : sql`false`
  const isAsked = (table: typeof stockTotal | typeof stockMove) =>
    and(eq(table.teamId, teamId), prodId ? eq(table.prodId, prodId) : undefined)
  const steps = sql`(
    select prod_id, qty, in_qty, in_amount, true as is_for_close, ${!wanted}::boolean as is_wanted
    from ${stockTotal} where ${isAsked(stockTotal)}
    union all
    select prod_id, -qty, -greatest(qty, 0), case when qty > 0 then -amount else 0 end, ${isAfterEnd}, false
    from ${stockMove} where ${and(isAsked(stockMove), endDate && endDate < startDate ? isAfterEnd : isSinceStart)}
    union all
    select prod_id, 0, 0, 0, true, true from ${goods} where ${wanted ?? sql`false`}
  ) steps`
  const sums = db
    .select({
      prodId: sql<string>`prod_id`.mapWith(goods.prodId).as('prod_id'),
      openQty: sql`sum(qty)`.as('open_qty'),
      openInQty: sql`sum(in_qty)`.as('open_in_qty'),
      openInAmount: sql`sum(in_amount)`.as('open_in_amount'),
      closeQty: sql`sum(qty) filter (where is_for_close)`.as('close_qty'),
      closeInQty: sql`sum(in_qty) filter (where is_for_close)`.as('close_in_qty'),
      closeInAmount: sql`sum(in_amount) filter (where is_for_close)`.as('close_in_amount'),
    })
    .from(steps)
    .groupBy(sql`prod_id`)
    .having(sql`bool_or(is_wanted)`)
    .as('sums')

  const { openQty, closeQty } = sums
  const inQty = sql`(${sums.closeInQty} - ${sums.openInQty})`
  const inAmt = sql`(${sums.closeInAmount} - ${sums.openInAmount})`
  const openAmt = valueAtAverage({ qty: openQty, inQty: sums.openInQty, inAmount: sums.openInAmount })
  const closeAmt = valueAtAverage({ qty: closeQty, inQty: sums.closeInQty, inAmount: sums.closeInAmount })
  return db
    .select({
      prodId: sums.prodId,
      openQty,
      openAmt: openAmt.as('open_amt'),
      inQty: inQty.as('in_qty'),
      inAmt: inAmt.as('in_amt'),
      outQty: sql`${openQty} + ${inQty} - ${closeQty}`.as('out_qty'),
      outAmt: sql`${openAmt} + ${inAmt} - ${closeAmt}`.as('out_amt'),
      closeQty,
      closeAmt: closeAmt.as('close_amt'),
    })
    .from(sums)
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
  const moved = movedIn(db, team, wanted)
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
