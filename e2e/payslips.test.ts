/*
 * Drives a manager's and an employee's phone against one started app: sheets are uploaded, members
 * are matched to rows, payslips are sent, read and recalled. The phones, the team and the server's
 * data are set up once and shared, so payrolls and renamed members outlive the test that made
 * them. Hence the payroll names differ between tests, and two members are renamed only after the
 * tests that look for them by their own names. Most steps go through the screen, while direct
 * requests prepare rival payrolls, send finished ones and read the saved totals.
 */
import { readFile } from 'node:fs/promises'
import type { Route } from 'playwright'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let manager: Phone
let employee: Phone
let samples: Samples
let teamId: string
beforeAll(async () => {
  app = await startApp()
  ;[manager, employee] = [await app.phone(), await app.phone()]
  await manager.signIn('赵立春')
  await employee.signIn('孙芒种')
  // Comes after the sign-ins, because the samples are opened through the manager's phone.
  samples = await openSamples(manager)
  teamId = samples.teamOf('salary')
  await manager.open(`/salary/teamsalary/main?teamId=${teamId}`)
  await employee.open(`/salary/home/main?teamId=${teamId}`)
})

/**
 * Leaves out pages marked `under`, so that a text or button which also exists on a page below the
 * current one isn't matched.
 */
const top = ({ page }: Phone) => page.locator('.page:not(.under)')

/**
 * Each sample is handed over under the same name, 工资.xlsx. The upload page then shows that name on
 * its file button, which is why a second call passes 工资.xlsx as the button.
 */
async function chooseFile(button: string, sample: string) {
  await pickFile(button, '工资.xlsx', await readFile(`app/pages/salary/teamsalary/samples/${sample}`))
}

async function pickFile(button: string, name: string, buffer: Buffer) {
  // Waiting starts before the tap, since the event may fire during it. Awaiting the promise here
  // instead would hang, because nothing would have opened the chooser yet.
  const chooser = manager.page.waitForEvent('filechooser')
  await manager.tap(button)
  // With an empty type, only the name and the bytes tell the page what format it got.
  await (await chooser).setFiles({ name, mimeType: '', buffer })
}

/**
 * Uploads a payroll for 林小满 alone from this phone. When the manager then uploads another with the same `payName`, the
 * app must ask before replacing it.
 */
async function uploadOther(payName: string, { page }: Phone) {
  // The fields name titles, and the cells follow the order of `titles`. So the only line pays 1,
  // which the checks on the total read back as 1.00.
  const columns = { userNameField: '姓名', payAmtField: '实发', titles: ['姓名', '实发'] }
  const data = { teamId, payName, ...columns, lines: [{ cells: ['林小满', '1'] }] }
  // Requests made through the page share its cookies, so the upload counts as made by whoever is
  // signed in on this phone. The app's question about replacing then names that person.
  await page.request.post('/salary/teamSalary/create', { data })
}

/**
 * Reads the saved state from the server rather than from the screen. It searches the current year
 * only and gives undefined if no payroll has exactly this name, so callers that take a field from
 * it fail when nothing was saved.
 */
async function payrollNamed(payName: string) {
  const thisYear = { teamId, year: new Date().getFullYear() }
  const { list } = (await samples.ask('/salary/teamSalary/getMainList', thisYear)).obj
  return list.find((payroll: { payName: string }) => payroll.payName === payName)
}

