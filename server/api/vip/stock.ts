/*
 * Reports the stock of goods, as a filtered page with totals or as the quantity of one product
 * that isn't promised to an order yet.
 */
import { plainNumber } from '../../database/sqlText'
import { and, eq, isNull, sql } from 'drizzle-orm'
import { subtract } from '../../../rules/decimals'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { recordGuard, permit } from '../../calls/guards'
import { goodsFilters, pageOfGoods, stockTotals } from '../../domain/goods/goods'
import { withStock } from '../../domain/goods/stock'
import { goods } from '../../tables/goods'
import { saleLine } from '../../tables/vip'

const reader = permit('stockreport_read')

/** Stock of all goods, including those that are sold out. */
export const getStockList = query(
  reader,
  { ...goodsFilters, ...fields.paging },
  async ({ db, ...membership }, body) => {
    // Set after the spread, so it overrides any `ifGoods` in the request. The page and its totals
    // use the same filter and so cover the same goods.
    const wanted = { ...body, ifGoods: 'Y' as const }
    return { ...(await pageOfGoods(db, membership, wanted)), ...(await stockTotals(db, membership, wanted)) }
  },
)

export { getStockRecList } from '../stock/report'

/** Quantity that can still be sold: the stock without the goods of unshipped orders. */
export const getAvailable = query(recordGuard(goods, 'prodId'), {}, async ({ db, record: { teamId, prodId } }) => {
  const [stock] = await withStock(db, teamId, [{ prodId }])
  const isToShip = and(eq(saleLine.ifSo, 'Y'), isNull(saleLine.sdId))
  // A sum over no rows is null in SQL, so `coalesce` turns it into 0 for goods without open
  // orders.
  const [orders] = await db
    .select({ unshippedQty: plainNumber(sql`coalesce(sum(${saleLine.qty}), 0)`) })
    .from(saleLine)
    .where(and(eq(saleLine.teamId, teamId), eq(saleLine.prodId, prodId), isToShip))
  const { stockQty, unshippedQty } = { ...stock!, ...orders! }
  // A stock of 10 with 3 unshipped leaves 7. The result goes below zero when more is on order than
  // in stock.
  return { stockQty, unshippedQty, availableQty: subtract(stockQty, unshippedQty) }
})
