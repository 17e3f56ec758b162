/*
 * Covers signing in, the home page, the browser's history and what the app does when files,
 * cookies, storage or the connection fail. Some tests continue on the shared `phone`: the first
 * signs it in and chooses a company, and later ones need that state, so their order matters.
 * Others open their own phones, so that blocked files or another person's session don't affect the
 * shared one. The last test stops the server, so no test can follow it.
 */
import { beforeAll, expect, test } from 'vitest'
import { phoneWith, startApp, type Phone } from './app'

let app: Awaited<ReturnType<typeof startApp>>
let phone: Phone
beforeAll(async () => {
  app = await startApp()
  phone = await app.phone()
})

const teamNames = () => phone.page.locator('.page:not(.under) .teams .title').allInnerTexts()
const more = (team: string) =>
  phone.page.locator('.record', { hasText: team }).getByRole('button', { name: '更多' }).click()

test('a person signs in, chooses a company, and arranges its teams', async () => {
  // The function given to `Promise` runs at once, so `reply` already holds the real `resolve`
  // before anything calls it.
  let reply = () => {}
  const mayReply = new Promise<void>((resolve) => (reply = resolve))
  // Holds the list of ways to sign in back until `reply` is called, which gives time to measure
  // the page without it.
  await phone.page.route('**/center/login/getWays', (route) => mayReply.then(() => route.continue()))
  await phone.open('/')
  const placeOfWeChat = () => phone.shown('微信登录').boundingBox()
  const before = await placeOfWeChat()
  reply()
  await phone.sees('登录演示帐号')
  // If the late list moved the buttons, a tap meant for one of them could hit another.
  expect(await placeOfWeChat(), 'place that a tap for “微信登录” hits').toEqual(before)
  await phone.tap('登录演示帐号')
  await phone.sees('小满烘焙坊')
  const atFirst = await teamNames()
  expect(atFirst.length).toBeGreaterThan(5)

  await more(atFirst[2]!)
  await phone.tap('置顶')
  // The third team moves to the top and the rest keep their order: 0, 1, 2, 3 becomes 2, 0, 1, 3.
  await expect.poll(teamNames).toEqual([atFirst[2], atFirst[0], atFirst[1], ...atFirst.slice(3)])
  await more(atFirst[0]!)
  await phone.tap('隐藏')
  await expect.poll(teamNames).not.toContain(atFirst[0])
  const arranged = await teamNames()
  // The arrangement has to outlast a reload, not just the current view.
  await phone.page.reload()
  await phone.sees(arranged[0]!)
  await expect.poll(teamNames).toEqual(arranged)
  await phone.tap(/^显示隐藏团队/)
  expect(await teamNames()).toContain(atFirst[0])

  await phone.tap('切换')
  await phone.tap('白露木作工坊')
  await phone.sees('白露木作工坊')
  expect(await teamNames()).not.toContain(arranged[0])
})

test('after a reload, the pages below are still there', async () => {
  const team = '白露记账'
  const windowTitle = () => phone.page.title()
  // Continues on the home page of the company that the first test has chosen last.
  await phone.tap(team)
  await phone.tap('新增支出')
  await phone.tap('分类')
  await expect.poll(windowTitle).toBe('选择分类')
  // The form no longer waits for a choice.
  await phone.page.reload()
  await expect.poll(windowTitle).toBe('新增支出')
  await phone.page.reload()
  await expect.poll(windowTitle).toBe('新增支出')
  // One step back leads from the form to the team's page and a second one to the home, so the
  // reloads have neither lost nor added a page.
  await phone.page.goBack()
  await phone.sees('新增支出')
  await expect.poll(windowTitle).toBe(team)
  await phone.page.goBack()
  await expect.poll(phone.title).toBe('首页')
  expect(await windowTitle()).toBe('dizi')
})

