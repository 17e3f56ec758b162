/*
 * Plays through stock work in the browser: giving goods out, counting them, scanning them and
 * reading long documents. The tests share one app and the phone `lin`, and documents saved by one
 * test change the stock that later ones find. The second test also goes on from the page where the
 * first one ends, so their order matters; the later ones open their own addresses.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let lin: Phone
let partner: Phone
beforeAll(async () => {
  app = await startApp()
  ;[lin, partner] = [await app.phone(), await app.phone()]
  await lin.signIn()
})

test('goods are given out up to the stock, and the partner sees the stock document without prices', async () => {
  const { page, tap, sees, shown } = lin
  // The test reads the shared link from the clipboard further down, which the browser allows only
  // with this permission.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await tap('小满货栈宝')
  await tap('出库')
  await tap('请选择')
  await tap('河坊街门店')
  await tap('手动添加')
  // Waits until the popup is gone, so that the next tap doesn't meet it while it closes.
  const confirmLine = async () => {
    const popup = page.locator('.line-popup').filter({ visible: true })
    await popup.getByText('确定').click()
    await popup.waitFor({ state: 'hidden' })
  }
  const addOne = (name: string) => page.getByRole('button', { name: `添加${name}` }).click()
  await addOne('高筋面粉')
  await addOne('高筋面粉')
  // After a tap, a second press is ignored for a moment.
  await page.locator('.tapped-place').waitFor({ state: 'hidden' })
  // The button clicked last keeps the focus, so Space presses it. Two clicks and two presses make
  // the 4 bags expected below.
  for (let presses = 0; presses < 2; presses++) await page.keyboard.press('Space')
  await page.goBack()
  await sees('填写的内容还没有保存，确定要离开吗?')
  await tap('继续填写')
  await tap('细砂糖')
  // One entry isn't a number, the other has 15 decimals where 4 are allowed. Both must leave the
  // popup open, as the next round types into the same field.
  for (const [typed, fault] of [
    ['一些', '请输入数字'],
    ['0.356901234567892', '数量最多4位小数'],
  ] as const) {
    await page.getByLabel('数量').fill(typed)
    await tap('确定')
    await sees(fault)
  }
  await page.getByLabel('数量').fill('3')
  // A scanner presses Enter at once.
  await Promise.all(['1', 'Enter'].map((key) => page.keyboard.press(key)))
  await page.getByLabel('数量').fill('1.5')
  await confirmLine()
  await page.getByRole('button', { name: '已选' }).click()
  const sugar = page.getByLabel('细砂糖的数量')
  // The cart has a quantity field of its own, which must refuse text as the popup does.
  await sugar.fill('12 箱')
  const cart = page.getByRole('dialog', { name: '已选商品' })
  await cart.getByText('确定').click()
  await sees('请输入数字')
  await sugar.fill('1.5')
  await cart.getByText('确定').click()

  await sees('数量:4袋 单价:98')
  await tap('手动添加')
  await sees('已选:4')
  // Going back from the picker must keep the lines that were chosen.
  await page.goBack()
  await sees('数量:4袋 单价:98')
  await tap('高筋面粉')
  await page.getByLabel('数量').fill('99')
  // The price is typed with a thousands separator. 99 × 1,000.25 is 99,024.75; the 1.5 of sugar
  // add the other 11.25 of the total.
  await page.getByLabel('单价').fill('1,000.25')
  await confirmLine()
  await sees('￥99,036.00')
  // The total was shown for 99 bags without complaint: it is saving that compares the quantity
  // with the 26 in stock. The form stays open, so the quantity can be lowered to 6.
  await tap('保存')
  await sees('“高筋面粉”库存不足，现有26袋')
  await tap('确认')
  await tap('高筋面粉')
  await page.getByLabel('数量').fill('6')
  await confirmLine()
  await tap('保存')
  await sees('保存成功')

  await tap('出库单查询')
  await shown(/^No\.CK/)
    .first()
    .click()
  await sees('河坊街门店')
  await tap('转发')
  await tap('分享给好友')
  await sees('链接已复制，请粘贴发给好友')
  // Takes the link out of the copied text, up to the next white space.
  const sent = /http\S+/.exec(await page.evaluate(() => navigator.clipboard.readText()))![0]
  await partner.signIn('郑新来')
  // WeChat's own menu sends the address of the page on screen.
  for (const address of [sent, page.url()]) {
    await partner.open(address)
    // Waits for the quantity first. On a page that is still empty, the check that the price is
    // missing would pass for nothing.
    await partner.sees('6袋')
    expect(await partner.page.locator('.page:not(.under)').innerText()).not.toContain('1,000.25')
  }
  // The price is still there for `lin`, so it was hidden from the partner and not lost.
  await page.reload()
  await sees('数量:6袋 单价:1,000.25')
})

test('counted stock turns into documents for loss and surplus, even if nothing is left', async () => {
  const { page, tap, sees, shown } = lin
  const { ask, teamOf } = await openSamples(lin)
  const apron = { prodName: '围裙', barcode: 'WQ-1', unit: '条', initQty: 10, initPrice: 3, outPrice: 8 }
  await ask('/stock/prod/create', { teamId: teamOf('stock'), ...apron })
  // Leaves the document on which the previous test ended, back to the page that offers the stock
  // count.
  await page.goBack()
  await page.goBack()
  await page.goBack()
  await tap('库存盘点')
  await tap('手动添加')
  await page.getByRole('button', { name: '添加淡奶油' }).click()
  await tap('确定')
  // Zero is a real count, not an empty field: the whole stock of 5 boxes becomes the loss.
  await page.getByLabel('淡奶油的盘点数').fill('0')
  await page.goBack()
  await expect.poll(() => shown(/还没有保存/).count(), { message: 'a count is lost without a question' }).toBe(1)
  await tap('继续填写')
  await tap('手动添加')
  await page.getByRole('button', { name: '添加牛皮纸袋' }).click()
  await tap('确定')
  await page.getByLabel('牛皮纸袋的盘点数').fill('350')
  // No count is above the stock yet, so a surplus document is refused.
  await tap('生成盘盈单')
  await sees('盈亏数量不能全为负数和0')
  await tap('确认')
  await page.getByRole('button', { name: /生成盘亏单/ }).click()
  await sees('数量:5盒 单价:38')
  await tap('保存')
  await page.waitForURL('**/stocktake/main*')

  // A surplus is valued at the purchase price, whether the goods were picked or scanned. Without one, the average price
  // applies.
  await page.getByLabel('牛皮纸袋的盘点数').fill('5000')
  await tap('扫码添加')
  for (const code of ['100005', apron.barcode]) {
    await lin.type('输入编码', code)
    await page.keyboard.press('Enter')
  }
  await sees('围裙 已添加')
  await tap('完成')
  // The four decimals must survive the subtraction of the stock, so the surplus below has to end
  // in 0045.
  await page.getByLabel('六寸蛋糕盒的盘点数').fill('999.0045')
  await page.getByLabel('围裙的盘点数').fill('12')
  await page.getByRole('button', { name: /生成盘盈单/ }).click()
  await sees(/^数量:[\d.]+0045个 单价:3.2$/)
  await sees(/^数量:[\d,]+个 单价:0.35$/)
  // 12 counted less 10 in stock, at the purchase price of 3 rather than the selling price of 8.
  await sees('数量:2条 单价:3')
  await tap('围裙')
  // Removes the apron from this document only. Its difference remains unsettled, so leaving must
  // still ask, and a second surplus document must offer the same 2 again.
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('dialog').getByText('删除', { exact: true }).click()
  await tap('保存')
  await page.waitForURL('**/stocktake/main*')
  await page.goBack()
  await sees(/还没有保存/)
  await tap('继续填写')
  await page.getByRole('button', { name: /生成盘盈单/ }).click()
  await sees('数量:2条 单价:3')
  await tap('保存')
  await page.waitForURL('**/stocktake/main*')
  // No question is expected now, since the differences have been turned into documents.
  await page.goBack()
  await tap('库存')
  await sees('0盒')
})

