import type { ProductIdIn } from '../products/families'
import type { Privilege } from '../products/types'
import { multiply, round, type Decimal } from './decimals'
import { formatMoney, formatQuantity, formatUpToFourDecimals, type NumberLike } from './numbers'

export type Direction = 'in' | 'out'

const permit = (permit: string): Privilege => ({ permit })
type Rights<Act extends string> = Record<ProductIdIn<'goods'>, Record<Act, Privilege>>

/**
 * Rights to add, edit, delete and pin goods, for each product. The right to edit goods includes their categories and
 * units.
 */
export const goodsRights: Rights<'add' | 'edit' | 'remove' | 'pin'> = {
  stock: { add: permit('prod_add'), edit: permit('prod_edit'), remove: permit('prod_del'), pin: permit('prod_edit') },
  // Members who may read the list of goods may also pin goods to its top.
  vip: { add: permit('prod_edit'), edit: permit('prod_edit'), remove: permit('prod_del'), pin: permit('prod_read') },
  lend: { add: 'supervisor', edit: 'supervisor', remove: 'supervisor', pin: 'supervisor' },
}

/**
 * Rights to read and change stock notes, for each product. Stock notes are the documents by which goods come in or
 * leave.
 */
export const stockNoteRights = (direction: Direction): Rights<'read' | 'add' | 'edit' | 'remove'> => {
  const may = (act: string) => permit(`stock${direction}_${act}`)
  return {
    stock: { read: may('read'), add: may('add'), edit: may('edit'), remove: may('del') },
    vip: { read: may('read'), add: may('edit'), edit: may('edit'), remove: may('del') },
    lend: { read: 'member', add: 'supervisor', edit: 'supervisor', remove: 'supervisor' },
  }
}

/** Reasons that people can choose for goods that come in or leave; the first is the most common. */
export const stockNoteTypes = {
  in: ['采购入库', '销售退货', '盘盈', '其他'],
  out: ['采购退货', '盘亏', '其他'],
} as const satisfies Record<Direction, readonly string[]>

/**
 * Unit price on a document: "4.20" or, in warehouses, "4.2". Cheap parts keep up to four decimals everywhere: 1000 pieces
 * for 75.00 yuan cost 0.075 each, not 0.08.
 */
export function formatUnitPrice(projectId: string, price: NumberLike) {
  const exact = formatUpToFourDecimals(price)
  const hasFractionsOfCents = exact !== formatQuantity(price)
  return projectId === 'stock' || hasFractionsOfCents ? exact : formatMoney(price)
}

/** Amount of a line of goods, calculated alike in the app and on the server. */
export const lineAmount = (price: Decimal, qty: Decimal) => round(multiply(price, qty), 2)
