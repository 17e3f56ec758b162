/*
 * Checks what happens when a record changes while somebody else has it open. Two phones, both
 * signed in as the same person, share one app, and each test creates its own team, so the tests
 * don't depend on each other's records. The usual course is that a page loads a record, the record
 * changes through the other phone or a direct request, and the page then saves what it still
 * holds. Direct requests through `post` prepare the records and read back what the server has
 * really stored.
 */
import { beforeAll, expect, test } from 'vitest'
import { today } from '../rules/dates'
import { startApp, type Phone } from './app'

let app: Awaited<ReturnType<typeof startApp>>
let one: Phone
let other: Phone
beforeAll(async () => {
  app = await startApp()
  one = await app.phone()
  other = await app.phone()
  await Promise.all([one.signIn('林小满'), other.signIn('林小满')])
})

/**
 * Sends the request with the session of `one` but past its pages, so no open page learns of the
 * change. Returns only the `obj` part of the reply.
 */
const post = async (path: string, data: object) => (await (await one.page.request.post(path, { data })).json()).obj
/**
 * Each call creates another team, for the product whose name is the first part of the path, such
 * as "cash".
 */
const newTeam = async (projectId: string) => (await post(`/${projectId}/team/create`, { teamName: '两个人' })).teamId
const amount = ({ page }: Phone) => page.getByPlaceholder('请输入', { exact: true })

test('when two people correct one record, both corrections stay; if both changed the amount, the second person chooses', async () => {
  const teamId = await newTeam('cash')
  const record = { teamId, inOut: 'out', amount: '100', detail: '面粉', recDate: today() }
  const { recId } = await post('/cash/rec/create', record)
  const open = (phone: Phone) => phone.open(`/cash/rec/edit_out?teamId=${teamId}&recId=${recId}`)
  // Both pages must have loaded the amount 100 before either saves. Otherwise the second page
  // would already know the first correction, and nothing would have to be merged.
  await Promise.all([open(one), open(other)])
  await Promise.all([amount(one).waitFor(), amount(other).waitFor()])

  await amount(one).fill('200')
  await one.tap('保存')
  // Leaving the form is the sign that the first correction is stored. Only then may the second one
  // be sent.
  await expect.poll(one.title).not.toBe('编辑支出')
  await other.type('请输入摘要', '高筋面粉')
  await other.tap('保存')
  await expect.poll(other.title).not.toBe('编辑支出')
  // `other` still showed 100 when saving, but had changed only the text. So the 200 of `one` has
  // to survive, and no question is asked.
  expect(await post('/cash/rec/getInfo', { recId })).toMatchObject({ amount: '200.00', detail: '高筋面粉' })

  // Opening the form again gives both the same starting point, 200.00, for the case in which both
  // change the amount.
  await Promise.all([open(one), open(other)])
  await Promise.all([amount(one).waitFor(), amount(other).waitFor()])
  await amount(one).fill('210')
  await one.tap('保存')
  await expect.poll(one.title).not.toBe('编辑支出')
  await amount(other).fill('220')
  await other.tap('保存')
  // The dialog must name the amount stored meanwhile, 210.00, and must have the focus, so that the
  // keyboard and screen readers reach it.
  await other.page.locator('[role=dialog]:focus', { hasText: '210.00' }).waitFor()
  // Until the second person has chosen, the server keeps the first amount. Only the choice below
  // turns 210.00 into 220.00.
  expect(await post('/cash/rec/getInfo', { recId })).toMatchObject({ amount: '210.00' })
  await other.tap('保存我填的')
  await expect.poll(other.title).not.toBe('编辑支出')
  expect(await post('/cash/rec/getInfo', { recId })).toMatchObject({ amount: '220.00' })
})