test('employees can read a payslip from when it is sent until it is recalled', async () => {
  const colleague = await app.phone()
  await colleague.signIn('林小满')
  await uploadOther('工资 11月', colleague)
  await manager.tap('上传工资表')
  await chooseFile('选择 .xlsx 或 .csv 文件', 'hidden.xlsx')
  await manager.tap('选择工作表')
  await manager.tap('12月')
  await manager.tap('上传')
  await manager.sees('这些人不会收到工资条：赵立春（5001）')
  // Leaves the upload unfinished, so that the rows can still be given to other members and another
  // file chosen.
  await manager.tap('取消')
  await manager.sees('已匹配（2人）')
  await top(manager).locator('.van-cell', { hasText: '实发:5,000.00' }).click()
  await manager.tap('吴霜降')
  await manager.sees('吴霜降')

  await chooseFile('工资.xlsx', 'months.xlsx')
  await manager.tap('选择工作表')
  await manager.tap('11月')
  await manager.sees('合计，或没有姓名、单独的实发金额，不会上传（4行）')
  await manager.sees('实发:4,741.67')
  // Members that were chosen in the previous file are kept: it may have been corrected.
  await manager.tap('吴霜降')
  // Moves the row from the kept member to the person signed in on the employee's phone, who has to
  // get a payslip for the later steps.
  await manager.tap('孙芒种')
  // The sheet calls 周白露 "小周", so the manager has to choose the member.
  await manager.tap('小周')
  await manager.tap('周白露')
  // Waits until the choice shows on the top page, so that the upload doesn't start before it has
  // been taken over.
  await expect.poll(() => top(manager).innerText()).toContain('周白露')
  await manager.tap('上传')
  await manager.sees(/^林小满在.+上传过“工资 11月”/)
  await manager.tap('取消')
  // Without this wait, a replacement sent in spite of 取消 could still be under way, and the total
  // would look untouched.
  await manager.hasLoaded()
  const { payAmt } = await payrollNamed('工资 11月')
  expect(payAmt, 'the colleague’s sheet after “取消”').toBe('1.00')
  await manager.tap('上传')
  await manager.tap('替换')
  await expect.poll(manager.title).toBe('团队')

  await top(manager).getByRole('button', { name: '工资 11月' }).click()
  await manager.sees('合计:3条')
  await manager.tap('全部发送')
  await manager.tap('取消')
  await manager.hasLoaded()
  // The exact name keeps 全部发送 out of the count. The locator is evaluated at each use, so it counts
  // the buttons as they are after the cancelled question.
  const unsent = top(manager).getByRole('button', { name: '发送', exact: true })
  expect(await unsent.count(), 'payslips not sent after “取消”').toBe(3)
  await manager.tap('全部发送')
  // Restricted to the dialog, because each unsent payslip on the page has a button with the same
  // name.
  await manager.page.getByRole('dialog').getByRole('button', { name: '发送' }).click()
  await expect.poll(() => top(manager).getByRole('button', { name: '撤回', exact: true }).count()).toBe(3)

  // The employee's list was opened before anything was sent, so it has to be loaded again.
  await employee.page.reload()
  await top(employee).getByRole('button', { name: '工资 11月' }).click()
  await employee.sees('工资属于私密数据，不得外泄')
  await employee.sees('4741.67')
  // Of the three payslips, the employee has just opened one, so the filter must leave two.
  await manager.tap('未查看')
  await manager.sees('合计:2条')

  await manager.tap('全部')
  await top(manager).locator('.record', { hasText: '孙芒种' }).getByRole('button', { name: '撤回' }).click()
  await manager.page.getByRole('dialog').getByRole('button', { name: '撤回' }).click()
  await manager.sees('撤回成功')
  await employee.page.goBack()
  await expect.poll(() => employee.shown('工资 11月').count()).toBe(0)

  // The manager's address of the whole payroll must not work for an employee who gets hold of it.
  await employee.open(manager.page.url())
  await employee.sees('您无权查看')
})

