/*
 * Checks the limits on simultaneous calls and on the size of waiting bodies. Both tests fill a
 * limit, look at who is held up or refused, and then make sure that the room is given back.
 */
import { expect, test } from 'vitest'
import { openSampleTeam } from '../testing/server'
import { nameCaller, runInPlace } from './places'
import { sessionCookieName } from './sessionCookie'

const { testServer, lin, sun, teamId } = await openSampleTeam('cash')

test('a fifth call at once waits, but neither colleagues, calls to other services nor pictures do', async () => {
  let fail = () => {}
  const failure = new Promise<void>((_, reject) => (fail = () => reject(new Error('failed'))))
  // These occupy lin's four places until `fail` is called, under the name that lin's own requests
  // get.
  const four = Array.from({ length: 4 }, () => runInPlace(nameCaller(lin.session, ''), () => failure))
  let isAnswered = false
  const fifth = lin('/cash/ac/getList', { teamId }).finally(() => (isAnswered = true))

  expect(await sun('/cash/ac/getList', { teamId })).toMatchObject({ state: 'success' })
  expect(await lin('/map/lookAt', { lat: 'nowhere' })).toMatchObject({ state: 'error' })
  const headers = { cookie: `${sessionCookieName}=${lin.session}` }
  expect((await testServer.server.request('/common/getBarCode?code=7', { headers })).status).toBe(200)
  expect(isAnswered).toBe(false)

  // Failed calls give their places back, too.
  fail()
  await Promise.allSettled(four)
  expect(await fifth).toMatchObject({ state: 'success' })
})

test('long bodies that wait can’t fill the memory', async () => {
  const headers = { 'content-length': '900000', cookie: '' }
  const send = () => testServer.server.request('/cash/ac/getList', { method: 'POST', headers, body: '{}' })
  const replies = await Promise.all(Array.from({ length: 30 }, async () => (await send()).text()))
  // Only the declared length counts, as the real bodies have two characters. 22 requests, or 19.8
  // million bytes, are let in.
  expect(replies.filter((reply) => reply.includes('正在提交的内容太多'))).toHaveLength(8)
  // The complaint about the missing session shows that there is room again.
  expect(await (await send()).text()).toContain('sessionTimeout')
})
