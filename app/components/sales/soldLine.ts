import type { RecordLine } from '@/app/components/records/RecordLines.vue'
import { compare } from '@/rules/decimals'
import { formatMoney, formatQuantity } from '@/rules/numbers'

interface Line {
  prodName: string
  prodSpec: string
  unit: string
  imgFileUrl: string
  qty: string
  price: string
  amt: string
  /** Quantity that has been shipped. */
  sdQty: string
}

/** Returns a line of a sale for `RecordLines`. */
export const soldToRecordLine = ({
  prodName,
  prodSpec,
  unit,
  imgFileUrl,
  qty,
  price,
  amt,
  sdQty,
}: Line): RecordLine => ({
  name: prodName,
  picture: imgFileUrl,
  text: `数量:${formatQuantity(qty)}${unit} 单价:${formatMoney(price)}`,
  note: [prodSpec, compare(qty, sdQty) === 0 && '已发货'].filter(Boolean).join(' · '),
  end: `¥${formatMoney(amt)}`,
})
