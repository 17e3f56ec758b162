/*
 * Checks that prices are padded to cents, except in stock or where that would lose digits.
 */
import { expect, test } from 'vitest'
import { formatUnitPrice } from './goods'

test.each([
  ['vip', '4.2', '4.20'],
  ['vip', '0.075', '0.075'],
  ['vip', '9.996', '9.996'],
  ['stock', '4.2', '4.2'],
])('a unit price in %s: %s reads %s', (projectId, price, shown) => {
  expect(formatUnitPrice(projectId, price)).toBe(shown)
})
