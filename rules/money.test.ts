/*
 * Checks that typed amounts become exact text with two decimals or undefined, and that such texts
 * are added and sorted by value.
 */
import { expect, test } from 'vitest'
import { compareMoney, parseMoney, sumMoney } from './money'

test.each([
  ['1,234.50', '1234.50'],
  ['１，２３４．５', '1234.50'],
  [' 1 234 ', '1234.00'],
  ['.5', '0.50'],
  ['5.', '5.00'],
  ['-0.05', '-0.05'],
  ['-0', '0.00'],
  ['007', '7.00'],
  ['99999999999999.99', '99999999999999.99'],
  ['', undefined],
  ['.', undefined],
  ['-', undefined],
  ['abc', undefined],
  ['1.2.3', undefined],
  ['1e3', undefined],
  ['1.234', undefined],
  ['1,5', undefined],
  ['100000000000000', undefined],
])('typed "%s" is %s', (typed, money) => expect(parseMoney(typed)).toBe(money))

test('sums are exact to the fen, also for large amounts and below zero', () => {
  expect(sumMoney(['0.10', '0.20'])).toBe('0.30')
  // The sum has fifteen whole digits: the limit of fourteen holds for typed amounts, not for sums.
  expect(sumMoney(['99999999999999.99', '0.01'])).toBe('100000000000000.00')
  expect(sumMoney(['0.01', '-0.06'])).toBe('-0.05')
  expect(sumMoney([])).toBe('0.00')
  expect(sumMoney(['1.10', '2', '-0.5'])).toBe('2.60')
  // Sums take plain decimal text, so an amount typed with commas has to go through parseMoney
  // first.
  expect(() => sumMoney(['1,000.00', '1.00'])).toThrow()
})

test('amounts sort by value, not as text', () => {
  // As text, "10.00" would come before "9.00".
  expect(['10.00', '-3.00', '9.00', '-20.00'].sort(compareMoney)).toEqual(['-20.00', '-3.00', '9.00', '10.00'])
})