test('a sale that two people settle at the same time is paid once', async () => {
  const teamId = await newTeam('vip')
  await post('/vip/team/setEnableAmtCard', { teamId })
  const { levelId } = await post('/vip/cuslevel/create', { teamId, sortId: 1, levelName: '金卡', disRate: '1' })
  const { cusId } = await post('/vip/cus/create', { teamId, cusName: '陈小美', levelId })
  // Puts 500 on the customer's card, so that the card could pay for the whole sale of 100.
  await post('/vip/charge/create', { teamId, cusId, chargeType: 'amt', chargeAmt: '500', recAmt: '500' })
  const { prodId } = await post('/vip/prod/create', { teamId, prodName: '蛋糕', initQty: 100, stdPrice: 100 })
  const sale = { cusId, itemList: [{ prodId, qty: 1, stdPrice: 100 }] }
  const { saleId } = await post('/vip/sale/create', { teamId, bizType: 'amt', ifSo: 'N', ...sale })
  await other.open(`/vip/sale/editamt?teamId=${teamId}&saleId=${saleId}`)
  await other.tap('储值卡')
  // This only fills in the form. The payment by card isn't sent before "保存" is tapped below.
  await other.page.getByLabel('扣储值卡').fill('100')
  await other.tap('确定')

  // Settles the sale with 100 received while the form of `other` still shows it as unpaid. If the
  // card were charged as well, 200 would be paid for a cake that costs 100.
  await post('/vip/sale/addRecAmt', { saleId, recAmt: '100' })
  await other.tap('保存')
  await other.sees('有人也改了这些内容')
  await other.tap('保留现在的')
  await expect.poll(other.title).not.toBe('销售单')
  // The 100 received stays, nothing is taken from the card, and nothing is left to pay.
  const paid = { recAmt: '100.00', lessChargeAmt: '0.00', arAmt: '0.00' }
  expect(await post('/vip/sale/getInfo', { saleId })).toMatchObject(paid)
})

test('a voucher whose sum has changed is shown again before it can be approved', async () => {
  const teamId = await newTeam('acct')
  // Debit and credit get the same sum, so the voucher balances before and after the change.
  const lines = (sum: string) => [
    { acId: '1001', debit: sum, detail: '卖出面包' },
    { acId: '5001', credit: sum, detail: '卖出面包' },
  ]
  const voucher = (sum: string) => ({ vDate: today(), vNo: 1, itemList: lines(sum) })
  const { vId } = await post('/acct/voucher/create', { teamId, ...voucher('200') })
  await other.open(`/acct/voucher/main?teamId=${teamId}`)
  await other.sees(/借:200.00/)
  // The page of `other` goes on showing 200.00, so the approval below is meant for a sum that is
  // no longer stored.
  await post('/acct/voucher/update', { vId, ...voucher('99999') })
  const approve = async () => {
    await other.page.getByLabel('更改No.1').click()
    await other.tap('审批通过')
    await other.tap('确定')
  }
  await approve()
  await other.sees(/刚刚被修改过/)
  await other.tap('确认')
  // Closing the message brings the new sum into view. The voucher must still be unapproved then,
  // because nobody has agreed to 99,999.00 yet.
  await other.sees(/借:99,999.00/)
  expect(await post('/acct/voucher/getInfo', { vId })).toMatchObject({ ifApprove: 'N' })
  // The same steps succeed now, since the page shows what the server holds.
  await approve()
  await other.page.getByLabel('已审批').waitFor()
})

test('two people can change different parts of one task; only for the same part is the second one warned', async () => {
  const teamId = await newTeam('proj')
  const { projectId } = await post('/proj/project/create', { teamId, projectName: '装修' })
  await post('/proj/division/create', { projectId, divisionName: '厨房' })
  // The id of the division is taken from the full project, where the new one comes first in the
  // list.
  const [{ divisionId }] = (await post('/proj/project/getFullInfo', { projectId })).divisionList
  const { taskId } = await post('/proj/task/create', { projectId, divisionId, taskName: '买灶台' })
  const rename = async (phone: Phone, name: string) => {
    // Pages beneath the top one stay in the document, so the selector has to leave them out.
    await phone.page.locator('.page:not(.under) .van-cell b').first().click()
    await phone.page.locator('.van-dialog input:visible').fill(name)
    await phone.tap('确定')
  }
  await Promise.all([one, other].map((phone) => phone.open(`/proj/task/info?taskId=${taskId}&teamId=${teamId}`)))
  await Promise.all([one.sees('买灶台'), other.sees('买灶台')])

  await one.tap('优先级')
  await one.tap('设为紧急')
  await one.sees('紧急')
  await rename(other, '买烤箱')
  await other.sees('买烤箱')
  // `other` changed only the name, yet now sees the priority that `one` has set, without reloading
  // the page.
  await other.sees('紧急')
  // The page of `one` still has the name "买灶台", while "买烤箱" is stored. Both have changed the same
  // part now, so a warning is due.
  await rename(one, '买冰箱')
  await one.sees(/刚刚被修改过/)
  await one.tap('确认')
  await one.sees('买烤箱')
  // The typed name is still in the dialog after the warning. Confirming again saves it, now that
  // `one` has seen the other name.
  await one.tap('确定')
  await one.sees('买冰箱')
})

