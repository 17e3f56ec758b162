/*
 * Tests everything that involves WeChat: shop codes, sign-in by app, website and inside WeChat,
 * and confirmed phone numbers. `fetch` is replaced by functions that answer as WeChat would, and
 * each test fills in the accounts that it needs in the shared settings. All tests use one server
 * and one database, so they restore the settings in `finally` and compare numbers of accounts with
 * an earlier count.
 */
import { eq } from 'drizzle-orm'
import { createCipheriv, randomBytes } from 'node:crypto'
import { expect, test, vi } from 'vitest'
import { settings } from '../settings'
import { account } from '../tables/people'
import { openTestServer, teamIdOfProduct } from '../testing/server'

const testServer = await openTestServer()

test('a team gets the code that opens its shop in WeChat, or a message that says why there is none', async () => {
  const lin = await testServer.signIn('lin')
  const teamId = await teamIdOfProduct(lin, 'vip')
  const ask = () => lin('/vip/team/getShopCode', { teamId })
  expect((await ask()).msg).toContain('还没有接入')

  settings.wechat.shop = { appId: 'wx1', secret: 'hidden' }
  // A variable, because the stub below reads it at each call: the test later swaps the picture for
  // an error.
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
    // The last call asks for the code itself. It must carry the token from the call before and
    // name the team in its body.
    expect(weChat.mock.lastCall).toMatchObject([
      expect.stringContaining('access_token=pass'),
      { body: expect.stringContaining(teamId) },
    ])
    // WeChat reports errors as JSON with HTTP status 200, so the status alone would make this look
    // like a picture.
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
  // Gives each refusal a different hint, as in `[6512-0]` and `[6512-1]`. The log must still
  // recognise them as the same problem.
  let replies = 0
  vi.stubGlobal('fetch', async () =>
    Response.json({ errcode: 40125, errmsg: `invalid appsecret ${secret} hint: [6512-${replies++}]` }),
  )
  try {
    const signIn = () => testServer.stranger('/center/login/tryLoginByAppUserInfo', { code: 'c', via: 'phone' })
    // Two sign-ins at the same time both fail with a general message, which tells the person
    // nothing about the settings.
    for (const { msg } of await Promise.all([signIn(), signIn()])) expect(msg).toBe('登陆失败,请重新再试')
    // One entry for two refusals: the secret is replaced by `…`, the changing hint is left out,
    // and the error code is kept.
    expect(log.mock.calls).toEqual([['WeChat refused: oauth2/access_token wx3: invalid appsecret … (40125)']])
  } finally {
    vi.unstubAllGlobals()
    log.mockRestore()
    settings.wechat.phone = { appId: '', secret: '' }
  }
})

test('of a stranger’s invented codes, 200 a minute reach WeChat, and other calls don’t wait meanwhile', async () => {
  const signIn = (code: string) => testServer.stranger('/center/login/tryLoginByAppUserInfo', { code })
  let reply = () => {}
  // The executor runs at once, so `reply` already releases the waiting answers when the code below
  // uses it.
  const isReplying = new Promise<void>((resolve) => (reply = resolve))
  const weChat = vi.fn(async (address: string) => {
    // Other codes are answered at once with a person; only invented ones wait for `reply` and are
    // then refused.
    if (!address.includes('code=invented')) return Response.json({ openid: 'o', access_token: 't' })
    await isReplying
    return Response.json({ errcode: 40029 })
  })
  settings.wechat.phone = { appId: 'wx4', secret: 'hidden' }
  vi.stubGlobal('fetch', weChat)
  const log = vi.spyOn(console, 'error').mockReturnValue()
  // All this happens in a past minute: the limit of a later one would be used up when other tests reach it.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 3_600_000 })
  try {
    // Successful sign-ins don't count.
    for (let person = 0; person < 5; person++) expect((await signIn('right')).state).toBe('success')
    // Forgets the calls of the successful sign-ins, so that the count at the end covers only
    // invented codes.
    weChat.mockClear()
    // Deliberately not awaited: WeChat's answers are held back until `reply` is called below.
    const invented = Array.from({ length: 210 }, () => signIn('invented'))
    // This must answer while the sign-ins are still waiting. If it queued behind them, `reply`
    // would never be called and the test would time out.
    expect((await testServer.stranger('/center/login/getWays')).state).toBe('success')
    reply()
    const messages = (await Promise.all(invented)).map(({ msg }) => msg)
    // Of 210 attempts, 200 may reach WeChat, so 10 are turned away without a request.
    expect(messages.filter((msg) => msg === '微信验证失败的次数太多，请一分钟后再试')).toHaveLength(10)
    expect(weChat).toHaveBeenCalledTimes(200)
  } finally {
    vi.useRealTimers()
    vi.unstubAllGlobals()
    log.mockRestore()
    settings.wechat.phone = { appId: '', secret: '' }
  }
})

