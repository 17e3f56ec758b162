/*
 * Checks grades at their limits and with unrounded scores: 89.9 doesn't reach 90.
 */
import { expect, test } from 'vitest'
import { examLevel } from './scores'

test.each([
  [100, '优秀'],
  [90, '优秀'],
  [89.9, '良好'],
  [66.66666666666666, '及格'],
  [59.9, '不及格'],
  [0, '不及格'],
])('a score of %s is %s', (score, level) => expect(examLevel(score)).toBe(level))
