import { add, compare, divide, multiply, round, subtract, sum, type Decimal } from './decimals'
import type { Money } from './money'
import { lineAmount } from './goods'

interface Line {
  qty: Decimal
  stdPrice: Decimal
  disRate: Decimal
}

/** What one costs after the discount, and what all of them do. */
export function priceLine({ qty, stdPrice, disRate }: Line) {
  const price = round(multiply(stdPrice, disRate), 2)
  return { price, amt: lineAmount(price, qty) }
}

export interface SaleMoney {
  freightAmt: Money
  disAmt: Money
  wxPayAmt: Money
  lessChargeAmt: Money
  recAmt: Money
}

/** What lines of these amounts come to, and what of it is still owed: below zero when too much was paid. */
export function addUpSale(lineAmounts: readonly Money[], paid: SaleMoney) {
  const totalAmt = sum(lineAmounts)
  const saleAmt = subtract(add(totalAmt, paid.freightAmt), paid.disAmt)
  const arAmt = subtract(saleAmt, sum([paid.wxPayAmt, paid.lessChargeAmt, paid.recAmt]))
  return { totalAmt: round(totalAmt, 2), saleAmt: round(saleAmt, 2), arAmt: round(arAmt, 2) }
}

/** The most that a member's card may pay, whatever is on it: never more than there is to pay. */
export function maxFromCard(saleAmt: Money, wxPayAmt: Money) {
  const toPay = subtract(saleAmt, wxPayAmt)
  return round(compare(toPay, '0') < 0 ? '0' : toPay, 2)
}

/** Whether so much may be paid back: up to the debt or, when too much was paid, up to what is to be returned. */
export const mayRepay = (recAmt: Money, arAmt: Money) =>
  compare(arAmt, '0') > 0
    ? compare(recAmt, '0') > 0 && compare(recAmt, arAmt) <= 0
    : compare(recAmt, '0') < 0 && compare(recAmt, arAmt) >= 0

/**
 * What members of a level pay for goods: the price set for them or, without one, their level's part of the standard
 * price. Nothing is sold for nothing because a price is missing.
 */
export const levelPrice = (stdPrice: Decimal, disRate: Decimal, ownPrice?: Decimal) =>
  round(ownPrice ?? multiply(stdPrice, disRate), 2)

/** Shares an amount out in proportion to the lines, so that the parts add up to it again to the cent. */
export function allocate(amount: Money, lineAmounts: readonly Money[]): Money[] {
  const total = sum(lineAmounts)
  const isForNothing = compare(total, '0') === 0
  // Each line gets what is due up to it, less what was given before: roundings never pile up.
  const due = lineAmounts.map((_, index) => {
    if (index === lineAmounts.length - 1) return amount
    return isForNothing ? '0' : divide(multiply(amount, sum(lineAmounts.slice(0, index + 1))), total, 2)
  })
  return due.map((upToHere, index) => round(subtract(upToHere, due[index - 1] ?? '0'), 2))
}
