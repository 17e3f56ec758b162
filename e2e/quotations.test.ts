/*
 * Follows one quotation from approval to withdrawal, with the manager on one phone and the
 * customer on another. The manager approves it and shares its address; the customer reads it
 * there, and loses access once the approval is taken back. The server is asked for the state where
 * the page alone wouldn't prove it.
 */
import { expect, test } from 'vitest'
import { startApp } from './app'
import { openSamples } from './samples'

test('a customer can read a quotation until its approval is withdrawn', async () => {
  const app = await startApp()
  const [manager, customer] = [await app.phone(), await app.phone()]
  await manager.signIn('林小满')
  await customer.signIn('郑新来')
  const { ask, teamOf, find } = await openSamples(manager)
  const teamId = teamOf('jxc')
  const { quoId, quoNo } = (await find('jxc', 'quo/getList', 'quoId', { ifApprove: 'N' }))!
  const isApproved = async () => (await ask('/jxc/quo/getInfo', { quoId })).obj.ifApprove
  const { page, tap, sees } = manager
  // Without 'clipboard-write', the browser refuses `navigator.clipboard.writeText`, as WeChat does on Android.
  await page.context().grantPermissions(['clipboard-read'])

  await manager.open(`/jxc/quo/main?teamId=${teamId}`)
  await tap(String(quoNo))
  await tap('未审批')
  await tap('取消')
  await manager.shown('取消').waitFor({ state: 'detached' })
  // A mistaken approval would have to reach the server before the check, so the test waits until
  // nothing is loading.
  await manager.hasLoaded()
  expect(await isApproved(), 'whoever taps “取消” approves nothing').toBe('N')
  await tap('未审批')
  await tap('审批')
  await tap('转发')
  await tap('分享给好友')
  await sees('链接已复制，请粘贴发给好友')
  // The copied text may hold more than the address, which ends at the first space.
  const sent = /http\S+/.exec(await page.evaluate(() => navigator.clipboard.readText()))![0]
  const read = () => customer.page.locator('.page:not(.under)').innerText()
  // WeChat's own menu sends the address of the page on screen.
  for (const address of [sent, page.url()]) {
    await customer.open(address)
    await expect.poll(read, { message: `the customer can’t read the quotation at ${address}` }).toContain(quoNo)
    expect(await read()).not.toContain('分享给好友')
  }
  await page.reload()
  await sees('分享给好友')

  await page.goBack()
  await tap('已审批')
  await tap('取消审批')
  await sees('未审批')
  await customer.open(sent)
  await customer.sees('报价单不存在或已撤回')
})
