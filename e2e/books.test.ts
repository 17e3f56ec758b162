/*
 * Tests the bookkeeping pages on a phone and at a computer, with the books of a team that is
 * created for this run. The first two tests build on each other: they shift the opening month,
 * then write, approve and close a month whose figures are checked in the statements. Later tests
 * open their pages by address and cover typing, swiping, date wheels, printing and long lists,
 * though some still rely on the vouchers and the closed month from before. The shared phone keeps
 * its session throughout, while tests for other devices sign in the same person on a new one.
 */
import { devices, type Page } from 'playwright'
import { beforeAll, expect, test } from 'vitest'
import { formatDate, monthStart, today } from '../rules/dates'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let phone: Phone
let teamId: string
beforeAll(async () => {
  app = await startApp()
  phone = await app.phone()
  await phone.signIn('林小满')
  const created = await phone.page.request.post('/acct/team/create', { data: { teamName: '新账本' } })
  teamId = (await created.json()).obj.teamId
  // Projects have to be switched on for voucher lines to offer one. The project created next is
  // the one that a later test chooses and clears again.
  await phone.page.request.post('/acct/team/updateIfEnableProject', { data: { teamId, ifEnableProject: 'Y' } })
  await phone.page.request.post('/acct/assit/create', { data: { teamId, entryType: '项目', entryName: '老店' } })
  await phone.open(`/acct/home/main?teamId=${teamId}`)
})

/**
 * Uses the arrow on the page, not the browser's history. It may refer to onTop before its
 * declaration because it is only called later, inside the tests.
 */
const goBack = () => onTop().getByLabel('返回').click()
/**
 * Pages below the current one stay in the document with the class “under”, so a search of the
 * whole document could find their elements too.
 */
const onTop = () => phone.page.locator('.page:not(.under)')
/**
 * The name must match exactly, but the result is the whole line around it, so its text includes
 * the amounts.
 */
const row = (name: string) =>
  onTop()
    .locator('.line, .van-cell')
    .filter({ has: phone.page.getByText(name, { exact: true }) })

async function addLine(account: string) {
  await phone.tap('添加分录')
  // Searches by number, for example “1001” out of “1001 库存现金”. A phone renders only part of the
  // long list, so an account further down couldn't be tapped without searching.
  await phone.type('搜索', account.split(' ')[0]!)
  await phone.tap(account)
  await expect.poll(phone.title).toBe('记账凭证')
}

async function openOnComputer() {
  const computer = await app.phone({ viewport: { width: 1366, height: 768 }, hasTouch: false })
  await computer.signIn('林小满')
  return computer
}

/** Drags with the mouse, and pauses before letting go: a date wheel would otherwise spin on. */
async function drag(page: Page, [fromX, fromY, toX, toY]: [number, number, number, number]) {
  await page.mouse.move(fromX, fromY)
  await page.mouse.down()
  await page.mouse.move(toX, toY, { steps: 15 })
  await page.waitForTimeout(400)
  await page.mouse.up()
}

/**
 * Starts and ends on the home page of the books. It waits for as many approved marks as the number
 * says, so vouchers must be approved in order: for No.2, the second mark only appears if No.1
 * already has one.
 */
async function approve(vNo: number) {
  await phone.tap('记账凭证')
  await phone.page.getByLabel(`更改No.${vNo}`).click()
  await phone.tap('审批通过')
  await phone.tap('确定')
  await phone.page
    .getByLabel('已审批')
    .nth(vNo - 1)
    .waitFor()
  await goBack()
  await expect.poll(phone.title).toBe('新账本')
}

