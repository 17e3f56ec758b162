/*
 * Answers one page of a team's goods together with the quantity of each that is lent out. The page
 * is read first; a second query then fetches the lent quantities of just those goods, and a map
 * joins the two by prodId.
 */
import { inArray } from 'drizzle-orm'
import { add } from '../../../rules/decimals'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { goodsFilters, goodsSortParams, pageOfGoods } from '../../domain/goods/goods'
import { lentQuantities } from '../../domain/goods/stock'

/** Goods with the quantity in stock and the quantity lent out. */
export const getStockList = query(
  anyMember,
  { ...goodsFilters, ...goodsSortParams, ...fields.paging },
  async ({ db, ...membership }, asked) => {
    const { list, total } = await pageOfGoods(db, membership, asked)
    const lent = lentQuantities(db, membership.team.teamId).as('lent')
    const prodIds = list.map(({ prodId }) => prodId)
    const found = await db.select().from(lent).where(inArray(lent.prodId, prodIds))
    // Goods without a row among the lent quantities are missing from this map, so the reply falls
    // back to the string '0' for them.
    const quantities = new Map(found.map(({ prodId, qty }) => [prodId, add(qty, '0')]))
    return { list: list.map((row) => ({ ...row, noReturnQty: quantities.get(row.prodId) ?? '0' })), total }
  },
)