test('when two people design one form, the new fields of both stay, even if they disagree on its name', async () => {
  const teamId = await newTeam('form')
  const { obj } = await (await one.page.request.post('/form/my/getSysInfo', { data: { teamId } })).json()
  const fieldList = [{ fieldId: 'a', fieldName: '品名', fieldType: '单行框' }]
  const form = { teamId, formName: '订餐', ownerUserId: obj.sysTeamUser.userId, fieldList }
  const { formId } = await post('/form/form/create', form)
  const named = ({ page }: Phone) => page.locator('[data-field="formName"] input')
  await Promise.all([one, other].map((phone) => phone.open(`/form/form/edit?teamId=${teamId}&formId=${formId}`)))
  await Promise.all([named(one).waitFor(), named(other).waitFor()])

  const change = async (phone: Phone, formName: string, fieldName: string) => {
    await named(phone).fill(formName)
    await phone.page.getByLabel('添加内容项').click()
    await phone.page.locator('input[name="fieldName"]').fill(fieldName)
    await phone.tap('确定')
    await phone.sees(fieldName)
    await phone.tap('保存')
  }
  await change(one, '订早餐', '送餐地址')
  // The first design must be stored before the second is saved, or there would be no disagreement
  // about the name.
  await expect.poll(one.title).not.toBe('今日设计')
  await change(other, '订晚餐', '电话')
  // This answer settles only the name. The field that `one` added must stay in the form all the
  // same.
  await other.tap('保存我填的')
  await expect.poll(other.title).not.toBe('今日设计')
  const saved = await post('/form/form/getInfo', { formId })
  const names = saved.fieldList.map((field: { fieldName: string }) => field.fieldName)
  // The stored fields keep their order: first the original one, then that of the first person,
  // then that of the second.
  expect([saved.formName, ...names]).toEqual(['订晚餐', '品名', '送餐地址', '电话'])
})

test('an order that has changed meanwhile is shown again before it can be shipped', async () => {
  const teamId = await newTeam('vip')
  const { prodId } = await post('/vip/prod/create', { teamId, prodName: '面粉', unit: '袋', initQty: 100 })
  const order = (qty: number) => ({ itemList: [{ prodId, qty, stdPrice: 5 }] })
  const { saleId } = await post('/vip/sale/create', { teamId, bizType: 'amt', ifSo: 'Y', ...order(5) })
  await other.open(`/vip/sd/edit?teamId=${teamId}&saleId=${saleId}`)
  await other.tap('面粉')
  // Raises the quantity from 5 to 50 behind the open page, which would otherwise ship on the
  // strength of the old number.
  await post('/vip/sale/update', { saleId, ...order(50) })
  await other.tap('保存')
  await other.sees(/刚刚被修改过/)
  await other.tap('确认')
  await other.sees('数量:50袋')
  // The first attempt must not have shipped anything. It only led to the message and the new
  // quantity.
  expect(await post('/vip/sale/getInfo', { saleId })).toMatchObject({ ifSd: 'N' })
  await other.tap('保存')
  await expect.poll(other.title).not.toBe('发货单')
  expect(await post('/vip/sale/getInfo', { saleId })).toMatchObject({ ifSd: 'Y' })
})

test('opening balances that two people enter at the same time are all saved', async () => {
  const teamId = await newTeam('acct')
  const write = async ({ page, tap }: Phone, sides: Record<string, string>, sum: string) => {
    for (const [account, side] of Object.entries(sides)) {
      // Opens the section of the account first, because its fields can be filled only while they
      // are visible.
      await tap(account)
      await page.locator('.van-collapse-item').filter({ hasText: account }).getByLabel(side).fill(sum)
    }
    await tap('保存')
    await page.getByText('设置余额').waitFor()
  }
  // Both forms are open before either is saved, so neither knows the balances of the other.
  for (const phone of [one, other]) {
    await phone.open(`/acct/acinit/main?teamId=${teamId}`)
    await phone.tap('设置余额')
    await phone.sees('1001 库存现金')
  }
  const [cash, bank, capital, bills] = ['1001 库存现金', '1002 银行存款', '3001 实收资本', '2201 应付票据'] as const
  // Each person enters equal debits and credits, 700 and 50, so that each entry balances by
  // itself.
  await write(one, { [cash]: '借方', [capital]: '贷方' }, '700')
  await write(other, { [bank]: '借方', [bills]: '贷方' }, '50')
  // `other` saved last, with a form that lacked the 700, so this would fail if saving replaced all
  // balances.
  for (const text of [cash, bank, bills, capital]) await other.sees(text)
})
