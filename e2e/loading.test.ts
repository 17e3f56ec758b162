/*
 * Checks what a page shows while replies are late, fail or arrive in the wrong order, and what
 * happens to lists and forms meanwhile. One phone is shared by the tests; records are written
 * straight to the server through the samples, while the browser's requests are held back or
 * aborted by path. Such a route has to be set before the action that sends the request, and
 * applies to one request, so the next one to the same path goes through normally.
 */
import dayjs from 'dayjs'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let phone: Phone
let samples: Samples
let teamId: string
beforeAll(async () => {
  phone = await (await startApp()).phone()
  await phone.signIn('林小满')
  samples = await openSamples(phone)
  teamId = samples.teamOf('cash')
})

/** Holds the next request to this path back until the returned function is called. */
async function holdBack(path: string) {
  // A promise runs its callback at once, so `letGo` is already the real resolver when it is
  // returned. The request itself is held back, not its reply: the server doesn't see it until
  // then, and answers with the data of that moment.
  let letGo = () => {}
  const isLetGo = new Promise<void>((resolve) => (letGo = resolve))
  await phone.page.route(`**${path}`, (route) => isLetGo.then(() => route.continue()), { times: 1 })
  return letGo
}

/**
 * The default date puts these records in a month long past, away from the months around today that
 * other tests look at.
 */
const write = (detail: string, recDate = '2020-02-03', amount = '1') =>
  samples.ask('/cash/rec/create', { teamId, inOut: 'in', amount, recDate, detail })
const onPage = (selector: string) => phone.page.locator(`.page:not(.under) ${selector}`)

test('a month shows its own totals even if another month’s reply arrives later', async () => {
  // Day.js keeps to the last day of a shorter month: a month after January 31 is in February, not
  // in March. The day is then set to 01.
  const month = (ahead: number) => dayjs().add(ahead, 'month').format('YYYY-MM-01')
  await write('下月', month(1), '11')
  await write('再下月', month(2), '22')
  await samples.ask('/cash/rec/create', { teamId, inOut: 'out', amount: '5', recDate: month(2) })
  await phone.open(`/cash/rec/main?teamId=${teamId}`)
  await onPage('.record').first().waitFor()

  // The next month's request hangs from here on, while the one for the month after it gets
  // through.
  const letGo = await holdBack('/cash/rec/getList')
  await onPage('[aria-label=下个月]').click()
  await expect.poll(() => onPage('.record-totals').innerText()).toContain('—')
  // Repeat the tap until it counts: the month switcher ignores a second tap within half a second.
  await expect
    .poll(async () => {
      await onPage('[aria-label=下个月]').click()
      return onPage('.month-switcher .shown').innerText()
    })
    .toBe(dayjs(month(2)).format('YYYY年M月'))
  await phone.sees('再下月')
  // Start waiting before the request is let go, or its response could be missed. `finished()` then
  // waits for the whole body, so the late totals have had their chance to do harm.
  const late = phone.page.waitForResponse('**/cash/rec/getList')
  letGo()
  await (await late).finished()
  // These are the totals of the month in view: 22 in, 5 out, 17 left. The late reply would bring
  // 11.
  expect(await onPage('.record-totals').innerText()).toBe('收入\n22.00\n支出\n5.00\n余额\n17.00')
  expect(await phone.shown('下月').count()).toBe(0)
})

test('a customer is shown only once the team’s choice of fields has loaded', async () => {
  const { cusId } = await samples.ids('crm', 'cus/getList')
  const fields = '/crm/cusField/getCustom'
  // The first request for the fields fails, which brings up the button to try again. The second is
  // held back, so that the state in between can be looked at.
  await phone.page.route(`**${fields}`, (route) => route.abort(), { times: 1 })
  await phone.open(`/crm/cus/info?cusId=${cusId}&teamId=${samples.teamOf('crm')}`)
  await phone.sees('重试')
  const letGo = await holdBack(fields)
  await phone.tap('重试')
  await onPage('[aria-label=加载中]').waitFor()
  expect(await phone.shown('编辑').count()).toBe(0)
  letGo()
  await phone.sees('手机')
  await phone.sees('编辑')
})

test('a page sends no requests while another page covers it', async () => {
  await write('三月的', '2020-03-03')
  await phone.open(`/cash/rec/list?teamId=${teamId}&startDate=2020-03-01&endDate=2020-03-31`)
  await phone.sees('三月的')
  // Listening starts after the list has loaded, so its own first request isn't counted.
  const asked: string[] = []
  phone.page.on('request', (request) => asked.push(new URL(request.url()).pathname))
  await onPage('.record .title').click()
  await expect.poll(() => asked).toContain('/cash/rec/getInfo')
  await phone.sees('三月的')
  // Checked last, when the record's page has asked for its data and shown it: the covered list has
  // had time to send a request by then.
  expect(asked).not.toContain('/cash/rec/getList')
})

test('a list shows each row exactly once while colleagues add and delete rows', async () => {
  const written = []
  // Write one after the other, so that the order is certain. The list puts the newest first: 第49笔
  // on top, 第0笔 at the end.
  for (let index = 0; index < 50; index++) written.push(await write(`第${index}笔`))
  await phone.open(`/cash/rec/list?teamId=${teamId}&startDate=2020-02-01&endDate=2020-02-28`)
  await phone.sees('第49笔')
  const scrollDown = () => onPage('main').evaluate((content) => content.scrollTo(0, content.scrollHeight))
  // The next rows load before the person reaches the end.
  await onPage('main').evaluate((content) => content.scrollTo(0, 100))
  await phone.sees('第10笔')

  await write('新来的')
  // This deletes 第47笔 to 第49笔, while one new row came on top. With the rows loaded down to 第10笔,
  // asking simply for those from the 41st on would now start at 第7笔 and skip 第9笔 and 第8笔.
  for (const { obj } of written.slice(-3)) await samples.ask('/cash/rec/delete', obj)
  // The new row, then 第46笔 down to 第0笔: 48 in all. A row that is repeated, skipped or still there
  // after its deletion breaks the comparison.
  const expected = [
    '新来的',
    ...written
      .slice(0, -3)
      .map((_, index) => `第${index}笔`)
      .reverse(),
  ]
  await expect
    .poll(async () => {
      await scrollDown()
      return onPage('.record .text').allInnerTexts()
    })
    .toEqual(expected)
})

