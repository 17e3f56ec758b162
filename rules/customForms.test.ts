/*
 * Tests fields whose `fieldData` is a formula naming other fields by their `fieldName`.
 * `withFormulas` takes values by field id and returns results the same way, as text;
 * `isSoundFormula` judges one formula against the whole list of fields.
 */
import { expect, test } from 'vitest'
import { isSoundFormula, withFormulas } from './customForms'

const number = (fieldId: string, fieldName: string) => ({ fieldId, fieldName, fieldType: '数字框' })
const formula = (fieldId: string, fieldName: string, fieldData: string) => ({
  ...{ fieldId, fieldName, fieldData },
  fieldType: '公式框',
})

// As a binary fraction, 1.005 is slightly below its decimal value and would round to 1.00.
test.each([
  ['a product', '单价*数量', { price: '2.5', qty: '3' }, '7.5'],
  ['a halfpenny, which is rounded up', '单价*数量', { price: '1.005', qty: '1' }, '1.01'],
  ['a negative value', '单价-数量', { price: '-5', qty: '100' }, '-105'],
  ['an empty field to divide by', '单价/数量', { price: '2.5' }, '0'],
  ['a field that was removed', '单价*折扣', { price: '2.5', qty: '1' }, '0'],
  ['no numbers yet', '单价*数量', {}, ''],
])('a formula with %s', (_, text, values, expected) => {
  const fields = [number('price', '单价'), number('qty', '数量'), formula('sum', '金额', text)]
  expect(withFormulas(fields, values).sum).toBe(expected)
})

test('formulas may stand before those that they name', () => {
  // 合计 needs 金额, which stands after it: 3 × 2 is 6, then 6 + 10 is 16.
  const fields = [formula('total', '合计', '金额+10'), formula('sum', '金额', '单价*2'), number('price', '单价')]
  expect(withFormulas(fields, { price: '3' })).toMatchObject({ total: '16', sum: '6' })
})

test.each([
  ['单价*2', true],
  ['单价*单价', false],
  ['价+单价', true],
  ['折扣*2', false],
  ['', false],
])('the formula "%s" is sound: %s', (text, expected) => {
  // The order matters: 单价 stands before 价, which its name contains. The last test swaps them and
  // expects a refusal.
  const fields = [number('price', '单价'), number('other', '价'), formula('sum', '金额', text)]
  expect(isSoundFormula(fields, fields[2]!)).toBe(expected)
})

test('a name inside that of a later field is too easily taken for it', () => {
  const fields = [number('other', '价'), number('price', '单价'), formula('sum', '金额', '单价*2')]
  expect(isSoundFormula(fields, fields[2]!)).toBe(false)
})
