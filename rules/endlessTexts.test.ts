import { expect, test } from 'vitest'
import { parseDecimal } from './decimals'
import { renamedIn } from './definedFields'
import { parseMoney } from './money'
import { formatMoney, toNumber } from './numbers'

const digits = '1'.repeat(200_000)
const accents = 'a' + '\u0300\u0316'.repeat(100_000)
const names = (first: string) => Array.from({ length: 20_000 }, (_, index) => first + index)

test.each([
  ['a number that ends as none', () => parseDecimal(digits + 'x')],
  ['money that ends as none', () => parseMoney(digits + 'x')],
  ['accents in the wrong order', () => [parseDecimal(accents), parseMoney(accents), toNumber(accents)]],
  ['digits to be shown', () => formatMoney(digits)],
  ['a list whose names are all new', () => renamedIn(names('a'), names('b'))],
])('%s: nobody waits for what somebody sends', (_name, read) => {
  const start = performance.now()
  read()
  expect(performance.now() - start).toBeLessThan(5000)
})
