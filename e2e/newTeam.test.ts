/*
 * Plays a newly signed-in person in a real browser: one test takes a team from creation to
 * dissolution, the other takes an exam. Both use the phone that beforeAll signs in. The exam opens
 * by its address, so it doesn't need the page where the first test ended.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'

let app: Awaited<ReturnType<typeof startApp>>
let phone: Phone
beforeAll(async () => {
  app = await startApp()
  phone = await app.phone()
  await phone.signIn('郑新来')
})

/** Returns the verification code in the newest text message that the server has sent. */
async function codeFromMessage() {
  // exec stops at the first match in the text. Without a match it returns null, and the index
  // makes the test fail here.
  const messages = await (await fetch(`${app.server.address}/outside`)).text()
  return /验证码是(\d{6})/.exec(messages)![1]!
}

test('a new person verifies a phone number, creates a team, sets it up and dissolves it', async () => {
  await phone.tap('去创建团队')
  await phone.tap('商栈易')
  await phone.tap('永久免费·立即开通')
  await phone.type('请输入团队名称', '新来小店')

  await phone.tap('点击绑定')
  // No phone number is filled in yet, so asking for a code only brings up a message to confirm.
  await phone.type('请输入验证码', '1')
  await phone.tap('获取验证码')
  await phone.tap('确认')
  await phone.page.getByLabel('管理员手机号', { exact: true }).fill('13912345678')
  await phone.tap('获取验证码')
  // The countdown shows that the request for a code went through; before that, there may be no
  // message to read.
  await phone.sees(/^\d+s$/)
  await phone.type('请输入验证码', await codeFromMessage())
  await phone.tap('保存')
  await expect.poll(phone.title).toBe('创建团队')
  await expect.poll(() => phone.shown('点击绑定').count()).toBe(0)
  await phone.page.getByRole('button', { name: '创建', exact: true }).dblclick()

  await phone.sees('团队创建成功！')
  await phone.tap('开始使用')
  await expect.poll(phone.title).toBe('团队设置')
  const turn = (label: string) => phone.page.locator('.van-cell', { hasText: label }).getByRole('switch')
  // Online orders depend on sales orders, so this switch must first be refused with a hint.
  await turn('是否开启网购下单').click()
  await phone.sees('请先开启销售订单功能')
  await turn('是否开启销售订单').click()
  await expect.poll(() => turn('是否开启销售订单').getAttribute('aria-checked')).toBe('true')

  await phone.tap('改名')
  await phone.type('请输入团队名称', '新来大店')
  await phone.tap('保存')
  await phone.sees('新来大店')

  await phone.tap('解散团队')
  await phone.tap('解散')
  await phone.sees('解散团队后,该团队将无法访问,请再次确认？')
  await phone.tap('解散')
  await phone.sees('欢迎使用dizi')
})

test('right answers in an exam count in any order', async () => {
  const { page } = phone
  // Waiting starts before the page opens, because the response can arrive while it loads.
  const paper = page.waitForResponse('**/center/exam/getQuestionList')
  await phone.open('/office/exam/exam?projectId=appr')
  const { obj: questions } = await (await paper).json()
  for (const [index, { answer }] of questions.entries()) {
    const options = page.locator('.page:not(.under) section').nth(index)
    // For the answer AC this clicks C, then A.
    for (const letter of [...answer].reverse()) await options.getByText(`${letter}、`).click()
  }
  await phone.tap('交卷')
  expect(await phone.shown(/^考试成绩/).innerText()).toBe('考试成绩: 100分')
})