test('going back from a page that was opened by its link leads to the home', async () => {
  const team = '白露记账'
  await phone.tap(team)
  await expect.poll(phone.title).toBe(team)
  const link = phone.page.url()
  await phone.page.goBack()

  const stranger = await app.phone()
  // This phone has no session yet. It has to sign in first and must then get to the page of the
  // link.
  await stranger.open(link)
  await stranger.tap('登录演示帐号')
  await expect.poll(stranger.title).toBe(team)
  // The home was never opened here, so the app itself must have put it below the linked page.
  await stranger.page.goBack()
  await expect.poll(stranger.title).toBe('首页')
  await stranger.sees('白露木作工坊')

  const { pathname, search } = new URL(link)
  await stranger.open(`/office/home/main?goto=${encodeURIComponent(pathname + search)}`)
  await expect.poll(stranger.title).toBe(team)
  await stranger.page.reload()
  await expect.poll(stranger.title).toBe(team)
  await stranger.page.goBack()
  // The address with `goto` has done its work by now. Reloading the home must not lead to the team
  // again.
  await stranger.page.reload()
  await stranger.hasLoaded()
  // Polling would be too lenient here: it would accept a home that is shown for a moment before
  // the app moves on.
  expect(await stranger.title()).toBe('首页')
})

test('a page shows its frame while its script loads, and offers to try again if that fails', async () => {
  const visitor = await app.phone()
  await visitor.signIn()
  const script = '**/pages-of_cash*.js'
  let lose = () => {}
  const isLost = new Promise<void>((resolve) => (lose = resolve))
  // Keeps the script waiting until `lose` is called, so that the frame of the page can be seen
  // before the failure.
  await visitor.page.route(script, (route) => isLost.then(() => route.abort()))

  // Two quick taps must open the page only once. The single step back at the end of this test
  // would otherwise not reach the home.
  await visitor.doubleTap('小满记账')
  await expect.poll(visitor.title).toBe('小满记账')
  lose()
  await visitor.sees('重试')
  // From here on the script can load, so the retry button gets what was missing.
  await visitor.page.unroute(script)
  await visitor.tap('重试')
  await visitor.sees('新增支出')
  await visitor.page.goBack()
  await expect.poll(visitor.title).toBe('首页')
})

test('the first pages have all their icons before the files of other pages have loaded', async () => {
  const visitor = await app.phone()
  // This block stays for the whole test, so the icons have to come from the files that load first.
  await visitor.page.route(/shared-|pages-of/, (route) => route.abort())
  // An icon gets its picture from its `::before` element. Without the matching style the content
  // is "none", and the class names then tell which icons lack one.
  const withoutPicture = () =>
    visitor.page
      .locator('.van-icon')
      .evaluateAll((icons) =>
        icons.filter((icon) => getComputedStyle(icon, '::before').content === 'none').map((icon) => icon.className),
      )
  await visitor.open('/office/login/login')
  await visitor.sees('登录演示帐号')
  expect(await withoutPicture()).toEqual([])
  await visitor.signIn('林小满')
  await visitor.sees('小满记账')
  expect(await withoutPicture()).toEqual([])
})

test.each(['js', 'css'])('if the first %s file fails to load, a button loads the app again', async (type) => {
  const visitor = await app.phone()
  // Only the first request fails. The button works only if it makes the browser ask for the file
  // again.
  await visitor.page.route(`**/assets/index-*.${type}`, (route) => route.abort(), { times: 1 })
  await visitor.open('/office/login/login')
  await visitor.tap('重试')
  await visitor.sees('登录演示帐号')
})

test('the app keeps working if a script that the browser or the internet provider has added fails to load', async () => {
  const visitor = await app.phone()
  await visitor.open('/office/login/login')
  await visitor.sees('登录演示帐号')
  await visitor.page.evaluate(async () => {
    const script = Object.assign(document.createElement('script'), { src: 'http://127.0.0.1:1/added.js' })
    // The handler is set before the script is added, so the failure can't be missed. Waiting for
    // it ensures that the check below comes after the app had a chance to react.
    const failure = new Promise((resolve) => (script.onerror = resolve))
    document.head.append(script)
    await failure
  })
  await visitor.sees('登录演示帐号')
})

