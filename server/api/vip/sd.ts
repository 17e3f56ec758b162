/*
 * Lists, reads, creates, changes and deletes the shipments of sales. A shipment holds the receiver
 * and the parcel's data, while its goods are the sale lines whose `sdId` points to it. Creating
 * one therefore starts from a sale and a choice of its goods, and deleting one has to release
 * those lines before the shipment itself goes.
 */
import { and, desc, eq, getTableColumns } from 'drizzle-orm'
import * as v from 'valibot'
import { today } from '../../../rules/dates'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { recordGuard, permit } from '../../calls/guards'
import { contains } from '../../database/sqlText'
import { readSaleLines } from '../../domain/vip/sales'
import { ship, markSaleChanged } from '../../domain/vip/shipments'
import { changeStock } from '../../domain/goods/stock'
import { sale, saleLine, shipment } from '../../tables/vip'

/**
 * Each filter is optional: `and` drops the conditions that are undefined.
 */
const filters = {
  saleId: fields.optionalId,
  cusId: fields.optionalId,
  expressNo: fields.text('单号'),
  recManName: fields.text('收货人'),
  recMobile: fields.text('收货人电话'),
}

/** Staff who may only read sales can list shipments, too. */
export const getList = query(
  permit('sd_read', 'sale_read'),
  { ...filters, ...fields.paging },
  async ({ db, team }, { saleId, cusId, expressNo, recManName, recMobile, page, rows }) => {
    // The sale is joined only because the customer is stored there and not on the shipment. Naming
    // the shipment's columns keeps the rows flat; a bare `select()` with a join would nest them by
    // table. `sdId` keeps the order of shipments on the same date stable between pages.
    const list = await db
      .select(getTableColumns(shipment))
      .from(shipment)
      .innerJoin(sale, eq(sale.saleId, shipment.saleId))
      .where(
        and(
          eq(shipment.teamId, team.teamId),
          saleId ? eq(shipment.saleId, saleId) : undefined,
          cusId ? eq(sale.cusId, cusId) : undefined,
          contains(expressNo, shipment.expressNo),
          contains(recManName, shipment.recManName),
          contains(recMobile, shipment.recMobile),
        ),
      )
      .orderBy(desc(shipment.sdDate), desc(shipment.sdId))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list }
  },
)

export const getInfo = query(recordGuard(shipment, 'sdId', permit('sd_read')), {}, async ({ db, record }) => {
  const lines = await readSaleLines(db, eq(saleLine.sdId, record.sdId))
  // Leaves out `sdQty`: with it, pages would mark every line of the shipment as shipped.
  return { ...record, itemList: lines.map(({ sdQty: _, ...line }) => line) }
})

const receiver = {
  remark: fields.text('备注', 2000),
  recManName: fields.text('收货人姓名', 50),
  recMobile: fields.phone('收货人电话'),
  recAddress: fields.text('收货人地址', 500),
}

/**
 * The guard loads the sale, so `record` is the sale to ship from and not a shipment. At least one
 * of the goods must be chosen.
 */
export const create = command(
  recordGuard(sale, 'saleId', permit('sd_edit')),
  {
    ...receiver,
    sdDate: fields.optionalDate('日期'),
    expressNo: fields.text('快递单号', 100),
    expressCo: fields.text('快递公司', 100),
    itemList: v.pipe(v.array(v.object({ prodId: fields.id }), '请选择商品'), v.minLength(1, '请选择商品')),
  },
  async ({ db, team, member, record }, { itemList, ...parcel }) => {
    const prodIds = itemList.map(({ prodId }) => prodId)
    // A missing or empty date becomes today.
    const sent = { ...parcel, sdDate: parcel.sdDate || today() }
    return saved(await ship(db, { team, member }, record, prodIds, sent), '成功')
  },
)

/** Changes the receiver and the remark. The goods, the date and the parcel's number stay. */
export const update = overwrite(
  recordGuard(shipment, 'sdId', permit('sd_edit')),
  receiver,
  async ({ db, record }, { remark, recManName, recMobile, recAddress }) => {
    // Names the four columns one by one, so that nothing else of the shipment can change here.
    await db.update(shipment).set({ remark, recManName, recMobile, recAddress }).where(eq(shipment.sdId, record.sdId))
    return saved(null, '成功')
  },
)

/** Deletes a shipment. Its goods wait to be shipped again. */
const remove = command(recordGuard(shipment, 'sdId', permit('sd_del')), {}, async ({ db, team, record }) => {
  const { sdId, saleId } = record
  // Releasing the lines changes the sale too, not just the shipment, so the sale is marked as
  // well.
  await markSaleChanged(db, saleId)
  // Must be read before the update below: once `sdId` is null, the lines of this shipment can't be
  // found any more.
  const lines = await readSaleLines(db, eq(saleLine.sdId, sdId))
  const prodIds = lines.map(({ prodId }) => prodId)
  // The update is handed over as a callback, so `changeStock` decides when it runs and knows which
  // goods it affects.
  await changeStock(db, team, prodIds, () =>
    db.update(saleLine).set({ sdId: null, leftOn: null }).where(eq(saleLine.sdId, sdId)),
  )
  // By now no line refers to the shipment.
  await db.delete(shipment).where(eq(shipment.sdId, sdId))
  return deleted()
})
export { remove as delete }
