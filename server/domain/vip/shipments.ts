import { and, eq, inArray, isNull } from 'drizzle-orm'
import type { Membership } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { saleLine, sale, shipment } from '../../tables/vip'
import { dayIfGoods } from './sales'
import { changeStock } from '../goods/stock'

/** Marks an order as changed when its shipments change, so that nobody edits the order without having seen them. */
export const markSaleChanged = (db: Database, saleId: string) =>
  db.update(sale).set({ saleId }).where(eq(sale.saleId, saleId))

type Parcel = Omit<typeof shipment.$inferInsert, 'teamId' | 'saleId' | 'creatorId'>

/**
 * Ships lines of an order, always with their whole quantity and only once. Locks the order until the transaction ends.
 */
export async function ship(
  db: Database,
  { team, member }: Membership,
  { saleId, teamId, ifSo }: typeof sale.$inferSelect,
  goodsIds: readonly string[],
  { sdDate, remark, expressNo, expressCo, recManName, recMobile, recAddress }: Parcel,
) {
  if (ifSo === 'N') refuse('只有销售订单需要发货')
  const prodIds = [...new Set(goodsIds)]
  await markSaleChanged(db, saleId)
  const write = async () => {
    const parcel = { sdDate, remark, expressNo, expressCo, recManName, recMobile, recAddress }
    const [created] = await db
      .insert(shipment)
      .values({ ...parcel, saleId, teamId, creatorId: member.userId })
      .returning({ sdId: shipment.sdId })
    const isWaiting = and(eq(saleLine.saleId, saleId), inArray(saleLine.prodId, prodIds), isNull(saleLine.sdId))
    const shipped = await db
      .update(saleLine)
      .set({ ...created!, leftOn: dayIfGoods(saleLine.prodId, sdDate) })
      .where(isWaiting)
      .returning({ prodId: saleLine.prodId })
    if (shipped.length < prodIds.length) refuse('所选商品已发货或已不在订单里，请刷新后重试')
    return created!
  }
  return changeStock(db, team, prodIds, write, sdDate)
}
