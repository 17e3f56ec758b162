/*
 * Checks what pages show after they were left open, hidden, offline or overnight, and that coming
 * back never disturbs what a person is doing. One phone serves all tests, and the first installs
 * the simulated clock that the later ones move. The usual path is to open a page on the last
 * evening of the previous month, jump ahead, and compare what is shown with what was requested.
 * Routes that block or alter replies are removed again within each test, since the page lives on.
 * The samples supply the team ids for the addresses.
 */
import type { Request } from 'playwright'
import { beforeAll, expect, test } from 'vitest'
import { previousDay, formatDate, monthStart, today } from '../rules/dates'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let phone: Phone
let samples: Samples
beforeAll(async () => {
  phone = await (await startApp()).phone()
  await phone.signIn('吴霜降')
  samples = await openSamples(phone)
})

const home = (product: string) => `/${product}/home/main?teamId=${samples.teamOf(product)}`

/**
 * On 15 March this is the last day of February. Whatever the date of the run, the page starts in
 * another month than today's.
 */
const lastDay = previousDay(monthStart())
/**
 * Without a time zone in the string, JavaScript reads it as local time, so it is eight in the
 * evening where the test runs.
 */
const evening = new Date(`${lastDay}T20:00`)

const setHidden = (isHidden: boolean) =>
  phone.page.evaluate((hidden) => {
    // Covers the browser's own `hidden` with a fixed value. `configurable` allows the next call to
    // define it again, and the event must be sent by hand because nothing really changed.
    Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  }, isHidden)

test('a page left open since last month shows today once the phone is online', async () => {
  const { page } = phone
  const [thisMonth, lastMonth] = [today(), lastDay].map((day) => formatDate(day, 'YYYY年M月'))
  await page.clock.install({ time: evening })
  await phone.open(home('workrept'))
  await phone.hasLoaded()
  await phone.tap(lastMonth!)
  await phone.sees('取消')

  await setHidden(true)
  await page.context().setOffline(true)
  // Jumps by the distance between that evening and the real present, so the page arrives at today.
  await page.clock.fastForward(Date.now() - evening.getTime())
  const asks = (request: Request) => request.url().includes('/workrept/')
  const questions: Request[] = []
  page.on('request', (request) => asks(request) && questions.push(request))
  await setHidden(false)
  // Unlike `fastForward`, which fires due timers at most once, `runFor` fires every timer on the
  // way, including repeated ones.
  await page.clock.runFor(20_000)
  expect(questions, 'beneath a sheet').toEqual([])

  // The refresh that was held back while the sheet was open starts when it closes. It has to fail,
  // as the phone is still offline.
  const failed = page.waitForEvent('requestfailed', asks)
  await phone.tap('取消')
  await failed
  await page.clock.runFor(3000)
  // The person didn't ask for this refresh, so its failure must not show, and the old month stays
  // until there is something newer.
  expect(await phone.shown(/网络连接失败|加载失败/).count()).toBe(0)
  await phone.sees(lastMonth!)

  await page.context().setOffline(false)
  await phone.sees(thisMonth!)
  await phone.sees(new RegExp(`^${formatDate(today(), 'D日')} `))
})

test('a page below a form shows the new month only once the phone is online', async () => {
  const { page } = phone
  // Relies on the clock that the first test installed. This sets the date back without firing any
  // timers.
  await page.clock.setSystemTime(evening)
  await phone.open(home('cash'))
  const lastMonth = formatDate(lastDay, 'MM月')
  await phone.sees(lastMonth)
  await phone.tap('新增支出')
  await expect.poll(phone.title).toBe('新增支出')

  await setHidden(true)
  await page.context().setOffline(true)
  await page.clock.fastForward(Date.now() - evening.getTime())
  await setHidden(false)
  await page.clock.runFor(20_000)
  // Still offline, so the uncovered page must keep last month's figures instead of a new month
  // without any.
  await page.goBack()
  await phone.sees(lastMonth)

  await page.context().setOffline(false)
  // Two minutes of timers leave room for the next attempt, whenever it is due.
  await page.clock.runFor(120_000)
  await phone.sees(formatDate(today(), 'MM月'))
})