const phone = 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148'
const computer = 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/126.0.0.0 Safari/537.36'
/**
 * Phones add `Mobile` after this text and tablets don't, which is how the cases below differ.
 */
const chromeOn = (device: string) => `Mozilla/5.0 (Linux; Android 14; ${device}) Chrome/126.0.0.0`
/**
 * Path, app id and scope in the form that `askForSignInPage` returns, so that pages and messages
 * can be compared alike.
 */
const [scanned, inside] = [
  '/connect/qrconnect wx-web snsapi_login',
  '/connect/oauth2/authorize wx-inside snsapi_userinfo',
]

const viaMenu = '点右上角“…”，选择“在浏览器打开”，再用手机App登录'

/** Asks for the sign-in page as this browser. Returns its path, app id and scope, or the message if there is none. */
async function askForSignInPage(browser: string) {
  // The request is made directly, since the answer depends on the `user-agent` header.
  const headers = { 'content-type': 'application/json', 'user-agent': browser }
  const body = JSON.stringify({ state: '12' })
  const reply = await testServer.server.request('/center/login/getWebLogin', { method: 'POST', headers, body })
  const { obj, msg } = (await reply.json()) as { obj: string | null; msg: string }
  if (!obj) return msg
  const { pathname, searchParams } = new URL(obj)
  return [pathname, searchParams.get('appid'), searchParams.get('scope')].join(' ')
}

// The last two columns are the answers with and without an account for sign-in inside WeChat. Two
// cases are easy to get wrong: wxwork also names `MicroMessenger` but must not count as WeChat,
// and the iPad's text still contains `CPU iPhone OS`, because `replace` changes only the first
// match, yet it gets the page for computers.
test.each([
  ['WeChat on a phone', `${phone} MicroMessenger/8.0.50`, inside, `请${viaMenu}，或在电脑上打开`],
  ['WeChat on a computer', `${computer} MicroMessenger/7.0.20 WindowsWechat`, inside, scanned],
  [
    'wxwork on a phone',
    `${phone} wxwork/4.1.28 MicroMessenger/7.0.1`,
    '请在微信中打开',
    '请用手机App打开，或在电脑上打开',
  ],
  ['an iPhone', `${phone} Version/17.5 Safari/604.1`, '请在微信中打开', '请用手机App打开，或在电脑上打开'],
  [
    'an Android phone',
    `${chromeOn('Pixel 8')} Mobile Safari/537.36`,
    '请在微信中打开',
    '请用手机App打开，或在电脑上打开',
  ],
  ['an Android tablet', `${chromeOn('SM-X900')} Safari/537.36`, scanned, scanned],
  ['an iPad', `${phone.replace('iPhone', 'iPad')} Safari/604.1`, scanned, scanned],
  ['a computer', computer, scanned, scanned],
])('%s gets the sign-in page that works there', async (_where, browser, withAccount, withoutAccount) => {
  settings.publicUrl = 'https://dizi.example.com'
  settings.wechat.phone = { appId: 'wx-phone', secret: 'hidden' }
  settings.wechat.web = { appId: 'wx-web', secret: 'hidden' }
  try {
    // Checked before `inside` is set, so this order can't be swapped.
    expect(await askForSignInPage(browser)).toBe(withoutAccount)
    settings.wechat.inside = { appId: 'wx-inside', secret: 'hidden' }
    expect(await askForSignInPage(browser)).toBe(withAccount)
  } finally {
    settings.publicUrl = ''
    // The three now share one object. That does no harm as long as tests replace an account as a
    // whole instead of changing its fields.
    settings.wechat.phone = settings.wechat.web = settings.wechat.inside = { appId: '', secret: '' }
  }
})

test.each([
  ['phone', `请${viaMenu}`, '请用手机App打开'],
  ['web', '请在电脑上打开', '请在电脑上打开'],
] as const)('if people can sign in by "%s" only, phones name no other way', async (via, inWeChat, elsewhere) => {
  // With a single way to sign in, a phone must not be sent to one that isn't set up. With `web`
  // only, both answers therefore point to a computer.
  settings.publicUrl = 'https://dizi.example.com'
  settings.wechat[via] = { appId: 'wx5', secret: 'hidden' }
  try {
    expect(await askForSignInPage(`${phone} MicroMessenger/8.0.50`)).toBe(inWeChat)
    expect(await askForSignInPage(phone)).toBe(elsewhere)
  } finally {
    settings.publicUrl = ''
    settings.wechat[via] = { appId: '', secret: '' }
  }
})

