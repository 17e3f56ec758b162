import { createCipheriv, randomBytes } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { settings } from '../settings'
import { openTestServer, teamIdOfProduct } from '../testing/server'

const testServer = await openTestServer()

test('a team gets the code that opens its shop in WeChat, or a message that says why there is none', async () => {
  const lin = await testServer.signIn('lin')
  const teamId = await teamIdOfProduct(lin, 'vip')
  const ask = () => lin('/vip/team/getShopCode', { teamId })
  expect((await ask()).msg).toContain('还没有接入')

  settings.wechat.shop = { appId: 'wx1', secret: 'hidden' }
  let picture = new Response('PNG', { headers: { 'content-type': 'image/png' } })
  const weChat = vi.fn(async (address: string, { body }: { body: string }) => {
    // Getting a token from cgi-bin/token would invalidate the one that the shop's own server uses.
    if (!address.endsWith('/cgi-bin/stable_token')) return picture
    expect(JSON.parse(body)).toEqual({ grant_type: 'client_credential', appid: 'wx1', secret: 'hidden' })
    return Response.json({ access_token: 'pass', expires_in: 7200 })
  })
  vi.stubGlobal('fetch', weChat)
  try {
    expect((await ask()).obj).toBe(`data:image/png;base64,${btoa('PNG')}`)
    expect(weChat.mock.lastCall).toMatchObject([
      expect.stringContaining('access_token=pass'),
      { body: expect.stringContaining(teamId) },
    ])
    picture = Response.json({ errcode: 41030 })
    expect(await ask()).toMatchObject({ state: 'error', msg: '微信没有生成店铺二维码，请稍后再试' })
  } finally {
    vi.unstubAllGlobals()
    settings.wechat.shop = { appId: '', secret: '' }
  }
})

test('the log says once why WeChat refuses a sign-in, without secrets', async () => {
  const secret = '0123456789abcdef0123456789abcdef'
  settings.wechat.phone = { appId: 'wx3', secret }
  const log = vi.spyOn(console, 'error').mockReturnValue()
  let replies = 0
  vi.stubGlobal('fetch', async () =>
    Response.json({ errcode: 40125, errmsg: `invalid appsecret ${secret} hint: [6512-${replies++}]` }),
  )
  try {
    const signIn = () => testServer.stranger('/center/login/tryLoginByAppUserInfo', { code: 'c', via: 'phone' })
    for (const { msg } of await Promise.all([signIn(), signIn()])) expect(msg).toBe('登陆失败,请重新再试')
    expect(log.mock.calls).toEqual([['WeChat refused: oauth2/access_token wx3: invalid appsecret … (40125)']])
  } finally {
    vi.unstubAllGlobals()
    log.mockRestore()
    settings.wechat.phone = { appId: '', secret: '' }
  }
})

test('a phone number that WeChat confirms can be bound, and an invented one can’t', async () => {
  const sun = await testServer.signIn('sun')
  settings.wechat.office = { appId: 'wx2', secret: 'hidden' }
  const [key, iv] = [randomBytes(16), randomBytes(16)]
  const encrypt = (appid: string) => {
    const cipher = createCipheriv('aes-128-cbc', key, iv)
    const told = JSON.stringify({ purePhoneNumber: '13900001234', watermark: { appid } })
    return cipher.update(told, 'utf8', 'base64') + cipher.final('base64')
  }
  const ask = (encryptedData: string) =>
    sun('/center/wxapp/getMobile', { projectId: 'office', code: 'c', encryptedData, iv: iv.toString('base64') })
  vi.stubGlobal('fetch', async () => Response.json({ openid: 'o', session_key: key.toString('base64') }))
  try {
    expect((await ask(encrypt('another'))).state).toBe('error')
    expect((await ask('bm9uc2Vuc2U=')).state).toBe('error')
    expect((await sun('/center/my/updateMobile', { mobile: '13900001234' })).state).toBe('error')
    expect(await ask(encrypt('wx2'))).toMatchObject({ state: 'success', mobile: '13900001234' })
    expect((await sun('/center/my/updateMobile', { mobile: '13900001234' })).state).toBe('success')
  } finally {
    vi.unstubAllGlobals()
    settings.wechat.office = { appId: '', secret: '' }
  }
})