test('yesterday’s figures never show as today’s, not even while the server can’t be reached', async () => {
  const { page } = phone
  for (const { path, endpoint, figures } of [
    { path: home('vip'), endpoint: '**/vip/report/getTodayInfo', figures: '.sales b' },
    {
      path: `/proj/report/main?teamId=${samples.teamOf('proj')}`,
      endpoint: '**/proj/report/getTaskList',
      figures: '.report-sections dl',
    },
  ]) {
    // Any digit in these elements counts as a figure, so the checks don't depend on the sample
    // amounts.
    const shown = async () => (await page.locator(`.page:not(.under) ${figures}`).allInnerTexts()).join()
    await page.clock.setSystemTime(evening)
    await phone.open(path)
    await expect.poll(shown).toMatch(/\d/)
    await page.route(endpoint, (route) => route.abort())
    await phone.open(path)
    await phone.hasLoaded()
    // Proves that figures are remembered and shown without the server. Otherwise the checks below
    // could pass simply because nothing was ever kept.
    expect(await shown(), `${path} on the same evening`).toMatch(/\d/)
    // From 20:00 to 8:00 is a new day and, given the chosen evening, a new month as well.
    await page.clock.fastForward(12 * 3_600_000)
    await page.clock.runFor(10_000)
    expect(await shown(), `${path} left open`).not.toMatch(/\d/)
    await phone.open(path)
    await phone.hasLoaded()
    expect(await shown(), `${path} opened anew`).not.toMatch(/\d/)
    // The next round and the later tests need real replies again.
    await page.unroute(endpoint)
  }
})

test('statistics that stay open at the end of a month aren’t remembered as those of the next month', async () => {
  const { page } = phone
  const path = `/workrept/report/main?teamId=${samples.teamOf('workrept')}`
  const table = page.locator('.page:not(.under)').getByRole('table')
  await page.clock.setSystemTime(evening)
  await phone.open(path)
  await table.waitFor()
  await page.clock.fastForward(12 * 3_600_000)
  await page.clock.runFor(10_000)
  await phone.sees(formatDate(monthStart(), 'YYYY年M月'))
  await page.route('**/workrept/report/getList', (route) => route.abort())
  await phone.open(path)
  await phone.hasLoaded()
  // The request is aborted, so a table could only come from memory, with last month's statistics
  // under the new month.
  expect(await table.count()).toBe(0)
  await page.unroute('**/workrept/report/getList')
})

test('after going back to an older version, the app finds no figures that it can’t read', async () => {
  const name = `${samples.teamOf('vip')}.vip_today`
  const stored = () => phone.page.evaluate((name) => localStorage.getItem(name), name)
  // An entry with a day but an empty reply, under the key of this team's figures for the day.
  await phone.page.evaluate((name) => localStorage.setItem(name, '{"day":"2027-01-02","reply":{}}'), name)
  await phone.open(home('vip'))
  await phone.hasLoaded()
  // The entry must be gone after the visit, not merely ignored.
  expect(await stored()).toBe(null)
})

test('a window on a second screen is refreshed once when the person comes back after a minute or more', async () => {
  const { page } = phone
  await phone.open(home('cash'))
  await phone.hasLoaded()
  let asked = 0
  page.on('request', (request) => request.url().endsWith('/cash/rec/getList') && asked++)
  const send = (type: string) => page.evaluate((type) => dispatchEvent(new Event(type)), type)
  // Half a minute away causes no refresh; a minute and a half causes exactly one, whether the
  // window merely lost the focus or was hidden too.
  for (const { seconds, isHidden = false, refreshes } of [
    { seconds: 30, refreshes: 0 },
    { seconds: 90, refreshes: 1 },
    { seconds: 90, isHidden: true, refreshes: 1 },
  ]) {
    asked = 0
    await send('blur')
    await setHidden(isHidden)
    // The app looks at the clock every few seconds, and mustn't take this for the person's presence.
    await page.clock.runFor(seconds * 1000)
    await setHidden(false)
    await phone.hasLoaded()
    // Becoming visible may already have caused the refresh, so the press below is measured against
    // this count, not against zero.
    const askedBefore = asked
    // Both signals of a return are sent, and together they may cause no more than one refresh.
    await send('focus')
    await setHidden(false)
    await page.locator('.page:not(.under) .van-nav-bar__title').hover()
    // The button stays down for six seconds, in which a refresh could move things under the
    // pointer. It has to wait for the release.
    await page.mouse.down()
    await page.clock.runFor(6000)
    expect(asked, 'refreshes during the click that brings the person back').toBe(askedBefore)
    await page.mouse.up()
    await page.clock.runFor(10_000)
    await phone.hasLoaded()
    expect(asked, `refreshes after ${seconds} seconds${isHidden ? ' out of sight' : ''}`).toBe(refreshes)
  }
})