test('when somebody else signs in, other windows show the new person’s home and forget the former person’s data', async () => {
  const first = await app.phone()
  await first.signIn('林小满')
  await first.tap('小满记账')
  await expect.poll(first.title).toBe('小满记账')
  await first.hasLoaded()
  // Pages of one context share cookies and storage, like two windows of one browser.
  const second = phoneWith(await first.page.context().newPage())
  await second.signIn('郑新来')
  // Nobody touches the first window. It has to notice by itself that the person has changed.
  await expect.poll(first.title).toBe('首页')
  await first.sees('欢迎使用dizi')
  const remembered = await first.page.evaluate(() => JSON.stringify(localStorage))
  // "小满" is part of the former person's name and of the names of her teams, so one search finds
  // either.
  expect(remembered, 'what the device remembers for the newcomer').not.toContain('小满')
})

test('a browser that has lost its storage but not its cookies is still signed in, and other windows keep what was typed', async () => {
  const first = await app.phone()
  await first.signIn('林小满')
  await first.tap('小满记账')
  await first.tap('新增支出')
  await first.type('请输入摘要', '写了一半')
  // Browsers may clear their storage after a week without a visit.
  await first.page.evaluate(() => localStorage.clear())
  // The new window finds cookies but no stored data. It must open the home without asking to sign
  // in.
  const second = phoneWith(await first.page.context().newPage())
  await second.open('/')
  await second.tap('小满CRM')
  await second.tap('今日待办')
  const own = second.page.locator('.record', { hasText: '小石榴幼儿园' })
  await own.getByRole('button', { name: '更多' }).waitFor()
  // The half-written text would be gone if the second window had made the first one start again.
  expect(await first.page.getByPlaceholder('请输入摘要').inputValue()).toBe('写了一半')
})

test('after a session has ended, the person signs in again and gets to the home', async () => {
  await phone.page.context().clearCookies()
  await phone.page.reload()
  await phone.tap('登录演示帐号')
  await phone.sees('白露木作工坊')
  await expect.poll(phone.title).toBe('首页')
})

test('a message explains that nobody can sign in while the browser blocks cookies', async () => {
  const visitor = await app.phone()
  // Runs before the scripts of the page, so the app finds no cookies from the start, and setting
  // one has no effect.
  await visitor.page.addInitScript(() => Object.defineProperty(document, 'cookie', { get: () => '', set: () => {} }))
  await visitor.open('/office/login/login')
  // After the message is closed, the other way to sign in must explain the problem too.
  for (const way of ['登录演示帐号', '微信登录']) {
    await visitor.tap(way)
    await visitor.sees(/^浏览器禁用了 Cookie/)
    await visitor.tap('确认')
  }
})

test('a lost connection is reported once, and the list stays', async () => {
  const { clock } = phone.page
  await clock.install()
  // Time stands still from here on and moves only with `runFor`, so the test decides how long a
  // message has been visible.
  await clock.pauseAt(Date.now() + 60_000)
  const teams = await teamNames()
  // Stops the server that all tests of this file use.
  await app.server.stop()
  await pullDown()
  await clock.runFor(1500)
  await phone.sees('网络连接失败')
  // By now the first message has disappeared, so a later one could only come from the second pull.
  await clock.runFor(3000)
  expect(await phone.shown('网络连接失败').count()).toBe(0)
  await pullDown()
  await clock.runFor(1500)
  // The same wait that showed the message after the first pull must show none after the second.
  expect(await phone.shown('网络连接失败').count()).toBe(0)
  expect(await teamNames()).toEqual(teams)
})

/** Pulls the page down and waits until it has noticed that its request failed. */
async function pullDown() {
  // Starts waiting before the swipe, because the request could otherwise fail before anybody
  // listens.
  const failure = phone.page.waitForEvent('requestfailed')
  await phone.swipe([200, 150, 200, 450])
  await failure
  await phone.page.locator('.van-pull-refresh__loading').waitFor({ state: 'detached' })
}
