/*
 * Sells goods in a browser as a shop does: at the counter, as orders with freight and parcels,
 * with a scanner, and over a failing connection. The tests check amounts after discounts and
 * payments, and which questions the seller gets before a sale is saved. Direct requests prepare
 * data and read back what the server has stored. All tests share one team and the member 陈小美, and
 * they run in order: the sums and card balances of some depend on the sales that earlier ones have
 * left.
 */
import type { Route } from 'playwright'
import { beforeAll, expect, test } from 'vitest'
import { today } from '../rules/dates'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let lin: Phone
let samples: Samples
let teamId: string
let cusId: string
beforeAll(async () => {
  app = await startApp()
  lin = await app.phone()
  await lin.signIn()
  samples = await openSamples(lin)
  teamId = samples.teamOf('vip')
  for (const flag of ['So', 'AmtCard']) await ask(`/vip/team/setEnable${flag}`)
  const { obj: level } = await ask('/vip/cuslevel/create', { sortId: 1, levelName: '金卡', disRate: '0.9' })
  // Spreading the level into the request gives the new member that level, and with it the rate of
  // 0.9 on which the prices below rest.
  const { obj: member } = await ask('/vip/cus/create', { cusName: '陈小美', ...level })
  cusId = member.cusId
  // The card is worth the 100 charged, not the 90 received, so the first test can spend exactly
  // 100.
  await ask('/vip/charge/create', { cusId, chargeType: 'amt', chargeAmt: '100', recAmt: '90' })
})

/**
 * The shared team is filled in for each request. A body with its own teamId would override it,
 * because it is spread last.
 */
const ask = (path: string, body: object = {}) => samples.ask(path, { teamId, ...body })

/** Fills in a field of the pop-up and confirms it. */
async function fillPopup(label: string, text: string) {
  // Closed pop-ups may remain in the document, so only the visible one is used.
  const popup = lin.page.locator('.popup-form').filter({ visible: true })
  await popup.getByLabel(label, { exact: true }).fill(text)
  await popup.getByText('确定').click()
  // Waits until the pop-up is gone, since it could otherwise catch the next tap or be mistaken for
  // the next pop-up.
  await popup.waitFor({ state: 'hidden' })
}
const add = (name: string) => lin.page.getByRole('button', { name: `添加${name}` }).click()

test('a member pays by card and in cash, but by card no more than its balance', async () => {
  const { tap, sees, page } = lin
  await lin.open(`/vip/sale/editamt?teamId=${teamId}&ifSo=N`)
  await tap('选择会员')
  await tap('马惊蛰')
  await tap('手动添加')
  await add('草莓奶油蛋糕')
  await tap('确定')
  await sees('欠款:138.00元')
  await tap('马惊蛰')
  await tap('陈小美')
  const owed = page.locator('.page:not(.under)').getByText('欠款:')
  const message = 'another member gets goods at the price of the former one'
  // Choosing another member has to empty the list of goods, so the debt falls from 138.00 to 0.00.
  // The same cake is then added again at the new member's price.
  await expect.poll(() => owed.innerText(), { message }).toBe('欠款:0.00元')
  await tap('手动添加')
  await add('草莓奶油蛋糕')
  await tap('确定')
  const ownPrice = { message: 'a member of this level pays nine tenths of 138' }
  await expect.poll(() => owed.innerText(), ownPrice).toBe('欠款:124.20元')
  await tap('草莓奶油蛋糕')
  // This rate comes on top of the member's: 124.20 × 0.95 = 117.99. The next pop-up takes off
  // another 0.99, which leaves 117.00 to pay.
  await fillPopup('折扣', '0.95')
  await sees('￥117.99')
  await tap('减:折扣')
  await fillPopup('折扣金额', '0.99')
  await tap('储值卡')
  // 110 by card and 7 in cash cover the 117.00, so nothing is owed. Saving must still fail,
  // because the card holds only 100.
  await fillPopup('扣储值卡', '110')
  await tap('现金支付')
  await fillPopup('收款金额', '7')
  await sees('欠款:0.00元')
  await tap('保存')
  await sees('储值卡余额不足，还差10.00元')
  await tap('确认')
  await tap('储值卡')
  // With 100 by card and 7 in cash, 10.00 is missing. The form then proposes 17.00 in cash, which
  // is the 7 already entered plus the missing 10.
  await fillPopup('扣储值卡', '100')
  await tap('保存')
  await sees('陈小美欠款10.00元，确定没有收款吗？')
  await tap('去收款')
  const wholeInCash = { message: 'the 7 already received count as unpaid, or as all that is paid' }
  await expect.poll(() => page.getByLabel('收款金额', { exact: true }).inputValue(), wholeInCash).toBe('17.00')
  await tap('确定')
  await sees('欠款:0.00元')
  await tap('保存')
  await sees('保存成功')
  // After saving, the form is empty and ready for another sale of the same kind.
  await page.getByText('￥117.99').waitFor({ state: 'detached' })
  // The sale has used up the whole card. Later tests start from this balance.
  expect((await ask('/vip/cus/getInfo', { cusId })).obj.balAmt).toBe('0.00')
})

