/*
 * Takes a leave application through the pages of three people: one applies, one approves, and one
 * gets a copy. They share one app and a team created in the set-up, which is why the tests can
 * expect exact counts such as 1. The second test goes on with the same applicant and team and
 * checks how the two dates of a form depend on each other.
 */
import dayjs from 'dayjs'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let applicant: Phone, approver: Phone, colleague: Phone
let teamId = ''
beforeAll(async () => {
  const app = await startApp()
  ;[applicant, approver, colleague] = [await app.phone(), await app.phone(), await app.phone()]
  await applicant.signIn('林小满')
  await approver.signIn('孙芒种')
  await colleague.signIn('周白露')
  const { ask } = await openSamples(applicant)
  teamId = (await ask('/attend/team/create', { teamName: '考勤' })).obj.teamId
  // The applicant created the team, so the other two have to be imported. Each id is read from
  // that person's own browser storage, where it is kept as JSON, so signing in has to come first.
  for (const [phone, userName] of [
    [approver, '孙芒种'],
    [colleague, '周白露'],
  ] as const) {
    const userId = await phone.page.evaluate(() => JSON.parse(localStorage['ALL.userId']))
    await ask('/attend/user/importFromOtherTeam', { teamId, userId, userName })
  }
})

test('leave is applied for and approved, and its dates can be changed afterwards', async () => {
  const { page } = applicant
  await applicant.open(`/attend/work/edit?bukaType=请假&teamId=${teamId}`)
  const focusedField = page.locator('.van-field:has(:focus)')
  for (const attempt of ['first', 'second']) {
    await applicant.tap('提交审批')
    await expect
      .poll(() => focusedField.allInnerTexts(), { message: attempt })
      .toEqual([expect.stringContaining('请选择请假类型')])
    // The exact list proves that the second attempt doesn't stack another message on the first.
    // That attempt also starts with the field already focused, and must still end there.
    expect(await page.getByRole('alert').allInnerTexts()).toEqual(['请选择请假类型'])
  }
  await applicant.tap('请选择')
  await applicant.tap('年假')
  await page.getByRole('button', { name: '添加审批人' }).click()
  await expect.poll(applicant.title).toBe('选择人员')
  await applicant.sees('孙芒种')
  // "上级主管" stands for each applicant's supervisor: only the design of a form may use it.
  expect(await applicant.shown('上级主管').count()).toBe(0)
  await applicant.tap('孙芒种')
  await expect.poll(applicant.title).toBe('请假')
  await page.getByRole('button', { name: '添加抄送人' }).click()
  await applicant.tap('周白露')
  await applicant.type('备注', '回老家')
  await applicant.tap('保存为草稿')
  await applicant.sees('保存成功')
  await applicant.open(`/attend/work/main?teamId=${teamId}`)
  await applicant.tap('年假')
  await applicant.tap('编辑')
  await applicant.tap('提交审批')
  await applicant.sees('提交成功')

  await approver.open(`/attend/home/main?teamId=${teamId}`)
  await approver.sees('1')
  await approver.tap('我的审批')
  await expect.poll(() => approver.page.getByRole('tab', { selected: true }).innerText()).toMatch(/我的审批\s*1/)
  await approver.tap('年假')
  await approver.sees('回老家')
  await approver.tap('同意')
  await approver.sees('已通过')

  await colleague.open(`/attend/work/main?teamId=${teamId}`)
  await colleague.tap('抄送我的')
  // `count()` doesn't wait. Read before the list has loaded, it could give 0 or count old rows.
  await colleague.hasLoaded()
  expect(await colleague.shown('年假').count(), 'applications of which the colleague gets a copy').toBe(1)

  await applicant.open(`/attend/work/main?teamId=${teamId}`)
  await applicant.tap('年假')
  await applicant.sees('抄送')
  await applicant.tap('时间')
  await expect.poll(applicant.title).toBe('起止时间')
  // The form starts with 上午 for the first day and 下午 for the last, so this tap changes the end.
  // With tomorrow as the last day, the result ends in “上午~… 上午”.
  await applicant.tap('下午')
  await page.locator('.van-action-sheet').getByText('上午').click()

  await applicant.tap('结束日期')
  const sheet = page.getByRole('dialog')
  // A screen reader would otherwise read every year from 1900 to 2100.
  expect(await sheet.getByRole('button').allInnerTexts()).toEqual(['取消', '确定'])
  const tomorrow = dayjs().add(1, 'day').format('YYYY-MM-DD')
  const typedDate = sheet.locator('input')
  // Typing a year begins with dates like this one.
  await typedDate.fill('0002-01-01')
  // The sheet has to stay open after this tap, because the valid date is then typed into the same
  // input.
  await applicant.tap('确定')
  expect(await typedDate.inputValue(), 'the date stays as it was typed').toBe('0002-01-01')
  await typedDate.fill(tomorrow)
  await applicant.tap('确定')
  await applicant.tap('保存')
  await applicant.sees(new RegExp(`上午~.*${tomorrow} 上午$`))

  const span = 'startDate=2024-03-04&startAmPm=pm&endDate=2024-03-06&endAmPm=am'
  await applicant.open(`/attend/work/edit?bukaType=外出&teamId=${teamId}&${span}`)
  await applicant.sees('开始日期2024-03-04开始时段下午结束日期2024-03-06结束时段上午')
})

test('the last day follows the first until somebody chooses it', async () => {
  const { page } = applicant
  // Without a date, this confirms the one that the picker opens with. That still counts as
  // choosing.
  async function choose(label: string, date?: string) {
    await applicant.tap(label)
    if (date) await page.getByRole('dialog').locator('input').fill(date)
    await applicant.tap('确定')
  }
  // The `s` flag lets `.*` run across line breaks, so one pattern can check both days in a single
  // text.
  const seesDays = (first: string, last: string) =>
    applicant.sees(new RegExp(`开始日期\\s*${first}.*结束日期\\s*${last}`, 's'))

  await applicant.open(`/attend/work/edit?bukaType=外出&teamId=${teamId}`)
  await choose('开始日期', '2024-03-05')
  await seesDays('2024-03-05', '2024-03-05')
  await page.reload()
  // Reloading mustn't turn the last day, which merely followed to 2024-03-05, into a chosen one:
  // it still has to move along to 2024-03-06.
  await choose('开始日期', '2024-03-06')
  await seesDays('2024-03-06', '2024-03-06')
  await applicant.tap('保存为草稿')
  await applicant.sees('保存成功')

  await applicant.open(`/attend/work/main?teamId=${teamId}`)
  await applicant.sees('2024-03-06 上午~2024-03-06 下午')
  await applicant.tap('外出')
  await applicant.tap('编辑')
  // The draft was saved with 2024-03-06 as both days. On editing it, the last day still follows
  // the first back to 2024-03-05.
  await choose('开始日期', '2024-03-05')
  await seesDays('2024-03-05', '2024-03-05')

  await applicant.open(`/attend/work/edit?bukaType=外出&teamId=${teamId}`)
  // Confirming today's date unchanged fixes the last day, so it stays today when the first day
  // moves to 2024-03-05.
  await choose('结束日期')
  await choose('开始日期', '2024-03-05')
  await seesDays('2024-03-05', dayjs().format('YYYY-MM-DD'))
})
