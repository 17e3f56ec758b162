/*
 * Runs field schemas on awkward input: huge texts must be refused quickly, digits sent as numbers
 * read as text, and prices rounded or refused with the right message.
 */
import { expect, test } from 'vitest'
import * as v from 'valibot'
import * as fields from './fields'

test.each([
  ['a date', fields.date('日期'), '2024-01-01'],
  ['an amount', fields.amount('金额'), 'ﷺ'],
  ['several ids', fields.ids, '1,'],
])('a megabyte sent as %s is refused in less than 20 times the time of 10 kB', (_name, field, part) => {
  /**
   * Milliseconds that it takes to refuse a text of this size. Only the fastest of 20 tries counts, because other
   * programs can slow some down.
   */
  const timeFor = (bytes: number) => {
    // Sizes are in UTF-8 bytes: "ﷺ" takes 3, so 1,000,000 bytes hold 333,333 of them, as `repeat`
    // drops the fraction.
    const sent = part.repeat(bytes / Buffer.byteLength(part))
    const times = Array.from({ length: 20 }, () => {
      const start = performance.now()
      expect(v.safeParse(field, sent).success).toBe(false)
      return performance.now() - start
    })
    return Math.min(...times)
  }
  // The text is 100 times longer, so work proportional to its length would exceed the factor of
  // 20.
  expect(timeFor(1_000_000)).toBeLessThan(20 * timeFor(10_000))
})

test.each([
  [fields.phone('电话'), 13911112222, '13911112222'],
  [fields.requiredText('编码'), 100007, '100007'],
  [fields.ids, 100001, ['100001']],
])('digits may be sent as a number', (field, sent, read) => {
  expect(v.parse(field, sent)).toEqual(read)
  // `phone` may be missing, but `v.optional` accepts only undefined, not null.
  expect(v.is(field, null)).toBe(false)
})

test.each([
  ['3.33333333', '3.3333'],
  [10 / 3, '3.3333'],
  ['1,234.50', '1234.5'],
  ['', ''],
  ['5²', '单价不正确，请按“1234.5”这样输入'],
  ['−5', '单价不能小于0'],
])('a price sent as %s gives %s', (sent, answer) => {
  // "5²" passes the rounding step unchanged, and `decimal` then refuses it.
  const { success, output, issues } = v.safeParse(fields.price('单价'), sent)
  expect(success ? output : issues[0].message).toBe(answer)
})