test('if a list changes while a button is pressed, nobody else is admitted or enabled instead', async () => {
  const { page } = phone
  const people = ['甲', '乙', '丙'].map((userName) => ({ applyId: userName, userId: userName, userName }))
  for (const { path, endpoint, button } of [
    { path: 'approve', endpoint: '**/user/getApplyList', button: '同意' },
    { path: 'unvaluelist', endpoint: '**/user/getList', button: '启用' },
  ]) {
    let obj = people
    let mayReply = Promise.resolve()
    // `mayReply` is read when a request arrives and `obj` when the reply goes out. The first load
    // is answered at once; a later one waits for `reply()` and then carries the shortened list.
    await page.route(endpoint, (route) => mayReply.then(() => route.fulfill({ json: { state: 'success', obj } })))
    await phone.open(`/stock/user/${path}?teamId=${samples.teamOf('stock')}`)
    await phone.hasLoaded()

    let reply = () => {}
    mayReply = new Promise((resolve) => (reply = resolve))
    obj = people.slice(1)
    const refreshes = page.waitForRequest(endpoint)
    await setHidden(true)
    await page.clock.fastForward(120_000)
    await setHidden(false)
    await refreshes
    // The second button belongs to 乙. When 甲 disappears during the press, the rows move up and the
    // button of 丙 takes its place.
    await phone.shown(button).nth(1).hover()
    await page.mouse.down()
    reply()
    // The mouse must not be released before the list has changed, or the test would be an ordinary
    // click.
    await phone.shown('甲').waitFor({ state: 'detached' })
    await page.mouse.up()
    await page.clock.runFor(500)
    // A dialog or message would mean that the release had counted as a tap on somebody else's
    // button.
    expect(await page.locator('.van-dialog, .van-toast').filter({ visible: true }).count(), path).toBe(0)
    await page.unroute(endpoint)
  }
})

test('an empty form that stays open overnight gets the new date, a form with input keeps the old one', async () => {
  const { page } = phone
  const forms = [
    { path: `/cash/rec/edit_in?teamId=${samples.teamOf('cash')}`, hint: '请输入摘要' },
    { path: `/crm/act/edit?teamId=${samples.teamOf('crm')}`, hint: '跟进内容' },
    { path: `/vip/sale/editamt?ifSo=N&teamId=${samples.teamOf('vip')}`, hint: '请输入' },
  ]
  // The jump reaches 8:00 on the first of the month, and the ten seconds after it let the page's
  // timers notice the new day.
  const passNight = async () => {
    await page.clock.fastForward(12 * 3_600_000)
    await page.clock.runFor(10_000)
  }
  for (const { path, hint } of forms) {
    await page.clock.setSystemTime(evening)
    await phone.open(path)
    await phone.sees(lastDay)
    await passNight()
    await phone.sees(monthStart())
    expect(await phone.shown(lastDay).count(), path).toBe(0)

    await page.clock.setSystemTime(evening)
    await phone.open(path)
    await phone.sees(lastDay)
    await phone.type(hint, '昨天的')
    await passNight()
    expect(await phone.shown(lastDay).count(), path).toBeGreaterThan(0)
    await page.goBack()
    // A form with input asks before it is left. Answering here clears the way for the next form.
    await phone.tap('离开')
  }
})

test('the chosen date of a voucher stays, even if nothing else is filled in yet', async () => {
  const { page } = phone
  // At half past nine, the hour that passes below can't run into the next day, so a changed date
  // would have to come from the refresh.
  await page.clock.setSystemTime(new Date(`${today()}T09:30`))
  await phone.open(`/acct/voucher/edit?teamId=${samples.teamOf('acct')}`)
  await phone.tap(today())
  const lastYear = Number(today().slice(0, 4)) - 1
  await phone.tap(`${lastYear}年`)
  await phone.tap('确定')
  const date = new RegExp(`^${lastYear}-`)
  await phone.sees(date)
  await page.clock.fastForward(3_600_000)
  await page.clock.runFor(10_000)
  expect(await phone.shown(date).count()).toBe(1)
})

test('a tap on “返回” while the app is already going back doesn’t close the page below, too', async () => {
  await phone.open(home('cash'))
  await phone.tap('新增支出')
  await phone.sees('保存')
  await phone.page.evaluate(() => {
    // Both clicks happen in one go within the page, so the second comes before the app can have
    // finished going back.
    const button = document.querySelector<HTMLElement>('.page:not(.under) [aria-label="返回"]')!
    button.click()
    button.click()
  })
  await phone.sees('新增支出')
  // A second step back would take a moment. Without this pause the address could be checked before
  // it happened.
  await phone.page.waitForTimeout(300)
  expect(phone.page.url()).toContain('/cash/home/main')
})