test('new books can begin a month earlier, and closing that month without vouchers undoes it', async () => {
  await phone.tap('结帐')
  await phone.tap('反结账')
  await phone.tap('提前')
  // The new books start in the current month, so one step back makes the previous month the open
  // one.
  await phone.sees(formatDate(monthStart(-1), 'YYYYMM'))
  await goBack()
  await phone.tap('结帐')
  // Without “exact”, the name would also match the button “反结账”.
  await phone.page.getByRole('button', { name: '结账', exact: true }).click()
  await phone.sees(formatDate(monthStart(), 'YYYYMM'))
  await phone.tap('反结账')
  // The books are back at their first month, so the page asks again. Cancelling keeps the current
  // month open for the next test.
  await phone.sees(/要提前一个月吗/)
  await phone.tap('取消')
  await goBack()
})

test('a month with approved vouchers can be closed, and its statements add up', async () => {
  await phone.page.getByLabel('新增记账凭证').click()
  // The voucher has debits of 930 and 200 and a credit of 1000. The missing credit is 1130 - 1000
  // = 130, which the tax line adds later.
  await addLine('1001 库存现金')
  await phone.type('摘要', '卖出面包')
  await onTop().getByLabel('借方').fill('930')
  await phone.tap('请选择')
  await phone.tap('老店')
  // Chooses a project and removes it again. The saved voucher mustn't mention it, which the check
  // of “老店” below makes sure of.
  await phone.page.getByLabel('清除项目').click()
  await addLine('560202 管理费用-办公费')
  await phone.tap('同上')
  await onTop().getByLabel('借方').fill('200')
  await addLine('5001 主营业务收入')
  await onTop().getByLabel('贷方').fill('1000')
  // The unbalanced voucher is refused, but the form keeps its lines, so that the missing one can be added.
  await phone.tap('保存')
  await phone.sees(/借贷不平/)
  await phone.tap('确认')
  await addLine('222101 应交税费-应交增值税')
  // Tapping the difference enters it as the amount of the new line, and the voucher balances at
  // 1130.
  await phone.tap('贷方差额 130.00')
  await phone.tap('保存')
  await expect.poll(phone.title).toBe('新账本')
  await phone.tap('记账凭证')
  await phone.sees('卖出面包')
  expect(await phone.shown('老店').count()).toBe(0)
  await goBack()
  await approve(1)

  await phone.tap('结帐')
  // The profit so far: income of 1000 less expenses of 200. Closing is refused until a voucher has
  // carried it over, after which 0.00 is left.
  await phone.sees('800.00')
  await phone.tap('结账')
  await phone.sees(/请先生成结转凭证/)
  await phone.tap('确认')
  await phone.tap('生成结转凭证')
  await phone.sees('0.00')
  await goBack()
  // The generated voucher is No.2 and needs approval like any other before the month can be
  // closed.
  await approve(2)
  await phone.tap('结帐')
  await phone.page.getByRole('button', { name: '结账', exact: true }).click()
  await phone.sees(formatDate(monthStart(1), 'YYYYMM'))
  await goBack()
  await phone.sees(`当前期间：${formatDate(monthStart(1), 'YYYY年M月')}`)

  await phone.tap('资产负债表')
  // Cash of 930 equals the tax owed, 130, plus the profit, 800. The white space in the pattern
  // rules out longer figures such as 1,930.00, and the end anchor picks the last column.
  await expect.poll(() => row('资产总计').innerText()).toMatch(/\s930\.00$/)
  expect(await row('负债和所有者权益合计').innerText()).toMatch(/\s930\.00$/)
  await goBack()
  await phone.tap('损益表')
  await expect.poll(() => row('四、净利润').innerText()).toMatch(/\s800\.00$/)
  await goBack()
  await phone.tap('科目明细帐')
  await phone.tap('选择会计科目')
  await phone.tap('1001 库存现金')
  const amounts = () => onTop().locator('.amount').allInnerTexts()
  await expect.poll(amounts).toEqual(['借:930.00', '合计:借930.00，贷0.00'])
  await phone.tap(formatDate(today(), 'YYYY年M月'))
  // A month before any of the vouchers, so the entry has to disappear and both sums have to be
  // zero.
  await phone.page.locator('[type=month]').filter({ visible: true }).fill('2020-01')
  await phone.tap('确定')
  await expect.poll(amounts, { message: 'entries after the last month' }).toEqual(['合计:借0.00，贷0.00'])
})