// No member is picked in this test, yet the order is expected under 陈小美. It relies on the form
// starting with the member of the earlier sale.
test('an order is shipped and paid in parts, and the sales report has the same sum as the list', async () => {
  const { tap, sees, page } = lin
  await lin.open(`/vip/sale/editamt?teamId=${teamId}&ifSo=Y`)
  await tap('显示智能识别')
  await lin.type('地址，姓名，电话之间用空格或逗号分开', '李雷 13812345678 上海市徐汇区漕溪北路88号')
  await tap('手动添加')
  await add('吐司')
  await tap('确定')
  await tap('加:运费')
  await fillPopup('运费', '1,200')
  await tap('现金支付')
  await fillPopup('收款金额', '2,000')
  await tap('保存')
  // The excess shows what is due: 2,000 − 783.80 = 1,216.20, which is 1,200 for freight and 16.20
  // for the toast at the member's price.
  await sees('多收了783.80元，确定没有找零吗？')
  await tap('修改收款')
  await fillPopup('收款金额', '0')
  await tap('保存')
  await sees('保存成功')

  await lin.open(`/vip/sale/main?teamId=${teamId}&type=待发货`)
  await sees(/未发货$/)
  await tap('陈小美')
  await tap('发货')
  await tap('吐司')
  await page.getByLabel('快递单号', { exact: true }).fill('SF1234567890')
  await tap('保存')
  await sees('SF1234567890')
  await tap('还款')
  // Leaves 1,216.20 − 1,000 = 216.20. The attempts that follow check both limits: an empty amount
  // is refused, and so is 216.21, one cent more than the debt.
  await fillPopup('还款金额', '1,000')
  await sees('216.20')
  await tap('还款')
  const amount = page.getByLabel('还款金额', { exact: true })
  await amount.fill('')
  await tap('确定')
  await sees('请输入还款金额')
  await tap('确认')
  await amount.fill('216.21')
  await tap('确定')
  await sees('不能大于还款金额')
  await tap('确认')
  await fillPopup('还款金额', '216.20')
  await page.goBack()
  // The only goods of this order have been shipped, so going back must show the list of unshipped
  // orders without it.
  await lin.shown('陈小美').waitFor({ state: 'detached' })
  // 陈小美 has paid everything. 马惊蛰 owes money for one sale, and waits for the goods of another.
  const [owed] = (await ask('/vip/sale/getListWithItem', { ifRec: 'N' })).obj.list
  // Paying 75 of this sale's 575.00 lets the list show a sum and a debt that differ: 575.00 and
  // 500.00.
  await ask('/vip/sale/addRecAmt', { saleId: owed.saleId, recAmt: '75' })
  await tap('待付款')
  await sees('欠款:500.00')
  await sees('合计：575.00')
  await sees('欠款：500.00')
  // Counting doesn't wait. Without this line, a list that is still loading would also give zero,
  // and the check would prove nothing.
  await lin.hasLoaded()
  expect(await lin.shown('陈小美').count()).toBe(0)

  await tap('全部')
  await tap('筛选')
  await page.locator('.picked-filter', { hasText: '会员' }).click()
  await tap('陈小美')
  await tap('确定')
  // These are the member's two sales so far: 117.00 from the first test and 1,216.20 from this
  // one. The report has to reach the same sum.
  await sees('1,333.20')
  await lin.open(`/vip/report/saleAmtReport?teamId=${teamId}`)
  await tap('按会员')
  await sees('1,333.20')
  await page.locator('.picked-filter').click()
  await sees('选择会员')
  await tap('陈小美')
  await sees('合计：1,333.20')
})