test('employees don’t see the office’s notes beside the table, nor the columns that it has left out', async () => {
  await manager.open(`/salary/teamsalary/upload?teamId=${teamId}`)
  await chooseFile('选择 .xlsx 或 .csv 文件', 'boxes.xlsx')
  // Finds the preview's columns by their pressed state: pressed ones will be shown to employees.
  // The function builds a new locator at each call, so it follows later taps.
  const columns = (isTicked: boolean) =>
    top(manager).getByRole('region', { name: '工资条预览' }).getByRole('button', { pressed: isTicked })
  await expect.poll(() => columns(true).allInnerTexts()).toEqual(['应发 · 基本', '应发 · 奖金', '扣款 · 社保'])
  // Leaves out the last ticked column, 扣款 · 社保.
  await columns(true).last().click()
  await top(manager).getByRole('checkbox', { name: '上传平均的工资' }).click()
  await manager.sees('共3人')
  // No name has been typed yet, and the payroll goes by 工资. A payroll of that name makes the next
  // upload meet the question about replacing.
  await uploadOther('工资', manager)
  await manager.tap('上传')
  await manager.sees('这次新增的列，员工会看到：应发 · 基本、应发 · 奖金')
  // The first tap only brought up the list of new columns. This one accepts it and gets as far as
  // the name that is already taken.
  await manager.tap('上传')
  await manager.sees(/^赵立春在.+上传过“工资”/)
  await manager.tap('取消')
  await manager.type('例如 11月工资', '十二月')
  await manager.tap('上传')
  await expect.poll(manager.title).not.toBe('上传工资表')

  await samples.ask('/salary/teamSalary/sendAll', { payId: (await payrollNamed('十二月')).payId })
  await employee.open(`/salary/home/main?teamId=${teamId}`)
  await top(employee).getByRole('button', { name: '十二月' }).click()
  await employee.sees('工资属于私密数据，不得外泄')
  // Anchored at both ends, so any further column or note would fail the match. The net pay of 6200
  // is 300 below 6000 + 500, yet the deduction itself must stay unnamed.
  await expect
    .poll(() => top(employee).locator('.cells').innerText())
    .toMatch(/^应发 · 基本\s+6000\s+应发 · 奖金\s+500\s+实发工资\s+6200$/)

  // Next month, the office needn't leave out the column again.
  await manager.open(`/salary/teamsalary/upload?teamId=${teamId}`)
  await chooseFile('选择 .xlsx 或 .csv 文件', 'boxes.xlsx')
  // Nothing has been tapped since the file was chosen, so the two ticks come from what was left
  // out last time.
  await expect.poll(() => columns(true).allInnerTexts()).toEqual(['应发 · 基本', '应发 · 奖金'])
})

test('people below an unknown title are found by their names, or once the office has pointed out one', async () => {
  await manager.open(`/salary/teamsalary/upload?teamId=${teamId}`)
  // 师傅 is no title the app knows, but a member's name stands below it, which is enough to find the
  // column.
  await pickFile('选择 .xlsx 或 .csv 文件', '工资.csv', Buffer.from('师傅,实发\n孙芒种,5000'))
  await manager.sees('已匹配（1人）')
  // Here neither name belongs to a member, so the office first taps the row, shown with all its
  // cells, and then the cell that holds the name. Both rows count as people, though unmatched.
  await pickFile('工资.csv', '师傅.csv', Buffer.from('师傅,工种,实发\n螺丝王,车工,4000\n千斤顶,钳工,3000'))
  await manager.tap('螺丝王 · 车工 · 4000')
  await manager.tap('螺丝王')
  await manager.sees('共2人，2人未匹配')
})

