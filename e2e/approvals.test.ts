/*
 * Drives the approval pages with four signed-in phones and checks that what one person does shows
 * up at the others. The tests share the phones and the team, and run in order: the first creates
 * the form “买设备”, which most of the later ones fill in, pass on, decide or extend. A phone stays
 * on the page where the previous test left it, so a test either continues from there or opens an
 * address first. The helpers wait for a title or text after each move, because the next tap
 * depends on the page being there.
 */
import type { Route } from 'playwright'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let manager: Phone, applicant: Phone, zhou: Phone, wu: Phone
let samples: Samples
let teamId: string
beforeAll(async () => {
  const app = await startApp()
  const names = ['赵立春', '孙芒种', '周白露', '吴霜降']
  const phones = await Promise.all(names.map(() => app.phone()))
  // The order of the names decides who holds which phone, since the array is unpacked by position
  // below: 赵立春 becomes the manager and 吴霜降 becomes wu.
  for (const [index, phone] of phones.entries()) await phone.signIn(names[index])
  ;[manager, applicant, zhou, wu] = phones as [Phone, Phone, Phone, Phone]

  samples = await openSamples(manager)
  teamId = samples.teamOf('appr')
  for (const phone of phones) await phone.open(`/appr/home/main?teamId=${teamId}`)
})

/**
 * Pages further down the history can stay in the document with a field of the same label.
 * Playwright refuses to fill when several elements match, hence the filter.
 */
const price = ({ page }: Phone) => page.getByLabel('价格').filter({ visible: true })

/** Taps a text and waits for the page with this title. */
async function go(phone: Phone, text: string, title: string) {
  await phone.tap(text)
  // Passes the function itself, so that each retry reads the title anew.
  await expect.poll(phone.title).toBe(title)
}

/**
 * Expects the phone on the home page. The pattern is anchored only at the start, so it still finds
 * the application after its subject has become “烤箱（DKX-30）”.
 */
async function openNext(phone: Phone) {
  await go(phone, '我的审批', '我的审批')
  await phone.tap(/^烤箱/)
  await phone.sees('同意')
}

/** Approves with a signature, which the page asks for. The person cancels the first signature. */
async function sign(phone: Phone) {
  // The first round ends with “取消” and leaves no signature, so the page has to ask again in the
  // second round, which ends with “完成”.
  for (const button of ['取消', '完成']) {
    await phone.tap('同意')
    await phone.sees('您还没有签名')
    await phone.tap('确认')
    const canvas = phone.page.locator('canvas')
    // The pad's position is only measured once its top edge has reached the top of the window.
    // Measured earlier, the coordinates could be out of date when the mouse draws.
    await expect.poll(async () => (await canvas.boundingBox())?.y).toBe(0)
    const pad = (await canvas.boundingBox())!
    await phone.page.mouse.move(pad.x + 60, pad.y + 60)
    await phone.page.mouse.down()
    await phone.page.mouse.move(pad.x + 200, pad.y + 120, { steps: 5 })
    await phone.page.mouse.up()
    await phone.tap(button)
    await canvas.waitFor({ state: 'hidden' })
  }
  // With the signature on the page, “同意” goes through without asking for one.
  await phone.page.locator('.signature').waitFor()
  await phone.tap('同意')
}

async function add(phone: Phone, what: string) {
  // Remembers the old title, so that the helper can tell that a page has opened without knowing
  // what that page is called.
  const title = await phone.title()
  await phone.page
    .getByRole('button', { name: `添加${what}` })
    .filter({ visible: true })
    .click()
  await expect.poll(phone.title).not.toBe(title)
}

/** Adds an approver or, with "抄送人", somebody who gets a copy. */
async function addApprover(phone: Phone, name: string, what = '审批人') {
  const title = await phone.title()
  await add(phone, what)
  await phone.tap(name)
  // Choosing a person leads back to the form. As add() has already seen the title change, this
  // can't succeed before the choice was made.
  await expect.poll(phone.title).toBe(title)
}

