/*
 * Asks for a shop's code three times: without WeChat settings, with a picture as WeChat's answer,
 * and with an error as its answer. `fetch` is replaced before the settings are used.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { settings } from '../settings'
import { openTestServer, teamOf } from '../testing'

let testServer: Awaited<ReturnType<typeof openTestServer>>
beforeAll(async () => void (testServer = await openTestServer()))
afterAll(() => testServer.close())

test('the shop’s code is WeChat’s picture, or a plain word why there is none', async () => {
  const lin = await testServer.signIn('lin')
  const teamId = await teamOf(lin, 'vip')
  const ask = () => lin('/vip/team/getShopCode', { teamId })
  expect((await ask()).msg).toContain('还没有接入')

  settings.wechat.shop = { appId: 'wx1', secret: 'hidden' }
  let picture = new Response('PNG', { headers: { 'content-type': 'image/png' } })
  // The address decides the answer. `picture` is read at each call, so the test can swap it
  // between two requests.
  const weChat = vi.fn(async (address: string) =>
    address.includes('/token?') ? Response.json({ access_token: 'pass' }) : picture,
  )
  vi.stubGlobal('fetch', weChat)
  try {
    expect((await ask()).obj).toBe(`data:image/png;base64,${btoa('PNG')}`)
    expect(weChat.mock.lastCall).toMatchObject([
      expect.stringContaining('access_token=pass'),
      { body: expect.stringContaining(teamId) },
    ])
    // This refusal has status 200, so only its content tells it from a picture.
    picture = Response.json({ errcode: 41030 })
    expect(await ask()).toMatchObject({ state: 'error', msg: '微信没有生成店铺二维码，请稍后再试' })
  } finally {
    // `fetch` and `settings` outlive the test, so both are put back even if an expectation fails.
    vi.unstubAllGlobals()
    settings.wechat.shop = { appId: '', secret: '' }
  }
})
