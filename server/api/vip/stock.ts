import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { permit } from '../../calls/guards'
import { goodsFilters, pageOfGoods, stockTotals } from '../../subjects/goods'
import { periodFields, stockMoves } from '../../subjects/stockReports'

const reader = permit('stockreport_read')

/** What is there of each of the goods, those of which nothing is there included. */
export const getStockList = query(reader, { ...goodsFilters, ...fields.paging }, async ({ db, team }, body) => {
  const wanted = { ...body, ifGoods: 'Y' as const }
  return { ...(await pageOfGoods(db, team, wanted)), ...(await stockTotals(db, team, wanted)) }
})

export const getStockRecList = query(
  reader,
  { ...periodFields, prodId: fields.optionalId, ...fields.paging },
  ({ db, team }, wanted) => stockMoves(db, team, wanted),
)
