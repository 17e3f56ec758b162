import { and, asc, count, desc, eq, ne, or, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { goodsNoun } from '../../../products'
import * as fields from '../../calls/fields'
import type { Membership } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { fileAddress } from '../../external/storage'
import { contains, moneyText, orEmpty, plainNumber, truncatedForList } from '../../database/sqlText'
import { goods, goodsCategory } from '../../tables/goods'
import { stockTotal } from '../../tables/totals'
import { seesCost, costRemover } from './costs'
import { withLevelPrices } from './levelPrices'
import { isStockOfGoods, lentQuantities, withStock } from './stock'

/** Filters for lists of goods. */
export const goodsFilters = {
  keyword: fields.text('搜索内容'),
  prodName: fields.text('搜索内容'),
  catId: fields.optionalId,
  ifValue: fields.yesNoOrBoth,
  ifSale: fields.yesNoOrBoth,
  /** Pickers of single goods leave this out; see `pageOfGoods`. */
  ifGoods: v.optional(fields.yesNoOrBoth.wrapped),
  /** Only goods that people can request to borrow ("FORLEND"), or to keep ("FORDRAW"). */
  prodType: v.optional(v.picklist(['', 'FORLEND', 'FORDRAW'], '物品类型不正确'), ''),
}
export type GoodsFilters = { [Name in keyof typeof goodsFilters]?: v.InferOutput<(typeof goodsFilters)[Name]> }

export function goodsMatching(
  teamId: string,
  { keyword, prodName, catId, ifValue, ifSale, ifGoods, prodType }: GoodsFilters,
) {
  const words = keyword || prodName
  return and(
    eq(goods.teamId, teamId),
    contains(words, goods.prodName, goods.code, goods.prodSpec),
    catId
      ? or(eq(goods.catId, catId), sql`${goods.catId} in (select cat_id from goods_category where p_id = ${catId})`)
      : undefined,
    ifValue ? eq(goods.ifValue, ifValue) : undefined,
    ifSale ? eq(goods.ifSale, ifSale) : undefined,
    ifGoods ? eq(goods.ifGoods, ifGoods) : undefined,
    prodType ? ne(goods.prodType, prodType === 'FORLEND' ? 'DRAW' : 'LEND') : undefined,
  )
}

export const selectGoods = (db: Database, matches: SQL | undefined, detail = sql<string>`''`) =>
  db
    .select({
      prodId: goods.prodId,
      teamId: goods.teamId,
      // The same code under two names: some products read `barcode`, others `prodNo`.
      barcode: goods.code,
      prodNo: goods.code,
      prodName: goods.prodName,
      prodSpec: goods.prodSpec,
      remark: goods.remark,
      unit: goods.unit,
      catId: orEmpty(goods.catId),
      catName: orEmpty(goodsCategory.catName),
      ifGoods: goods.ifGoods,
      prodType: goods.prodType,
      stdPrice: plainNumber(goods.stdPrice),
      inPrice: plainNumber(goods.inPrice),
      outPrice: plainNumber(goods.outPrice),
      imgFileId: goods.imgFileId,
      ifTop: goods.ifTop,
      ifValue: goods.ifValue,
      ifSale: goods.ifSale,
      detail: detail.mapWith(encodeURIComponent),
    })
    .from(goods)
    .leftJoin(goodsCategory, eq(goodsCategory.catId, goods.catId))
    .where(matches)
    .$dynamic()

export const withPicture = <Row extends { teamId: string; imgFileId: string }>(row: Row) => ({
  ...row,
  imgFileUrl: row.imgFileId && fileAddress(row.teamId, row.imgFileId),
})

/**
 * Adds to goods their stock, their price for each membership level and their picture. Removes costs that this member
 * may not see.
 */
async function withStockAndPrices(
  db: Database,
  membership: Membership,
  found: Awaited<ReturnType<typeof selectGoods>>,
) {
  const { team } = membership
  const rows = await withLevelPrices(db, team, await withStock(db, team.teamId, found))
  return rows.map(withPicture).map(costRemover(membership))
}

export const goodsSortParams = {
  sort: v.optional(v.picklist(['', 'prodName', 'stockQty', 'noReturnQty'], '排序不正确'), ''),
  order: v.optional(v.picklist(['', 'asc', 'desc'], '排序不正确'), ''),
}
type Sorting = v.InferOutput<typeof goodsSortParams.sort>

/** Quantities to sort goods by, summed for the whole team at once: a query for each of the goods would take seconds. */
function quantitiesBy(db: Database, teamId: string, sort: Sorting) {
  if (sort === 'stockQty') {
    return { sums: stockTotal, quantity: stockTotal.qty }
  }
  if (sort === 'noReturnQty') {
    const lent = lentQuantities(db, teamId).as('lent')
    return { sums: lent, quantity: lent.qty }
  }
}

/** A page of the goods that match, each with its stock. By default, pinned ones come first, then the newest. */
export async function pageOfGoods(
  db: Database,
  membership: Membership,
  {
    sort = '',
    order,
    page,
    rows,
    ...wanted
  }: GoodsFilters & { sort?: Sorting; order?: string; page: number; rows: number },
) {
  const { teamId } = membership.team
  const matches = goodsMatching(teamId, wanted)
  const quantities = quantitiesBy(db, teamId, sort)
  // Pickers of single goods also hand over the description, so that it can be copied.
  const isForOne = wanted.ifValue === 'Y' && wanted.ifGoods === undefined
  const selected = selectGoods(db, matches, isForOne ? truncatedForList(goods.detail, rows) : undefined)
  const sorted = quantities ? sql`coalesce(${quantities.quantity}, 0)` : goods.prodName
  const first = sort ? (order === 'desc' ? desc : asc)(sorted) : desc(goods.ifTop)
  const found = await (
    quantities ? selected.leftJoin(quantities.sums, eq(quantities.sums.prodId, goods.prodId)) : selected
  )
    .orderBy(first, desc(goods.prodId))
    .limit(rows)
    .offset((page - 1) * rows)
  const [counted] = await db.select({ total: count() }).from(goods).where(matches)
  return { list: await withStockAndPrices(db, membership, found), ...counted! }
}

/** Total stock of the goods that match and, if the member may see it, its value. */
export async function stockTotals(db: Database, membership: Membership, wanted: GoodsFilters) {
  const [totals] = await db
    .select({
      qty: plainNumber(sql`coalesce(sum(${stockTotal.qty}), 0)`),
      amt: moneyText(sql`coalesce(sum(${stockTotal.value}), 0)`),
    })
    .from(goods)
    .innerJoin(stockTotal, isStockOfGoods)
    .where(goodsMatching(membership.team.teamId, wanted))
  const { qty, amt } = totals!
  return { qty, amt: seesCost(membership, 'stockAmt') ? amt : undefined }
}

/**
 * Finds goods by the code that a scanner has read, or a person has typed. The exact code comes first, so that goods with
 * similar codes aren't mistaken for each other.
 */
export async function requireGoodsByCode(db: Database, membership: Membership, code: string) {
  const { team } = membership
  const matches = [
    eq(goods.code, code),
    // Scanners put a 0 before the 12 digits of a UPC code, but people type what is printed on the package.
    ...(/^0\d{12}$/.test(code) ? [eq(goods.code, code.slice(1))] : []),
    sql`lower(${goods.code}) = lower(${code})`,
  ]
  for (const match of matches) {
    const found = await selectGoods(db, and(eq(goods.teamId, team.teamId), match))
    if (found.length === 1) return (await withStockAndPrices(db, membership, found))[0]!
  }
  refuse(`没有找到编码为“${code}”的${goodsNoun(team.projectId)}`)
}
