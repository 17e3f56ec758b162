/*
 * Checks arithmetic, signs and field names through calculateFormula, which answers malformed text
 * with NaN.
 */
import { expect, test } from 'vitest'
import { calculateFormula } from './formula'

test.each([
  ['2+3*4', 14],
  ['(2+3)*4', 20],
  ['8-3-2', 3],
  ['8/4/2', 1],
  ['2×3÷4', 1.5],
  ['－2＊（3＋5）／4', -4],
  ['-2*3', -6],
  ['-2+5', 3],
  [' ( 1 + 2 ) * 3 ', 9],
  ['.5*2', 1],
  ['1/0', Infinity],
  ['0/0', NaN],
  ['2*-3', NaN],
  ['2--3', NaN],
  ['-(1+2)', NaN],
  ['2+', NaN],
  ['+2', NaN],
  ['1,000*2', NaN],
  ['', NaN],
  ['(1+2', NaN],
  ['1+2)', NaN],
  ['2(3)', NaN],
  ['1.2.3', NaN],
  ['单价*2', NaN],
])('%s is %s', (formula, result) => expect(calculateFormula(formula)).toBe(result))

// At each position, the longest known name competes with a number and wins ties: "1月" beats the
// digit 1, but 12 beats the name "1".
test.each([
  ['单价*数量', { 单价: 2, 数量: -3 }, -6],
  ['单价+单价', { 单价: 2 }, 4],
  ['-单价*2', { 单价: -2 }, 4],
  ['单价含税-单价', { 单价: 2, 单价含税: 5 }, 3],
  ['单价(元)*3', { '单价(元)': 2 }, 6],
  ['单价（元）×（数量＋1）', { '单价（元）': 2, 数量: 3 }, 8],
  ['1月+12', { '1月': 5, '1': 100 }, 17],
  ['2单价', { 单价: 5 }, NaN],
])('%s with %o is %s', (formula, values, result) => expect(calculateFormula(formula, values)).toBe(result))