test.each(['/stock/stockin/edit', '/stock/stocktake/main'])(
  'goods scanned by two spellings of their code on %s get one line',
  async (path) => {
    const { ask, teamOf } = await openSamples(lin)
    const teamId = teamOf('stock')
    // The lengths of the two paths differ, giving WH-19 and WH-21, so each run creates goods with
    // a code of their own.
    const barcode = `WH-${path.length}`
    await ask('/stock/prod/create', { teamId, prodName: '货架标签', barcode })
    await lin.open(`${path}?teamId=${teamId}`)
    await lin.tap('扫码添加')
    await lin.page.getByPlaceholder('输入编码').waitFor()
    expect(await lin.page.locator('input:focus').count(), 'a keyboard covers the camera').toBe(0)
    // Lower case, upper case and lower case again: three entries that must count as the same
    // goods.
    for (const code of [barcode.toLowerCase(), barcode, barcode.toLowerCase()]) {
      await lin.type('输入编码', code)
      await lin.page.keyboard.press('Enter')
    }
    await lin.sees('货架标签 ×3')
    await lin.tap('完成')
    expect(await lin.shown('货架标签').count()).toBe(1)
  },
)

test('a list shows the first lines of a long stock document, loads the others on request and keeps them up to date', async () => {
  const { page, tap, sees, shown } = lin
  const { ask, teamOf } = await openSamples(lin)
  const teamId = teamOf('stock')
  const { prodId } = (await ask('/stock/prod/create', { teamId, prodName: '手套', unit: '双' })).obj
  // Quantities 1 to 25 make each line recognisable by its text, and add up to 25 × 26 / 2 = 325.
  const itemList = Array.from({ length: 25 }, (_, index) => ({ prodId, qty: index + 1, price: 1 }))
  const { inId } = (await ask('/stock/stockin/create', { teamId, itemList })).obj

  await lin.open(`/stock/stockin/main?teamId=${teamId}`)
  await sees(/^共计325个/)
  await shown('显示更多').first().click()
  // Lines far from the visible part aren't rendered.
  await shown('20双').scrollIntoViewIfNeeded()
  await sees('25双')

  await shown(/^No\.RK/)
    .first()
    .click()
  await sees('删除')
  // Changes the document behind the open page: the line of 1 goes and one of 30 comes. The list
  // must show that on return, with the further lines still loaded.
  await ask('/stock/stockin/update', { inId, itemList: [...itemList.slice(1), { prodId, qty: 30, price: 1 }] })
  await page.goBack()
  await shown('20双').scrollIntoViewIfNeeded()
  await sees('30双')

  // The list still has lines of the stock document that is deleted now. Refreshing them must neither show an error nor
  // close the list.
  await shown(/^No\.RK/)
    .first()
    .click()
  await tap('删除')
  await page.getByRole('dialog').getByText('删除', { exact: true }).click()
  await page.waitForURL('**/stockin/main*')
  // First the old lines must go and loading must end. Checked earlier, the absence of an error
  // would prove nothing.
  await shown('30双').waitFor({ state: 'detached' })
  await lin.hasLoaded()
  expect(await shown(/已被删除/).count()).toBe(0)
  expect(page.url()).toContain('/stockin/main')
})
