import { readFile } from 'node:fs/promises'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'

let app: Awaited<ReturnType<typeof startApp>>
let manager: Phone
let employee: Phone
let teamId: string
beforeAll(async () => {
  app = await startApp()
  ;[manager, employee] = [await app.phone(), await app.phone()]
  await manager.signIn('赵立春')
  await employee.signIn('孙芒种')
  const session = (await manager.page.context().cookies())[0]!.value
  const { obj: companies } = await app.server.post('/center/userTeam/getJoinedTeamListByCo2', {}, session)
  const teams = companies.flatMap(({ teamList }: { teamList: { projectId: string; teamId: string }[] }) => teamList)
  teamId = teams.find(({ projectId }: { projectId: string }) => projectId === 'salary').teamId
  await manager.open(`/salary/teamsalary/main?teamId=${teamId}`)
  await employee.open(`/salary/home/main?teamId=${teamId}`)
})

const top = ({ page }: Phone) => page.locator('.page:not(.under)')

async function chooseFile(button: string, sample: string) {
  const chooser = manager.page.waitForEvent('filechooser')
  await manager.tap(button)
  const buffer = await readFile(`app/pages/salary/teamsalary/samples/${sample}`)
  await (await chooser).setFiles({ name: '工资.xlsx', mimeType: '', buffer })
}

/** A sheet of a colleague's, with the name that the manager's will have. */
async function uploadAsColleague(payName: string) {
  const colleague = await app.phone()
  await colleague.signIn('林小满')
  const userId = await colleague.page.evaluate(() => JSON.parse(localStorage['ALL.userId']))
  const columns = { userNameField: '姓名', payAmtField: '实发', titles: ['姓名', '实发'] }
  const data = { teamId, payName, ...columns, lines: [{ userId, cells: ['林小满', '1'] }] }
  await colleague.page.request.post('/salary/teamSalary/create', { data })
}

test('a payroll is uploaded, sent, read and recalled', async () => {
  await uploadAsColleague('工资 11月')
  await manager.tap('上传工资表')
  await chooseFile('选择 .xlsx 或 .csv 文件', 'hidden.xlsx')
  await manager.tap('选择工作表')
  await manager.tap('12月')
  await manager.tap('上传')
  await manager.sees('表中隐藏了1人，请选择是否上传他们的工资')
  await manager.tap('确认')
  await manager.tap('表中隐藏了1人，要上传吗')
  await manager.tap('也上传')
  await manager.sees('已匹配（3人）')
  await top(manager).locator('.van-cell', { hasText: '实发:' }).first().click()
  await manager.tap('吴霜降')
  await manager.sees('吴霜降')

  await chooseFile('工资.xlsx', 'months.xlsx')
  await manager.tap('选择工作表')
  await manager.tap('11月')
  await manager.sees('没有姓名或实发金额，不会上传（4行）')
  await manager.sees('实发:4,741.67')
  // Who was chosen for the other sheet gets nothing of this one.
  expect(await manager.shown('吴霜降').count()).toBe(0)
  // Whom the sheet calls by another name.
  await manager.tap('小周')
  await manager.tap('周白露')
  await expect.poll(() => top(manager).innerText()).toContain('周白露')
  await manager.tap('上传')
  await manager.sees(/^林小满在.+上传过“工资 11月”/)
  await manager.tap('替换')
  await expect.poll(manager.title).toBe('团队')

  await top(manager).getByRole('button', { name: '工资 11月' }).click()
  await manager.sees('合计:3条')
  await manager.tap('全部发送')
  await manager.page.getByRole('dialog').getByRole('button', { name: '发送' }).click()
  await expect.poll(() => top(manager).getByRole('button', { name: '撤回', exact: true }).count()).toBe(3)

  await employee.page.reload()
  await top(employee).getByRole('button', { name: '工资 11月' }).click()
  await employee.sees('工资属于私密数据，不得外泄')
  await employee.sees('4741.67')
  await manager.tap('未查看')
  await manager.sees('合计:2条')

  await manager.tap('全部')
  await top(manager).locator('.record', { hasText: '孙芒种' }).getByRole('button', { name: '撤回' }).click()
  await manager.page.getByRole('dialog').getByRole('button', { name: '撤回' }).click()
  await manager.sees('撤回成功')
  await employee.page.goBack()
  await expect.poll(() => employee.shown('工资 11月').count()).toBe(0)

  await employee.open(manager.page.url())
  await employee.sees('您无权查看')
})