test('a voucher number that somebody typed isn’t replaced by a suggestion that arrives later, and is refused if taken', async () => {
  let propose = () => {}
  // The promise runs its callback at once, so “propose” is already the real function when it gets
  // called. Until then, the request for a number is held back.
  const mayPropose = new Promise<void>((resolve) => (propose = resolve))
  const newNumber = '**/acct/voucher/getNewNo'
  await phone.page.route(newNumber, (route) => mayPropose.then(() => route.continue()))
  await phone.open(`/acct/voucher/edit?teamId=${teamId}`)
  const number = onTop().getByLabel('凭证号')
  await number.fill('7')
  // Starts listening before the request is released, or the response could be missed.
  const isProposed = phone.page.waitForResponse(newNumber)
  propose()
  await isProposed
  await phone.hasLoaded()
  expect(await number.inputValue()).toBe('7')

  // The other voucher gets the date shown in the form, so that both fall into the same month,
  // where a number can be used only once.
  const vDate = await onTop().locator('[data-field=vDate] button').innerText()
  const itemList = [
    { acId: '1001', debit: '5', credit: '0', detail: '取现金' },
    { acId: '1002', debit: '0', credit: '5', detail: '取现金' },
  ]
  await phone.page.request.post('/acct/voucher/create', { data: { teamId, vNo: 7, vDate, itemList } })
  await phone.tap('保存')
  await phone.sees('该凭证号已被使用')

  // Each month's vouchers are numbered from 1: choose a month that has none yet. The phone drops the app before the
  // number arrives.
  await phone.page.route(newNumber, () => undefined, { times: 1 })
  await phone.tap(vDate)
  // Moves the date one year ahead, for example from 2024 to “2025年”.
  await phone.tap(`${Number(vDate.slice(0, 4)) + 1}年`)
  await phone.tap('确定')
  // The typed 7 belonged to the old month, so it is dropped and the field stays empty while the
  // new number is outstanding.
  await expect.poll(() => number.inputValue()).toBe('')
  // Reloading a form with unsaved changes raises a question. The handler has to be in place before
  // the reload that waits for it.
  phone.page.once('dialog', (question) => question.accept())
  await phone.page.reload()
  // Getting 1 also shows that the reload kept the later date: the current month already has
  // vouchers, so its next number would be higher.
  await expect.poll(() => number.inputValue()).toBe('1')
})

test('on an iPhone, “±” changes an amount’s sign while somebody types it', async () => {
  const { open, page, sees, signIn, tap, type } = await app.phone({ userAgent: devices['iPhone 15'].userAgent })
  await signIn('林小满')
  await open(`/acct/voucher/edit?teamId=${teamId}`)
  await tap('添加分录')
  await type('搜索', '1001')
  await tap('1001 库存现金')
  // The sign is set before there are any digits. Typing goes on without another tap, so the button
  // must leave the focus in the field.
  await tap('±')
  await page.keyboard.type('1200')
  await sees('贷:-1,200.00')
  // Puts the cursor before the last 0. Removing the minus must not move it: the 5 then lands
  // inside, and 1200 becomes 12050. A cursor that jumped to the end would give 12005.
  await page.keyboard.press('ArrowLeft')
  await tap('±')
  await page.keyboard.type('5')
  await sees('贷:12,050.00')
})

