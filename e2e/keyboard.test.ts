import { expect, test } from 'vitest'
import { startApp } from './app'

test('leave is applied for, and a file is searched for, with the keyboard alone', async () => {
  const phone = await (await startApp()).phone()
  await phone.signIn('孙芒种')
  const { page } = phone
  const key = (name: string) => page.keyboard.press(name)
  const focused = () =>
    page.evaluate(() => {
      const { ariaLabel, innerText, placeholder } = document.activeElement as HTMLInputElement
      return ariaLabel ?? (placeholder || innerText.trim())
    })
  const isFocused = (name: string) => expect.poll(focused).toBe(name)
  /** Presses Tab until the control of this name has the focus. */
  async function moveTo(name: string) {
    for (let presses = 0; presses < 40 && (await focused()) !== name; presses++) await key('Tab')
    expect(await focused()).toBe(name)
  }

  await phone.hasLoaded()
  await moveTo('小满考勤')
  await key('Enter')
  await isFocused('小满考勤')
  await phone.hasLoaded()
  await moveTo('请假')
  await key('Enter')
  await isFocused('请假')
  await phone.hasLoaded()

  await moveTo('请假类型 请选择')
  const browser = await page.context().newCDPSession(page)
  await browser.send('Animation.enable')
  // At speed 0, Esc closes the sheet before it has moved, as it may on a busy phone.
  for (const playbackRate of [0, 1]) {
    await browser.send('Animation.setPlaybackRate', { playbackRate })
    await key('Enter')
    await phone.sees('事假')
    await isFocused('请选择')
    await key('Escape')
    await phone.sees('请选择')
    await isFocused('请假类型 请选择')
  }
  await key('Enter')
  await moveTo('年假')
  await key('Space')
  await phone.sees('提交审批')

  await moveTo('添加抄送人')
  await key('Enter')
  await isFocused('选择人员')
  await phone.hasLoaded()
  await moveTo('周白露')
  await key('Enter')
  await isFocused('添加抄送人')

  let sent = 0
  page.on('request', (request) => request.url().endsWith('/attend/buka/create') && sent++)
  await moveTo('提交审批')
  // A held key repeats.
  for (let repeats = 0; repeats < 5; repeats++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await phone.sees('提交成功')
  await isFocused('请假')
  expect(sent, 'applications sent').toBe(1)

  await phone.goHome()
  await moveTo('小满文件柜')
  await key('Enter')
  await isFocused('小满文件柜')
  // Requests may still escape a new route until the page has answered a question, here that of `moveTo`.
  await page.route('**/filing/file/getList', async (route) => {
    // Screen readers announce a text only if it appears inside an element that was there before.
    await page.evaluate(() => document.querySelector('.page:not(.under) [role=status]')!.setAttribute('id', 'early'))
    await route.continue()
  })
  await moveTo('搜索文件')
  await key('Enter')
  await isFocused('输入关键字')
  await page.keyboard.type('没有的')
  await key('Enter')
  await expect.poll(() => page.locator('#early').innerText()).toBe('没有数据')
})
