import { add, multiply, round, type Decimal } from './decimals'

export type Direction = 'in' | 'out'

/** Why goods come in or leave, in the store; the first is what most notes are about. */
export const noteTypes = {
  in: ['采购入库', '销售退货', '盘盈', '其他'],
  out: ['采购退货', '盘亏', '其他'],
} as const satisfies Record<Direction, readonly string[]>

/** What a line comes to, on the phone while it is typed and on the server where it counts. */
export const lineAmount = (price: Decimal, qty: Decimal, discount: Decimal = '1') =>
  round(multiply(price, qty, discount), 2)

/** How many goods a document has in all, rounded to two decimals after each line. */
export const countGoods = (lines: readonly { qty: Decimal }[]) =>
  lines.reduce((total, { qty }) => round(add(total, qty), 2), '0')
