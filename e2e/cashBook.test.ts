/*
 * Has two people work in the same cash book on their own phones, and checks that records, totals
 * and typed text survive each other's changes, lost replies and slow ones. Each test starts on the
 * main page of the book and has to lead back there, because the next one begins by tapping a
 * button on it. Routes in the browser hold back or drop replies, which makes the order of events
 * certain.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'

let app: Awaited<ReturnType<typeof startApp>>
let owner: Phone
let operator: Phone
beforeAll(async () => {
  app = await startApp()
  owner = await app.phone()
  operator = await app.phone()
  await Promise.all([owner.signIn('林小满'), operator.signIn('赵立春')])
  for (const phone of [owner, operator]) await phone.tap('小满记账')
})

/**
 * Skips hidden matches, as a page underneath may still contain the same record.
 */
const record = (phone: Phone, text: string) => phone.page.locator('.record').filter({ hasText: text, visible: true })

test('records that one person adds count in the totals that another person sees', async () => {
  await operator.tap('新增收入')
  await operator.type('请输入', '1,000.50')
  await operator.type('请输入摘要', '第一笔')
  await operator.tap('点击选择账户')
  await operator.tap('现金')
  await operator.tap('点击选择分类')
  await operator.tap('服务收入')
  await operator.tap('保存')
  await operator.tap('继续添加')
  // The next record starts with the same account and category, and nothing else.
  await expect.poll(() => operator.page.getByPlaceholder('请输入', { exact: true }).inputValue()).toBe('')
  // Account and category aren't chosen again, so the second record can only be saved if both were
  // carried over.
  await operator.sees('服务收入')
  await operator.type('请输入', '0.25')
  await operator.type('请输入摘要', '第二笔')
  await operator.tap('保存')
  await operator.tap('返回')
  // Both records are saved by now, so the owner's report below has to include them.
  await record(operator, '第二笔').waitFor()

  await owner.tap('报表')
  await owner.tap('收入合计')
  /** Reads the balance of the accounts, the income and the expenses, in cents. */
  const totals = async () => {
    const texts = await owner.page.locator('.page:not(.under) .sections b').allInnerTexts()
    // Drops the currency sign, the commas and the point, so “￥1,000.50” becomes 100050. Whole
    // cents can be added and compared without rounding errors, provided that the amounts have two
    // decimals.
    return texts.map((text) => Number(text.replace(/[￥,.]/g, '')))
  }
  const [held, income, expenses] = await totals()
  await owner.page.locator('.filter-line').filter({ visible: true }).click()
  await owner.tap('上月')
  await owner.tap('确定')
  const message = 'last month’s report tells what the accounts held when it ended'
  // Undoing this month's records gives the balance at the end of the last one: take the income off
  // and add the expenses back.
  await expect.poll(async () => (await totals())[0], { message }).toBe(held! - income! + expenses!)
  // Wait until the filters have closed: otherwise, going back would only close them.
  await expect.poll(() => owner.shown('确定').count()).toBe(0)
  await owner.page.goBack()
  await record(owner, '第一笔').click()
  await owner.tap('删除')
  // The first tap opens a question, and this one answers it.
  await owner.tap('删除')
  await expect.poll(() => record(owner, '第一笔').count()).toBe(0)
  await owner.tap('报表')
  // The deleted record was 1,000.50, or 100050 cents. It has to vanish from the balance and the
  // income, while the expenses stay the same.
  await expect.poll(totals).toEqual([held! - 100050, income! - 100050, expenses])
  await owner.page.goBack()
})

test('a lost reply neither duplicates the record nor loses what was typed', async () => {
  await owner.tap('新增支出')
  await owner.type('请输入', '88')
  await owner.type('请输入摘要', '信号不好')
  // The server saves the record, but its reply gets lost.
  await owner.page.route('**/cash/rec/create', async (route) => {
    await route.fetch()
    await route.abort()
  })
  await owner.tap('保存')
  await owner.sees(/网络中断/)
  // Lets the second attempt through. The server already has the record from the first one, so it
  // must recognise the repetition for the count below to be 1.
  await owner.page.unroute('**/cash/rec/create')
  expect(await owner.page.getByPlaceholder('请输入摘要').inputValue()).toBe('信号不好')
  await owner.tap('保存')
  await owner.tap('返回')
  await expect.poll(() => record(owner, '信号不好').count()).toBe(1)
})

