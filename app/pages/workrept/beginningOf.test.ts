/*
 * Tests a limit of four UTF-16 units: 😀 takes two, so "今天好😀" would need five.
 */
import { expect, test } from 'vitest'
import { beginningOf } from './beginningOf'

test.each([
  ['今天很好', '今天很好'],
  ['今天很好。', '今天很好'],
  ['今天好😀了', '今天好'],
  ['今👨‍👩‍👧天', '今'],
  ['😀😀😀', '😀😀'],
])('%s begins with %s', (text, beginning) => expect(beginningOf(text, 4)).toBe(beginning))