test('an approval form can ask for a second approver above a price', async () => {
  await manager.tap('流程')
  await manager.tap('新增审批流程')
  await go(manager, '请选择', '选择分类')
  await manager.tap('行政')
  await manager.type('请输入', '买设备')
  await add(manager, '内容项')
  await manager.type('请输入', '价格')
  await manager.tap('单行框')
  await manager.tap('数字框')
  await manager.tap('确定')
  // This approver applies when no condition does. Above 5000, the list in the condition below
  // applies instead: a price of 100 goes to 周白露 alone, one of 8000 to 周白露 and then 赵立春.
  await addApprover(manager, '周白露')
  await add(manager, '条件审批')
  await manager.tap('价格')
  await manager.tap('大于')
  await manager.type('数值', '5000')
  await addApprover(manager, '周白露')
  await addApprover(manager, '赵立春')
  await manager.tap('确定')
  // Because of this switch, approving takes the detour through sign() in the next test.
  await manager.page.getByRole('switch', { name: '通过申请时，需要签名' }).click()
  await manager.tap('保存')
  await expect.poll(manager.title).toBe('审批流程')
  // Returns to the home page, where openNext() expects the manager later.
  await manager.page.goBack()
})

test('an application is forwarded, sent back, changed, signed and approved, and the report counts it', async () => {
  // The applicant's home page was loaded before the form existed.
  await applicant.page.reload()
  await applicant.tap('买设备')
  await applicant.sees(/周白露/)
  // count() doesn't wait, so this only means something after the line above has seen the list of
  // approvers.
  expect(await applicant.shown(/赵立春/).count()).toBe(0)
  await price(applicant).fill('8000')
  // For a price above 5000, the form adds a second approver.
  await applicant.sees(/赵立春/)
  await addApprover(applicant, '林小满', '抄送人')
  await applicant.page.getByLabel('主题').fill('烤箱')
  await applicant.tap('提交申请')
  await applicant.tap('提交')
  await applicant.sees('提交成功')

  await openNext(zhou)
  await zhou.tap('更多')
  await zhou.tap('转交')
  await go(zhou, '请选择', '选择人员')
  await zhou.tap('吴霜降')
  await zhou.tap('确定')
  await zhou.sees('吴霜降审批中')

  await openNext(wu)
  await wu.type('请输入审批理由,字数不超过100字', '请写明型号')
  await wu.tap('退回')
  await wu.sees('已退回')

  await go(applicant, '我的申请', '我的申请')
  await applicant.tap('烤箱')
  await applicant.sees('请写明型号')
  await applicant.sees('林小满')
  await applicant.tap('编辑')
  await applicant.page.getByLabel('主题').filter({ visible: true }).fill('烤箱（DKX-30）')
  await applicant.tap('提交申请')
  await applicant.tap('提交')
  // The changed application goes straight back to 吴霜降, who returned it, and doesn't start again at
  // 周白露.
  await applicant.sees('吴霜降审批中')

  // This phone still shows the application it sent back, so a reload is enough to get the buttons
  // again.
  await wu.page.reload()
  await wu.sees('同意')
  await wu.tap('更多')
  await wu.tap('编辑')
  // 7500 is still above 5000, so 赵立春 remains the next approver after this change.
  await price(wu).fill('7500')
  await wu.tap('保存')
  await wu.tap('提交')
  await wu.sees('7500')
  await sign(wu)
  await wu.sees('赵立春审批中')

  await openNext(manager)
  await sign(manager)
  await manager.sees('已通过')
  await manager.page.goBack()
  await manager.page.goBack()
  await manager.tap('报表')
  await manager.tap('审批数量统计')
  await manager.sees('买设备')
})

test('ordinary members see a figure for each of two approvers with the same name', async () => {
  // The request carries the cookies of wu's page, so 吴霜降 renames herself. Both people approved the
  // same application before, which gives the report two approvers called 赵立春.
  await wu.page.request.post('/appr/my/updateUserName', { data: { teamId, userName: '赵立春' } })
  await applicant.open(`/appr/report/approve_duration?teamId=${teamId}`)
  await applicant.sees('赵立春')
  expect(await applicant.shown('赵立春').count()).toBe(2)
})