test('a record that waits for its photo can only be changed after going back, and is then saved as it is shown', async () => {
  const { page } = owner
  const amount = page.getByPlaceholder('请输入', { exact: true })
  const waits = '文件上传中，点返回可修改'
  let letGo = () => {}
  // Holds the upload until letGo() is called, which gives the test time to act while the photo is
  // under way.
  const isLetGo = new Promise<void>((resolve) => (letGo = resolve))
  await page.route('**/files', (route) => isLetGo.then(() => route.continue()), { times: 1 })
  await owner.tap('新增支出')
  await amount.fill('1000')
  await owner.type('请输入摘要', '附照片')
  // The handler has to be waiting before the tap that opens the file chooser.
  page.once('filechooser', (chooser) => chooser.setFiles('server/content/pictures/cash-1.png'))
  await owner.tap('附件')
  await owner.tap('拍照或相册')
  await owner.sees('上传中')
  await owner.tap('保存')
  await owner.sees(waits)
  const { x, y } = (await amount.boundingBox())!
  // Clicks at a position and not on the field, since Playwright would wait for a covered field to
  // become reachable. The click has to hit whatever lies on top.
  await page.mouse.click(x + 20, y + 20)
  // Tries the keyboard too: it steps backwards through whatever can take the focus and types a 2
  // each time. The amount must remain 1,000.00.
  for (let fields = 0; fields < 10; fields++) {
    await page.keyboard.type('2')
    await page.keyboard.press('Shift+Tab')
  }
  expect(await amount.inputValue()).toBe('1,000.00')
  // The page's back arrow lies under the toast.
  await page.mouse.click(24, 23)
  await expect.poll(() => owner.shown(waits).count()).toBe(0)

  await amount.fill('12')
  letGo()
  await expect.poll(() => owner.shown('上传中').count()).toBe(0)
  // Changes the amount once more after the upload. If the interrupted save had carried on by
  // itself, the record would hold 12 and not 1200.
  await amount.fill('1200')
  await owner.tap('保存')
  await owner.tap('返回')
  await record(owner, '附照片').click()
  await owner.sees('1,200.00元')
  await page.getByRole('button', { name: '文件.png' }).waitFor()
  await page.goBack()
})

test('after an expense the next record is an expense too', async () => {
  await owner.tap('新增支出')
  await owner.type('请输入', '5')
  await owner.tap('保存')
  await owner.tap('继续添加')
  // Waits for the emptied form, or the 6 could be typed into the previous record.
  await expect.poll(() => owner.page.getByPlaceholder('请输入', { exact: true }).inputValue()).toBe('')
  await owner.type('请输入', '6')
  await owner.type('请输入摘要', '再买一袋')
  await owner.tap('保存')
  await owner.tap('返回')
  await expect
    .poll(() => record(owner, '再买一袋').innerText(), { message: 'the next expense counts as income' })
    .toContain('-6.00')
})

test('a record that is being written stays as it is when the session ends and the person signs in again', async () => {
  await owner.tap('新增支出')
  await owner.type('请输入', '12')
  await owner.type('请输入摘要', '写到一半')
  // Without its cookies the session is over, so the save leads to the sign-in page. Signing in
  // must return to the same form with its text.
  await owner.page.context().clearCookies()
  await owner.tap('保存')
  await owner.tap('登录演示帐号')
  await expect.poll(owner.title).toBe('新增支出')
  expect(await owner.page.getByPlaceholder('请输入摘要').inputValue()).toBe('写到一半')
  await owner.tap('保存')
  await owner.tap('返回')
  await record(owner, '写到一半').waitFor()
})

test('going back closes an open sheet first; after leaving during a save, the person stays on the page below', async () => {
  await owner.tap('新增支出')
  await owner.type('请输入', '7')
  await owner.type('请输入摘要', '没等回复')
  const date = owner.page.locator('[data-field=recDate] button')
  await date.click()
  // Wait until the date picker has opened: if it closes earlier, it doesn't return the focus to the button.
  await owner.page.locator('[role=dialog]:focus:not([class*=-enter-])').waitFor()
  // The first step back only closes the date picker. The form stays, with its text, and the focus
  // returns to the button that opened the picker.
  await owner.page.goBack()
  await expect.poll(() => owner.shown('确定').count()).toBe(0)
  await expect.poll(() => date.evaluate((button) => button === document.activeElement)).toBe(true)
  expect(await owner.page.getByPlaceholder('请输入摘要').inputValue()).toBe('没等回复')

  let letGo = () => {}
  const isLetGo = new Promise<void>((resolve) => (letGo = resolve))
  // The reply is held back until the person has left the form and visited another page.
  await owner.page.route('**/cash/rec/create', (route) => isLetGo.then(() => route.continue()))
  await owner.tap('保存')
  await owner.sees('提交中...')
  await owner.page.goBack()
  await owner.tap('离开')
  await expect.poll(owner.title).toBe('小满记账')
  // The save is still under way, but mustn't block this page.
  await owner.tap('新增收入')
  await expect.poll(owner.title).toBe('新增收入')
  await owner.page.goBack()
  letGo()
  await record(owner, '没等回复').waitFor()
  // The save has finished, but its question about another record belongs to the form that was left
  // and mustn't appear here.
  expect(await owner.shown('继续添加吗?').count()).toBe(0)

  // Reuses the variable for a second promise. The first one is settled by now, so nothing needs
  // its function any more.
  const mayDelete = new Promise<void>((resolve) => (letGo = resolve))
  await owner.page.route('**/cash/rec/delete', (route) => mayDelete.then(() => route.continue()))
  await record(owner, '没等回复').click()
  await owner.tap('删除')
  await owner.sees('确定要删除吗?')
  await owner.tap('删除')
  await owner.sees('删除中...')
  // Leaves while the deletion is still running. Once it gets through, the record has to disappear
  // from the list without a reload.
  await owner.page.goBack()
  await expect.poll(owner.title).toBe('小满记账')
  letGo()
  await expect.poll(() => record(owner, '没等回复').count()).toBe(0)
})