test('deleting a line with a swipe leaves the others in the voucher', async () => {
  await phone.open(`/acct/voucher/edit?teamId=${teamId}`)
  for (const account of ['1001 库存现金', '1002 银行存款', '5001 主营业务收入']) await addLine(account)
  const lines = onTop().locator('.van-swipe-cell')
  const { x, y, width } = (await lines.first().boundingBox())!
  // Drags from 20 pixels inside the right edge to 20 pixels inside the left one, which uncovers
  // the button for deleting.
  await phone.swipe([x + width - 20, y + 20, x + 20, y + 20])
  await lines.first().getByText('删除').click()
  const names = () => lines.locator('.title').allInnerTexts()
  await expect
    .poll(names, { message: 'other lines than the one that was swiped away' })
    .toEqual(['1002 银行存款', '5001 主营业务收入'])
})

test('at a computer, a mouse scrolls beside the page, empties a field, swipes a line away and turns date wheels', async () => {
  const { open, page, tap, type, hasLoaded } = await openOnComputer()
  await open(`/acct/voucher/edit?teamId=${teamId}`)
  await tap('添加分录')
  await hasLoaded()
  // This point lies beside the page, yet the wheel has to scroll the list in it.
  await page.mouse.move(100, 400)
  await page.mouse.wheel(0, 300)
  const accounts = page.locator('.page:not(.under) > main')
  await expect.poll(() => accounts.evaluate((list) => list.scrollTop)).toBe(300)
  await type('搜索', '1002')
  await page.locator('.van-field__clear').click()
  await expect.poll(() => page.getByPlaceholder('搜索').inputValue()).toBe('')
  // Types without clicking first, so clearing the field must have left the focus in it.
  await page.keyboard.type('1001')
  await tap('1001 库存现金')
  const line = page.locator('.van-swipe-cell')
  await line.waitFor()
  const { x, y, width } = (await line.boundingBox())!
  const remove = line.getByText('删除')
  // While the line is closed, the button lies beyond its right edge. It counts as reachable once
  // its left edge is inside the line.
  const canRemove = async () => (await remove.boundingBox())!.x < x + width
  const swipe = () => drag(page, [x + width - 100, y + 20, x + 20, y + 20])
  await swipe()
  await expect.poll(canRemove).toBe(true)
  await page.getByText('左滑删除').click()
  await expect.poll(canRemove).toBe(false)
  await swipe()
  await expect.poll(canRemove).toBe(true)
  // The fields of a new line are open. The click that ends the drag must not fold them.
  expect(await page.getByLabel('借方').count()).toBe(1)
  await page.getByText('左滑删除').click()
  await expect.poll(canRemove).toBe(false)

  await line.getByRole('button').first().focus()
  // Tab moves on to the button for deleting, which has to slide into view. The next Tab leaves it,
  // and the line closes again.
  await page.keyboard.press('Tab')
  await expect.poll(canRemove, { message: 'the button that has the focus is visible' }).toBe(true)
  await page.keyboard.press('Tab')
  await expect.poll(canRemove).toBe(false)
  await swipe()
  await remove.click()
  await line.waitFor({ state: 'detached' })

  await page.locator('[data-field=vDate] button').click()
  const months = page.locator('.van-picker-column').nth(1)
  const month = () => months.locator('.van-picker-column__item--selected').innerText()
  const first = Number.parseInt(await month())
  // Turns towards the middle of the year, because the test moves five months in all and mustn't
  // run past either end: 7 goes down to 2, and 6 goes up to 11.
  const step = first > 6 ? -1 : 1
  await months.hover()
  // Touchpads send many small steps.
  for (let count = 0; count < 10; count++) await page.mouse.wheel(0, step * 9)
  // Ten steps of 9 pixels make 90, which is two rows of 44 pixels and a little more.
  await expect.poll(async () => Number.parseInt(await month())).toBe(first + 2 * step)
  const wheel = (await months.boundingBox())!
  const middle = wheel.y + wheel.height / 2
  // Three more rows, 132 pixels. Dragging upwards brings later months, hence the minus.
  await drag(page, [wheel.x + 20, middle, wheel.x + 20, middle - step * 3 * 44])
  await expect.poll(async () => Number.parseInt(await month())).toBe(first + 5 * step)
})

