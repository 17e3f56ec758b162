/*
 * Checks how typed phone numbers are tidied, and that a search finds a text however the two are
 * spaced or hyphenated.
 */
import { expect, test } from 'vitest'
import { parsePhone, searchable, searchTerms } from './phones'

test.each([
  ['138 0013 8000', '13800138000'],
  [' 138-0013-8000\n', '13800138000'],
  ['+86 138‑0013‑8000', '13800138000'],
  ['008613800138000', '13800138000'],
  ['\u202d(+86)13800138000\u202c', '13800138000'],
  ['１３８　００１３　８０００', '13800138000'],
  ['0571-88001122-801', '0571-88001122-801'],
  ['０５７１-88001122 转 801\u200b', '0571-88001122 转 801'],
  ['13800138000 13900139000', '13800138000 13900139000'],
  // A foreign number.
  ['+1 800 123 4567', '+1 800 123 4567'],
  ['', ''],
])('%j is read as %s', (typed, number) => expect(parsePhone(typed)).toBe(number))

// A lone "-" must not find 057188880001, so it can't be reduced to an empty term, which `includes`
// would find in every text.
test.each([
  ['A4 复印纸', 'A4复印纸', true],
  ['A4复印纸', 'A4　复印-纸', true],
  ['0571-88880001', '057188880001', true],
  ['0571-88880001', '-', true],
  ['057188880001', '-', false],
  ['A4 复印纸', ' ', true],
  ['A4 复印纸', 'A3', false],
])('whether “%s” is found as “%s”: %s', (text, typed, isFound) =>
  expect(searchTerms(typed.toLowerCase()).some((term) => searchable(text).includes(term))).toBe(isFound),
)
