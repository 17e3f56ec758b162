/*
 * Checks both sides of the limit of ten: ten rows return unchanged, while for twelve the total
 * 79.20 less the first ten, 76.00, leaves 3.20.
 */
import { expect, test } from 'vitest'
import { topTenAndOthers } from './cash'

test('categories beyond the tenth are added up as one', () => {
  const rows = Array.from({ length: 12 }, (_, index) => ({ typeName: `${index + 1}`, amount: `${12 - index}.10` }))
  expect(topTenAndOthers(rows.slice(0, 10), '76.00')).toEqual(rows.slice(0, 10))
  // "其他" is the sum of the last two: 2.10 + 1.10.
  expect(topTenAndOthers(rows, '79.20')).toEqual([...rows.slice(0, 10), { typeName: '其他', amount: '3.20' }])
})
