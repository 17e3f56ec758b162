import type { MemberOf } from '@/products/families'
import type { ObjOf } from '@/app/utils/request'
import { formatStock } from '@/rules/numbers'
import { priceLine } from '@/rules/vip'
import { goodsRights, lineAmount } from '@/rules/goods'
import { readNumber, type CartLine } from './cart'

/** Goods as lists show them. */
export type Goods = ObjOf<'/stock/prod/getList'>['list'][number]

/** Goods that can be chosen for a document; services that a member has paid for ahead say less of themselves. */
export type GoodsRow = Pick<Goods, 'prodId' | 'prodName'> &
  Partial<Goods> & {
    /** How many uses were bought, and how many are left. */
    chargeTimes?: string
    noUseTimes?: string
  }

/** Goods on a document. */
export type GoodsLine = CartLine &
  GoodsRow & {
    /** What is left of the list price, such as 0.85. Only what is sold has one. */
    disRate?: string
    /** How many of them have been shipped. */
    sdQty?: string
    /** The stock that they were counted against, where the line says what a count has found. */
    bookQty?: string
  }

/** A line in a few words. */
const lineText = ({ prodName, qty, unit = '', price, disRate = '1', remark }: GoodsLine, showsPrice: boolean) =>
  [
    `${prodName} ${formatStock(qty)}${unit}`,
    showsPrice && `单价${price}`,
    Number(disRate) !== 1 && `折扣${disRate}`,
    remark,
  ]
    .filter(Boolean)
    .join(' ')

/** What a line comes to follows from these. */
export const amountParts = ['qty', 'price', 'disRate']

/** For forms: whose lines are joined with those of somebody else, goods by goods. */
export const joinedLines = (showsPrice: () => boolean) => ({
  entries: { itemList: 'prodId' },
  together: [amountParts],
  entryText: (line: GoodsLine) => lineText(line, showsPrice()),
})

/** What one of a line's goods costs, and what all of them do. */
export function worthOf({ price, qty, disRate = '1' }: GoodsLine, hasDiscount = false) {
  if (!hasDiscount) return { price, amt: lineAmount(readNumber(price), readNumber(qty)) }
  return priceLine({ qty: readNumber(qty), stdPrice: readNumber(price), disRate: readNumber(disRate) })
}

/** What is wrong with a line of services that are used, or bought, a number of times. */
export const partOfUse = ({ prodName, qty }: GoodsLine) =>
  readNumber(qty).includes('.') ? `“${prodName}”的次数必须是整数` : undefined

/** What goods cost for members of a level. */
export const levelPrice = (goods: GoodsRow, levelId?: string) =>
  (levelId && goods[`${levelId}_price`]) || goods.stdPrice

/** Who may do what with the goods of this product. */
export const goodsRightsOf = (projectId: string) => goodsRights[projectId as MemberOf<'goods'>]
