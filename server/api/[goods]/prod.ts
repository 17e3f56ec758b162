/*
 * Serves a team's goods: lists, lookups by code, single products and the changes to them. Any
 * member may read, and the membership goes along to the helpers that load goods. Creating and
 * updating share one set of fields and asRow, which checks the form and yields a table row; level
 * prices are saved after that, as they need the product's id. An update of a product's form runs
 * through changeStock, since it may alter the opening stock.
 */
import { and, eq, inArray, ne } from 'drizzle-orm'
import * as v from 'valibot'
import { maxCodeLength } from '../../../rules/codes'
import { add, multiply } from '../../../rules/decimals'
import { goodsRights } from '../../../rules/goods'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, recordsGuard, allowedTo, type Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { costRemover } from '../../domain/goods/costs'
import { restoreDeletedPictures, requireFiles } from '../../domain/files'
import {
  requireGoodsByCode,
  goodsFilters,
  goodsSortParams,
  pageOfGoods,
  selectGoods,
  stockTotals,
  withPicture,
} from '../../domain/goods/goods'
import { saveLevelPrices, toLevelPriceFields, savedLevelPrices } from '../../domain/goods/levelPrices'
import { nextCode } from '../../domain/numbering'
import { changeStock, prodIdsOf } from '../../domain/goods/stock'
import { goods, goodsCategory, goodsLevelPrice, openingDate, stockNoteLine } from '../../tables/goods'
import { lendLine } from '../../tables/lend'
import { chargeLine, saleLine } from '../../tables/vip'

export const getList = query(
  anyMember,
  { ...goodsFilters, ...goodsSortParams, ...fields.paging },
  ({ db, ...membership }, body) => pageOfGoods(db, membership, body),
)
export { getList as getStockList }

/** A page of the goods that match the filter, with the stock quantity and value of all that match. */
export const getStockListTemp = query(
  anyMember,
  { ...goodsFilters, ...fields.paging },
  async ({ db, ...membership }, body) => ({
    ...(await pageOfGoods(db, membership, body)),
    ...(await stockTotals(db, membership, body)),
  }),
)

const scanned = fields.requiredText('编码', maxCodeLength)

/**
 * Both lookups work the same way, as asRow keeps barcode and number in a single code.
 */
export const getInfoByBarcode = query(anyMember, { barcode: scanned }, ({ db, ...membership }, { barcode }) =>
  requireGoodsByCode(db, membership, barcode),
)
export const getInfoByProdNo = query(anyMember, { prodNo: scanned }, ({ db, ...membership }, { prodNo }) =>
  requireGoodsByCode(db, membership, prodNo),
)

export const getNewNo = query(anyMember, {}, ({ db, team }) => nextCode(db, team.teamId, goods.code))
export { getNewNo as getNewBarcode }

export const getInfo = query(recordGuard(goods, 'prodId'), {}, async ({ db, record, ...membership }) => {
  const [found] = await selectGoods(db, eq(goods.prodId, record.prodId))
  const { initQty, initPrice, lowQty, highQty, detail } = record
  // Stock limits that aren't set are null and become empty strings. The `value &&` below leaves
  // these empty instead of handing them to the decimal helper.
  const numbers = { initQty, initPrice, lowQty: lowQty ?? '', highQty: highQty ?? '' }
  return costRemover(membership)({
    ...withPicture(found!),
    ...toLevelPriceFields(
      (await savedLevelPrices(db, [record.prodId])).map(({ levelId, price }) => [levelId, add(price, '0')]),
    ),
    ...(Object.fromEntries(
      Object.entries(numbers).map(([name, value]) => [name, value && add(value, '0')]),
    ) as typeof numbers),
    detail: encodeURIComponent(detail),
  })
})

/**
 * A field left out stays undefined, which Drizzle skips in an update. An empty one is different:
 * asRow gives it a meaning.
 */
const price = (label: string) => v.optional(fields.price(label))
const quantity = (label: string) => v.optional(fields.decimalFromZero(label))

/**
 * Level prices aren't among these fields, so saveLevelPrices gets `sent` instead of the checked
 * body.
 */
const content = {
  prodName: fields.requiredText('名称', 100),
  barcode: fields.text('条形码', 50),
  prodNo: fields.text('编号', 50),
  prodSpec: fields.text('规格', 500),
  remark: fields.text('备注', 2000),
  unit: fields.text('单位', 50),
  catId: fields.optionalId,
  prodType: v.optional(v.picklist(['ALL', 'LEND', 'DRAW'], '请选择借用类型')),
  stdPrice: price('标准售价'),
  inPrice: price('入库价格'),
  outPrice: price('出库价格'),
  initQty: quantity('期初库存'),
  initPrice: price('期初库存单价'),
  lowQty: quantity('最低库存'),
  highQty: quantity('最高库存'),
  imgFileId: fields.text('图片'),
  ifSale: v.optional(fields.yesNo),
  detail: fields.richText('图文介绍'),
}
type Content = v.InferOutput<v.ObjectSchema<typeof content, undefined>>