test('at the end of the cached rows, the next ones show as soon as the server has replied', async () => {
  const stock = { teamId: samples.teamOf('stock') }
  for (let index = 10; index < 40; index++)
    await samples.ask('/stock/prod/create', { ...stock, prodName: `货${index}` })
  const address = `/stock/report/stock?teamId=${stock.teamId}`
  // This first visit fills the cache. On the next one, the rows have to appear although the reply
  // is held back.
  await phone.open(address)
  await phone.hasLoaded()
  const rows = onPage('.record')
  expect(await rows.count()).toBe(20)

  const letGo = await holdBack('/stock/prod/getStockListTemp')
  await phone.open(address)
  await rows.first().waitFor()
  await onPage('main').evaluate((content) => content.scrollTo(0, content.scrollHeight))
  // Wait for the next frame: only then does the browser report that the page was scrolled.
  await phone.page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 20))))
  letGo()
  // Nobody scrolls again after the reply: having reached the end before it came must be enough to
  // get more rows.
  await expect.poll(() => rows.count()).toBeGreaterThan(20)

  const { page } = phone
  const size = page.viewportSize()!
  // In a window this tall, 20 rows leave nothing to scroll, so no scroll event can ask for more.
  // Turning the wheel over the list has to do it.
  await page.setViewportSize({ ...size, height: 4000 })
  await phone.open(address)
  await phone.hasLoaded()
  expect(await rows.count()).toBe(20)
  await rows.first().hover()
  await page.mouse.wheel(0, 100)
  await expect.poll(() => rows.count(), { message: 'where the first rows leave nothing to scroll' }).toBeGreaterThan(20)
  // The phone is shared, so the next tests need the usual height back.
  await page.setViewportSize(size)
})

test('a slow reply for one month doesn’t delay another month', async () => {
  const month = (ahead: number) => dayjs().add(ahead, 'month').format('YYYY-MM-01')
  // Odd numbers go to last month and even ones to the month before: 25 each, more than the 20 rows
  // that load at first.
  for (let index = 0; index < 50; index++) await write('旧的', month(index % 2 ? -1 : -2))
  await phone.open(`/cash/rec/main?teamId=${teamId}`)
  const scrollDown = () => onPage('main').evaluate((content) => content.scrollBy(0, 50))
  await onPage('[aria-label=上个月]').click()
  await phone.hasLoaded()
  const letGo = await holdBack('/cash/rec/getList')
  const isAsked = phone.page.waitForRequest('**/cash/rec/getList')
  await scrollDown()
  await isAsked
  // The month switcher ignores a second tap within half a second.
  await phone.page.waitForTimeout(500)
  await onPage('[aria-label=上个月]').click()
  await expect
    .poll(async () => {
      // More than 20 rows here mean that this month's second request was sent and answered while
      // last month's was still hanging.
      await scrollDown()
      return onPage('.record').count()
    })
    .toBeGreaterThan(20)
  letGo()
})

test('a form waits for its record, points to a wrong field, and keeps what was typed', async () => {
  const { obj } = await write('原来的')
  const letGo = await holdBack('/cash/rec/getInfo')
  await phone.open(`/cash/rec/edit_in?teamId=${teamId}&recId=${obj.recId}`)
  await onPage('[aria-label=加载中]').waitFor()
  // Without fields there is nothing to type into, so the record can't overwrite anything when it
  // arrives.
  expect(await onPage('input, textarea').count()).toBe(0)
  letGo()

  await phone.type('请输入', '0')
  await phone.type('请输入摘要', '改过的')
  await phone.tap('保存')
  await phone.sees('请输入大于0的金额')
  await expect.poll(() => onPage('input:focus').getAttribute('name')).toBe('amount')
  await phone.type('请输入', '5')

  // Reloading asks for confirmation even while a picker covers the form.
  await phone.tap('分类')
  await expect.poll(phone.title).not.toBe('编辑收入')
  // `dispatchEvent` returns false if a listener has called `preventDefault`, which is how a page
  // asks the browser to confirm leaving.
  const leaves = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(await phone.page.evaluate(leaves)).toBe(false)
  await phone.page.goBack()

  await phone.page.route('**/cash/rec/update', (route) => route.abort(), { times: 1 })
  await phone.tap('保存')
  await phone.sees(/网络中断/)
  await phone.page.goBack()
  await phone.tap('继续填写')
  expect(await onPage('textarea').inputValue()).toBe('改过的')

  // The record disappears while its form is still open. Leaving the form still works, and opening
  // the record afterwards leads to a message and then home.
  await samples.ask('/cash/rec/delete', obj)
  await onPage('.van-nav-bar__left').click()
  await phone.tap('离开')
  await expect.poll(phone.title).toBe('首页')
  await phone.open(`/cash/rec/info_in?teamId=${teamId}&recId=${obj.recId}`)
  await phone.sees('记录不存在或已被删除')
  await phone.tap('确认')
  await expect.poll(phone.title).toBe('首页')
})
