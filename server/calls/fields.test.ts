import { expect, test } from 'vitest'
import * as v from 'valibot'
import * as fields from './fields'

test.each([
  ['date', fields.date('日期'), '2024-01-01'],
  ['amount', fields.amount('金额'), 'ﷺ'],
  ['several ids', fields.ids, '1,'],
])('a megabyte in place of a %s is refused at once', (_name, field, part) => {
  const sent = part.repeat(1_000_000 / Buffer.byteLength(part))
  const times = [1, 2, 3].map(() => {
    const start = performance.now()
    expect(v.safeParse(field, sent).success).toBe(false)
    return performance.now() - start
  })
  expect(Math.min(...times)).toBeLessThan(200)
})
