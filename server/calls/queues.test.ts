/*
 * Floods one sample server with more calls, request bodies or unread replies than a single caller
 * may have, and checks who still gets an answer. Most calls go through the server, but some use
 * `runInQueue` directly, with the name that `nameCaller` gives for an empty address, so that both
 * kinds meet in the same queue. Queues outlive a test, so calls held in one must be released
 * before the next.
 */
import { PassThrough } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { codeOfSamplePerson } from '../external/standIns'
import { cashRecord } from '../tables/cash'
import { openSampleTeam, type Caller } from '../testing/server'
import { nameCaller, runInQueue } from './queues'
import { sessionCookieName } from './sessionCookie'

const { testServer, lin, sun, teamId } = await openSampleTeam('cash')

test('a fifth call at once waits, but neither colleagues nor pictures do', async () => {
  let fail = () => {}
  const failure = new Promise<void>((_, reject) => (fail = () => reject(new Error('failed'))))
  // These take all four of lin's places and keep them until `fail` runs, since they wait for one
  // shared promise.
  const four = Array.from({ length: 4 }, () => runInQueue(nameCaller(lin.session, ''), () => failure))
  let isAnswered = false
  const waiting = [lin('/cash/ac/getList', { teamId }), lin('/map/lookAt', { lat: 'nowhere' })]
  // One answer is enough to set this, so the check below covers both calls.
  for (const call of waiting) void call.then(() => (isAnswered = true))

  expect(await sun('/cash/ac/getList', { teamId })).toMatchObject({ state: 'success' })
  const headers = { cookie: `${sessionCookieName}=${lin.session}` }
  const open = async (address: string) => (await testServer.server.request(address, { headers })).status
  expect(await open('/common/getBarCode?code=7')).toBe(200)
  expect(await open(`/files/${teamId}/${'0'.repeat(32)}.jpg`)).toBe(404)
  // Checked only after the requests above were answered: that gave the two calls time to slip
  // through.
  expect(isAnswered).toBe(false)

  // The queue goes on after failed calls, too.
  fail()
  // The four reject, so `Promise.all` would end the test here.
  await Promise.allSettled(four)
  expect(await Promise.all(waiting)).toMatchObject([{ state: 'success' }, { state: 'error' }])
})

test('people sign in and go on while a stranger behind their address has filled the queue', async () => {
  let end = () => {}
  const isOver = new Promise<void>((resolve) => (end = resolve))
  // Four of these run and 996 wait. An empty or ended session gets the same name, so a request
  // that joined this queue would hang: `end` comes only after the checks.
  const flood = Array.from({ length: 1000 }, () => runInQueue(nameCaller(undefined, ''), () => isOver))
  const post = async (path: string, body: object, session: string) => {
    const headers = { host: 'localhost', cookie: `${sessionCookieName}=${session}` }
    const reply = await testServer.server.request(path, { method: 'POST', headers, body: JSON.stringify(body) })
    return (await reply.json()) as { state: string; sessionId: string }
  }
  try {
    expect(await post('/cash/ac/getList', { teamId }, '')).toMatchObject({ state: 'sessionTimeout' })
    // A browser may still send the cookie of a session that has ended.
    expect(await post('/center/login/getWays', {}, 'ended')).toMatchObject({ state: 'success' })
    expect(await post('/center/login/getWebLogin', { state: '12' }, 'ended')).toMatchObject({ state: 'success' })
    const code = codeOfSamplePerson('sun')
    const { sessionId } = await post('/center/login/tryLoginByAppUserInfo', { code }, 'ended')
    expect(await post('/cash/ac/getList', { teamId }, sessionId)).toMatchObject({ state: 'success' })
  } finally {
    // Needed after a failed check, too: strangers in the next test share this queue.
    end()
    await Promise.all(flood)
  }
})

test('long bodies that wait can’t fill the memory, and strangers can sign in meanwhile', async () => {
  const send = async (length: number, path = '/cash/ac/getList') => {
    // The header claims the length while the body has two characters, so the limit is reached
    // without sending megabytes.
    const headers = { 'content-length': String(length), cookie: '' }
    return (await testServer.server.request(path, { method: 'POST', headers, body: '{}' })).text()
  }
  // Twenty bodies of 1,000,000 bytes reach the limit of 20,000,000 exactly and still fit, so ten
  // are refused.
  const sending = Array.from({ length: 30 }, () => send(1_000_000))
  // 10,000 is the greatest length that `reserveMemory` lets through without counting it.
  const signingIn = send(10_000, '/center/login/loginByDemo')
  const replies = await Promise.all(sending)
  expect(replies.filter((reply) => reply.includes('正在提交的内容太多'))).toHaveLength(10)
  expect(await signingIn).toContain('"success"')
  expect(await send(1_000_000)).toContain('sessionTimeout')
})

test('replies that somebody doesn’t read can’t fill the memory', async () => {
  const record = { teamId, isInOut: 'in', amount: '1', recDate: '2099-01-01', creatorId: lin.userId } as const
  // Each detail takes 15,000 bytes in UTF-8, so a reply with 300 records has about 4.5 million.
  // Four fit into 20 million, but a fifth would make 22.5: two of six are refused.
  await testServer.db.insert(cashRecord).values(Array(300).fill({ ...record, detail: '账'.repeat(5000) }))
  const loadLongList = async ({ session }: Caller, connection: PassThrough) => {
    const request = {
      method: 'POST',
      headers: { cookie: `${sessionCookieName}=${session}` },
      body: JSON.stringify({ teamId, rows: 300 }),
    }
    // Reading the reply here doesn't give its memory back: that depends on `outgoing`, which stays
    // open until the test destroys it.
    const reply = await testServer.server.request('/cash/rec/getList', request, { outgoing: connection })
    return ((await reply.json()) as { msg: string }).msg
  }
  const unread = Array.from({ length: 6 }, () => new PassThrough())
  const messages = await Promise.all(unread.map((connection) => loadLongList(lin, connection)))
  expect(messages.filter((message) => message === '正在下载的内容太多，请稍后再试')).toHaveLength(2)
  expect(await lin('/cash/ac/getList', { teamId })).toMatchObject({ state: 'success' })
  expect(await loadLongList(sun, new PassThrough())).toBe('')

  // `destroy` emits `close` only after this code yields, hence the `setImmediate`. If the replies
  // below kept their memory, the fifth would be refused again.
  for (const connection of unread) connection.destroy()
  await setImmediate()
  // The server has these replies ready only after the person has left.
  for (const connection of unread) expect(await loadLongList(lin, connection)).toBe('')
})
