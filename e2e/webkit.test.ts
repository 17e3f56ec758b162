/*
 * Walks one phone session through WebKit to check what depends on the browser engine: coming back
 * to a page kept in memory, choosing a file and copying a text. Server, photo and session are all
 * made inside the one test, which is skipped where `hasWebKit` returns false.
 */
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { hasWebKit } from '../scripts/findProgram.mjs'
import { startServer } from './app'
import { openWebKit } from './webkit'

test.runIf(hasWebKit())('on an iPhone, an expense is recorded with a photo, and a comment is copied', async () => {
  const { address, folder } = await startServer()
  const photo = join(folder, 'receipt.jpg')
  await sharp({ create: { width: 30, height: 20, channels: 3, background: 'teal' } }).toFile(photo)
  const phone = await openWebKit(address)
  await phone.open('/office/login/login')
  await phone.tap('登录演示帐号')

  await phone.tap('小满记账')
  await phone.tap('新增支出')
  await phone.type('请输入', '12.50')
  await phone.type('请输入摘要', '打车')

  // WebKit keeps the page in memory while it shows another document.
  await phone.open('/icon.svg')
  await phone.back()
  await phone.sees('新增支出')
  const amount = () => phone.run('return document.querySelector("[inputmode=decimal]").value')
  expect(await amount()).toBe('12.50')

  await phone.tap('附件')
  await phone.chooseFile('拍照或相册', photo)
  await phone.tap('保存')
  await phone.tap('返回')
  await phone.tap('打车')
  // `naturalWidth` is 0 until an image has loaded, so the poll below waits for the 30 pixels of
  // the generated photo.
  const photoWidth = () => phone.run<number>('return [...document.images].at(-1)?.naturalWidth')
  await expect.poll(photoWidth).toBe(30)

  await phone.open('/office/home/main')
  await phone.tap('小满通知')
  await phone.tap('周末排班')
  await phone.tap('孙芒种：我周日想换成早班，可以吗？')
  await phone.tap('复制')
  await phone.sees('已复制到剪贴板')
})
