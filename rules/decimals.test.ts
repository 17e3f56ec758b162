/*
 * Tests reading typed numbers, exact arithmetic on decimal text, and the message about too many
 * digits. Expected values are text, so a wrong trailing zero or sign fails too.
 */
import { expect, test } from 'vitest'
import { add, multiply, negate, parseDecimal, round, subtract, tooLongMessage } from './decimals'

// Spaces may group digits only in threes, as commas do. The number 1e30 is refused because its
// text has an exponent, and 1234567890123 because it has 13 whole digits.
test.each([
  ['1,234.50', '1234.5'],
  ['２．５', '2.5'],
  ['¥1,234.50 元', '1234.5'],
  ['￥107,495.60', '107495.6'],
  ['￥-5', '-5'],
  ['- ¥5', '-5'],
  ['−1,234.50', '-1234.5'],
  ['–5', '-5'],
  ['－１，２３４．５', '-1234.5'],
  ['\u202d1\u00a0234.50\u202c', '1234.5'],
  ['5²', undefined],
  ['①', undefined],
  ['88%', undefined],
  ['0,234', undefined],
  ['1 234 567.50', '1234567.5'],
  ['1,2345', undefined],
  ['￥1,2345', undefined],
  ['1200 300', undefined],
  ['1 23', undefined],
  ['1. 5', undefined],
  ['¥', undefined],
  ['5元6', undefined],
  ['2.34567', '2.3457'],
  ['-0.00001', '0'],
  [0.1 + 0.2, '0.3'],
  ['1e3', undefined],
  [1e30, undefined],
  [NaN, undefined],
  ['1234567890123', undefined],
  ['9'.repeat(100_000), undefined],
  ['', undefined],
])('typed %s is %s', (typed, value) => expect(parseDecimal(typed)).toBe(value))

// 0.075 × 3 is 0.225, a half that rounds away from zero in both directions. -0.001 rounds to zero
// and must lose its sign.
test.each([
  [['0.075', '3'], '0.23'],
  [['3', '35.5', '0.95'], '101.18'],
  [['-0.075', '3'], '-0.23'],
  [['0.001', '-1'], '0.00'],
  [['12345678.1234', '99999.9999'], '1234567811105.43'],
])('the product of %s, rounded to two decimals, is %s', (factors, amount) =>
  expect(round(multiply(...factors), 2)).toBe(amount),
)

test('sums and differences are exact, and zero is never "-0"', () => {
  expect(subtract(add('0.1', '0.2'), '0.3')).toBe('0')
  expect(negate('0')).toBe('0')
})

// 8.2 - 1 yields 7.199999999999999, which counts as 7.2. Text that is no number gets no message
// here.
test.each([
  ['12345678901234', '整数部分最多12位'],
  ['123456789012', undefined],
  ['2.34567', '最多4位小数'],
  ['0.00001', '最多4位小数'],
  ['2.345600', undefined],
  [8.2 - 1, undefined],
  ['很多', undefined],
])('the message about too many digits in %s is %s', (typed, limit) => expect(tooLongMessage(typed)).toBe(limit))