test('what a customer has paid too much can be paid back in parts', async () => {
  const { obj: goods } = await ask('/vip/prod/getList', { keyword: '吐司' })
  // The price is sent with the goods and applies as it is, without the member's rate, so the sale
  // costs 10.00.
  const itemList = [{ prodId: goods.list[0].prodId, qty: 1, stdPrice: '10' }]
  const { obj } = await ask('/vip/sale/create', { bizType: 'amt', ifSo: 'N', cusId, recAmt: '1000', itemList })
  await lin.open(`/vip/sale/infoamt?teamId=${teamId}&saleId=${obj.saleId}`)
  await lin.tap('还款')
  // A negative repayment returns money to the customer. The debt is 10 − 1,000 = −990.00, and
  // giving back 3 moves it to −987.00.
  await fillPopup('还款金额', '-3')
  await lin.sees('-987.00')
})

test('a seller who has entered the banknote instead of the price is asked about it once', async () => {
  const { tap, sees, page } = lin
  await lin.open(`/vip/sale/editamt?teamId=${teamId}&ifSo=N`)
  await tap('现金支付')
  await fillPopup('收款金额', '100')
  await tap('保存')
  await sees('请选择商品')
  await tap('确认')
  await tap('手动添加')
  await add('吐司')
  await tap('确定')
  await tap('保存')
  // 100 − 16.20 = 83.80. On the way back to the payment, the form proposes the exact price of
  // 16.20 instead of the banknote.
  await sees('多收了83.80元，确定没有找零吗？')
  await tap('修改收款')
  await expect.poll(() => page.getByLabel('收款金额', { exact: true }).inputValue()).toBe('16.20')
  await fillPopup('收款金额', '20')
  await page.route('**/vip/sale/create', (route) => route.abort(), { times: 1 })
  // The wait starts before the tap, because a request that fails quickly could otherwise be over
  // before anyone listens.
  const isLost = page.waitForEvent('requestfailed')
  await tap('保存')
  await sees('多收了3.80元，确定没有找零吗？')
  await tap('没有找零')
  await isLost
  // The first attempt never reached the server. The seller has already accepted the excess of
  // 3.80, so this second attempt must save without asking again.
  await tap('保存')
  await sees('保存成功')
  const [saved] = (await ask('/vip/sale/getListWithItem')).obj.list
  expect(saved.recAmt).toBe('20.00')

  await lin.open(`/vip/sale/infoamt?teamId=${teamId}&saleId=${saved.saleId}`)
  await tap('编辑')
  // The stored sale is still overpaid by 3.80, but nothing has changed since that was accepted, so
  // no question may appear. A new amount of 30 brings the question back.
  await tap('保存')
  await sees('保存成功')
  await tap('编辑')
  await tap('现金支付')
  await fillPopup('收款金额', '30')
  await tap('保存')
  await sees('多收了13.80元，确定没有找零吗？')
  await tap('修改收款')
  await fillPopup('收款金额', '20')
  await tap('储值卡')
  // Card and cash count together: 16.20 + 20 − 16.20 = 20.00 too much.
  await fillPopup('扣储值卡', '16.20')
  await tap('保存')
  await sees('多收了20.00元，确定没有找零吗？')
  await tap('修改收款')
  await fillPopup('收款金额', '0')
  await tap('储值卡')
  await fillPopup('扣储值卡', '0')
  await tap('保存')
  await sees('陈小美欠款16.20元，确定没有收款吗？')
  await tap('记为欠款')
  await sees('保存成功')

  await tap('编辑')
  // The same rule holds for debts: the 16.20 was recorded as owed, so saving it unchanged is
  // silent. Adding a cake for 124.20 raises the debt to 140.40 and has to be asked about.
  await tap('保存')
  await sees('保存成功')
  await tap('编辑')
  await tap('手动添加')
  await add('草莓奶油蛋糕')
  await tap('确定')
  await tap('保存')
  await sees('陈小美欠款140.40元，确定没有收款吗？')
})

