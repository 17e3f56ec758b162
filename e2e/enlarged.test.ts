/*
 * Checks in a browser that touch gestures and enlarged text leave the app's pages usable. One
 * phone is signed in before the tests and shared by them. The two gesture tests act on the page
 * that is open after signing in, and compare its position before and after raw or simulated
 * touches. The cases of the last test then open pages of their own, with long amounts put into the
 * server's replies, and run a function in the page that returns the texts it finds damaged.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let phone: Phone
let samples: Samples
beforeAll(async () => {
  phone = await (await startApp()).phone()
  await phone.signIn()
  samples = await openSamples(phone)
})

test('a page that was pulled down returns to the top even if a second finger touches it', async () => {
  const { page } = phone
  await phone.hasLoaded()
  const topOfPage = () =>
    page.locator('.van-pull-refresh__track').evaluate((track) => track.getBoundingClientRect().top)
  const top = await topOfPage()
  // Playwright's own touchscreen can only tap, so dragging and adding a finger need the browser's
  // debugging protocol.
  const browser = await page.context().newCDPSession(page)
  // A finger's place in the list is its id. The first finger must therefore stay first when the
  // second one joins, and an empty list lifts both.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: [x: number, y: number][]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints: points.map(([x, y], id) => ({ id, x, y })) })
  await touch('touchStart', [195, 200])
  for (let y = 210; y <= 300; y += 10) await touch('touchMove', [195, y])
  // Proves that the page has moved at all. Otherwise the last check would also pass if the touches
  // had no effect.
  expect(await topOfPage()).toBeGreaterThan(top)
  await touch('touchStart', [195, 300], [100, 500])
  await touch('touchEnd')
  await expect.poll(topOfPage).toBe(top)
})

test('one finger moves an enlarged page and doesn’t refresh it', async () => {
  const { page } = phone
  const view = () =>
    page.evaluate(() => {
      const { scale, pageLeft, pageTop } = visualViewport!
      return { scale, pageLeft, pageTop }
    })
  await phone.hasLoaded()
  let requests = 0
  page.on('request', (request) => request.method() === 'POST' && requests++)
  // The first finger alone would pull the page down and refresh it. Together with the second one, it zooms in.
  await phone.swipe([195, 480, 195, 580], [195, 360, 195, 260])
  // The fingers start 120 pixels apart (480 − 360) and end 320 apart (580 − 260), about 2.7 times
  // as far, so 1.5 leaves some room.
  const enlarged = await view()
  expect(enlarged.scale).toBeGreaterThan(1.5)

  await phone.swipe([70, 100, 10, 100])
  await expect.poll(async () => (await view()).pageLeft).toBeGreaterThan(enlarged.pageLeft)
  // One swipe may not reach the top of the enlarged page, so each attempt swipes down again before
  // it reads the position.
  await expect
    .poll(async () => {
      await phone.swipe([40, 20, 40, 150])
      return (await view()).pageTop
    })
    .toBe(0)
  expect(requests).toBe(0)
})

/** Finds numbers that wrap and texts that are cut off. Runs in the page. */
function damagedTexts() {
  // A text that lies across the right edge of its scroller or of the `th.edge` cell is partly
  // hidden. Texts outside a scroller have no such edges and pass.
  const edgesOf = (table: Element | null) =>
    table ? [table, table.querySelector('th.edge')!].map((part) => part.getBoundingClientRect().right) : []
  const texts = document.querySelectorAll<HTMLElement>('.page:not(.under) :is(td, b, span)')
  return [...texts]
    .filter((text) => {
      const content = document.createRange()
      content.selectNodeContents(text)
      // A range over plain text has one rectangle per line, so a number with two of them has
      // wrapped.
      const isBroken = /^¥?[\d,.]+$/.test(text.innerText) && content.getClientRects().length > 1
      const isCut = getComputedStyle(text).overflow === 'hidden' && text.scrollWidth > text.clientWidth
      const { left, right } = content.getBoundingClientRect()
      const isAtEdge = edgesOf(text.closest('.scroller')).some((edge) => left < edge && edge < right)
      return (
        isBroken || isCut || isAtEdge || (text.matches('.van-tab__text') && text.scrollHeight > text.clientHeight + 1)
      )
    })
    .map((text) => text.innerText)
}

test.each([
  { page: '/stock/report/main', amount: '1234567.89', shows: '¥1,234,567.89' },
  { page: '/crm/report/salesBizreAmt_month', amount: '1234567.89', shows: '1,234,567.89' },
  { page: '/acct/report/dupont', amount: '1,234,567.89', shows: '1,234,567.89' },
  { page: '/crm/cus/info', amount: '', shows: '签单记录' },
])('$page doesn’t break or cut off numbers and tabs on a phone with large text', async ({ page, amount, shows }) => {
  const product = page.split('/')[1]!
  const reports = /\/report\/(getStockReport|getAmtListByYear|dupont)$/
  // The cases share the page, so earlier handlers remain. Playwright asks the newest one first,
  // which makes the current case's amount win.
  await phone.page.route(reports, async (route) => {
    const response = await route.fetch()
    // Replaces quoted decimals such as "680.00" and quoted groups of four digits with the long
    // amount.
    await route.fulfill({ response, body: (await response.text()).replace(/"([\d,]+\.\d+|\d{4})"/g, `"${amount}"`) })
  })
  const { cusId = '' } = await samples.ids('crm', 'cus/getList')
  // The chart measures the size of texts only when it opens.
  await phone.page.addStyleTag({ content: 'html { text-size-adjust: 160% }' })
  await phone.openWithin(`${page}?${new URLSearchParams({ teamId: samples.teamOf(product), cusId })}`)
  await phone.sees(shows)
  await phone.hasLoaded()
  expect(await phone.page.evaluate(damagedTexts)).toEqual([])
})
