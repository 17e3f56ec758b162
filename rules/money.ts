import { compare, parseDecimal, round, sum, type Decimal } from './decimals'

/** Exact decimal text with two decimals: "1234.50". */
export type Money = Decimal

/** Digits allowed before the decimal point. */
export const maxMoneyWholeDigits = 14

/**
 * Parses a typed amount. Returns undefined if it isn't one, or if it has a third decimal, which must be a typing error.
 */
export function parseMoney(typed: string): Money | undefined {
  const amount = parseDecimal(typed, 2, maxMoneyWholeDigits)
  if (!amount || /\.\d{3}/.test(typed.normalize('NFKC'))) return undefined
  return round(amount, 2)
}

export const sumMoney = (amounts: readonly Money[]): Money => round(sum(amounts), 2)

export const compareMoney = compare

/** Returns "" for zero, which pages leave blank. */
export const emptyIfZero = (amount: Money | '') => (Number(amount) ? amount : '')
