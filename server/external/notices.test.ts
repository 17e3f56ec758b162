/*
 * Checks the delivery of notices from the stored row to the gateway, which is played by a local
 * HTTP server. `tell` stores a notice, `deliverNotices` sends what is due, the server adds each
 * request to `received`, and `answer` decides how it replies. Waiting times are skipped by moving
 * the times in the table. Notices are cleared before each test, but changes to people last: the
 * first test renames zhou's login to "real", which later tests expect.
 */
import { eq, sql } from 'drizzle-orm'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import { setTimeout } from 'node:timers/promises'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { rowsOf } from '../database/rowsOf'
import { settings } from '../settings'
import { account, accountLogin } from '../tables/people'
import { unsentNotice } from '../tables/unsentNotices'
import { openSampleTeam } from '../testing/server'
import { deliverNotices, notify } from './notices'

const { testServer, lin, sun, zhou, outsider, teamId } = await openSampleTeam('cash')
const { db } = testServer

interface Message {
  id: string
  text: string
  people: { weChatId: string }[]
}
let received: Message[]
/**
 * May leave the response open, to play a gateway that doesn't answer.
 */
let answer: (response: ServerResponse) => unknown
const accept = (response: ServerResponse) => response.end('{}')
const gateway = createServer(async (request, response) => {
  received.push((await json(request)) as Message)
  answer(response)
})
await new Promise<void>((listening) => gateway.listen(0, '127.0.0.1', listening))
afterAll(() => {
  // `close` alone would wait for connections that are still open.
  gateway.closeAllConnections()
  gateway.close()
})

