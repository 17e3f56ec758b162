/*
 * Drives browser pages against servers started by the tests, to check when the demo account may be
 * used and how a WeChat sign-in brings people back to the page they wanted. Every test starts its
 * own server, so settings and sessions don't mix. Two of them fetch an invitation path over the
 * API and then open it in the browser. Replies that depend on real companies or on WeChat are
 * faked, with routes in the browser or a replaced fetch in the server's process.
 */
import { expect, test } from 'vitest'
import { deepLinkPath } from '../rules/sharing'
import { startServer, openBrowser, openContext, phoneWith, weChatOnPhone } from './app'

/**
 * Signs in over the API, apart from the browser, and takes the first team whose projectId is
 * 'cash'. Without such a team, the destructuring throws and the test ends here.
 */
async function cashInvitation(server: Awaited<ReturnType<typeof startServer>>) {
  const { sessionId } = await server.post('/center/login/loginByDemo')
  const { obj: teams } = await server.post('/center/userTeam/getJoinedTeamList', {}, sessionId)
  const { teamId } = teams.find(({ projectId }: { projectId: string }) => projectId === 'cash')
  return `/cash/user/apply?teamId=${teamId}`
}

test('the demo account can be switched off, and has its data and session when it is back on', async () => {
  // startWith changes this same object, so a new value takes effect only if start() reads it
  // again.
  const settings = { DEMO: 'on' }
  const server = await startServer(settings)
  const startWith = async (DEMO: string) => {
    await server.stop()
    settings.DEMO = DEMO
    await server.start()
  }
  const phone = phoneWith(await (await openContext(await openBrowser(), { baseURL: server.address })).newPage())
  await phone.signIn()
  await phone.sees('小满烘焙坊')

  await startWith('off')
  await phone.open('/')
  await phone.tap('微信登录')
  await phone.sees(/请管理员在 settings.local.env 中填写 PUBLIC_URL、WECHAT_WEB_APP_ID/)
  expect(await phone.shown('登录演示帐号').count()).toBe(0)

  await startWith('on')
  // Nobody signs in again here: the session from before both restarts has to be accepted still.
  await phone.open('/')
  await phone.sees('小满烘焙坊')
})

test('an invitation to a real company leads from the demo account to WeChat and back to the invitation', async () => {
  const server = await startServer()
  const invitation = await cashInvitation(server)
  const browser = await openBrowser()
  const openRefused = async () => {
    const phone = phoneWith(await (await openContext(browser, { baseURL: server.address })).newPage())
    // Teams of real companies refuse the demo account. This server has no real company, so fake the reply.
    const msg = '演示帐号只能用于示例公司，请用微信登录'
    const json = { state: 'error', msg, isNotForDemo: true, obj: null }
    await phone.signIn()
    // The refusal is faked for one request. Later ones reach the server, so the same invitation
    // can show its normal page after the sign-in.
    await phone.page.route('**/cash/team/getInfoForApply', (route) => route.fulfill({ json }), { times: 1 })
    await phone.open(invitation)
    await phone.sees(msg)
    await phone.tap('微信登录')
    await expect.poll(phone.title).toBe('登陆')
    // Wait until the dialog has closed: it has a button with the same text as the page's.
    await phone.page.getByRole('dialog').waitFor({ state: 'hidden' })
    return phone
  }

  const phone = await openRefused()
  await phone.tap('微信登录')
  await phone.page.getByRole('link', { name: '郑新来' }).waitFor()
  // People who decline the sign-in return from WeChat to the login page, maybe in another tab, and can try again.
  const state = new URL(phone.page.url()).searchParams.get('state')
  // A tab of the same context shares cookies but not sessionStorage, so state has to be enough to
  // find the invitation again.
  const otherTab = phoneWith(await phone.page.context().newPage())
  await otherTab.open(`/office/login/login?state=${state}`)
  await otherTab.tap('微信登录')
  await otherTab.page.getByRole('link', { name: '郑新来' }).click()
  await otherTab.sees('申请加入')

  const withoutWeChat = await openRefused()
  const json = { state: 'success', msg: '', obj: '' }
  await withoutWeChat.page.route('**/center/login/getWebLogin', (route) => route.fulfill({ json }))
  await withoutWeChat.tap('微信登录')
  await withoutWeChat.tap('确认')
  await withoutWeChat.sees('小满烘焙坊')
  expect(new URL(withoutWeChat.page.url()).pathname).toBe('/office/home/main')
})

test('an invitation opened in WeChat survives the sign-in there, even if WeChat shows a preview at first', async () => {
  // Simulates WeChat's server: only the first sign-in happens in a preview.
  const weChat = `let tries = 0
    globalThis.fetch = async (address) => Response.json({ openid: 'o', is_snapshotuser: tries++ ? undefined : 1 })`
  // NODE_OPTIONS preloads the replaced fetch into the server. tries++ gives 0 at the first call,
  // so that reply has is_snapshotuser 1; from the second on it is undefined, which JSON leaves
  // out.
  const server = await startServer({
    PUBLIC_URL: 'http://dizi.example.com',
    WECHAT_INSIDE_APP_ID: 'wx1',
    WECHAT_INSIDE_APP_SECRET: 'hidden',
    NODE_OPTIONS: `--import "data:text/javascript,${encodeURIComponent(weChat)}"`,
  })
  const invitation = await cashInvitation(server)

  const browser = await openBrowser()
  const context = await openContext(browser, { baseURL: server.address, userAgent: weChatOnPhone })
  let codes = 0
  // Plays WeChat's part and sends the browser straight back with a new code and the given state.
  // The host of redirect_uri is swapped for the test server's address. Its query must not be
  // empty, because the code is appended with "&".
  await context.route('https://open.weixin.qq.com/connect/oauth2/authorize?*', (route) => {
    const { redirect_uri, state } = Object.fromEntries(new URL(route.request().url()).searchParams)
    const back = new URL(redirect_uri!)
    const location = `${server.address}${back.pathname}${back.search}&code=${codes++}&state=${state}`
    return route.fulfill({ status: 302, headers: { location } })
  })
  const phone = phoneWith(await context.newPage())
  // Somebody else's link could sign the person in to that other account.
  await phone.open('/office/login/login?via=inside&code=forged&state=1')
  await phone.sees('登陆失败,请重新再试')
  await phone.open(invitation)
  await phone.tap('微信登录')
  // The preview reply is the first one that the replaced fetch gives. Had the forged link above
  // led to a fetch, that reply would be used up and this hint would not come.
  await phone.sees('请点“使用完整服务”，再登录')
  // "使用完整服务" reloads the page.
  await phone.page.reload()
  await phone.tap('微信登录')
  await phone.sees('申请加入')

  // Cutting the user agent from " Micro" to its end makes the same phone look like a browser
  // outside WeChat.
  const safari = weChatOnPhone.replace(/ Micro.*/, '')
  const outside = phoneWith(
    await (await openContext(browser, { baseURL: server.address, userAgent: safari })).newPage(),
  )
  await outside.open(invitation)
  await outside.tap('微信登录')
  await outside.sees('请在微信中打开')
  // The phone app opens only links to the home page.
  expect(outside.page.url()).toBe(server.address + deepLinkPath(invitation))
})
