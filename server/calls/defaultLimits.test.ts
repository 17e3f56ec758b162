/*
 * Runs `refuseOversized` on one set of fields and checks only whether it returns or throws a
 * `Refusal`, not the message.
 */
import { expect, test } from 'vitest'
import * as v from 'valibot'
import { refuseOversized } from './defaultLimits'
import { Refusal } from './refusal'

const line = v.object({ remark: v.optional(v.string()) })
/**
 * `longList` raises its own list limit from 1000 to 5000; texts inside its items keep the usual
 * 20,000.
 */
const fields = {
  lines: v.optional(v.array(line)),
  longList: v.pipe(v.array(line), v.maxLength(5000)),
  userIds: v.union([v.string(), v.array(v.string())]),
}
const lines = (length: number) => Array(length).fill({ remark: 'a' })

// A union is judged by the option that fits the value: '1,' repeated 20,000 times has 40,000
// characters, so it exceeds the text limit.
test.each([
  ['a list of usual length is accepted', { lines: lines(1000) }, true],
  ['a list that is too long is refused', { lines: lines(1001) }, false],
  ['a longer list is accepted if its field allows it', { longList: lines(5000) }, true],
  ['a text that is too long is refused inside a list', { longList: [{ remark: 'a'.repeat(20_001) }] }, false],
  ['a text that is too long is refused in place of a list', { userIds: '1,'.repeat(20_000) }, false],
  ['a list that is too long is refused in place of a text', { userIds: Array(1001).fill('1') }, false],
  ['a value of another type is left to the field’s own check', { lines: 7, longList: [null] }, true],
])('%s', (_name, sent, isTaken) => {
  if (isTaken) refuseOversized(fields, sent)
  else expect(() => refuseOversized(fields, sent)).toThrow(Refusal)
})