test('at a computer, Enter confirms a typed date, but nothing confirms an incomplete one', async () => {
  const { open, page, tap } = await openOnComputer()
  await open(`/acct/voucher/edit?teamId=${teamId}`)
  const date = page.locator('[data-field=vDate] button')
  await date.click()
  const typed = page.locator('input[type=date]')
  await typed.fill('2024-11-03')
  // Read after typing, so it holds the date that the button shows while nothing has been
  // confirmed.
  const before = await date.innerText()
  // Deleting one part leaves the date incomplete, and the field then reports no value at all.
  await typed.press('Delete')
  await typed.press('Enter')
  // The wheels still show 3 November.
  await tap('确定')
  expect(await date.innerText()).toBe(before)
  await typed.fill('2024-11-30')
  await typed.press('Enter')
  await expect.poll(() => date.innerText()).toBe('2024-11-30')
})

test('a list copied at a computer contains all rows', async () => {
  const { open, page, hasLoaded } = await openOnComputer()
  await open(`/acct/ac/main?teamId=${teamId}`)
  await hasLoaded()
  await page.keyboard.press('Control+a')
  // A selection only contains what is in the document, so at a computer the last account must be
  // rendered without scrolling.
  expect(await page.evaluate(() => String(getSelection()))).toContain('5801 所得税费用')
})

test('a page printed on a phone shows all rows of a long list', async () => {
  const { open, page, hasLoaded } = phone
  await open(`/acct/ac/main?teamId=${teamId}`)
  await hasLoaded()
  const last = page.getByText('5801 所得税费用')
  expect(await last.count()).toBe(0)
  await page.pdf()
  await page.emulateMedia({ media: 'print' })
  const paperHeight = await page.evaluate(() => document.documentElement.scrollHeight)
  // If the last row lay below the document's height, it would be cut off on paper.
  expect((await last.boundingBox())!.y).toBeLessThan(paperHeight)
  await page.emulateMedia({ media: null })

  await open(`/acct/leger/acmove?teamId=${teamId}`)
  await hasLoaded()
  // Counts the page objects in the PDF. The word boundary keeps “/Pages”, the entry for the whole
  // tree, out of the count, and latin1 turns each byte into one character.
  const sheets = async () => (await page.pdf()).toString('latin1').match(/\/Type \/Page\b/g)
  expect(await sheets()).toHaveLength(3)

  await open(`/acct/assit/edit?teamId=${teamId}`)
  // The unsaved text makes the page ask before it is left. That is the dialog which mustn't affect
  // the printing below.
  await onTop().locator('input').first().fill('新店')
  await page.goBack()
  await phone.tap('离开')
  await phone.openWithin(`/acct/report/dupont?teamId=${teamId}`)
  await hasLoaded()
  expect(await sheets(), 'sheets of a landscape page after a dialog').toHaveLength(1)
})

test('a phone renders all accounts or members only for paper', async () => {
  // The window is only 200 pixels high, so that even the short list of members doesn't fit.
  const { open, page, hasLoaded, signIn } = await app.phone({ viewport: { width: 390, height: 200 } })
  await signIn('林小满')
  const { teamOf } = await openSamples(phone)
  for (const [path, last] of [
    [`/acct/ac/main?teamId=${teamId}`, '5801 所得税费用'],
    [`/cash/user/main?teamId=${teamOf('cash')}`, '周白露'],
  ] as const) {
    await open(path)
    await hasLoaded()
    const isRendered = async () => (await page.getByText(last).count()) > 0
    expect(await isRendered(), last).toBe(false)
    // Either event has to end the printed version, so the page doesn't depend on “afterprint”
    // alone.
    for (const sign of ['afterprint', 'click']) {
      await page.evaluate(() => dispatchEvent(new Event('beforeprint')))
      expect(await isRendered(), last).toBe(true)
      // Sends the event and looks at the text within one call in the page. The timeout lets the
      // update run first, and no later scrolling or tapping can be the reason that the rows are
      // gone.
      const isRenderedAgain = page.evaluate(
        async ([sign, last]) => {
          dispatchEvent(new Event(sign))
          await new Promise((done) => setTimeout(done))
          return document.body.textContent!.includes(last)
        },
        [sign, last] as const,
      )
      expect(await isRenderedAgain, `${last} after "${sign}"`).toBe(false)
    }
  }
})

