/*
 * Checks how a form's formulas are calculated, validated and kept from revealing private numbers.
 * Fields are built in memory and values are strings with field ids as keys, as in a record. The
 * order of the fields matters in several tests, because it decides which formula is calculated or
 * reported first.
 */
import { expect, test } from 'vitest'
import {
  isValidFormula,
  problemWithFields,
  resultsOfAddedFormulas,
  revealingFormulas,
  withFormulas,
  withFormulasForViewer,
  type FormField,
} from './form'

const number = (fieldId: string, fieldName: string) => ({ fieldId, fieldName, fieldType: '数字框' })
const formula = (fieldId: string, fieldName: string, fieldData: string) => ({
  ...{ fieldId, fieldName, fieldData },
  fieldType: '公式框',
})

// Division by the empty field gives Infinity and a removed name gives NaN; both end as "0".
// Without any filled number, nothing is calculated and the result stays empty.
test.each([
  ['a product', '单价*数量', { price: '2.5', qty: '3' }, '7.5'],
  ['half a cent, which is rounded up', '单价*数量', { price: '1.005', qty: '1' }, '1.01'],
  ['a negative value', '单价-数量', { price: '-5', qty: '100' }, '-105'],
  ['an empty field to divide by', '单价/数量', { price: '2.5' }, '0'],
  ['a field that was removed', '单价*折扣', { price: '2.5', qty: '1' }, '0'],
  ['no numbers yet', '单价*数量', {}, ''],
])('a formula with %s', (_, text, values, expected) => {
  const fields = [number('price', '单价'), number('qty', '数量'), formula('sum', '金额', text)]
  expect(withFormulas(fields, values).sum).toBe(expected)
})

test('a formula may use the result of another one further down', () => {
  const fields = [formula('total', '合计', '金额+10'), formula('sum', '金额', '单价*2'), number('price', '单价')]
  expect(withFormulas(fields, { price: '3' })).toMatchObject({ total: '16', sum: '6' })
})

// In the first row, 原价 counts as the saved 100, not as 3*5, so 合计 is 6+100. In the second, the
// typed 7 stands in for 金额 and is not returned as a result.
test.each([
  ['the result of an older formula', { price: '3', old: '100' }, { total: '106', sum: '6' }],
  ['a number typed before its field became a formula', { price: '3', sum: '7' }, { total: '7' }],
  ['no numbers', { name: '蛋糕' }, {}],
])('added formulas respect what a record has already: %s', (_, saved, expected) => {
  const added = [formula('total', '合计', '金额+原价'), formula('sum', '金额', '单价*2')]
  const fields = [...added, number('price', '单价'), formula('old', '原价', '单价*5')]
  expect(resultsOfAddedFormulas(fields, ['total', 'sum'], saved)).toEqual(expected)
})

test('a formula with a hidden number keeps its stored result until another of its numbers changes', () => {
  const fields = [number('qty', '数量'), number('price', '单价'), formula('sum', '金额', '数量*单价')]
  const more = [...fields, formula('double', '双倍', '数量*2'), formula('total', '合计', '金额+1')]
  const told = { qty: '3', sum: '30', double: '6', total: '31' }
  expect(withFormulasForViewer(more, { qty: '3', price: '' }, told)).toMatchObject(told)
  // 合计 is emptied too, since it needs the hidden 单价 through 金额; 双倍 needs only 数量 and is
  // recalculated.
  expect(withFormulasForViewer(more, { qty: '4' }, told)).toEqual({ qty: '4', sum: '', double: '8', total: '' })
})

test.each([
  ['单价*2', true],
  ['单价*单价', false],
  ['价+单价', true],
  ['折扣*2', false],
  ['', false],
])('the formula "%s" is valid: %s', (text, expected) => {
  const fields = [number('price', '单价'), number('other', '价'), formula('sum', '金额', text)]
  expect(isValidFormula(fields, fields[2]!)).toBe(expected)
})

// The parser prefers the longest name, but validation replaces names in field order: 价 goes first
// and leaves "单1*2", which is malformed.
test('a formula can’t use a field whose name contains that of an earlier field', () => {
  const fields = [number('other', '价'), number('price', '单价'), formula('sum', '金额', '单价*2')]
  expect(isValidFormula(fields, fields[2]!)).toBe(false)
})

// The first formula calculates all others by recursion. Each leaves the set of pending formulas
// before it is parsed, so the loop doesn't reach it again.
test('even in the longest possible chain, each formula is parsed only once', () => {
  const last = 98
  const formulas = Array.from({ length: last + 1 }, (_, n) =>
    formula(`f${n}`, `第${n}项`, (n < last ? `第${n + 1}项` : '单价') + '*1'.repeat(2490)),
  )
  expect(withFormulas([...formulas, number('price', '单价')], { price: '3' }).f0).toBe('3')
})

test.each([
  ['甲', '乙+1', '甲+1'],
  ['甲', '甲*2', '单价'],
  [undefined, '乙+1', '单价+1'],
])('a circular reference in %s is refused, but stored ones are still calculated', (inCircle, first, second) => {
  const fields = [formula('a', '甲', first), formula('b', '乙', second), number('price', '单价')] as FormField[]
  const problem = problemWithFields(fields)
  if (inCircle) expect(problem).toContain(`${inCircle}公式=${first}：用到了它自己的结果`)
  else expect(problem).toBeUndefined()
  // In the first row, 甲 is still unfinished when 乙 asks for it and counts as 0, so 乙 is 1 and 甲 is
  // 2.
  expect(Number(withFormulas(fields, { price: '3' }).a)).toBeGreaterThanOrEqual(0)
})

test('a public formula that reveals a private number is found, even if it uses another formula', () => {
  const secret = { ifPrivate: 'Y' as const }
  const fields = [
    { ...formula('tax', '税', '毛利*0.1'), ifPrivate: 'N' },
    { ...formula('sum', '金额', '单价*2'), ifPrivate: 'N' },
    { ...number('price', '单价'), ifPrivate: 'N' },
    { ...formula('margin', '毛利', '单价-成本'), ...secret },
    { ...number('cost', '成本'), ...secret },
  ] as FormField[]
  // 税 reaches 成本 as well, but the direct reference 毛利 is found first. 金额 uses only a public
  // number.
  expect(revealingFormulas(fields)).toEqual([{ formula: '税', told: '毛利' }])
})
