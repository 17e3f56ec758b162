/*
 * Two people use one app: the owner adds and renames units, then another member opens the same
 * picker and sees the result without the buttons. The order matters, as the member's check looks
 * for the renamed unit.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp } from './app'

let app: Awaited<ReturnType<typeof startApp>>
beforeAll(async () => {
  app = await startApp()
})

test('members with the right add units one after another and rename them; others don’t see the buttons', async () => {
  const owner = await app.phone()
  await owner.signIn('林小满')
  await owner.tap('小满商栈易')
  await expect.poll(owner.title).toBe('小满商栈易')
  // The query comes from the owner's team page, so the member later opens the very same picker.
  const picker = `/vip/unit/pick${new URL(owner.page.url()).search}`
  await owner.open(picker)

  await owner.tap('新增单位')
  for (const unit of ['篮', '筐']) {
    await owner.type('请输入单位', unit)
    await owner.tap('保存并继续')
    // The emptied field shows that the form is ready again; typing sooner could get the next unit
    // cleared away.
    await expect.poll(() => owner.page.getByPlaceholder('请输入单位').inputValue()).toBe('')
  }
  await owner.type('请输入单位', '筐')
  await owner.tap('保存')
  await owner.sees('已有名称相同的单位')
  await owner.type('请输入单位', '担')
  await owner.tap('保存')
  await expect.poll(owner.title).toBe('选择单位')
  for (const unit of ['篮', '筐', '担']) await owner.sees(unit)

  await owner.page.getByLabel('更多').last().click()
  await owner.tap('编辑')
  await owner.type('请输入单位', '挑')
  await owner.tap('保存')
  await owner.sees('挑')
  expect(await owner.shown('担').count()).toBe(0)

  const member = await app.phone()
  await member.signIn('孙芒种')
  await member.sees('小满烘焙坊')
  await member.open(picker)
  await member.sees('挑')
  expect(await member.shown('新增单位').count()).toBe(0)
  expect(await member.page.getByLabel('更多').count()).toBe(0)
})
