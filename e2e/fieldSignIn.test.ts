import { beforeAll, expect, test } from 'vitest'
import { startApp, weChatOnPhone, type Phone } from './app'
import { openSamples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let phone: Phone
beforeAll(async () => {
  app = await startApp()
  phone = await app.phone({ userAgent: weChatOnPhone })
  await phone.signIn('孙芒种')
})

test('a visit is recorded with the chosen address, once the app may read the position', async () => {
  const { ask, teamOf } = await openSamples(phone)
  const teamId = teamOf('attend')

  await phone.open(`/attend/outsign/main?teamId=${teamId}`)
  await phone.tap('确认')
  await phone.sees('请在手机设置中允许微信获取位置，然后回到这里')
  await phone.standAt({ latitude: 30.25, longitude: 120.15 })
  await phone.tap('确认')
  await phone.sees('示例便利店1(示例路1号)')

  await phone.tap('更改位置')
  await phone.page.getByRole('button', { name: '示例茶馆1' }).click()
  await phone.sees('示例茶馆1(示例路3号)')
  await phone.type('备注', '送样品 & 100%')
  await phone.doubleTap('签到', () => phone.sees('签到成功'))
  await phone.hasLoaded()
  expect(await phone.page.getByPlaceholder('备注').inputValue()).toBe('')

  const newest = async () => (await ask('/attend/outsign/getList', { teamId })).obj.list[0]
  const signIn = await newest()
  expect(signIn).toMatchObject({ location: '示例茶馆1(示例路3号)', detail: '送样品 & 100%' })
  // The server stores positions in GCJ-02, the coordinates of Chinese maps, which are half a kilometre off the phone's.
  expect(Number(signIn.gpsJD)).toBeCloseTo(120.1547, 3)
  expect(Number(signIn.gpsWD)).toBeCloseTo(30.2477, 3)

  // If the page is still open when the person reaches the next customer, it takes the new position.
  await phone.tap('历史签到记录')
  await expect.poll(phone.title).not.toBe('签到')
  await phone.standAt({ latitude: 30.35, longitude: 120.15 })
  await phone.page.goBack()
  await phone.sees('示例便利店1(示例路1号)')
  // The page ignores a second tap within a second after saving.
  await phone.page.waitForTimeout(1000)
  await phone.page.getByRole('button', { name: '签到', exact: true }).click()
  await expect.poll(async () => Number((await newest()).gpsWD)).toBeCloseTo(30.3477, 3)

  // If the phone finds no position, the page's back arrow ends the search.
  await phone.page.evaluate(() => (navigator.geolocation.getCurrentPosition = () => {}))
  await phone.openWithin(`/attend/outsign/main?teamId=${teamId}`)
  await phone.sees('定位中...')
  await phone.page.mouse.click(24, 23)
  await phone.tap('重新定位')
  await phone.sees('定位中...')
})

test('without a map service, people can pick their current position, and a customer’s address stays', async () => {
  const { ask, teamOf } = await openSamples(phone)
  const teamId = teamOf('crm')
  const { cusId } = (await ask('/crm/cus/getList', { teamId, keyword: '拾光民宿', page: 1, rows: 1 })).obj.list[0]
  const customer = async () => (await ask('/crm/cus/getInfo', { cusId })).obj
  const { region, address, gpsWd } = await customer()
  await app.server.goPublic()

  await phone.open(`/crm/cus/edit?teamId=${teamId}&cusId=${cusId}`)
  await phone.standAt({ latitude: 30.35, longitude: 120.15 })
  await phone.page.getByLabel('选择位置').click()
  await phone.tap('当前位置')
  await phone.hasLoaded()
  await phone.tap('保存')
  await expect.poll(async () => (await customer()).gpsWd).not.toBe(gpsWd)
  expect(await customer()).toMatchObject({ region, address })

  await phone.openWithin(`/crm/act/edit?teamId=${teamId}&cusId=${cusId}`)
  await phone.tap('签到位置')
  await phone.tap('当前位置')
  // Colleagues read this text later: "当前位置" would then mean nothing.
  await phone.sees(/^经度:120\.15\d+,纬度:30\.34\d+$/)
})
