import { sql } from 'drizzle-orm'
import { afterEach, expect, inject, test, vi } from 'vitest'
import { account } from '../tables/people'
import { openTestServer, teamIdOfProduct } from '../testing/server'

const testServer = await openTestServer()
const lin = await testServer.signIn('lin')
afterEach(() => void vi.restoreAllMocks())

test.skipIf(!inject('samples').postgres)('a lost connection only fails the call that was using it', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const teamId = await teamIdOfProduct(lin, 'cash')
  const write = (acName: string) => lin('/cash/ac/create', { teamId, acName }).then(({ state }) => state)
  const states: string[] = []
  for (let round = 0; round < 10; round++) {
    const writing = Array.from({ length: 25 }, (_, number) => write(`${round} ${number}`))
    // This transaction holds a connection without running a query.
    const resting = testServer.db.transaction(() => new Promise((resolve) => setTimeout(resolve, 20)))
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
  expect(new Set(states)).toEqual(new Set(['success', 'HTTP 500']))
  // All twenty connections of the pool work again.
  expect(await Promise.all(Array.from({ length: 40 }, (_, number) => write(`after ${number}`)))).toEqual(
    Array(40).fill('success'),
  )
})

test.skipIf(!inject('samples').postgres)('a deadlock fails neither of its two transactions', async () => {
  const rows = await testServer.db.select({ userId: account.userId }).from(account).limit(2)
  const change = (userId: string) => sql`update account set yjm = yjm where user_id = ${userId}`
  const oneAfterTheOther = (first: string, second: string) =>
    testServer.db.transaction(async (open) => {
      await open.execute(change(first))
      await new Promise((resolve) => setTimeout(resolve, 100))
      await open.execute(change(second))
    })
  const [one, other] = rows.map(({ userId }) => userId) as [string, string]
  await Promise.all([oneAfterTheOther(one, other), oneAfterTheOther(other, one)])
})
