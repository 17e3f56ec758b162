import { parseDecimal, round } from './decimals'

/**
 * A number, its text, or none. The format functions show "—" for `undefined`, a number that hasn't loaded yet, but 0
 * for `null`.
 */
export type NumberLike = string | number | null | undefined

/** Shown for `undefined`, a number that hasn't loaded yet. */
const unknown = '—'

export function numberOrZero(value: NumberLike) {
  return typeof value === 'number' ? (Number.isFinite(value) ? value : 0) : Number(decimalText(value))
}

/** Two decimals with thousands commas: 1,234.50 */
export function formatMoney(value: NumberLike) {
  return value === undefined ? unknown : groupThousands(toFixedDecimals(value, 2))
}

/** Four decimals with thousands commas: 1,234.5000 */
export function formatFourDecimals(value: NumberLike) {
  return value === undefined ? unknown : groupThousands(toFixedDecimals(value, 4))
}

/** At most two decimals, without trailing zeros: 1,234 or 1,234.5 */
export const formatQuantity = (value: NumberLike) => withoutZeros(formatMoney(value))

/** At most four decimals, like stock in the database, with thousands commas: 1,234.0045 */
export const formatUpToFourDecimals = (value: NumberLike) => withoutZeros(formatFourDecimals(value))

const withoutZeros = (text: string) => text.replace(/\.?0+$/, '')

/** Fixed decimals without commas. Halves round away from zero, as PostgreSQL's numeric does. */
export const toFixedDecimals = (value: NumberLike, decimals: number) => round(decimalText(value), decimals)

function decimalText(value: NumberLike) {
  if (typeof value !== 'number') return parseDecimal(value ?? '', 20, 40) ?? '0'
  if (!Number.isFinite(value)) return '0'
  // Rounding errors are removed by keeping fifteen digits: 0.075 * 3 is 0.22499999999999998, and becomes 0.225.
  const meant = Math.abs(value) < 1e10 ? Number(value.toPrecision(15)) : value
  const text = String(meant)
  if (!text.includes('e')) return text
  return Math.abs(meant) < 1 ? meant.toFixed(20) : BigInt(meant).toString()
}

function groupThousands(text: string) {
  const [whole, fraction] = text.split('.')
  return whole.replace(/\B(?=(\d{3})+$)/g, ',') + '.' + fraction
}
