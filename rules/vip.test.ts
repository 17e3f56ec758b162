/*
 * Checks the amounts of sales, which are decimal strings, from the price of a line to what a
 * customer repays. The first test passes the results of `priceLine` on to `addUpSale`, as rounding
 * in one affects the other.
 */
import { expect, test } from 'vitest'
import { addUpSale, levelPrice, isValidRepayment, priceLine, allocate } from './vip'

test('a sale adds up its rounded lines, freight, discount and payments', () => {
  const lines = [
    priceLine({ qty: '3', stdPrice: '9.5', disRate: '0.85' }),
    priceLine({ qty: '0.333', stdPrice: '18', disRate: '1' }),
  ]
  // The unit price is rounded first: 9.50 × 0.85 = 8.075 becomes 8.08.
  expect(lines).toEqual([
    { price: '8.08', amt: '24.24' },
    { price: '18.00', amt: '5.99' },
  ])
  const paid = { freightAmt: '6', disAmt: '0.23', wxPayAmt: '0', lessChargeAmt: '20', recAmt: '20' }
  const amounts = lines.map(({ amt }) => amt)
  // 30.23 + 6 - 0.23 = 36.00 to pay; 20 + 20 paid leaves -4.00.
  expect(addUpSale(amounts, paid)).toEqual({ totalAmt: '30.23', saleAmt: '36.00', arAmt: '-4.00' })
})

test.each([
  ['10.00', ['1', '1', '1'], ['3.33', '3.34', '3.33']],
  ['36.00', ['24.24', '5.99'], ['28.87', '7.13']],
  ['6.00', ['0', '0'], ['0.00', '6.00']],
  ['0.01', ['5', '5', '5'], ['0.00', '0.01', '0.00']],
])('%s split over lines of %j is %j', (amount, lines, parts) => {
  expect(allocate(amount, lines)).toEqual(parts)
})

test.each([
  ['50', '50', true],
  ['50.01', '50', false],
  ['0', '50', false],
  ['-1', '50', false],
  ['-5', '-5', true],
  ['-6', '-5', false],
  ['1', '-5', false],
  ['1', '0', false],
])('repaying %s of a debt of %s is allowed: %s', (recAmt, arAmt, isRight) => {
  expect(isValidRepayment(recAmt, arAmt)).toBe(isRight)
})

// An own price of 0 counts as set, so the goods are free.
test('members pay their level’s own price, or the standard price less its discount', () => {
  expect([levelPrice('9.5', '0.9'), levelPrice('9.5', '0.9', '7'), levelPrice('9.5', '0.9', '0')]).toEqual([
    '8.55',
    '7.00',
    '0.00',
  ])
})
