import type { ProductIdIn } from '@/products/families'
import type { ObjOf } from '@/app/utils/request'
import { formatUpToFourDecimals } from '@/rules/numbers'
import { priceLine } from '@/rules/vip'
import { formatUnitPrice, goodsRights, lineAmount } from '@/rules/goods'
import { decimalOrZero, type CartLine } from './cart'

/** Goods as lists show them. */
export type ListedGoods = ObjOf<'/stock/prod/getList'>['list'][number]

/** Goods that can be chosen for a document. Prepaid services have only some of the fields. */
export type PickableGoods = Pick<ListedGoods, 'prodId' | 'prodName'> &
  Partial<ListedGoods> & {
    /** For prepaid services: how many uses were bought, and how many are left. */
    chargeTimes?: string
    noUseTimes?: string
  }

/** Goods on a document. */
export type GoodsLine = CartLine &
  PickableGoods & {
    /** Factor for the list price, such as 0.85 for a discount of 15%. Only sales have it. */
    disRate?: string
    /** Quantity that has been shipped. */
    sdQty?: string | 0
    /** Stock according to the app when the goods were counted. Only lines that come from a stock count have it. */
    bookQty?: string
  }

/** Describes goods on a document: "苹果 3箱 单价5.00". */
const lineText = (
  projectId: string,
  { prodName, qty, unit = '', price, disRate = '1', remark }: GoodsLine,
  showsPrice: boolean,
) =>
  [
    `${prodName} ${formatUpToFourDecimals(qty)}${unit}`,
    showsPrice && `单价${formatUnitPrice(projectId, price)}`,
    Number(disRate) !== 1 && `折扣${disRate}`,
    remark,
  ]
    .filter(Boolean)
    .join(' ')

/** Fields from which the amount of a line is calculated. */
export const amountFactorNames = ['qty', 'price', 'disRate']

/** Settings for `useForm`: if two people change a document's goods, the lines are merged by `prodId`. */
export const goodsLineMergeSettings = (projectId: string, showsPrice: () => boolean) => ({
  entries: { itemList: 'prodId' },
  together: [amountFactorNames],
  entryText: (line: GoodsLine) => lineText(projectId, line, showsPrice()),
})

/** Returns a line's unit price and amount. The line's discount counts only if `hasDiscount` is set. */
export function priceAndAmount({ price, qty, disRate = '1' }: GoodsLine, hasDiscount = false) {
  if (!hasDiscount) return { price, amt: lineAmount(decimalOrZero(price), decimalOrZero(qty)) }
  return priceLine({ qty: decimalOrZero(qty), stdPrice: decimalOrZero(price), disRate: decimalOrZero(disRate) })
}

/** Returns a message if a service's number of uses isn't whole. */
export const serviceQuantityFault = ({ prodName, qty }: GoodsLine) =>
  decimalOrZero(qty).includes('.') ? `“${prodName}”的次数必须是整数` : undefined

/** Returns the price of goods for customers of a level: the level's own, or else the list price. */
export const priceForLevel = (goods: PickableGoods, levelId?: string) =>
  (levelId && goods[`${levelId}_price`]) || goods.stdPrice

/** Returns the rights that members need to add, change, delete or pin goods. They differ between the app's products. */
export const requiredGoodsRights = (projectId: string) => goodsRights[projectId as ProductIdIn<'goods'>]
