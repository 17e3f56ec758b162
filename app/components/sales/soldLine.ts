import type { RecordLine } from '@/app/components/records/recordLine'
import { formatMoney, formatQuantity } from '@/rules/numbers'

interface Line {
  prodName: string
  prodSpec: string
  unit: string
  imgFileUrl: string
  qty: string
  price: string
  amt: string
  /** Quantity that has been shipped: all or nothing. */
  sdQty: string | 0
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
  note: [prodSpec, sdQty && '已发货'].filter(Boolean).join(' · '),
  end: `¥${formatMoney(amt)}`,
})
