/*
 * Checks that blanks and hyphens make no difference to a search, but a hyphen typed alone must
 * occur in the text.
 */
import { expect, test } from 'vitest'
import { matcherOf } from './searching'

test.each([
  ['A4 复印纸', 'A4复印纸', true],
  ['A4复印纸', 'A4　复印-纸', true],
  ['0571-88880001', '057188880001', true],
  ['0571-88880001', '-', true],
  ['057188880001', '-', false],
  ['A4 复印纸', ' ', true],
  ['A4 复印纸', 'A3', false],
])('whether “%s” is found as “%s”: %s', (text, typed, isFound) => expect(matcherOf(typed)(text)).toBe(isFound))
