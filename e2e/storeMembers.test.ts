/*
 * Takes one new member through a shop's pages in a single long browser test: level, registration,
 * a top-up of each card, then deletion of one of them. The fresh team and its first member come
 * from direct requests, and the rest is done by tapping. Each stage needs the records of the stage
 * before, so the steps can't be reordered. A second phone then checks what an employee may do.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let lin: Phone
beforeAll(async () => {
  app = await startApp()
  lin = await app.phone()
  await lin.signIn()
})

test('top-ups of both cards of a new member count in their balances, and deleting one takes it back', async () => {
  const { page, tap, type, sees, shown } = lin
  // A label can match fields of several pages or pop-ups at once, so hidden ones are left out and
  // the last visible one is filled.
  const fill = (label: string, text: string) => page.getByLabel(label).filter({ visible: true }).last().fill(text)
  const goHome = () => page.getByRole('button', { name: '返回' }).last().click()
  const ask = async (path: string, data: object) => (await page.request.post(path, { data })).json()
  const { teamId } = (await ask('/vip/team/create', { teamName: '新店' })).obj
  await ask('/vip/cus/create', { teamId, cusName: '李雷' })
  for (const card of ['Amt', 'Times']) await ask(`/vip/team/setEnable${card}Card`, { teamId })
  await lin.open(`/vip/home/main?teamId=${teamId}`)

  await tap('会员管理')
  await tap('新增会员')
  await tap('会员级别')
  await tap('新增会员级别')
  await fill('级别名称', '金卡')
  await fill('折扣率', '1.5')
  await tap('保存')
  await sees('折扣率不能大于1')
  await fill('折扣率', '0.9')
  await tap('保存')
  await tap('金卡')
  await fill('名称', '王芳')
  await fill('手机', '13911112222')
  await tap('保存')
  await sees('13911112222')
  await goHome()

  await tap('充储值卡')
  await tap('选择会员')
  await tap('李雷')
  await type('充值金额', '300')
  await tap('李雷')
  await tap('王芳')
  // An amount that was typed for one member must not be charged to another.
  await expect.poll(() => page.getByPlaceholder('充值金额', { exact: true }).inputValue()).toBe('')
  // On a computer, returning to a field by keyboard selects its text, so that typing replaces it.
  await type('充值金额', '￥5,000.00 元')
  for (const key of ['Tab', 'Shift+Tab']) await page.keyboard.press(key)
  // Typing must replace the whole 5,000.00. If the digits joined the old text instead, the total
  // of 3,505.00 below would be wrong.
  await page.keyboard.type('1,000')
  await tap('保存')
  await tap('去填写')
  await type('实收金额', '900')
  await tap('保存')
  await sees('充值成功')

  await tap('充计次卡')
  await tap('选择会员')
  await tap('王芳')
  await tap('手动添加')
  await page.getByRole('button', { name: '新增服务' }).click()
  await fill('名称', '生日布置')
  await tap('保存')
  await sees('保存成功')
  await goHome()
  await page.getByRole('button', { name: '添加生日布置' }).click()
  await tap('确定')
  await page.waitForURL('**/vip/charge/edittimes*')
  await tap('生日布置')
  await fill('数量', '10')
  await fill('单价', '250.5')
  await tap('确定')
  await sees('￥2,505.00')
  await tap('保存')
  await sees('充值成功')

  await tap('充值记录')
  // The sum is 1,000.00 for the one card plus 10 × 250.50 = 2,505.00 for the other. The 900
  // actually received doesn't enter into it.
  await sees('3,505.00')
  await shown('王芳').last().click()
  await sees('900.00')
  await tap('删除')
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click()
  await sees('2,505.00')
  await goHome()

  await tap('会员管理')
  await tap('王芳')
  await sees('计次卡剩余次数')
  // The deletion took back the 1,000.00 but left the ten services alone.
  expect(await page.locator('.page:not(.under)').innerText()).toMatch(/储值卡余额\s+0\.00\s+计次卡剩余次数\s+10/)

  const employee = await app.phone()
  await employee.signIn('孙芒种')
  const { teamOf } = await openSamples(employee)
  await employee.open(`/vip/cus/main?teamId=${teamOf('vip')}`)
  await employee.tap('陈谷雨')
  await employee.sees('编辑')
  expect(await employee.shown('删除').count(), 'employees may edit members, but not delete them').toBe(0)
})
