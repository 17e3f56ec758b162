import Big from 'big.js'
import { withPlainDigits } from './phones'

/**
 * Quantities, prices and money are exact decimal text ("1234.5") between phone and server and `numeric` in the
 * database, never binary fractions. Halves round away from zero, as PostgreSQL does: 0.075 × 3 is 0.23 everywhere.
 */
export type Decimal = string

/** Longer text isn't parsed: someone could send it to keep the server busy for seconds. */
export const longestNumber = 100

const signs: Readonly<Record<string, string>> = {
  '−': '-',
  '–': '-',
  '－': '-',
  '＋': '+',
  '．': '.',
  '，': ',',
  '￥': '¥',
}
/**
 * Replaces full-width digits and signs: "−１，２３４．５" becomes "-1,234.5". Superscripts and circled digits aren't
 * replaced, so that "5²" is refused instead of read as 52.
 */
const withPlainSigns = (text: string) =>
  withPlainDigits(text)
    .replace(/\p{Zs}/gu, ' ')
    .replace(/[−–－＋．，￥]/g, (sign) => signs[sign]!)

/**
 * Parses a number such as "￥1,234.50 元" and rounds it to `decimals`, by default four. Returns undefined if it is none,
 * or has too many digits before the point.
 */
export function parseDecimal(typed: string | number, decimals = 4, maxWholeDigits = 12): Decimal | undefined {
  const sent = String(typed).trim()
  if (sent.length > longestNumber) return undefined
  const text = withPlainSigns(sent).replace(/^([+-]?) *¥ *| *元$/g, '$1')
  // "1,2345" is refused: it could mean 12,345 or 1.2345.
  const match = text.match(/^([+-]?) *(?=\.?\d)([1-9]\d{0,2}(?:(?:,\d{3})+|(?: \d{3})+)|\d*)(?:\.(\d*))?$/)
  if (!match || text.length > 40) return undefined
  const [, sign, whole, fraction] = match
  const value = new Big(`${sign === '-' ? '-' : ''}${whole.replace(/\D/g, '') || 0}.${fraction || 0}`)
  return value.abs().lt(new Big(10).pow(maxWholeDigits)) ? plain(value.round(decimals)) : undefined
}

/**
 * Returns a message with the limit if a number has too many digits, else undefined. Rounding errors of phones don't
 * count as digits: 7.199999999999999 is taken for 7.2.
 */
export function tooLongMessage(typed: string | number, maxWholeDigits = 12, maxDecimals = 4) {
  const meant = parseDecimal(typed, 10, 40)
  if (!meant) return undefined
  if (!parseDecimal(typed, 0, maxWholeDigits)) return `整数部分最多${maxWholeDigits}位`
  return meant === parseDecimal(meant, maxDecimals, 40) ? undefined : `最多${maxDecimals}位小数`
}

export const add = (left: Decimal, right: Decimal): Decimal => plain(new Big(left).plus(right))
export const subtract = (left: Decimal, right: Decimal): Decimal => plain(new Big(left).minus(right))
export const negate = (value: Decimal): Decimal => subtract('0', value)
export const multiply = (...factors: Decimal[]): Decimal =>
  plain(factors.reduce((product, factor) => product.times(factor), new Big(1)))
/** Rounds, because a quotient may have endless decimals. */
export const divide = (left: Decimal, right: Decimal, decimals: number): Decimal =>
  plain(new Big(left).div(right).round(decimals))
export const sum = (values: readonly Decimal[]): Decimal =>
  plain(values.reduce((total, value) => total.plus(value), new Big(0)))

/** Returns text with exactly this many decimals, such as "12.50". */
export const round = (value: Decimal, decimals: number): Decimal =>
  new Big(value).round(decimals).plus(0).toFixed(decimals)

/** Returns -1, 0 or 1, for `sort`. */
export const compare = (left: Decimal, right: Decimal) => new Big(left).cmp(right)

/** Converts a number to text without an exponent, trailing zeros or "-0". */
const plain = (value: Big) => value.plus(0).toFixed()
