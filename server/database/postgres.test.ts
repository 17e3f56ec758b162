/*
 * Exercises `transaction` from postgres.ts against a real server: connections cut in mid-call, two
 * transactions that block each other, and a number that is taken during a save. These three tests
 * are skipped if `samples.postgres` isn't set; the last one, about a unique violation that never
 * goes away, runs on whatever database the test server opens. Some work goes through endpoints as
 * the user `lin`, some directly through `testServer.db`, and both meet in the same tables.
 */
import { sql } from 'drizzle-orm'
import { afterEach, expect, inject, test, vi } from 'vitest'
import { goods } from '../tables/goods'
import { account } from '../tables/people'
import { openTestServer, teamIdOfProduct } from '../testing/server'
import { rowsOf } from './rowsOf'

const testServer = await openTestServer()
const lin = await testServer.signIn('lin')
/**
 * Has one row without columns for each session that waits for a lock, so only the number of rows
 * matters.
 */
const waitingForLock = sql`select from pg_stat_activity where datname = current_database() and wait_event_type = 'Lock'`
afterEach(() => void vi.restoreAllMocks())

test.skipIf(!inject('samples').postgres)('a lost connection only fails the call that was using it', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const teamId = await teamIdOfProduct(lin, 'cash')
  const write = (acName: string) => lin('/cash/ac/create', { teamId, acName }).then(({ state }) => state)
  const states: string[] = []
  // With 25 calls and a pool of 20 connections, some calls are still queueing for a connection
  // when the others are cut off.
  for (let round = 0; round < 10; round++) {
    const writing = Array.from({ length: 25 }, (_, number) => write(`${round} ${number}`))
    // This transaction holds a connection without running a query.
    const resting = testServer.db.transaction(() => new Promise((resolve) => setTimeout(resolve, 20)))
    // Handles the rejection at once: the connection may be cut while the test still awaits
    // something else, and Node would report an unhandled rejection.
    resting.catch(() => {})
    await testServer.db
      .execute(
        sql`select pg_terminate_backend(pid) from pg_stat_activity
          where datname = current_database() and pid <> pg_backend_pid()`,
      )
      .catch(() => {})
    states.push(...(await Promise.all(writing)))
    await resting.catch(() => {})
  }
  // Both outcomes must occur. If no call had been hit, the rounds would have proved nothing.
  expect(new Set(states)).toEqual(new Set(['success', 'HTTP 500']))
  // All twenty connections of the pool work again.
  expect(await Promise.all(Array.from({ length: 40 }, (_, number) => write(`after ${number}`)))).toEqual(
    Array(40).fill('success'),
  )
})

test.skipIf(!inject('samples').postgres)('a deadlock fails neither of its two transactions', async () => {
  const rows = await testServer.db.select({ userId: account.userId }).from(account).limit(2)
  const change = (userId: string) => sql`update account set yjm = yjm where user_id = ${userId}`
  // The pause lets the other transaction lock its own first row before this one asks for it.
  // Setting `yjm` to itself locks the row without changing its data.
  const oneAfterTheOther = (first: string, second: string) =>
    testServer.db.transaction(async (open) => {
      await open.execute(change(first))
      await new Promise((resolve) => setTimeout(resolve, 100))
      await open.execute(change(second))
    })
  const [one, other] = rows.map(({ userId }) => userId) as [string, string]
  await Promise.all([oneAfterTheOther(one, other), oneAfterTheOther(other, one)])
})

test.skipIf(!inject('samples').postgres)(
  'if a number is taken while a call is saving it, the call is refused as if it had come later',
  async () => {
    const { db } = testServer
    const teamId = await teamIdOfProduct(lin, 'stock')
    const isWaiting = async () => expect(await rowsOf(db, waitingForLock)).toHaveLength(1)
    // The reply is wrapped in an object because an async function that returns a bare promise
    // waits for it. The call can't answer before this transaction commits, so both would wait
    // forever.
    const late = await db.transaction(async (open) => {
      await open.insert(goods).values({ teamId, prodName: '先到', code: 'A-1' })
      const reply = lin('/stock/prod/create', { teamId, prodName: '后到', prodNo: 'A-1' })
      // Commits only once the call's insert is blocked by the uncommitted row, so that it fails on
      // the unique index and is repeated.
      await vi.waitFor(isWaiting, { timeout: 10_000 })
      return { reply }
    })
    expect(await late.reply).toMatchObject({ state: 'error', msg: '编码“A-1”已用于“先到”', field: 'prodNo' })
  },
)

test('a transaction that always violates a unique index fails after a few tries', async () => {
  const work = vi.fn((open: Pick<typeof testServer.db, 'execute'>) =>
    open.execute(sql`insert into account select * from account`),
  )
  await expect(testServer.db.transaction(work)).rejects.toThrow()
  // With `openPostgres`, `left` runs from 3 to 0, which makes four calls.
  expect(work.mock.calls.length).toBeLessThan(5)
})
