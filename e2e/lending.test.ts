/*
 * Follows borrowed and requisitioned goods through the pages of an applicant and a manager of the
 * same team: a request made for somebody else, the manager's own list, and a loan from its refusal
 * to its return. Both phones are opened once on the team's home page and shared by the tests,
 * which run in order, each going on from the page where the one before has left them. The helpers
 * move the manager between the menu, the list of records and the form for a step.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let applicant: Phone
let manager: Phone
beforeAll(async () => {
  const app = await startApp()
  ;[applicant, manager] = [await app.phone(), await app.phone()]
  await applicant.signIn('孙芒种')
  await manager.signIn('赵立春')
  const teamId = (await openSamples(manager)).teamOf('lend')
  for (const phone of [applicant, manager]) await phone.open(`/lend/home/main?teamId=${teamId}`)
})

/**
 * A covered page stays in the document with the class `under`. Without this filter, a locator
 * could also match the records and buttons beneath.
 */
const top = ({ page }: Phone) => page.locator('.page:not(.under)')

/** Opens the newest record. Waits for the list first: until then, the page shows the records of the last visit. */
async function openNewest(phone: Phone) {
  await phone.hasLoaded()
  await top(phone).locator('.record').first().click()
}

/** As the manager, opens the newest request with this status, and taps the button for its next step. */
async function begin(status: string, act: string) {
  // The manager has to be on the menu page, 管理, where each status has a button. The form for the
  // step carries the name of its button as its title, so `act` serves for both.
  await top(manager).getByRole('button', { name: status }).click()
  await manager.sees('团队借用领用记录')
  await openNewest(manager)
  await top(manager).getByRole('button', { name: act }).click()
  await expect.poll(manager.title).toBe(act)
}

async function backToMenu() {
  await manager.page.goBack()
  // Wait for each title before going on, so that the second step back starts from the list and not
  // from a page that is still changing.
  await expect.poll(manager.title).toBe('团队借用领用记录')
  await manager.page.goBack()
  await expect.poll(manager.title).toBe('管理')
}

test('a request that a manager makes for a colleague is listed as the colleague’s', async () => {
  await manager.tap('领用')
  await manager.tap('赵立春')
  await manager.tap('孙芒种')
  await manager.type('请输入', '给小孙补手套')
  await manager.tap('手动添加')
  await manager.page.getByRole('button', { name: '添加隔热手套' }).click()
  await manager.tap('确定')
  await manager.tap('保存')
  await expect.poll(manager.title).toBe('小满借用')

  // This page was opened before the request existed, so it has to load again to list it.
  await applicant.page.reload()
  await openNewest(applicant)
  await applicant.sees('给小孙补手套')
  await applicant.page.goBack()
  await expect.poll(applicant.title).toBe('小满借用')
})

test('a manager’s own requests are listed without those of the team', async () => {
  await manager.tap('我的待归还借用单')
  await manager.sees('我的借用领用记录')
  await manager.hasLoaded()
  const borrowed = await top(manager).locator('.record').count()
  await manager.page.goBack()
  await expect.poll(manager.title).toBe('小满借用')
  // Checked only after going back, so that a failure here doesn't leave the next test on the wrong
  // page.
  expect(borrowed, 'what colleagues have borrowed counts as one’s own').toBe(0)
})

test('a refused loan is corrected, approved, handed out, and closed although something is missing', async () => {
  await applicant.tap('借用')
  await applicant.tap('手动添加')
  await applicant.page.getByRole('button', { name: '添加保温箱' }).click()
  await applicant.tap('保温箱')
  expect(await applicant.shown('裱花袋').count()).toBe(0)
  await applicant.tap('确定')
  // The two taps on the item above add up to one line with two pieces.
  await applicant.sees('2个')
  await applicant.tap('保温箱')
  await applicant.page.getByLabel('数量').fill('99')
  await applicant.tap('确定')
  await applicant.sees('库存数量不足')
  await applicant.tap('确认')
  await applicant.page.getByLabel('数量', { exact: true }).fill('1')
  // This remark belongs to the item, not to the request. It is looked for again below, to show
  // that correcting the request keeps it.
  await applicant.page.locator('.popup-form').getByLabel('备注').fill('带盖子')
  await applicant.tap('确定')
  await applicant.tap('保存')
  await applicant.sees('保存成功')
  await expect.poll(applicant.title).toBe('小满借用')

  await manager.tap('管理')
  await begin('待审批', '审批')
  await manager.type('说明', '请写明归还日期')
  await manager.tap('拒绝')
  await manager.sees('已拒绝')
  await expect.poll(manager.title).toBe('借用记录')

  await openNewest(applicant)
  await applicant.sees('请写明归还日期')
  await applicant.tap('编辑')
  await applicant.type('请输入', '明天归还')
  await applicant.tap('保存')
  await applicant.sees('待审批')
  await applicant.sees('带盖子')

  // The manager's page still shows the request as it was before the applicant corrected it.
  await manager.tap('审批')
  await manager.tap('同意')
  await manager.sees(/刚刚被修改过/)
  await manager.tap('确认')
  // Wait until the message has gone, so that going back leaves the form instead of meeting the
  // message.
  await expect.poll(() => manager.shown('确认').count()).toBe(0)
  await manager.page.goBack()
  await manager.sees('明天归还')
  await manager.tap('审批')
  // Approve one more than was asked for.
  await manager.page.locator('.van-stepper__plus').filter({ visible: true }).click()
  await manager.tap('同意')
  await manager.sees('待出库')
  await manager.tap('出库')
  await manager.tap('确定出库')
  await manager.sees('待归还')

  await manager.tap('归还')
  // Two pieces were handed out: one asked for, plus the one added on approval. The stepper starts
  // at what is still out, so one tap on minus returns 1 of 2.
  await manager.page.locator('.van-stepper__minus').filter({ visible: true }).click()
  await manager.tap('确定归还')
  await manager.sees('2个 / 1个')
  await manager.tap('归还')
  // One piece is still out, and minus takes the number to 0. The option to close the loan anyway
  // is ticked, then plus makes the return complete and the option disappears. After another minus
  // it comes back unticked: an earlier tick mustn't close a loan unnoticed.
  await manager.page.locator('.van-stepper__minus').filter({ visible: true }).click()
  await manager.tap('是否强制归还')
  await manager.page.locator('.van-stepper__plus').filter({ visible: true }).click()
  await manager.page.getByText('是否强制归还').waitFor({ state: 'detached' })
  await manager.page.locator('.van-stepper__minus').filter({ visible: true }).click()
  const isForced = manager.page.getByRole('checkbox', { name: '是否强制归还' })
  expect(await isForced.getAttribute('aria-checked')).toBe('false')
  await isForced.click()
  await manager.tap('确定归还')
  await manager.sees('强制归还 明天归还')
  // The forced return of 0 pieces counts as a return too, next to the first one of 1 piece.
  expect(await manager.shown(/^归还：\d/).count(), 'returns in the timeline').toBe(2)
  await backToMenu()

  // A projector of the sample company is overdue.
  await manager.tap('物品逾期未归还报告')
  await manager.tap('投影仪')
  await manager.tap('归还')
  await manager.tap('确定归还')
  await manager.sees('1台 / 1台')
  // The projector was the one overdue item, so its return empties the report.
  await manager.page.goBack()
  await manager.sees('没有数据')
})
