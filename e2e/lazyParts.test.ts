/*
 * Checks what a user sees when a part of the app that loads on demand can't be fetched, and that
 * trying again works without losing input. One signed-in phone, with a fixed position and a
 * picture for its camera, serves all the tests. `lose` blocks a file while a callback brings the
 * app to its error message; the file is available again afterwards, so the retry that follows can
 * succeed.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let phone: Phone
let samples: Samples
beforeAll(async () => {
  // The tile is an inline picture, so the map needs no tile server. The coordinates stand after
  // the #, where they don't alter the picture.
  const app = await startApp({ MAP_TILE_URL: `data:image/gif;base64,R0lGODlhAQABAAAAACw=#{z}{x}{y}` })
  const code = await fetch(`${app.server.address}/common/getBarCode?code=1&fileType=.jpg`)
  await app.showToCamera(await code.arrayBuffer())
  phone = await app.phone()
  await phone.page.context().grantPermissions(['geolocation'])
  await phone.page.context().setGeolocation({ latitude: 30, longitude: 120 })
  await phone.signIn('林小满')
  samples = await openSamples(phone)
})

/**
 * The first part of the path selects the sample team: '/crm/cus/edit' gives 'crm'.
 */
const open = (page: string) =>
  phone.open(`${page}?latitude=30&longitude=120&teamId=${samples.teamOf(page.split('/')[1]!)}`)
const appears = (selector: string) => phone.page.locator(selector).filter({ visible: true }).first().waitFor()
/** Blocks a file until `saysSo` has found the app's message that it is missing. */
async function lose(file: string, saysSo: () => Promise<unknown>) {
  const address = `**/assets/${file}`
  await phone.page.route(address, (route) => route.abort())
  // The block has to last until the message is visible. Lifted sooner, it could let the file load
  // and no message would appear.
  await saysSo()
  await phone.page.unroute(address)
}

async function chooseRegion() {
  // Wait until the form has filled in the next free customer number.
  await phone.hasLoaded()
  await phone.page.getByPlaceholder('请输入').nth(1).fill('晨光花店')
  await phone.tap('下一步')
  await phone.tap('地区')
}

test.each([
  { file: 'RegionWheels-*.js', page: '/crm/cus/edit', begin: chooseRegion, shows: '.van-picker-column' },
  { file: 'PieChart-*.js', page: '/cash/report/main', begin: () => phone.tap('支出合计'), shows: '.pie-chart svg' },
  { file: 'ColumnChart-*.css', page: '/crm/report/situation', shows: '.column-chart svg' },
  { file: 'TileMap-*.js', page: '/office/common/place', shows: '.map-marker' },
  { file: 'zxing_reader-*.wasm', page: '/vip/prod/pickcode', shows: 'video' },
])('if $file fails to load, $page offers to try again in its place', async ({ file, page, begin, shows }) => {
  // The page is opened inside `lose`, because the file may be requested as soon as the page
  // appears.
  await lose(file, async () => {
    await open(page)
    await begin?.()
    await phone.sees('重试')
  })
  await phone.tap('重试')
  await appears(shows)
  expect(await phone.shown('重试').count()).toBe(0)
})

test('if a chart fails to load, it can be tried again after another has taken its place', async () => {
  const teamId = samples.teamOf('crm')
  let tell = () => {}
  // The promise runs its callback at once, so `tell` is already the resolving function when the
  // route below is set up.
  const isTold = new Promise<void>((resolve) => (tell = resolve))
  await samples.ask('/crm/team/updateCusLabel', { teamId, cusLabel: '花友' })
  // Only the first request for the team is held back, until `tell` is called. The page thus starts
  // without the new label and receives it after the chart has failed.
  await phone.page.route('**/crm/team/getInfo', (route) => isTold.then(() => route.continue()), { times: 1 })
  await lose('ColumnChart-*.js', async () => {
    await open('/crm/report/situation')
    await phone.sees('重试')
    tell()
    await phone.sees('花友状态统计')
    await phone.hasLoaded()
  })
  await phone.tap('重试')
  await appears('.column-chart svg')
  // The later tests use the same sample team, so its label is set back.
  await samples.ask('/crm/team/updateCusLabel', { teamId, cusLabel: '客户' })
})

test('if the scanner fails to load, a message says so and the next tap opens it', async () => {
  await open('/check/home/main')
  // Here the page is opened before the block, as the scanner is requested only on the tap.
  await lose('Scanner-*.js', async () => {
    await phone.tap('扫码巡检')
    await phone.sees('加载失败，请重试')
  })
  await phone.tap('扫码巡检')
  await appears('video')
})

test('a notice can’t be published until the editor of its text has loaded', async () => {
  await lose('RichTextEditor-*.js', async () => {
    await open('/notice/notice/edit')
    await phone.sees('重试')
  })
  await phone.type('主题', '盘点')
  await phone.tap('发布')
  // Publishing is refused while the editor is missing, although the subject is filled in.
  await phone.sees('页面还没有加载完整，暂时不能保存')
  await phone.tap('重试')
  await phone.page.getByLabel('图文内容').pressSequentially('周五下班后')
  await phone.tap('发布')
  await phone.tap('小满通知')
  await phone.tap('盘点')
  await phone.sees('周五下班后')
})

test('a newer version of the app on the server doesn’t discard what was typed', async () => {
  const { page } = phone
  const name = page.getByPlaceholder('请输入').nth(1)
  await page.route('/', (route) => route.fulfill({ body: '<script src="/assets/newer.js"></script>' }))
  await lose('RegionWheels-*.js', async () => {
    await open('/crm/cus/edit')
    await chooseRegion()
    await phone.tap('继续填写')
    // Choosing to go on filling in must leave the form as it was.
    expect(await name.inputValue()).toBe('晨光花店')
    await phone.tap('重试')
    // The wait starts before the tap, or a quick reload could be over before anyone listens.
    const reloads = page.waitForEvent('load')
    await phone.tap('重新加载')
    // The file stays blocked until the reload has finished, so the picker can only come from the
    // page loaded afresh.
    await reloads
  })
  await phone.tap('地区')
  await appears('.van-picker-column')
  // This reads the field after the reload, so the name must have been kept across it.
  expect(await name.inputValue()).toBe('晨光花店')
})
