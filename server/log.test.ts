/*
 * Makes real queries fail on a test server and hands the errors to `logFailure`, whose console
 * lines collect in `lines`. Only `setTimeout` is faked, so tests can jump over the ten-minute
 * pause.
 */
import { sql } from 'drizzle-orm'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { logFailure } from './log'
import { openTestServer } from './testing/server'

const { db } = await openTestServer()
const lines: string[] = []
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  vi.spyOn(console, 'error').mockImplementation((line) => void lines.push(line))
})
afterEach(() => {
  // Ends the pauses still open, so that the next test starts without remembered failures. This
  // needs the fake timers, so it comes before `useRealTimers`.
  vi.runOnlyPendingTimers()
  vi.useRealTimers()
  vi.restoreAllMocks()
  lines.length = 0
})

/**
 * The second line looks like a line of a stack trace, which the log would otherwise keep as a
 * place.
 */
const secret = '张三 8,000 "元"\n    at dinner'
test.each([
  ['a value that is no number', sql`select ${secret}::text::numeric`, '22P02', 'type numeric'],
  ['a second row with the same key', sql`insert into account_login select * from account_login`, '23505', '_pk"'],
  ['a value that a rule forbids', sql`insert into account (user_name) values (null)`, '23502', '"user_name"'],
])('the log names cause and place of %s, but not what people wrote', async (_name, query, code, hint) => {
  await db.execute(query).catch((error) => logFailure('saving failed', error))
  expect(lines).toHaveLength(1)
  expect(lines[0]).toMatch(/^saving failed: /)
  for (const part of [code, hint, 'log.test.ts']) expect(lines[0]).toContain(part)
  for (const part of ['张三', '8,000', 'dinner']) expect(lines[0]).not.toContain(part)
})

test('a repeated failure is logged once, and then counted', () => {
  const fail = () => logFailure('POST /x failed', new Error('connect ECONNREFUSED'))
  for (let call = 0; call < 1000; call++) fail()
  logFailure('POST /x failed', new SyntaxError(`Unexpected token, "${secret}" is not valid JSON`))
  logFailure('gateway not reached', new DOMException('too late', 'TimeoutError'))
  expect(lines).toHaveLength(3)
  expect(lines[1]).not.toContain('张三')
  vi.advanceTimersByTime(600_000)
  expect(lines.slice(3)).toEqual(['999 more times in 10 minutes: connect ECONNREFUSED'])
  // The second pause passes without repeats, so it logs nothing and forgets the failure. The next
  // one brings 3 + 1 + 1 lines.
  vi.advanceTimersByTime(1_200_000)
  fail()
  expect(lines).toHaveLength(5)
})