test('a printed table has all columns', async () => {
  const { open, page, hasLoaded } = await openOnComputer()
  const { teamOf } = await openSamples(phone)
  await open(`/check/report/main?teamId=${teamOf('check')}`)
  await hasLoaded()
  // Printing fires "beforeprint", which shrinks wide tables.
  await page.pdf()
  await page.emulateMedia({ media: 'print' })
  /** Width in pixels of an upright A4 sheet without its margins. */
  const paperWidth = 718
  await page.setViewportSize({ width: paperWidth, height: 1000 })
  // The right edge of the last column may be at 718 × 1.5 = 1077 pixels at most. Beyond that, the
  // browser would cut columns off.
  const lastDay = (await page.locator('.scroller th').last().boundingBox())!
  expect(lastDay.x + lastDay.width, 'Chromium shrinks pages by a third at most').toBeLessThan(paperWidth * 1.5)

  // Goes back to the computer's width, so that the next report is laid out as it would be on the
  // screen before printing.
  await page.setViewportSize({ width: 1366, height: 768 })
  await open(`/acct/report/dupont?teamId=${teamId}`)
  await hasLoaded()
  await page.pdf()
  await page.setViewportSize({ width: paperWidth, height: 1000 })
  const width = await page.evaluate(() => document.documentElement.scrollWidth)
  expect(width, 'Safari prints landscape pages upright, and shrinks them by half at most').toBeLessThan(1118)
})

test('a printed list says that rows are missing, but only if there are more', async () => {
  const { open, page, hasLoaded } = await openOnComputer()
  // The note is meant for paper, so it only counts as visible with the print styles.
  await page.emulateMedia({ media: 'print' })
  const warnings = async (path: string) => {
    await open(path)
    await hasLoaded()
    return page.getByText('后面还有数据，未打印').filter({ visible: true }).count()
  }
  const { teamOf } = await openSamples(phone)
  expect(await warnings(`/cash/rec/list?teamId=${teamOf('cash')}`)).toBe(1)
  // The earlier tests left just a few vouchers in these books, so the list is complete and needs
  // no note.
  expect(await warnings(`/acct/voucher/main?teamId=${teamId}`)).toBe(0)
})

test('the list of accounts doesn’t change its height while scrolling', async () => {
  await phone.open(`/acct/ac/main?teamId=${teamId}`)
  await phone.hasLoaded()
  const heights = await onTop()
    .locator('main')
    .evaluate(async (content) => {
      const seen = new Set<number>()
      // Walks from the bottom to the top in steps of 200 pixels and collects each height it meets.
      // Rows that turn out taller or shorter than the space reserved for them would add a second
      // value to the set.
      for (let top = content.scrollHeight; top > 0; top -= 200) {
        content.scrollTop = top
        await new Promise((drawn) => setTimeout(drawn, 50))
        seen.add(content.scrollHeight)
      }
      return [...seen]
    })
  expect(heights).toHaveLength(1)
})

test('choosing another class of accounts scrolls to its first one', async () => {
  await phone.open(`/acct/ac/main?teamId=${teamId}`)
  await phone.sees('1001 库存现金')
  const content = onTop().locator('main')
  // Scrolls down first, since a list that is already at the top would pass without doing anything.
  await content.evaluate((main) => main.scrollTo(0, 1500))
  await phone.tap('损益')
  await expect.poll(() => content.evaluate((main) => main.scrollTop)).toBe(0)
})
