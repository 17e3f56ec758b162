import { expect, test } from 'vitest'
import * as v from 'valibot'
import { refuseOversized } from './defaultLimits'
import { Refusal } from './refusal'

const line = v.object({ remark: v.optional(v.string()) })
const fields = {
  lines: v.optional(v.array(line)),
  longList: v.pipe(v.array(line), v.maxLength(5000)),
  userIds: v.union([v.string(), v.array(v.string())]),
}
const lines = (length: number) => Array(length).fill({ remark: 'a' })

test.each([
  ['a list of usual length', { lines: lines(1000) }, true],
  ['an endless list', { lines: lines(1001) }, false],
  ['a list whose field allows more', { longList: lines(5000) }, true],
  ['an endless text in a list', { longList: [{ remark: 'a'.repeat(20_001) }] }, false],
  ['an endless text in place of a list', { userIds: '1,'.repeat(20_000) }, false],
  ['an endless list in place of a text', { userIds: Array(1001).fill('1') }, false],
  ['what the field refuses in its own words', { lines: 7, longList: [null] }, true],
])('%s', (_name, sent, isTaken) => {
  if (isTaken) refuseOversized(fields, sent)
  else expect(() => refuseOversized(fields, sent)).toThrow(Refusal)
})
