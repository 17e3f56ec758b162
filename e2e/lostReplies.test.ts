/*
 * Checks that nothing is done twice or lost when the server has carried out a request but its
 * reply never arrives. Each test loses a reply on purpose, repeats or changes the action as a
 * person would, and then looks at the page or asks the server what was really saved. Most of them
 * use one shared phone, so they create data of their own or pick days that no other test here
 * uses. The app has to recognise a repetition, and ask the person where it can't tell a repetition
 * from a new wish.
 */
import { beforeAll, expect, test } from 'vitest'
import { addDays, today } from '../rules/dates'
import { reportPeriod } from '../rules/workrept'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let lin: Phone
let samples: Samples
beforeAll(async () => {
  app = await startApp()
  lin = await app.phone()
  await lin.signIn('林小满')
  samples = await openSamples(lin)
})

/** Loses the next reply to this path: the server has done its work, but the phone never hears of it. */
async function loseReply(path: string, { page } = lin) {
  // The default phone is looked up at each call, so it is there once the set-up has run. Fetching
  // before aborting is essential: aborting alone would keep the request from the server, which is
  // a different failure. Set this before the action; the next request to the path gets its reply
  // again.
  await page.route(
    `**${path}`,
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
}

test('a repayment whose reply was lost is repeated only if the person wants to pay twice', async () => {
  const teamId = samples.teamOf('vip')
  const { prodId } = (await samples.ask('/vip/prod/create', { teamId, prodName: '货架', unit: '个', initQty: 9 })).obj
  // One item on credit makes a debt of 300, which three payments of 100 settle.
  const itemList = [{ prodId, qty: 1, stdPrice: 300 }]
  const { saleId } = (await samples.ask('/vip/sale/create', { teamId, bizType: 'amt', itemList })).obj
  // Ask the server, not the page: the page can't know about a payment whose reply was lost.
  const paid = async () => (await samples.ask('/vip/sale/getInfo', { saleId })).obj.recAmt
  await lin.open(`/vip/sale/infoamt?saleId=${saleId}&teamId=${teamId}`)
  const repay = async () => {
    await lin.page.getByRole('button', { name: '还款' }).click()
    await lin.type('请输入', '100')
    await lin.tap('确定')
  }

  await loseReply('/vip/sale/addRecAmt')
  await repay()
  await lin.sees(/网络中断/)
  await lin.tap('取消')
  expect(await paid()).toBe('100.00')
  await repay()
  // The same amount again could be a second try or a second payment, so the app asks. Choosing to
  // submit once more takes the sum from 100 to 200.
  await lin.tap('再提交一次')
  await lin.sees('还款成功')
  expect(await paid()).toBe('200.00')

  // The payment whose reply is lost settles the debt. Sending it again succeeds, but pays nothing more.
  await loseReply('/vip/sale/addRecAmt')
  await repay()
  // Before this payment, 300 − 200 = 100.00 was still owed. Waiting for that amount to leave the
  // page makes sure that the second tap comes after the page has refreshed.
  await lin.shown('100.00').last().waitFor({ state: 'detached' })
  await lin.tap('确定')
  await lin.sees('还款成功')
  // Had the repetition counted as another payment, this would be 400.00.
  expect(await paid()).toBe('300.00')
})

test('after a lost reply, the next day’s report is saved as a report of its own', async () => {
  const teamId = samples.teamOf('workrept')
  const write = async (day: string, text: string) => {
    const { reptDate } = reportPeriod('日报', day)
    await lin.open(`/workrept/rept/edit?${new URLSearchParams({ teamId, reptType: '日报', reptDate })}`)
    await lin.type('报告内容', text)
    await lin.tap('提交上传')
  }
  await loseReply('/workrept/rept/create')
  await write(addDays(today(), 1), '第一天的事')
  await lin.sees(/网络中断/)
  // This report has another date, so it mustn't be taken for a correction of the one whose reply
  // was lost.
  await write(addDays(today(), 2), '第二天的事')
  await lin.sees('第二天的事')
  const { obj } = await samples.ask('/workrept/rept/getList', { teamId, keyword: '天的事' })
  expect(obj.list.map(({ detail }: { detail: string }) => detail)).toEqual(['第二天的事', '第一天的事'])
})

test('leaving a form after a lost reply asks for confirmation, even if nothing was typed', async () => {
  const teamId = samples.teamOf('check')
  // A new point has no earlier checks, so the length of 1 at the end shows that submitting again
  // added nothing.
  const { pointId } = (await samples.ask('/check/point/create', { teamId, pointName: '后门' })).obj
  await lin.open(`/check/check/edit?${new URLSearchParams({ teamId, pointId })}`)
  await loseReply('/check/check/create')
  await lin.tap('提交')
  await lin.sees(/网络中断/)
  await lin.page.goBack()
  await lin.tap('继续填写')
  await lin.tap('提交')
  await lin.sees('巡检成功')
  expect((await samples.ask('/check/check/getList', { teamId, pointId })).obj.list).toHaveLength(1)
})

test('after a lost reply, a copied form can be corrected and isn’t copied twice, even by a hasty tap', async () => {
  const teamId = samples.teamOf('appr')
  const { formId } = (await samples.find('appr', 'form/getList', 'formId'))!
  await lin.open(`/appr/form/edit?${new URLSearchParams({ teamId, formId: String(formId), type: 'copy' })}`)
  const saveAs = async (name: string) => {
    await lin.page.getByLabel('流程名称').fill(name)
    await lin.tap('保存')
  }
  await loseReply('/appr/form/create')
  await saveAs('副本甲')
  await lin.sees(/网络中断/)

  // Going back meanwhile asks whether to leave. The reply then replaces this question just as the person answers it.
  let reply = () => {}
  // Holds the second attempt until `reply` is called, so that the person has time to go back and
  // meet the question.
  const isHeld = new Promise<void>((resolve) => (reply = resolve))
  await lin.page.route('**/appr/form/create', (route) => isHeld.then(() => route.continue()), { times: 1 })
  await saveAs('副本乙')
  await lin.page.goBack()
  await lin.sees('继续填写')
  // Remember the place, not the button: once the reply is there, the button is gone, and a finger
  // already on its way lands on whatever has replaced it.
  const { x, y } = (await lin.shown('继续填写').boundingBox())!
  const browser = await lin.page.context().newCDPSession(lin.page)
  await browser.send('Animation.enable')
  // On a busy machine, half a second would end before the tap.
  await browser.send('Animation.setPlaybackRate', { playbackRate: 0.01 })
  reply()
  await lin.sees('再提交一次')
  await lin.page.touchscreen.tap(x + 5, y + 5)
  // The keyboard must be ignored during the change as well. If either got through, a second copy
  // would be saved.
  await lin.page.getByRole('button', { name: '再提交一次' }).press('Enter')
  await browser.send('Animation.setPlaybackRate', { playbackRate: 1 })
  await lin.tap('修改已保存的')
  await lin.sees('编辑审批流程')
  await lin.tap('保存')
  await lin.sees('保存成功')
  // Ask for up to 100 forms at once, so that a second copy can't hide on a later page.
  const { list } = (await samples.ask('/appr/form/getList', { teamId, page: 1, rows: 100 })).obj
  const names = list.map(({ formName }: { formName: string }) => formName)
  // One copy under the corrected name: the saved 副本甲 was changed, and no other was added.
  expect(names.filter((name: string) => name.startsWith('副本'))).toEqual(['副本乙'])
})

test('after a lost reply, a new field isn’t saved twice when another one is added', async () => {
  const teamId = samples.teamOf('crm')
  await lin.open(`/crm/cusfield/main?teamId=${teamId}`)
  // This adds the field to the list on the page. Sending the list to the server takes another tap
  // on 保存, as below.
  const addField = async (name: string) => {
    await lin.tap('新增自定义字段')
    await lin.page.getByLabel('字段名称').fill(name)
    await lin.tap('请选择')
    await lin.tap('单行框')
    await lin.tap('保存')
    await lin.sees(name)
  }
  await addField('门禁码')
  await loseReply('/crm/cusField/save')
  await lin.tap('保存')
  await lin.sees(/网络中断/)
  await addField('停车位')
  await lin.tap('保存')
  await lin.sees('设置成功')
  const { cusFieldList } = (await samples.ask('/crm/cusField/getList', { teamId })).obj
  const names = cusFieldList.map(({ fieldName }: { fieldName: string }) => fieldName)
  // The first field was already on the server when the list was sent again with the second one.
  // Both have to be there, in the order in which they were added.
  expect(names.slice(-2)).toEqual(['门禁码', '停车位'])
  expect(new Set(names).size).toBe(names.length)
})

test('after a lost reply, removing a file and a recipient from the draft removes them from the saved report', async () => {
  const teamId = samples.teamOf('workrept')
  // The third day from now: the test above has already written reports for the first and the
  // second.
  const { reptDate } = reportPeriod('日报', addDays(today(), 3))
  const address = `/workrept/rept/edit?${new URLSearchParams({ teamId, reptType: '日报', reptDate })}`
  await lin.open(address)
  await lin.type('报告内容', '附了图的一天')
  await lin.page.getByLabel('添加抄送人').click()
  await lin.tap('周白露')
  await lin.tap(/^确定\(/)
  // Listen before tapping, because the file chooser opens during the tap.
  lin.page.once('filechooser', (chooser) => chooser.setFiles('server/content/pictures/cash-1.png'))
  await lin.tap('附件')
  await lin.tap('拍照或相册')
  // Wait for the picture to appear, so that the report is sent with it.
  await lin.page.locator('.files img').waitFor()
  await loseReply('/workrept/rept/create')
  await lin.tap('提交上传')
  await lin.sees(/网络中断/)

  await lin.open(address)
  // The address brings back the draft with its picture and recipient. The label has to match
  // exactly, because the recipient's button also begins with 删除.
  await lin.page.getByLabel('删除', { exact: true }).click()
  await lin.page.getByLabel('删除周白露').click()
  await lin.tap('提交上传')
  await lin.tap('修改已保存的')
  // The address gets the id of the saved report, so submitting from here changes that report
  // instead of creating another.
  await lin.page.waitForURL(/recId=/)
  await lin.hasLoaded()
  await lin.tap('提交上传')
  await lin.page.waitForURL(/rept\/info/)
  const { recId } = (await samples.ask('/workrept/rept/getList', { teamId, keyword: '附了图的一天' })).obj.list[0]
  const { obj } = await samples.ask('/workrept/rept/getInfo', { recId })
  // The saved version still had the picture and the recipient. What was removed from the draft has
  // to win over it.
  expect([obj.detail, obj.tempFiles]).toEqual(['附了图的一天', []])
  expect(obj.copyToUserList.map(({ userName }: { userName: string }) => userName)).not.toContain('周白露')
})

test('after a lost reply, a second tap on “同意” doesn’t approve the same approver’s next step', async () => {
  const teamId = samples.teamOf('attend')
  const { userId } = (await samples.ask('/attend/my/getInfo', { teamId })).obj
  const span = { startDate: today(), startAmPm: 'am', endDate: today(), endAmPm: 'pm' }
  // The same person is the approver of three steps in a row: the list holds one id three times,
  // joined by commas. A second approval by that person is therefore allowed, and the app has to
  // find out whether it was meant for the next step.
  const application = { teamId, bukaType: '外出', ...span, approverUserIds: Array(3).fill(userId).join() }
  const { bukaId } = (await samples.ask('/attend/buka/create', application)).obj
  const results = async () =>
    (await samples.ask('/attend/buka/getInfo', { bukaId })).obj.approverUsers.map(
      ({ approveResult }: { approveResult: string }) => approveResult,
    )
  await lin.open(`/attend/work/info?${new URLSearchParams({ teamId, bukaId })}`)
  await loseReply('/attend/bukaApprove/approve')
  await lin.tap('同意')
  await lin.sees(/网络中断/)
  await lin.hasLoaded()
  await lin.tap('同意')
  await lin.sees(/现在是下一步/)
  // The second tap was stopped with a message, so one step is approved, not two.
  expect(await results()).toEqual(['同意', '待审批', '待审批'])
  await lin.tap('确认')

  // The second step is approved, but the reply gets lost, and the app restarts. A reason typed now belongs to the third
  // step.
  await loseReply('/attend/bukaApprove/approve')
  await lin.tap('同意')
  await lin.sees(/网络中断/)
  await lin.page.reload()
  await lin.hasLoaded()
  await lin.type('请输入审批理由,字数不超过100字', '早去早回')
  await lin.tap('同意')
  // After the restart, the app still knows that an approval is unanswered, and offers to show what
  // was saved instead of approving again.
  await lin.tap('查看已保存的')
  await lin.sees(/现在是下一步/)
  expect(await results()).toEqual(['同意', '同意', '待审批'])
  await lin.tap('确认')
  await lin.tap('同意')
  await lin.sees('已通过')
  // The reason was typed before the app knew where things stood. It must survive the message and
  // go with the third step.
  await lin.sees('早去早回')
})

test('after a lost reply, a customer’s new status shows at once, and another one can be chosen', async () => {
  const sun = await app.phone()
  await sun.signIn('孙芒种')
  const { ask, teamOf } = await openSamples(sun)
  const teamId = teamOf('crm')
  const { cusId } = (await ask('/crm/cus/create', { teamId, cusName: '没信号的店', cusNo: 'L1' })).obj
  const { list: statuses } = (await ask('/crm/cusstatus/getList', { teamId })).obj
  const [first, second, third] = statuses.map(({ status }: { status: string }) => status)
  // With `pressed`, this finds a status button only while it is the chosen one, so waiting for it
  // means waiting for the choice to show.
  const status = (name: string) => sun.page.getByRole('button', { name, exact: true, pressed: true })
  await sun.open(`/crm/cus/main_claim?teamId=${teamId}`)
  await sun.hasLoaded()
  await sun.page.locator('.record', { hasText: '没信号的店' }).getByLabel('更多').click()
  await loseReply('/crm/cus/updateCusStatus', sun)
  // Start waiting before the tap. The refreshed list is what tells the page the new status, since
  // the reply to the change itself is lost.
  const refreshed = sun.page.waitForResponse('**/crm/cus/getList')
  await sun.tap(first)
  await refreshed
  await status(first).waitFor()

  // The connection stays bad: refreshing the list fails, too.
  await loseReply('/crm/cus/updateCusStatus', sun)
  await sun.page.route('**/crm/cus/getList', (route) => route.abort(), { times: 1 })
  // The change of status fails as well, so the filter picks out the failed refresh. The third
  // status is then chosen on a list that is out of date.
  const failed = sun.page.waitForEvent('requestfailed', (request) => request.url().endsWith('/getList'))
  await sun.tap(second)
  await failed
  await sun.tap(third)
  await status(third).waitFor()
  // The button can show the choice before the server has stored it, so ask until it has.
  await expect.poll(async () => (await ask('/crm/cus/getInfo', { cusId })).obj.cusStatus).toBe(third)

  // The first request already returns the customer to the pool. The salesperson then no longer owns it, but repeating
  // the request must still succeed.
  await sun.tap('丢公海')
  await loseReply('/crm/cus/sendBack', sun)
  const lost = sun.page.waitForEvent('requestfailed', (request) => request.url().endsWith('/sendBack'))
  await sun.tap('确定')
  await lost
  // The notice about the list that failed above mustn't replace the message about the lost reply. A message's text stays
  // in the document after it has disappeared.
  const message = sun.page.locator('.van-toast')
  await message.waitFor({ state: 'hidden' })
  expect(await message.textContent()).toContain('网络中断')
  await sun.tap('确定')
  // The dialog closes only if the server accepts the text.
  await sun.page.getByRole('dialog', { name: '请输入内容' }).waitFor({ state: 'hidden' })
})

test('after a lost reply, a switch shows its new state', async () => {
  const teamId = samples.teamOf('check')
  await lin.open(`/check/team/main?teamId=${teamId}`)
  const turned = lin.page.getByRole('switch', { name: '巡检时手动选择巡检点' })
  // The switch may start on or off. Its state decides which of the two paths is called, and so
  // which reply has to be lost.
  const before = await turned.getAttribute('aria-checked')
  await loseReply(before === 'true' ? '/check/team/setUnManual' : '/check/team/setManual')
  await turned.click()
  await expect.poll(() => turned.getAttribute('aria-checked')).not.toBe(before)

  const goods = samples.teamOf('stock')
  const { prodId } = (await samples.ask('/stock/prod/create', { teamId: goods, prodName: '打蛋器', unit: '个' })).obj
  await lin.open(`/stock/prod/edit?${new URLSearchParams({ teamId: goods, prodId })}`)
  await lin.type('商品描述', '不锈钢')
  await loseReply('/stock/prod/updateIfValue')
  // This switch saves by itself, apart from the rest of the form. Showing its new state mustn't
  // reload the form over the description typed above, which isn't saved yet.
  await lin.page.getByRole('switch', { name: '是否启用' }).click()
  await lin.sees('未启用')
  expect(await lin.page.getByPlaceholder('商品描述').inputValue()).toBe('不锈钢')
})
