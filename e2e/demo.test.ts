import { expect, test } from 'vitest'
import { startServer, openBrowser, openContext, phoneWith } from './app'

test('a demo is there when it is wanted, and what was begun in it waits meanwhile', async () => {
  const settings = { DEMO: 'on' }
  const server = await startServer(settings)
  const startWith = async (DEMO: string) => {
    await server.stop()
    settings.DEMO = DEMO
    await server.start()
  }
  const phone = phoneWith(await (await openContext(await openBrowser(), { baseURL: server.address })).newPage())
  await phone.signIn()
  await phone.sees('小满烘焙坊')

  await startWith('off')
  await phone.open('/')
  await phone.tap('微信登录')
  await phone.sees(/请管理员在 settings.local.env 中填写 PUBLIC_URL、WECHAT_WEB_APP_ID/)
  expect(await phone.shown('登录演示帐号').count()).toBe(0)

  await startWith('on')
  await phone.open('/')
  await phone.sees('小满烘焙坊')
})