let complaint: ReturnType<typeof vi.spyOn>
beforeEach(async () => {
  await db.delete(unsentNotice)
  received = []
  answer = accept
  settings.notices = { address: `http://127.0.0.1:${(gateway.address() as AddressInfo).port}`, secret: '暗号' }
  // Keeps expected failures out of the output, and records them for the test that looks for "given
  // up".
  complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

const page = `/cash/home/main?teamId=${teamId}`
const tell = (text = '您收到一条新线索') => notify(db, [lin.userId, sun.userId, zhou.userId], { text, page })
/**
 * The recipients are read without an order, so they are sorted for comparison.
 */
const reached = () => received.map(({ people }) => people.map(({ weChatId }) => weChatId).sort())

/** Turns the clock to the notice's next try, and returns how many minutes after its creation that is. */
async function untilNextTry() {
  // Moves the creation back by the time still to wait, so that the age at the next try stays true:
  // with 5 minutes left of a 10-minute age, the notice is now 10 minutes old and due. The
  // right-hand sides use the old values, `returning` the new ones.
  const [notice] = await rowsOf<{ age: number }>(
    db,
    sql`update unsent_notice set created_at = created_at - (next_try_at - now()), next_try_at = now()
      returning round(extract(epoch from next_try_at - created_at) / 60)::int as age`,
  )
  return notice?.age
}

/** Delivers the notice until it is gone, and returns its age in minutes at each try. */
async function triesOf() {
  const ages: number[] = []
  // Ends when the notice's row is gone, whether accepted or given up. Made for a single notice,
  // since `untilNextTry` reads the age of one row.
  for (let age; (age = await untilNextTry()) !== undefined; ages.push(age)) await deliverNotices(db)
  return ages
}

test('a notice goes to each person’s WeChat id, but on a public server not to sample people', async () => {
  await tell()
  await deliverNotices(db)
  await db.update(accountLogin).set({ subject: 'real' }).where(eq(accountLogin.userId, zhou.userId))
  settings.publicUrl = 'https://dizi.example'
  await tell()
  await deliverNotices(db)
  settings.publicUrl = ''
  expect(reached()).toEqual([['lin', 'sun', 'zhou'], ['real']])
})

test('a refused notice is sent again for a day, always with the same id, and with its time once it is late', async () => {
  answer = (response) => response.writeHead(503).end()
  await tell()
  const ages = await triesOf()
  // Each wait equals the age, but is at least 5 and at most 30 minutes: at 20 the next try is at
  // 40, then at 70. From there, steps of 30 lead to 1420, still under 24 hours, and to 1450, the
  // first try past them and so the last.
  expect(ages.slice(0, 8)).toEqual([0, 5, 10, 20, 40, 70, 100, 130])
  expect(ages.at(-1)).toBe(1450)
  expect(new Set(received.map(({ id }) => id)).size).toBe(1)
  // The fifth try is at 40 minutes, the sixth at 70: the time is put before the text after more
  // than an hour.
  expect(received[4]!.text).toBe('您收到一条新线索')
  expect(received[5]!.text).toMatch(/^\d+月\d+日\d\d:\d\d：您收到一条新线索$/)
  expect(complaint).toHaveBeenCalledWith(expect.stringContaining('given up'))
})

test('a notice that the gateway doesn’t answer is sent again, and holds up neither replies nor other notices', async () => {
  // Bound before the spy is set, or the mock would call itself. Only the gateway's limit of 4
  // minutes is cut to half a second; other timers keep theirs.
  const startTimer = AbortSignal.timeout.bind(AbortSignal)
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((wait) => startTimer(wait === 240_000 ? 500 : wait))
  answer = (response) => received.at(-1)!.text === '没有回应' || accept(response)
  await tell('没有回应')
  // Not awaited, so that the request below runs while the gateway still owes its answer.
  const delivery = deliverNotices(db)
  await expect.poll(() => received).toHaveLength(1)
  await db.update(account).set({ mobile: '13900000009' }).where(eq(account.userId, outsider.userId))
  expect(await outsider('/cash/user/apply', { teamId, userName: '新人' })).toMatchObject({ state: 'success' })
  await expect.poll(() => reached()).toEqual([['lin', 'real', 'sun'], ['lin']])
  await delivery
  // The second try, at 5 minutes, goes unanswered too. The third, at 10, is accepted and removes
  // the row.
  await untilNextTry()
  await deliverNotices(db)
  answer = accept
  expect(await triesOf()).toEqual([10])
  expect(reached()).toEqual([['lin', 'real', 'sun'], ['lin'], ['lin', 'real', 'sun'], ['lin', 'real', 'sun']])
})

test('each notice is sent once, even by several servers at once, and no more than 100 wait for the gateway', async () => {
  const waiting: ServerResponse[] = []
  answer = (response) => waiting.push(response)
  for (let count = 0; count < 130; count++) await tell()
  // All three calls share this process's count of deliveries under way, so the limit of 100 holds
  // for them together.
  const deliveries = [deliverNotices(db), deliverNotices(db), deliverNotices(db)]
  await expect.poll(() => received, { timeout: 20_000 }).toHaveLength(100)
  // Gives a surplus request time to show up.
  await setTimeout(100)
  expect(received).toHaveLength(100)
  // Set before the waiting replies are released, because each one that ends makes room for the
  // remaining 30 notices.
  answer = accept
  waiting.forEach(accept)
  await Promise.all(deliveries)
  expect(new Set(received.map(({ id }) => id)).size).toBe(130)
  expect(received).toHaveLength(130)
})

test('people who are removed from a team no longer get its waiting notices, but those of other teams', async () => {
  answer = (response) => response.writeHead(503).end()
  await tell()
  await notify(db, [sun.userId], { text: '请查看您的工资条', page })
  // The added 0 gives a team id that begins with this team's: withdrawal must compare the whole
  // id.
  await notify(db, [sun.userId, zhou.userId], { text: '另一团队', page: `${page}0` })
  await deliverNotices(db)
  expect((await lin('/cash/user/setUnValue', { teamId, userId: sun.userId })).state).toBe('success')
  received = []
  answer = accept
  // The refused tries have put the next ones 5 minutes off.
  await db.update(unsentNotice).set({ nextTryAt: sql`now()` })
  await deliverNotices(db)
  expect(reached().sort()).toEqual([
    ['lin', 'real'],
    ['real', 'sun'],
  ])
  // The payslip notice has lost its only recipient: it is deleted without a request to the
  // gateway.
  expect(await db.$count(unsentNotice)).toBe(0)
})