test('after a lost reply, the person can open the saved draft and submit it', async () => {
  // Keeps only the team from the address: “/appr/report/approve_duration?teamId=12” becomes
  // “/appr/home/main?teamId=12”.
  await applicant.page.goto(applicant.page.url().replace(/\/appr\/.*(teamId=\d+).*/, '/appr/home/main?$1'))
  await applicant.tap('买设备')
  await price(applicant).fill('100')
  await applicant.page.getByLabel('主题').fill('打蛋器')
  const loseReply = async (route: Route) => {
    // The request reaches the server, which saves the draft, but the page only sees a broken
    // connection.
    await route.fetch()
    await route.abort()
  }
  await applicant.page.route('**/appr/apply/create', loseReply, { times: 1 })
  await applicant.tap('保存为草稿')
  await applicant.sees(/网络中断/)
  await applicant.tap('提交申请')
  await applicant.tap('提交')
  await applicant.tap('修改已保存的')
  // The address names the saved draft from here on, so the next submission concerns that draft and
  // not a second application.
  await applicant.page.waitForURL('**applyId=*')
  await applicant.tap('提交申请')
  await applicant.tap('提交')
  await applicant.sees('提交成功')
  await go(applicant, '我的申请', '我的申请')
  await applicant.tap('打蛋器')
  await applicant.sees('周白露审批中')
  await applicant.tap('催办')
  expect(await applicant.page.getByPlaceholder('回复内容').inputValue()).toBe(' @周白露 催办')

  await zhou.open(`/appr/home/main?teamId=${teamId}`)
  // The 1 before “我的审批” is the application for “打蛋器”. The numbers may arrive after the links,
  // hence the polling.
  await expect.poll(() => zhou.page.locator('nav').innerText()).toMatch(/^1\s+我的审批\s+2\s+我的申请\s+抄送我的$/)
  await go(zhou, '我的审批', '我的审批')
  // The second tap lands on a button for the decision, before anybody can have read the application.
  await zhou.doubleTap('打蛋器', async () => {
    // Ending the first cover's animations early leaves only the buttons' own cover to stop the
    // second tap.
    await zhou.sees('同意')
    // The buttons have a cover of their own, which lasts longer than the one at the tapped place.
    await zhou.page.locator('.tapped-place').evaluate((cover) => cover.getAnimations().forEach((each) => each.finish()))
  })
  await zhou.tap('拒绝')
  await zhou.shown('同意').waitFor({ state: 'hidden' })
  await zhou.hasLoaded()
  // Had the second tap reached “同意”, the decision would already be made and “拒绝” couldn't lead to
  // this status.
  expect(await zhou.page.locator('.page:not(.under) .van-tag').innerText(), 'status after “拒绝”').toBe('已否决')
})

test('a row without its required fields keeps an application from being handed in, unless it is deleted', async () => {
  await applicant.open(`/appr/home/main?teamId=${teamId}`)
  await applicant.tap('采购')
  const submit = async () => {
    await applicant.tap('提交申请')
    await applicant.tap('提交')
  }
  await submit()
  await applicant.sees('请填写“预计金额”')
  await applicant.page.getByLabel('预计金额').fill('900')
  await applicant.page.getByText('请填写“预计金额”').waitFor({ state: 'hidden' })
  await applicant.sees('请填写“采购事由”')
  await applicant.type('采购事由（必填）', '旧的坏了')
  await submit()
  // The rows of the table are reported once the fields above them are complete, and in a dialog
  // that has to be confirmed.
  await applicant.sees('明细表第1行：请填写“物品”')
  await applicant.tap('确认')
  // Without the row the table is empty, which doesn't stop the submission.
  await applicant.tap('删除该行')
  await submit()
  await applicant.sees('提交成功')
})

test('when a new rule needs another field, an application that is being written gets it and keeps what was typed', async () => {
  await applicant.open(`/appr/home/main?teamId=${teamId}`)
  await applicant.tap('买设备')
  await price(applicant).fill('100')
  await applicant.page.getByLabel('主题').fill('量杯')

  const post = async (path: string, body: object) => (await samples.ask(`/appr/form/${path}`, body)).obj
  const { list } = await post('getList', { teamId })
  const { formId } = list.find(({ formName }: { formName: string }) => formName === '买设备')
  const form = await post('getInfo', { formId, ifForm: 'Y' })
  // The form is read with a list of approver objects but is saved with their ids in one string,
  // separated by commas.
  const approverIds = form.approverList.map(({ userId }: { userId: string }) => userId).join()
  const quantity = { fieldId: 'quantity', fieldName: '数量', fieldType: 'digit', ifRequire: 'Y' }
  const rule = { fieldId: 'quantity', op: '大于', val: '10', approverIds: 'supervisor' }
  // Sends the whole form back with three changes. The new rule replaces the one about the price,
  // so only the quantity matters now: 12 is more than 10 and brings in the applicant's supervisor,
  // 赵立春.
  await post('update', { ...form, approverIds, mainList: [quantity, ...form.mainList], ruleList: [rule] })

  await applicant.tap('提交申请')
  await applicant.tap('提交')
  await applicant.sees('该流程增加了“数量”，请填写后再提交')
  expect(await price(applicant).inputValue()).toBe('100')
  expect(await applicant.page.getByLabel('主题').filter({ visible: true }).inputValue()).toBe('量杯')
  await applicant.page.getByLabel('数量').fill('12')
  await applicant.sees(/赵立春/)
  await applicant.tap('提交申请')
  await applicant.tap('提交')
  await applicant.sees('提交成功')
})
