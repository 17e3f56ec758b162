import { add, compare, divide, multiply, round, subtract, sum, type Decimal } from './decimals'
import type { Money } from './money'
import { lineAmount } from './goods'

interface Line {
  qty: Decimal
  stdPrice: Decimal
  disRate: Decimal
}

/** Returns the discounted unit price and the amount of the line. A `disRate` of 0.9 takes 10% off. */
export function priceLine({ qty, stdPrice, disRate }: Line) {
  const price = round(multiply(stdPrice, disRate), 2)
  return { price, amt: lineAmount(price, qty) }
}

/** Freight, discount and payments of a sale: its amounts besides those of the lines. */
export interface OtherSaleAmounts {
  freightAmt: Money
  disAmt: Money
  wxPayAmt: Money
  lessChargeAmt: Money
  recAmt: Money
}

/** Adds up a sale: the lines, the amount to pay, and `arAmt`, which is still owed (negative if too much was paid). */
export function addUpSale(lineAmounts: readonly Money[], otherAmounts: OtherSaleAmounts) {
  const totalAmt = sum(lineAmounts)
  const saleAmt = subtract(add(totalAmt, otherAmounts.freightAmt), otherAmounts.disAmt)
  const arAmt = subtract(saleAmt, sum([otherAmounts.wxPayAmt, otherAmounts.lessChargeAmt, otherAmounts.recAmt]))
  return { totalAmt: round(totalAmt, 2), saleAmt: round(saleAmt, 2), arAmt: round(arAmt, 2) }
}

/** The most that may be paid from a member's card, whatever its balance: what is left to pay after online payments. */
export function maxCardPayment(saleAmt: Money, wxPayAmt: Money) {
  const toPay = subtract(saleAmt, wxPayAmt)
  return round(compare(toPay, '0') < 0 ? '0' : toPay, 2)
}

/**
 * Whether a customer may repay this amount: no more than the debt. If they have paid too much, both amounts are
 * negative, and the store pays back.
 */
export const isValidRepayment = (recAmt: Money, arAmt: Money) =>
  compare(arAmt, '0') > 0
    ? compare(recAmt, '0') > 0 && compare(recAmt, arAmt) <= 0
    : compare(recAmt, '0') < 0 && compare(recAmt, arAmt) >= 0

/**
 * Price for members of a level: the one set for them or, without one, the standard price times `disRate`. A rate of 0.9
 * takes 10% off.
 */
export const levelPrice = (stdPrice: Decimal, disRate: Decimal, ownPrice?: Decimal) =>
  round(ownPrice ?? multiply(stdPrice, disRate), 2)

/**
 * Splits an amount among the lines of a sale, in proportion to `lineAmounts`. The parts add up to exactly the amount.
 */
export function allocate(amount: Money, lineAmounts: readonly Money[]): Money[] {
  const total = sum(lineAmounts)
  const isForNothing = compare(total, '0') === 0
  // Rounds running totals instead of the parts: otherwise rounding errors would add up.
  const due = lineAmounts.map((_, index) => {
    if (index === lineAmounts.length - 1) return amount
    return isForNothing ? '0' : divide(multiply(amount, sum(lineAmounts.slice(0, index + 1))), total, 2)
  })
  return due.map((upToHere, index) => round(subtract(upToHere, due[index - 1] ?? '0'), 2))
}
