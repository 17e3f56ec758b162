import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let phone: Phone
let samples: Samples
beforeAll(async () => {
  phone = await (await startApp()).phone()
  await phone.signIn()
  samples = await openSamples(phone)
})

/** Does what a cheap phone does with an app in the background: drops it, and loads it anew. */
async function dropApp() {
  const { page } = phone
  page.once('dialog', (question) => question.accept())
  await page.reload()
  await phone.hasLoaded()
}

test('a form keeps what was typed, saves no second record, and notices changes by others', async () => {
  const { page } = phone
  const teamId = samples.teamOf('cash')
  const detail = page.getByPlaceholder('请输入摘要').filter({ visible: true })
  await phone.open(`/cash/rec/edit_out?teamId=${teamId}`)
  await page.getByLabel('￥').fill('30')
  await detail.fill('打车去湖滨')
  await page.route(
    '**/cash/rec/create',
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await phone.tap('保存')
  await phone.sees(/网络中断/)
  await dropApp()
  expect(await detail.inputValue()).toBe('打车去湖滨')
  await detail.fill('打车去湖滨送货')
  await phone.tap('保存')
  await phone.sees(/再提交一次会多出一份/)
  await dropApp()
  await phone.tap('保存')
  await phone.tap('修改已保存的')
  await phone.page.waitForURL('**recId=*')
  await phone.tap('保存')
  await phone.sees('保存成功')
  const { list } = (await samples.ask('/cash/rec/getList', { teamId, detail: '打车去湖滨' })).obj
  expect(list).toHaveLength(1)

  const { recId } = list[0]
  const saved = async () => (await samples.ask('/cash/rec/getInfo', { recId })).obj
  await phone.open(`/cash/rec/edit_out?teamId=${teamId}&recId=${recId}`)
  await detail.fill('打车回来')
  await samples.ask('/cash/rec/update', { ...(await saved()), inOut: 'out', amount: '45' })
  await dropApp()
  await phone.tap('保存')
  await phone.sees('保存成功')
  expect(await saved()).toMatchObject({ detail: '打车回来', amount: '45.00' })
})

test('a stock count stays, but a note that was being made from it closes', async () => {
  const { page } = phone
  await phone.open(`/stock/stocktake/main?teamId=${samples.teamOf('stock')}`)
  await phone.tap('手动添加')
  await page.getByRole('button', { name: '添加高筋面粉' }).click()
  await phone.tap('确定')
  const count = page.getByLabel('高筋面粉的盘点数')
  await count.fill('99')
  await phone.tap(/生成盘盈单/)
  await phone.sees('入库单')
  await dropApp()
  await expect.poll(() => count.inputValue()).toBe('99')
  await phone.tap(/生成盘盈单/)
  await phone.tap('保存')
  await phone.sees('保存成功')
  await expect.poll(() => page.locator('.van-badge').filter({ visible: true }).count()).toBe(0)
})

test('going back while a form is being saved asks first, and the question closes once it is saved', async () => {
  const { page } = phone
  const teamId = samples.teamOf('cash')
  let answer = () => {}
  await page.route('**/cash/rec/create', async (route) => {
    await new Promise<void>((resolve) => (answer = resolve))
    await route.continue()
  })
  await phone.open(`/cash/rec/edit_out?teamId=${teamId}`)
  await phone.type('请输入摘要', '打车')
  await phone.tap('保存')
  await phone.sees(/中\.\.\.$/)
  await page.goBack()
  await phone.tap('继续填写')
  answer()
  await phone.sees('请输入金额')
  expect(await page.getByPlaceholder('请输入摘要').inputValue()).toBe('打车')

  await page.getByLabel('￥').fill('30')
  await phone.tap('保存')
  await phone.sees(/中\.\.\.$/)
  await page.goBack()
  await phone.sees('继续填写')
  answer()
  await phone.sees('保存成功')
  await phone.shown('继续填写').waitFor({ state: 'hidden' })
  await page.unroute('**/cash/rec/create')
})
