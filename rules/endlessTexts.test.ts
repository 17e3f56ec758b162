/*
 * Guards against parsing time that grows much faster than the input. Each case only has to finish
 * in time; its result is not checked.
 */
import { expect, test } from 'vitest'
import { parseDecimal } from './decimals'
import { findRenamings } from './definedFields'
import { parseMoney } from './money'
import { formatMoney, numberOrZero } from './numbers'
import { readPaySheet } from './paySheet'

const digits = '1'.repeat(200_000)
/**
 * Unicode normalization puts U+0316 before U+0300, so this run of 200,000 marks would need
 * sorting.
 */
const accents = 'a' + '\u0300\u0316'.repeat(100_000)
const letters = '工'.repeat(200_000)
/**
 * Lists with different prefixes share no name, so each forms a single run of 20,000 entries.
 */
const names = (first: string) => Array.from({ length: 20_000 }, (_, index) => first + index)

test.each([
  ['digits that end with a letter', () => parseDecimal(digits + 'x')],
  ['an amount that ends with a letter', () => parseMoney(digits + 'x')],
  ['accents in the wrong order', () => [parseDecimal(accents), parseMoney(accents), numberOrZero(accents)]],
  ['a number with 200,000 digits to format', () => formatMoney(digits)],
  [
    'a remark in a pay sheet',
    () =>
      readPaySheet(
        [
          ['姓名', '备注', '实发'],
          ['张伟', letters + '1', 5000],
        ],
        [],
      ),
  ],
  ['a list whose names are all new', () => findRenamings(names('a'), names('b'))],
])('%s: a huge text or list takes less than five seconds', (_name, read) => {
  // `performance.now` isn't affected by changes to the system clock.
  const start = performance.now()
  read()
  expect(performance.now() - start).toBeLessThan(5000)
})
