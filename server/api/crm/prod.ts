/*
 * Manages the goods that a team sells, with one price each. Pages send and read `price`, while the
 * table holds `stdPrice`: writes convert one way and `withPrice` converts back. Members may read;
 * entering, changing and deleting are for supervisors.
 */
import { eq } from 'drizzle-orm'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, supervisor } from '../../calls/guards'
import { refuseGoodsInDeals } from '../../domain/crm/deals'
import { goodsFilters, pageOfGoods, selectGoods, withPicture } from '../../domain/goods/goods'
import { goods } from '../../tables/goods'

/** Adds the standard price as `price`, the name that pages read. */
const withPrice = <Row extends { stdPrice: string }>(row: Row) => ({ ...row, price: row.stdPrice })

export const getList = query(anyMember, { ...goodsFilters, ...fields.paging }, async ({ db, ...membership }, body) => {
  const { list, total } = await pageOfGoods(db, membership, body)
  return { list: list.map(withPrice), total }
})

export const getInfo = query(recordGuard(goods, 'prodId'), {}, async ({ db, record }) => {
  // Reads the goods again through `selectGoods`, the source of the columns that `withPicture` and
  // `withPrice` work on. The guard has already found the row, hence the `!`.
  const [found] = await selectGoods(db, eq(goods.prodId, record.prodId))
  return withPrice(withPicture(found!))
})

const content = {
  prodName: fields.requiredText('商品名称', 100),
  price: fields.price('商品价格'),
  remark: fields.text('商品描述', 2000),
}

export const create = command(supervisor, content, async ({ db, team }, { price, ...rest }) => {
  // A price left empty is stored as 0, here and in `update`, so clearing the field resets an
  // earlier price.
  const values = { ...rest, teamId: team.teamId, stdPrice: price || '0' }
  const [created] = await db.insert(goods).values(values).returning({ prodId: goods.prodId })
  return saved(created!)
})

/**
 * The same lookup as for reading, narrowed to supervisors.
 */
const owned = recordGuard(goods, 'prodId', supervisor)

export const update = overwrite(owned, content, async ({ db, record }, { price, ...rest }) => {
  await db
    .update(goods)
    .set({ ...rest, stdPrice: price || '0' })
    .where(eq(goods.prodId, record.prodId))
  return saved()
})

const remove = command(owned, {}, async ({ db, record }) => {
  // Must run before the delete: if it refuses, the goods stay as they are.
  await refuseGoodsInDeals(db, record)
  await db.delete(goods).where(eq(goods.prodId, record.prodId))
  return deleted()
})
export { remove as delete }