test('a person has one account in the phone app, on the website and inside WeChat, and a preview creates none', async () => {
  const { wechat } = settings
  const [phone, web, inside] = ['phone', 'web', 'inside'].map((via) => ({
    appId: `wx-${via}`,
    secret: `secret-${via}`,
  }))
  // A copy replaces the whole object, so putting back `wechat` at the end restores all accounts at
  // once.
  settings.wechat = { ...wechat, phone: phone!, web: web!, inside: inside! }
  // WeChat marks a visitor who only previews a page this way. The stub adds it to its answers
  // until the test clears it.
  let preview = { is_snapshotuser: 1 } as object
  vi.stubGlobal('fetch', async (address: string) => {
    const { appid, secret, code, openid } = Object.fromEntries(new URL(address).searchParams)
    // Only the second request, for the person's profile, has an `openid`. Its `unionid` is the
    // same for all three ways.
    if (openid)
      return Response.json({ openid, unionid: 'u', nickname: '何立夏', headimgurl: 'http://pictures.example/132' })
    // The code `web` is accepted only with `wx-web` and `secret-web`, so each way must use its own
    // account. The ids differ too, such as `web-id` and `phone-id`, which leaves the `unionid` to
    // join them.
    const isRight = appid === `wx-${code}` && secret === `secret-${code}`
    return Response.json(isRight ? { openid: `${code}-id`, ...preview } : { errcode: 40029 })
  })
  try {
    const signIn = (via: string) => testServer.stranger('/center/login/tryLoginByAppUserInfo', { code: via, via })
    const accounts = () => testServer.db.$count(account)
    const before = await accounts()
    // The preview is refused before anything is stored, as the unchanged count shows.
    expect((await signIn('inside')).msg).toBe('请点“使用完整服务”，再登录')
    expect(await accounts()).toBe(before)
    preview = {}
    for (const via of ['inside', 'web', 'phone']) expect((await signIn(via)).state).toBe('success')
    // Three sign-ins add one account: the first creates it, and the other two find it.
    expect(await accounts()).toBe(before + 1)
    // WeChat gave the picture with `http`, but it must be stored with `https`.
    expect(await testServer.db.$count(account, eq(account.avatarUrl, 'https://pictures.example/132'))).toBe(1)
  } finally {
    vi.unstubAllGlobals()
    settings.wechat = wechat
  }
})

test('a phone number that WeChat confirms can be bound, and an invented one can’t', async () => {
  const sun = await testServer.signIn('sun')
  settings.wechat.office = { appId: 'wx2', secret: 'hidden' }
  const [key, iv] = [randomBytes(16), randomBytes(16)]
  // Encrypts a phone number as WeChat does, with the key that the stub below returns as
  // `session_key`. The watermark names the app for which the number was confirmed.
  const encrypt = (appid: string) => {
    const cipher = createCipheriv('aes-128-cbc', key, iv)
    const told = JSON.stringify({ purePhoneNumber: '13900001234', watermark: { appid } })
    return cipher.update(told, 'utf8', 'base64') + cipher.final('base64')
  }
  const ask = (encryptedData: string) =>
    sun('/center/wxapp/getMobile', { projectId: 'office', code: 'c', encryptedData, iv: iv.toString('base64') })
  vi.stubGlobal('fetch', async () => Response.json({ openid: 'o', session_key: key.toString('base64') }))
  try {
    // This decrypts correctly, but its watermark names another app, so the number must not be
    // accepted.
    expect((await ask(encrypt('another'))).state).toBe('error')
    expect((await ask('bm9uc2Vuc2U=')).state).toBe('error')
    // The same call succeeds at the end. Refusing it here shows that the number becomes bindable
    // only through WeChat's confirmation, so this must come before the valid request.
    expect((await sun('/center/my/updateMobile', { mobile: '13900001234' })).state).toBe('error')
    expect(await ask(encrypt('wx2'))).toMatchObject({ state: 'success', mobile: '13900001234' })
    expect((await sun('/center/my/updateMobile', { mobile: '13900001234' })).state).toBe('success')
  } finally {
    vi.unstubAllGlobals()
    settings.wechat.office = { appId: '', secret: '' }
  }
})
