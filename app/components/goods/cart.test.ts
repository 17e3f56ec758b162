/*
 * Checks that a cart works on copies of a document's lines, and how typed quantities are cleaned
 * or rejected. The carts are real ones, with no mocks.
 */
import { expect, test } from 'vitest'
import { quantityFault, useCart } from './cart'

const line = (prodId: string, qty: string) => ({ prodId, qty, price: '1,234.5', remark: '' })
const milk = { prodId: 'milk', price: '', remark: '' }

test('a cart leaves the document unchanged, and returns no lines with a quantity of 0', () => {
  const ofDocument = [line('flour', '1,200'), line('sugar', '0.5')]
  const cart = useCart(ofDocument, 2)
  for (let tap = 0; tap < 3; tap++) cart.addOne(milk)
  cart.addOne(ofDocument[0]!)
  cart.takeOne(cart.find('sugar')!)
  // Flour goes from 1,200 to 1201, milk was added three times, and sugar stops at 0 instead of
  // falling to -0.5: 1201 + 3 + 0 = 1204.
  expect(cart.total).toBe('1204')
  // Sugar still has its line here; only `takeOver` leaves it out.
  expect(cart.lines).toHaveLength(3)
  expect(cart.takeOver().map(({ prodId, qty }) => [prodId, qty])).toEqual([
    ['flour', '1201'],
    ['milk', '3'],
  ])
  expect(ofDocument).toEqual([line('flour', '1,200'), line('sugar', '0.5')])
})

// Rounding comes before the check for 0: with 4 decimals, 0.00004 becomes 0, so its line is
// dropped and `qty` is undefined.
test.each([
  ['1.235', 2, '1.24'],
  ['2.00004', 4, '2'],
  ['2.5', 4, '2.5'],
  ['-2', 4, '-2'],
  ['0.00004', 4, undefined],
  ['abc', 4, undefined],
  ['', 2, undefined],
])('a quantity typed as "%s" with %i decimals becomes %s', (typed, decimals, qty) => {
  expect(useCart([line('flour', typed)], decimals).takeOver()[0]?.qty).toBe(qty)
})

test.each([
  ['1..5', '请输入数字'],
  ['1,2345', '请输入数字'],
  ['12 箱', '请输入数字'],
  ['0.001', '最多2位小数'],
  ['0.356901234567892', '最多2位小数'],
  ['0.350', undefined],
  ['1234567890123', '整数部分最多12位'],
  ['１２', undefined],
  ['0', undefined],
  [' ', undefined],
])('a quantity typed as "%s" gets the message %s', (typed, fault) => expect(quantityFault(typed, 2)).toBe(fault))
