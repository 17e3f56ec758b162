import { computed, reactive } from 'vue'
import { add, compare, parseDecimal, round, sum, tooLongMessage, type Decimal } from '@/rules/decimals'

/** Goods in a cart, with their quantity, price and remark. */
export interface CartLine {
  prodId: string
  /** Quantity as typed; `takeOver` turns it into a number. */
  qty: string
  price: string
  remark: string
}

/** Parses a typed number. Returns "0" if it isn't one. */
export const decimalOrZero = (typed: string | number): Decimal => parseDecimal(typed) ?? '0'

/**
 * Returns what is wrong with a typed quantity: it is no number, too large, or has too many decimals. An empty text is
 * valid and means 0.
 */
export function quantityFault(typed: string, decimals = 4) {
  if (!/\S/.test(typed)) return undefined
  return tooLongMessage(typed, undefined, decimals) ?? (parseDecimal(typed) ? undefined : '请输入数字')
}

/**
 * A cart for the lines of a document. It works on copies, so that the document changes only when the person confirms.
 */
export function useCart<Line extends CartLine>(initialLines: readonly Line[], decimals: number) {
  const lines = reactive(initialLines.map((line) => ({ ...line }))) as Line[]
  const find = (prodId: string) => lines.find((line) => line.prodId === prodId)

  return reactive({
    lines,
    total: computed(() => sum(lines.map(({ qty }) => decimalOrZero(qty)))),
    find,
    faultOf: ({ qty }: Pick<Line, 'qty'>) => quantityFault(qty, decimals),
    /** Adds one piece of these goods. */
    addOne(goods: Omit<Line, 'qty'>) {
      const line = find(goods.prodId)
      if (line) line.qty = add(decimalOrZero(line.qty), '1')
      else lines.push({ ...goods, qty: '1' } as Line)
    },
    /** Removes one piece. A line with none left stays in the cart, in case the person changes their mind. */
    takeOne(line: Line) {
      const qty = decimalOrZero(line.qty)
      line.qty = compare(qty, '1') <= 0 ? '0' : add(qty, '-1')
    },
    /** Puts a line into the cart. It replaces the line with the same goods, if there is one. */
    put(line: Line) {
      const index = lines.findIndex(({ prodId }) => prodId === line.prodId)
      lines.splice(index < 0 ? lines.length : index, 1, { ...line })
    },
    clear: () => lines.splice(0),
    /** Returns the lines for the document, without those whose quantity is 0. */
    takeOver: () =>
      lines
        .map((line) => ({ ...line, qty: add(round(decimalOrZero(line.qty), decimals), '0') }))
        .filter(({ qty }) => qty !== '0'),
  })
}
