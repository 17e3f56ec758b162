/*
 * Tests pairing the names of two list versions, and showing stored dates.
 */
import { expect, test } from 'vitest'
import { findRenamings, shownValue } from './definedFields'

// Names pair up only after the same common name: 待办 behind 已做 can't replace 新, which stood before
// it. Mere reordering renames nothing.
test.each([
  ['新,已做', '待办,已做', '新→待办'],
  ['新,在做,已做', '待办,在办,已做,取消', '新→待办 在做→在办'],
  ['新,已做', '已做,待办', ''],
  ['新,在做,已做', '待办,已做', ''],
  ['新,已做', '已做,新', ''],
])('from %s to %s, renamed: %s', (former, names, renamed) => {
  const found = findRenamings(former.split(','), names.split(','))
  expect(found.map((renaming) => renaming.join('→')).join(' ')).toBe(renamed)
})

test.each([
  ['2027-01-02', '2027-01-02 00:00'],
  ['2027-01-02 15:30', '2027-01-02 15:30'],
  ['下午3点', '下午3点'],
  ['', ''],
])('a field for a date and time shows “%s” as “%s”', (stored, shown) => {
  expect(shownValue({ fieldType: '日期时间框' }, stored)).toBe(shown)
})
