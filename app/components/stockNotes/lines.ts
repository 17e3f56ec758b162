/*
 * Turns a line of goods into the texts of a record line.
 */
import type { RecordLine } from '@/app/components/records/recordLine'
import { formatUnitPrice } from '@/rules/goods'
import { formatMoney, formatUpToFourDecimals } from '@/rules/numbers'

interface Line {
  prodName: string
  prodSpec?: string
  unit?: string
  imgFileUrl?: string
  qty: string
  price?: string
  amount?: string
  remark?: string
}

/** Returns a line of goods for `RecordLines`: with price and amount, or only with the quantity. */
export function goodsToRecordLine(
  projectId: string,
  { prodName, prodSpec, unit = '', imgFileUrl, qty, price, amount, remark }: Line,
  showsPrice: boolean,
): RecordLine {
  // `unit` defaults to an empty text, as "undefined" would otherwise follow the number.
  const quantity = formatUpToFourDecimals(qty) + unit
  // With prices, the quantity moves into `text` and `end` holds the amount. Without them, `end` is
  // the quantity, such as "3箱", and `text` stays unset.
  return {
    name: prodName,
    picture: imgFileUrl,
    note: [prodSpec, remark].filter(Boolean).join(' '),
    ...(showsPrice
      ? { text: `数量:${quantity} 单价:${formatUnitPrice(projectId, price)}`, end: `¥${formatMoney(amount)}` }
      : { end: quantity }),
  }
}