test('after a lost reply, the person chooses whether to correct the saved sale or to make another one', async () => {
  const { tap, sees, page } = lin
  // Asks for up to 100 rows, so that the tests can count sales by the length of the list. With
  // more sales than that, the counts would stop growing.
  const sales = async (): Promise<{ recAmt: string }[]> =>
    (await ask('/vip/sale/getListWithItem', { rows: 100 })).obj.list
  const before = (await sales()).length
  async function sellUnheard() {
    await lin.open(`/vip/sale/editamt?teamId=${teamId}&ifSo=N&cusId=${cusId}`)
    await tap('手动添加')
    await add('吐司')
    await tap('确定')
    const loseReply = async (route: Route) => {
      // The request does reach the server, and only its reply is thrown away. The sale is
      // therefore stored while the page believes that saving failed.
      await route.fetch()
      await route.abort()
    }
    await page.route('**/vip/sale/create', loseReply, { times: 1 })
    const isLost = page.waitForEvent('requestfailed')
    await tap('保存')
    await tap('记为欠款')
    await isLost
    await tap('现金支付')
    // The second attempt differs from the stored sale, which has no payment. That makes it visible
    // later which of the two contents was kept.
    await fillPopup('收款金额', '5')
    await tap('保存')
    await tap('记为欠款')
  }

  await sellUnheard()
  await tap('修改已保存的')
  await page.waitForURL('**saleId=*')
  await tap('保存')
  await sees('保存成功')
  // After the correction, the form leaves the saved sale and is ready for a new one. Its address
  // no longer has an id then.
  await page.waitForURL(({ search }) => !search.includes('saleId'))
  const [made, ...others] = await sales()
  // One sale more than before, with the 5.00 of the second attempt: the stored sale was changed,
  // not doubled.
  expect([made!.recAmt, others.length]).toEqual(['5.00', before])

  await sellUnheard()
  await tap('再提交一次')
  await sees('保存成功')
  // One sale comes from the first round and two from this round, where both attempts are kept.
  expect((await sales()).length).toBe(before + 3)
})

/** Saves an order of 陈小美 with one of each of these goods, and returns its id. */
async function order(stdPrice: string, names: string[], amounts: object = {}): Promise<string> {
  const { list } = (await ask('/vip/prod/getList', { rows: 100 })).obj
  const itemList = names.map((name) => {
    const { prodId } = list.find(({ prodName }: { prodName: string }) => prodName === name)
    return { prodId, qty: '1', stdPrice }
  })
  return (await ask('/vip/sale/create', { bizType: 'amt', ifSo: 'Y', cusId, ...amounts, itemList })).obj.saleId
}

test('an order can get its price later, without a question about its payment', async () => {
  const saleId = await order('0', ['草莓奶油蛋糕'])
  await lin.open(`/vip/sale/editamt?teamId=${teamId}&saleId=${saleId}`)
  await lin.tap('草莓奶油蛋糕')
  // Nothing was due at a price of 0. The debt that now arises comes from the late price, not from
  // a forgotten payment, so saving must be silent.
  await fillPopup('标价', '388')
  await lin.tap('保存')
  await lin.sees('保存成功')
})

