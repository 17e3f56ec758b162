/*
 * Checks that a quick second tap does nothing where it would delete or submit once too often, and
 * still counts where people add items to a cart. One signed-in phone serves all the tests, and
 * each test opens its page anew. An element with the class tapped-place covers the spot for a
 * while after a tap, so tests wait for it to go or look for it.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let sun: Phone
let samples: Samples
beforeAll(async () => {
  sun = await (await startApp()).phone()
  await sun.signIn('孙芒种')
  samples = await openSamples(sun)
})

async function beginPurchase() {
  await sun.open(`/appr/home/main?teamId=${samples.teamOf('appr')}`)
  await sun.tap('采购')
  await sun.sees('保存为草稿')
  await sun.hasLoaded()
}

/** Adds rows until there are three, and returns the buttons that delete them. */
async function addRows() {
  const buttons = sun.shown('删除该行')
  // A new purchase begins with one row, so the two taps lead to 2 and then 3. Waiting for each
  // count keeps these taps apart.
  for (const count of [2, 3]) {
    await sun.tap('+ 添加明细行')
    await expect.poll(() => buttons.count()).toBe(count)
  }
  return buttons
}

async function addPictures() {
  const buffer = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')
  const files = ['1.svg', '2.svg', '3.svg'].map((name) => ({ name, mimeType: 'image/svg+xml', buffer }))
  // The listener has to be there before the tap that opens the file chooser, or the event is
  // missed.
  sun.page.once('filechooser', (chooser) => chooser.setFiles(files))
  await sun.tap('附件')
  await sun.tap('拍照或相册')
  const buttons = sun.page.locator('.tile').getByLabel('删除')
  await expect.poll(() => buttons.count()).toBe(3)
  await sun.hasLoaded()
  return buttons
}

test.each([
  ['row', addRows],
  ['picture', addPictures],
])('a double tap deletes one %s, not also the next one', async (_, addThree) => {
  await beginPurchase()
  const buttons = await addThree()
  // The callback runs between the two taps, so the second one comes when the next item has already
  // taken the place of the deleted one.
  await sun.doubleTap(buttons.first(), () => expect.poll(() => buttons.count()).toBe(2))
  expect(await buttons.count()).toBe(2)
})

test('a slow phone ignores the second tap of a double tap even if it handles it late', async () => {
  await beginPurchase()
  const buttons = await addRows()
  const cover = sun.page.locator('.tapped-place')
  await buttons.first().scrollIntoViewIfNeeded()
  // A cover left over from adding rows would catch the first tap.
  await cover.waitFor({ state: 'hidden' })
  const { x, y } = (await buttons.first().boundingBox())!
  const browser = await sun.page.context().newCDPSession(sun.page)
  async function tap(timestamp?: number) {
    const touchPoints = [{ x: x + 20, y: y + 20 }]
    await browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints, timestamp })
    await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp })
  }
  await tap()
  // In seconds, as the protocol counts them. The late tap is sent after the cover has gone but
  // carries this earlier time, so its timestamp alone gives it away.
  const soonAfter = Date.now() / 1000
  await expect.poll(() => buttons.count()).toBe(2)
  await cover.waitFor({ state: 'hidden' })
  await tap(soonAfter)
  expect(await buttons.count(), 'after a late tap').toBe(2)
  await cover.waitFor({ state: 'hidden' })
  await tap()
  await expect.poll(() => buttons.count(), { message: 'after another tap' }).toBe(1)
})

test('“保存为草稿” can’t be tapped again while the page is closing', async () => {
  await beginPurchase()
  const { x, y } = (await sun.shown('保存为草稿').boundingBox())!
  // On slow phones, the page stays for a moment after the app has begun to go back.
  await sun.page.evaluate(
    ([x, y]) => {
      // Instead of going back, notes the class of whatever lies under the finger at that moment.
      // The page stays open, so the note can be read.
      history.go = () => (document.body.dataset.hit = document.elementFromPoint(x, y)!.className)
    },
    [x + 5, y + 5] as const,
  )
  await sun.page.touchscreen.tap(x + 5, y + 5)
  await expect.poll(() => sun.page.locator('body').getAttribute('data-hit')).toBe('tapped-place')
})

test('both taps of a double tap on “+” count at once, and their dots vanish in the cart', async () => {
  await sun.open(`/crm/prod/pick?teamId=${samples.teamOf('crm')}`)
  const dots = sun.page.locator('.cart .dot')
  await sun.doubleTap(sun.page.getByRole('button', { name: '添加定制庆典蛋糕' }), async () => {
    await sun.sees('已选:1')
    // This dot has hardly moved: the second tap hits it.
    expect(await dots.count()).toBe(1)
  })
  await sun.sees('已选:2')
  await expect.poll(() => dots.count()).toBe(0)
})
