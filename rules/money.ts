/**
 * Money is text with two decimals ("1234.50") between phone and server and `numeric` in the database.
 * It is reckoned in whole fen, never in binary fractions.
 */
export type Money = string

const largestWholeDigits = 14

/** What a person typed as money, or undefined when it is none. */
export function parseMoney(typed: string): Money | undefined {
  const text = typed.normalize('NFKC').replace(/\s/g, '')
  const match = text.match(/^([+-]?)(?=\.?\d)(\d{1,3}(?:,\d{3})+|\d*)(?:\.(\d{0,2}))?$/)
  if (!match) return undefined
  const [, sign, grouped, decimals = ''] = match
  const whole = grouped.replaceAll(',', '').replace(/^0+/, '')
  if (whole.length > largestWholeDigits) return undefined
  const fen = BigInt(whole + decimals.padEnd(2, '0'))
  return fromFen(sign === '-' ? -fen : fen)
}

export function addMoney(left: Money, right: Money) {
  return fromFen(toFen(left) + toFen(right))
}

export function subtractMoney(left: Money, right: Money) {
  return fromFen(toFen(left) - toFen(right))
}

export function negateMoney(money: Money) {
  return fromFen(-toFen(money))
}

export function sumMoney(amounts: Money[]) {
  return fromFen(amounts.reduce((sum, money) => sum + toFen(money), 0n))
}

/** Below, at or above zero, as sort() wants it. */
export function compareMoney(left: Money, right: Money) {
  const difference = toFen(left) - toFen(right)
  return difference > 0n ? 1 : difference < 0n ? -1 : 0
}

function toFen(money: Money) {
  const match = money.match(/^(-?\d+)(?:\.(\d{1,2}))?$/)
  if (!match) throw new Error(`Not an amount of money: "${money}"`)
  return BigInt(match[1] + (match[2] ?? '').padEnd(2, '0'))
}

function fromFen(fen: bigint): Money {
  const digits = (fen < 0n ? -fen : fen).toString().padStart(3, '0')
  return `${fen < 0n ? '-' : ''}${digits.slice(0, -2)}.${digits.slice(-2)}`
}