// In each case nothing is owed at first: 10 − 10 paid, 10 − 10 discount, or 8 freight − 8 paid.
// The added cake costs 124.20. The seller is asked about that debt only if the order's goods
// already had a price.
test.each([
  { what: 'a paid order', amounts: { recAmt: '10' }, answer: '陈小美欠款124.20元，确定没有收款吗？' },
  { what: 'a free order', amounts: { disAmt: '10' }, answer: '陈小美欠款124.20元，确定没有收款吗？' },
  {
    what: 'an order with paid freight, but without a price yet',
    price: '0',
    amounts: { freightAmt: '8', recAmt: '8' },
    answer: '保存成功',
  },
])('after adding goods to $what, the seller reads $answer', async ({ price = '10', amounts, answer }) => {
  const saleId = await order(price, ['吐司'], amounts)
  await lin.open(`/vip/sale/editamt?teamId=${teamId}&saleId=${saleId}`)
  await lin.tap('手动添加')
  await add('草莓奶油蛋糕')
  await lin.tap('确定')
  await lin.tap('保存')
  await lin.sees(answer)
})

test('goods that aren’t ticked for a parcel can be shipped later', async () => {
  const saleId = await order('10', ['吐司', '草莓奶油蛋糕'])
  await lin.open(`/vip/sale/infoamt?teamId=${teamId}&saleId=${saleId}`)
  await lin.tap('发货')
  await lin.tap('吐司')
  await lin.tap('保存')
  await lin.sees('无快递单号')
  await lin.hasLoaded()
  // The button must remain, because the cake still has to be shipped.
  expect(await lin.shown('发货').count(), 'goods count as shipped that weren’t ticked').toBe(1)
  // A locator searches anew at each use, so this one serves both the order's own page and the form
  // for editing it.
  const shipped = lin.page.locator('.page:not(.under)').locator('.line, .record').filter({ hasText: '已发货' })
  expect(await shipped.allInnerTexts()).toEqual([expect.stringContaining('吐司')])
  await lin.tap('编辑')
  await lin.hasLoaded()
  await expect.poll(() => shipped.allInnerTexts()).toEqual([expect.stringContaining('吐司')])
  await lin.page.goBack()
  await lin.tap('发货')
  await lin.sees('草莓奶油蛋糕')
  // The second parcel may offer only what is left. Toast that showed up here could be shipped
  // twice.
  expect(await lin.page.locator('.page:not(.under)').innerText()).not.toContain('吐司')
})

test('without orders and cards, old sales still add up, and goods that were disabled for the online shop can be enabled', async () => {
  const { tap, sees, page } = lin
  await ask('/vip/charge/create', { cusId, chargeType: 'amt', chargeAmt: '100', recAmt: '100' })
  const prodId = (await samples.find('vip', 'prod/getList', 'prodId', { prodName: '吐司' }))!.prodId
  const itemList = [{ prodId, qty: '1', stdPrice: '50' }]
  // The debt is 50 + 8 − 30 = 28.00, with the freight and the card payment made while orders and
  // cards were still enabled.
  const sale = { cusId, bizType: 'amt', ifSo: 'Y', saleDate: today(), freightAmt: '8', lessChargeAmt: '30', itemList }
  const { saleId } = (await ask('/vip/sale/create', sale)).obj
  await ask('/vip/prod/updateIfValue', { prodIds: prodId, ifValue: 'N' })
  for (const flag of ['So', 'AmtCard']) await ask(`/vip/team/setUnEnable${flag}`)

  const shown = (text: RegExp) => expect.poll(() => page.locator('.page:not(.under)').innerText()).toMatch(text)
  await lin.open(`/vip/sale/infoamt?saleId=${saleId}&teamId=${teamId}`)
  await shown(/运费\s+8\.00\s+折扣\s+0\.00\s+储值卡\s+30\.00\s+现金支付\s+0\.00\s+欠款\s+28\.00/)
  await tap('编辑')
  await shown(/加:运费\s+8\.00/)
  await tap('储值卡')
  // Taking back the 30 raises the debt to 58.00, and the card then pays all of it. An existing
  // card payment must stay editable although cards are now disabled.
  await fillPopup('扣储值卡', '0')
  await sees('欠款:58.00元')
  await tap('储值卡')
  await fillPopup('扣储值卡', '58')
  await tap('保存')
  await sees('保存成功')

  await lin.open(`/vip/prod/main?teamId=${teamId}`)
  await page.locator('.record', { hasText: '吐司' }).getByRole('button', { name: '更多' }).click()
  await tap('启用')
  await expect.poll(async () => (await ask('/vip/prod/getInfo', { prodId })).obj.ifValue).toBe('Y')
  // The team is shared, so both settings are restored for whatever runs next.
  for (const flag of ['So', 'AmtCard']) await ask(`/vip/team/setEnable${flag}`)
})

