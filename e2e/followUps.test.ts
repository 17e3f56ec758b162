/*
 * Plays a salesperson's day with customers: recording visits, setting reminders, calling and
 * handing a customer over, while the manager reads along. Both phones work in the same team, and
 * what one saves must show on the other. The second test gives the seller's customer "湖畔书房" away,
 * so it has to follow the first, which still sets a reminder for this customer.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let manager: Phone, seller: Phone
let teamId: string
beforeAll(async () => {
  const app = await startApp()
  // The seller's phone has New York's time, half a day behind the office: reminders must still use the office's time.
  ;[manager, seller] = [await app.phone(), await app.phone({ timezoneId: 'America/New_York' })]
  await manager.signIn()
  await seller.signIn('孙芒种')
  teamId = (await openSamples(manager)).teamOf('crm')
})

const top = ({ page }: Phone) => page.locator('.page:not(.under)')

test('a salesperson records a visit with the nearest customer and a reminder, and the manager comments on it', async () => {
  // Permission and position must be in place before the page looks for the nearest customer.
  await seller.page.context().grantPermissions(['geolocation'])
  await seller.page.context().setGeolocation({ latitude: 30.2291, longitude: 120.1291 })
  await seller.open(`/crm/act/main?teamId=${teamId}`)
  await seller.tap('新增跟进')
  // The message below uses the team's own word for customers, which has to load first.
  await seller.hasLoaded()
  await seller.tap('添加下次跟进提醒')
  // A reminder belongs to a customer, so the form refuses one until a customer is chosen. The same
  // button works further down, after the position has supplied the customer.
  await seller.sees('请选择客户')
  await seller.tap('确认')
  await seller.tap('签到位置')
  await seller.tap('示例茶馆1')
  await seller.sees('根据当前位置自动匹配到最近的客户是：拾光民宿, 确认使用该客户吗？')
  await seller.tap('确定')
  await seller.tap('跟进类型')
  await seller.tap('拜访')
  await seller.type('跟进内容', '早餐区想加一款贝果')
  await seller.tap('添加下次跟进提醒')
  await seller.tap('提醒时间')
  await seller.tap('确定')
  // The reminder's form has a field of the same name as the visit's. The visit must keep its own
  // text, which is checked after saving.
  await seller.type('跟进内容', '带贝果样品')
  // Dialogs that have been closed can stay in the document, so only the visible button counts.
  await seller.page.locator('.van-dialog__confirm').filter({ visible: true }).click()
  await seller.sees('添加成功')
  await seller.tap('保存')
  await seller.sees('早餐区想加一款贝果')

  await manager.open(`/crm/act/main?teamId=${teamId}`)
  // The locator searches anew at each use, so the later checks see the row as it is after the
  // comment.
  const visit = top(manager).locator('.record').filter({ hasText: '早餐区想加一款贝果' })
  await visit.getByRole('button', { name: '评论', exact: true }).click()
  await top(manager).getByRole('textbox').fill('周末我一起去')
  await manager.tap('发表')
  await expect.poll(() => visit.innerText()).toContain('周末我一起去')
  await manager.tap('点击搜索或筛选')
  await manager.tap('结束日期')
  const lastDay = manager.page.locator('[type=date]')
  // A last day long before the records must leave none of them.
  await lastDay.fill('2020-01-01')
  await manager.tap('确定')
  // The date dialog and the filter behind it both have a "确定" button. The next tap must wait until
  // the dialog is gone to reach the filter's.
  await lastDay.waitFor({ state: 'hidden' })
  await manager.tap('确定')
  await manager.sees('合计:0个')
  await manager.tap('自定义日期')
  await manager.tap('重置')
  await manager.tap('确定')
  await manager.sees('早餐区想加一款贝果')

  await seller.open(`/crm/remind/main?teamId=${teamId}`)
  await seller.sees('准备明天的可颂样品')
  await seller.tap('过去')
  await seller.sees('送贝果试吃')
  const openRow = (text: string) => top(seller).locator('.record', { hasText: text }).locator('.title').click()
  await seller.tap('新增提醒')
  await seller.tap('主题')
  await openRow('湖畔书房')
  await seller.tap('提醒时间')
  await seller.tap('确定')
  await seller.type('跟进内容', '送新菜单')
  await seller.page.locator('.van-dialog__confirm').filter({ visible: true }).click()
  await seller.sees('添加成功')
  // The first reminder was made within a visit, the second on the reminders' own page. Both must
  // lead to their customer.
  for (const [text, customer] of [
    ['带贝果样品', '拾光民宿'],
    ['送新菜单', '湖畔书房'],
  ] as const) {
    await seller.open(`/crm/remind/main?teamId=${teamId}`)
    await seller.hasLoaded()
    // Late in the evening, the next full hour is tomorrow's: the reminder is then listed under "未来".
    if (!(await seller.shown(text).count())) await seller.tap('未来')
    await openRow(text)
    await seller.tap(customer)
    await expect.poll(() => seller.page.url(), { message: 'the reminder’s customer' }).toContain('/crm/cus/info')
  }
})

test('both phone numbers of a customer can be called, and giving the customer to a colleague leads back to the list', async () => {
  await seller.open(`/crm/cus/main_claim?teamId=${teamId}`)
  const customer = top(seller).locator('.record').filter({ hasText: '湖畔书房' })
  await customer.getByRole('button', { name: '打电话' }).click()
  await seller.sees('拨打座机 0571-88001122')
  await seller.tap('取消')
  // While the menu is still closing, it could catch the taps meant for the page below.
  await seller.page.locator('.van-action-sheet').waitFor({ state: 'hidden' })
  // A tap beside the menu, such as to hide the keyboard, must not delete what was typed there.
  await seller.type('快速填写跟进', '没人接，明早再打')
  await seller.page.touchscreen.tap(195, 835)
  await seller.tap('继续填写')
  await seller.tap('保存跟进')
  await expect.poll(() => customer.innerText()).toContain('没人接，明早再打')

  await seller.open(`/crm/cus/main_claim?teamId=${teamId}`)
  await customer.getByText('湖畔书房').click()
  await seller.tap('签单记录')
  await seller.tap('新增签单记录')
  await seller.tap('请选择')
  await seller.tap('孙芒种')
  await seller.tap('添加商品')
  await seller.page.getByRole('button', { name: '添加定制庆典蛋糕' }).click()
  await seller.tap('确定')
  await seller.tap('保存')
  await seller.sees('680.00')
  await seller.tap('详情')
  await seller.tap('编辑')
  // The field shows the present owner: tapping the name opens the choice of a new one.
  await seller.tap('孙芒种')
  await seller.tap('周白露')
  await seller.tap('保存')
  await seller.sees('保存成功')
  await expect.poll(() => seller.page.url()).toContain('/crm/cus/main_claim')
  // The list loads again after the return, so the row may take a moment to vanish.
  await expect.poll(() => customer.count()).toBe(0)
  // The seller has lost the right to this customer by now. Returning to the customer's page
  // instead of the list would bring up this message.
  expect(await seller.shown('您没有权限').count()).toBe(0)
})
