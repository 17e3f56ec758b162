/*
 * Checks how numbers and typed texts are rounded as decimals, then shown with commas or read as
 * numbers, and what replaces missing or unreadable values.
 */
import { expect, test } from 'vitest'
import {
  formatMoney,
  toFixedDecimals,
  formatFourDecimals,
  formatQuantity,
  formatUpToFourDecimals,
  numberOrZero,
} from './numbers'

// 1.005 is rounded from its text, not from its slightly smaller binary value, and so gives 1.01.
// Numbers from 1e10 on aren't cut to fifteen digits, because 12345678901234.56 has sixteen and
// would lose its last.
test.each([
  [2.345, '2.35'],
  [1.005, '1.01'],
  [0.075 * 3, '0.23'],
  [-2.345, '-2.35'],
  [-0.001, '0.00'],
  [999.995, '1,000.00'],
  ['1,234.5', '1,234.50'],
  ['98765432109876543210.125', '98,765,432,109,876,543,210.13'],
  [12345678901234.56, '12,345,678,901,234.56'],
  [1e21, '1,000,000,000,000,000,000,000.00'],
  [1e-7, '0.00'],
  ['.5', '0.50'],
  ['-￥１２.５', '-12.50'],
  ['−1,234.5', '-1,234.50'],
  ['', '0.00'],
  ['abc', '0.00'],
  [null, '0.00'],
  [undefined, '—'],
  [NaN, '0.00'],
])('money %s shows %s', (value, shown) => expect(formatMoney(value)).toBe(shown))

// Zeros are dropped only at the end of the decimals: "100.00" loses ".00" and stays 100.
test.each([
  [1234, '1,234'],
  [1234.5, '1,234.5'],
  [1234.56, '1,234.56'],
  [0.1, '0.1'],
  [100, '100'],
  [0, '0'],
  [0.001, '0'],
])('quantity %s shows %s', (value, shown) => expect(formatQuantity(value)).toBe(shown))

test.each([
  [0.0045, '0.0045'],
  ['2.00010', '2.0001'],
  [1200, '1,200'],
  [0.00004, '0'],
])('stock of %s shows %s', (value, shown) => expect(formatUpToFourDecimals(value)).toBe(shown))

test('formatFourDecimals shows four decimals, formatNumber as many as requested', () => {
  expect(formatFourDecimals('1234.56785')).toBe('1,234.5679')
  expect(toFixedDecimals(1234.5, 0)).toBe('1235')
  expect(toFixedDecimals(1234.5, 2)).toBe('1234.50')
})

// Text that can't be parsed and numbers that aren't finite both become 0.
test.each([
  ['1,234.50', 1234.5],
  ['-3', -3],
  ['¥12.5', 12.5],
  ['none', 0],
  [null, 0],
  [Infinity, 0],
  [0.1, 0.1],
])('%s reads as %s', (text, number) => expect(numberOrZero(text)).toBe(number))
