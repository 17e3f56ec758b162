import { expect, test } from 'vitest'
import { findRenamings } from './definedFields'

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
