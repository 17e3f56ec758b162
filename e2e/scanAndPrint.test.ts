/*
 * Follows goods from a scanned code to the printed stock document, and checks what a list looks
 * like on paper. The tests share one app and one signed-in owner and use the sample company's team
 * for `vip`. Records are created by direct requests, while scanning, typing and printing go
 * through the pages.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, weChatOnPhone, type Phone } from './app'
import { openSamples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let owner: Phone
beforeAll(async () => {
  app = await startApp()
  owner = await app.phone()
  await owner.signIn('林小满')
})

test('goods are found by scanning or typing their code, and appear on the printed stock document', async () => {
  const { ask, teamOf } = await openSamples(owner)
  const teamId = teamOf('vip')
  const { obj: flour } = await ask('/vip/prod/create', { teamId, prodName: '高筋面粉', prodNo: '6901234567892' })
  await ask('/vip/prod/create', { teamId, prodName: '黄油', prodNo: 'B-7' })
  const picture = await fetch(`${app.server.address}/common/getBarCode?code=6901234567892&fileType=.jpg`)
  // The camera must have the picture before the page opens, because nothing is tapped to start
  // scanning.
  await app.showToCamera(await picture.arrayBuffer())

  await owner.open(`/vip/prod/pickcode?teamId=${teamId}`)
  await owner.sees('高筋面粉')
  await owner.type('输入编码', 'B-7')
  await owner.page.keyboard.press('Enter')
  await owner.sees('黄油')
  // Adding butter by its typed code must neither remove the scanned flour nor list it twice.
  expect(await owner.shown('高筋面粉').count()).toBe(1)

  // 3 × 0.075 is 0.225, so the document has to show the amount rounded up to 0.23.
  const itemList = [{ prodId: flour.prodId, qty: '3', price: '0.075' }]
  const { obj: note } = await ask('/vip/stockin/create', { teamId, itemList })
  const address = `/vip/stockin/printNote?inId=${note.inId}&teamId=${teamId}&docType=stockin&type=pdf&platform=web`
  await owner.open(`/office/webview/print?${new URLSearchParams({ url: address, title: '打印预览' })}`)
  const document = owner.page.frameLocator('iframe')
  await document.getByText('￥0.23').waitFor()

  // Browsers name a saved PDF after the window's title.
  await expect.poll(() => owner.page.title()).toMatch(/^入库单 RK\d+$/)
  const name = await owner.page.title()

  const printedTitles: Promise<string>[] = []
  // Replaces `window.print` in every frame and notes the title of the frame that calls it, as no
  // print dialog can be examined here.
  await owner.page.exposeBinding('print', ({ frame }) => void printedTitles.push(frame.title()))
  await owner.page.keyboard.press('Control+p')
  // The click moves the focus into the document, so the second shortcut is pressed inside the
  // frame. Both ways must print under the same title.
  await document.getByText('￥0.23').click()
  await owner.page.keyboard.press('Control+p')
  await expect.poll(() => Promise.all(printedTitles)).toEqual([name, name])

  const inWeChat = await app.phone({ userAgent: weChatOnPhone })
  await inWeChat.signIn('林小满')
  await inWeChat.open(owner.page.url())
  await inWeChat.page.frameLocator('iframe').getByText('￥0.23').waitFor()
  await inWeChat.sees('手机微信不能打印本页，请在电脑上打开')
  // The document can be read in WeChat on a phone, but a message stands in place of the print
  // button.
  expect(await inWeChat.shown('打印').count()).toBe(0)
})

test('a printed list has its total, but not the buttons beside it', async () => {
  const { teamOf } = await openSamples(owner)
  await owner.open(`/vip/stockin/main?teamId=${teamOf('vip')}`)
  await owner.sees('新增入库单')
  await owner.hasLoaded()
  await owner.page.emulateMedia({ media: 'print' })
  // `innerText` leaves out what the print styles hide. The pattern spans the whole text, such as
  // "合计:1,234.50元", so the label of a visible button would break the match.
  expect(await owner.page.locator('.page:not(.under) > footer').innerText()).toMatch(/^合计:[\d,.]+元$/)
})
