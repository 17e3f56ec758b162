import { inArray } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { goodsFilters, goodsSorting, pageOfGoods } from '../../subjects/goods'
import { plainNumber, unreturnedQty } from '../../subjects/stock'
import { goods } from '../../tables/goods'

/** Goods with what is there of them, and what is out and still to come back. */
export const getStockList = query(
  anyMember,
  { ...goodsFilters, ...goodsSorting, ...fields.paging },
  async ({ db, team }, asked) => {
    const { list, total } = await pageOfGoods(db, team, asked)
    const prodIds = list.map(({ prodId }) => prodId)
    const found = await db
      .select({ prodId: goods.prodId, noReturnQty: plainNumber(unreturnedQty) })
      .from(goods)
      .where(inArray(goods.prodId, prodIds))
    const unreturned = new Map(found.map(({ prodId, noReturnQty }) => [prodId, noReturnQty]))
    return { list: list.map((row) => ({ ...row, noReturnQty: unreturned.get(row.prodId) ?? '0' })), total }
  },
)