test('a scanner at the counter types several codes a second: all goods are sold, and no question is answered', async () => {
  const { page, signIn, open, tap, sees } = await app.phone({ hasTouch: false })
  await signIn()
  const prices = { 'K-1': '9.50', 'K-2': '18.00' }
  for (const [prodNo, stdPrice] of Object.entries(prices))
    await ask('/vip/prod/create', { prodName: prodNo, prodNo, stdPrice })
  // A scanner acts like a keyboard that types the code and ends it with Enter.
  const scan = async (code: string) => {
    await page.keyboard.type(code)
    await page.keyboard.press('Enter')
  }
  await open(`/vip/sale/editamt?teamId=${teamId}&ifSo=N`)
  await tap('扫码添加')
  const focused = () => page.evaluate(() => (document.activeElement as HTMLInputElement).placeholder)
  await expect.poll(focused).toBe('输入编码')
  // Gives chosen codes their faults: K-0 fails like a lost connection, and K-8 loses the session.
  // The delay of 300 ms makes codes arrive while earlier ones are still being looked up.
  await page.route('**/getInfoByBarcode', async (route) => {
    const { barcode } = route.request().postDataJSON()
    if (barcode === 'K-0') return route.abort()
    if (barcode === 'K-8') await page.context().clearCookies()
    await page.waitForTimeout(300)
    await route.continue()
  })
  for (const code of ['K-0', 'K-1', 'K-9', 'K-1', 'K-2']) await scan(code)
  // After a click, the next code must still reach the field.
  await page.getByRole('dialog', { name: '扫码' }).click({ position: { x: 5, y: 5 } })
  for (const code of ['K-8', 'K-2', 'K-1', 'K-0', 'K-0']) await scan(code)
  await tap('完成')
  const offline = '网络连接失败，没有添加“K-0”'
  const faults = [offline, '没有找到编码为“K-9”的商品', '登录已过期，没有添加“K-8”', offline, offline]
  // The faults are collected and shown together in the order of scanning, so that no message
  // interrupts the scanning.
  await sees(faults.join('\n'))
  await tap('确认')
  await tap('登录演示帐号')
  // Three K-1 and two K-2 make 3 × 9.50 + 2 × 18.00 = 64.50. This includes the two codes scanned
  // right after K-8, although the session was lost by then.
  await sees('欠款:64.50元')

  await tap('保存')
  await sees('散客欠款64.50元，确定没有收款吗？')
  // For a moment, a new question ignores all keys.
  await page.locator('.tapped-place').waitFor({ state: 'hidden' })
  // The code and its Enter must neither answer the open question nor add goods. The button is
  // still there afterwards, and the debt is still 64.50.
  await scan('K-1')
  await tap('去收款')
  await sees('欠款:64.50元')
})
