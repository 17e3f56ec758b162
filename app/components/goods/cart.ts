import { computed, reactive } from 'vue'
import { add, compare, parseDecimal, round, sum, tooLong, type Decimal } from '@/rules/decimals'

/** Goods with how many of them, what each costs and what is to be said of them. */
export interface CartLine {
  prodId: string
  /** As it was typed, until the cart is taken over. */
  qty: string
  price: string
  remark: string
}

/** What is no number counts as none. */
export const readNumber = (typed: string | number): Decimal => parseDecimal(typed) ?? '0'

/** Returns why a typed quantity can't be taken: it is no number, or too small to be kept. An empty one means none. */
export function quantityFault(typed: string, decimals = 4) {
  if (!/\S/.test(typed)) return undefined
  const qty = parseDecimal(typed, decimals)
  if (qty && qty !== '0') return undefined
  return tooLong(typed, undefined, decimals) ?? (qty ? undefined : '请输入数字')
}

/**
 * The goods that a person puts together for a document. It works on copies: whoever goes back without taking it over
 * leaves the document as it was.
 */
export function useCart<Line extends CartLine>(first: readonly Line[], decimals: number) {
  const lines = reactive(first.map((line) => ({ ...line }))) as Line[]
  const find = (prodId: string) => lines.find((line) => line.prodId === prodId)

  return reactive({
    lines,
    total: computed(() => sum(lines.map(({ qty }) => readNumber(qty)))),
    find,
    faultOf: ({ qty }: Pick<Line, 'qty'>) => quantityFault(qty, decimals),
    /** One more of these goods. */
    addOne(goods: Omit<Line, 'qty'>) {
      const line = find(goods.prodId)
      if (line) line.qty = add(readNumber(line.qty), '1')
      else lines.push({ ...goods, qty: '1' } as Line)
    },
    /** One less, down to none; the line stays, for whoever changes their mind. */
    takeOne(line: Line) {
      const qty = readNumber(line.qty)
      line.qty = compare(qty, '1') <= 0 ? '0' : add(qty, '-1')
    },
    /** Puts a line in the place of the one with the same goods. */
    put(line: Line) {
      const index = lines.findIndex(({ prodId }) => prodId === line.prodId)
      lines.splice(index < 0 ? lines.length : index, 1, { ...line })
    },
    clear: () => lines.splice(0),
    /** What the document gets: every line of which there is something. */
    takeOver: () =>
      lines
        .map((line) => ({ ...line, qty: add(round(readNumber(line.qty), decimals), '0') }))
        .filter(({ qty }) => qty !== '0'),
  })
}