/** Checks a form and converts it to a table row. Prices and quantities that are left out keep their values. */
async function asRow(db: Database, { teamId }: Team, body: Content, prodId?: string) {
  // Unlike a price, a category that is left out isn't kept: it becomes null, and the product then
  // has none.
  const { barcode, prodNo, catId = null, lowQty, highQty, ...rest } = body
  // The barcode wins: '690' and 'A1' give '690', while an empty barcode and 'A1' give 'A1'.
  const code = barcode || prodNo
  if (catId) {
    const isThere = and(eq(goodsCategory.catId, catId), eq(goodsCategory.teamId, teamId))
    const [category] = await db.select({ catId: goodsCategory.catId }).from(goodsCategory).where(isThere).for('share')
    if (!category) refuse('所选分类不存在或已被删除，请重新选择')
  }
  if (rest.imgFileId) await requireFiles(db, teamId, [rest.imgFileId])
  await restoreDeletedPictures(db, teamId, rest.detail)
  // A code may occur once in a team. An update leaves out the product itself, or saving it with
  // its own code would be refused.
  const holder = and(eq(goods.teamId, teamId), eq(goods.code, code), prodId ? ne(goods.prodId, prodId) : undefined)
  // Several goods may have no code, so an empty one isn't looked up.
  const [other] = code ? await db.select({ prodName: goods.prodName }).from(goods).where(holder) : []
  if (other) refuse(`编码“${code}”已用于“${other.prodName}”`, barcode ? 'barcode' : 'prodNo')
  // An emptied price or opening quantity means zero, an emptied stock limit means none. Both
  // helpers let undefined through, so that fields left out stay recognizable.
  const orZero = (value?: string) => (value === '' ? '0' : value)
  const orNone = (value?: string) => (value === '' ? null : value)
  return {
    ...rest,
    code,
    catId,
    lowQty: orNone(lowQty),
    highQty: orNone(highQty),
    stdPrice: orZero(rest.stdPrice),
    inPrice: orZero(rest.inPrice),
    outPrice: orZero(rest.outPrice),
    initQty: orZero(rest.initQty),
    initPrice: orZero(rest.initPrice),
  }
}

export const create = command(
  allowedTo('add', goodsRights),
  { ...content, ifGoods: v.optional(fields.yesNo) },
  async ({ db, team, sent }, { ifGoods, ...body }) => {
    // An emptied opening price comes back as '0' and stays so. With a purchase price of 8, a
    // missing opening price becomes 8, an empty one 0.
    const row = await asRow(db, team, body)
    // If the form has no price for the opening stock, value it at the purchase price.
    const values = { ...row, teamId: team.teamId, ifGoods, initPrice: row.initPrice ?? row.inPrice }
    const [created] = await db.insert(goods).values(values).returning({ prodId: goods.prodId })
    await saveLevelPrices(db, team, created!.prodId, sent)
    return saved(created!)
  },
)

const editor = allowedTo('edit', goodsRights)

export const update = overwrite(recordGuard(goods, 'prodId', editor), content, async (context, body) => {
  const { db, team, record, sent } = context
  const { prodId } = record
  const row = await asRow(db, team, body, prodId)
  // If the opening stock was valued at the purchase price, a corrected purchase price changes its value, too.
  const isOpeningPrice = record.initPrice === record.inPrice || multiply(record.initQty, record.initPrice) === '0'
  // Take opening stock of 10 at 5 and a purchase price of 5: a form with purchase price 6 and no
  // opening price sets both to 6. Had the opening price been 4, it would stay 4. An opening price
  // in the form always wins.
  if (isOpeningPrice) row.initPrice ??= row.inPrice
  // The update isn't run here but handed to changeStock, which decides when the row changes.
  const write = () => db.update(goods).set(row).where(eq(goods.prodId, prodId))
  await changeStock(db, team, [prodId], write, openingDate)
  await saveLevelPrices(db, team, prodId, sent)
  return saved()
})

const remove = command(
  recordGuard(goods, 'prodId', allowedTo('remove', goodsRights)),
  {},
  async ({ db, record: { prodId, teamId } }) => {
    // Lines of these tables name the product they are about. The first table that has one ends the
    // call with a refusal that tells the kind of record.
    for (const [lines, what] of [
      [stockNoteLine, '出入库'],
      [saleLine, '销售'],
      [chargeLine, '充值'],
      [lendLine, '借用领用'],
    ] as const) {
      const isOfGoods = and(eq(lines.teamId, teamId), eq(lines.prodId, prodId))
      const [used] = await db.select({ prodId: lines.prodId }).from(lines).where(isOfGoods).limit(1)
      if (used) refuse(`已有${what}记录，不能删除`)
    }
    // Level prices go first, so that none is left behind for a product that is gone.
    await db.delete(goodsLevelPrice).where(eq(goodsLevelPrice.prodId, prodId))
    await db.delete(goods).where(eq(goods.prodId, prodId))
    return deleted()
  },
)
export { remove as delete }

/**
 * For calls that change several goods at once, with the same right as for editing a single one.
 */
const several = recordsGuard(goods, 'prodIds', editor, { column: goods.prodId })

export const updateIfValue = overwrite(several, { ifValue: fields.yesNo }, async ({ db, records }, { ifValue }) => {
  await db
    .update(goods)
    .set({ ifValue })
    .where(inArray(goods.prodId, prodIdsOf(records)))
  return saved()
})
export const updateIfSale = overwrite(several, { ifSale: fields.yesNo }, async ({ db, records }, { ifSale }) => {
  await db
    .update(goods)
    .set({ ifSale })
    .where(inArray(goods.prodId, prodIdsOf(records)))
  return saved()
})

/**
 * Pinning has a right of its own: the right to edit goods isn't what is checked here.
 */
export const updateIfTop = overwrite(
  recordGuard(goods, 'prodId', allowedTo('pin', goodsRights)),
  { ifTop: fields.yesNo },
  async ({ db, record }, { ifTop }) => {
    await db.update(goods).set({ ifTop }).where(eq(goods.prodId, record.prodId))
    return saved()
  },
)