test('the office can tell people with the same name apart, and each gets their own payslip', async () => {
  const administrator = await app.phone()
  await administrator.signIn('林小满')
  const { ask } = await openSamples(administrator)
  // Gives two members the same name through the administrator's session. One of them is the person
  // on the employee's phone, who must later get the right one of the two payslips.
  for (const { userId, userName } of (await ask('/salary/user/getList', { teamId })).obj) {
    if (['孙芒种', '周白露'].includes(userName))
      await ask('/salary/user/updateUserName', { teamId, userId, userName: '张伟' })
  }

  await manager.open(`/salary/teamsalary/upload?teamId=${teamId}`)
  await chooseFile('选择 .xlsx 或 .csv 文件', 'namesakes.xlsx')
  await manager.tap('部门')
  for (const group of ['销售部', '生产部']) {
    await manager.tap(new RegExp(`伟 · ${group}`))
    // 赵立春 also works in 生产部, but only members with the same name are described.
    await manager.tap(group)
    // The row must end with the chosen member's name and group, which shows that the right
    // namesake was taken.
    await expect
      .poll(() =>
        top(manager)
          .getByRole('button', { name: `伟 · ${group}` })
          .innerText(),
      )
      .toMatch(new RegExp(`张伟\\s+${group}$`))
  }
  await manager.type('例如 11月工资', '一月')
  await manager.tap('上传')
  await manager.sees(/^这次新增的列，员工会看到：/)
  await manager.tap('上传')
  await expect.poll(manager.title).not.toBe('上传工资表')

  await samples.ask('/salary/teamSalary/sendAll', { payId: (await payrollNamed('一月')).payId })
  await employee.open(`/salary/home/main?teamId=${teamId}`)
  await top(employee).getByRole('button', { name: '一月' }).click()
  // The employee belongs to this group, so seeing 生产部 instead would mean that the namesakes were
  // swapped.
  await employee.sees('销售部')
  // In the match below, the `s` flag lets `.+` run across lines, and `$` makes the net pay the
  // last cell.
  const cells = await top(employee).locator('.cells').innerText()
  // The sheet shows the net pay without cents, has pictures as signatures, and two columns for the office alone.
  expect(cells).toMatch(/加班小时 · 休息日\s+8\s+加班费\s+356\.79\s.+\s实发工资\s+5,805\.70$/s)
})

/**
 * Lets the server handle the request before the page's connection is cut: the payroll is saved,
 * but the page can't know.
 */
const loseReply = (route: Route) => route.fetch().then(() => route.abort())
/**
 * Cuts the connection before the server hears of the request, so nothing is saved. To the page,
 * both cases look the same.
 */
const loseRequest = (route: Route) => route.abort()

/** Uploads a payroll without getting a reply. Then leaves out a row. */
async function correctUnanswered(payName: string, lose: (route: Route) => Promise<void>) {
  await manager.open(`/salary/teamsalary/upload?teamId=${teamId}`)
  await chooseFile('选择 .xlsx 或 .csv 文件', 'boxes.xlsx')
  await manager.type('例如 11月工资', payName)
  // Only the first upload is hit. The corrected one must get through.
  await manager.page.route('**/salary/teamSalary/create', lose, { times: 1 })
  await manager.tap('上传')
  await manager.sees(/不知道是否已保存/)
  // Changes the total, so that a saved correction can be told from the first upload.
  await top(manager).getByRole('checkbox', { name: '上传平均的工资' }).click()
}

test('a payroll that is corrected after a lost reply replaces the saved one', async () => {
  await correctUnanswered('二月', loseReply)
  // Proves that the upload was saved despite the lost reply, and keeps its total for comparison.
  const { payAmt } = await payrollNamed('二月')
  await manager.tap('上传')
  // Leaving the page without a further tap shows that the person's own earlier upload is replaced
  // without a question.
  await expect.poll(manager.title).not.toBe('上传工资表')
  expect((await payrollNamed('二月')).payAmt).not.toBe(payAmt)
})

test.each([
  ['reply', '三月', loseReply],
  ['request', '四月', loseRequest],
])('after a lost %s, a payroll that was uploaded since isn’t replaced unasked', async (_, payName, lose) => {
  await correctUnanswered(payName, lose)
  // Saves a payroll of 1.00 under the same name after the unanswered upload. The retry must not
  // mistake it for its own.
  await uploadOther(payName, manager)
  await manager.tap('上传')
  await manager.sees(/^内容刚刚被修改过/)
  await manager.tap('确认')
  await manager.tap('上传')
  await manager.sees(new RegExp(`^赵立春在.+上传过“${payName}”`))
  // Read while the question is open: the other payroll must be untouched until 替换 is tapped.
  expect((await payrollNamed(payName)).payAmt).toBe('1.00')
  await manager.tap('替换')
  await expect.poll(manager.title).not.toBe('上传工资表')
})
