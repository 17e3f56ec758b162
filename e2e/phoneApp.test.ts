/*
 * Runs the built phone app in a simulated Android shell against a test server, and plays the parts
 * of the phone: links, back button, sensors, positioning, updates and being ended by the system.
 * One phone and one server serve all tests in order. The demo sign-in of an early test carries the
 * later ones, and the installed version moves from 20200618 to 20201231 along the way. Tests that
 * change the phone's behaviour set what they need first. Records of opened settings, shares and
 * documents grow over the whole run.
 */
import { execFile } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { beforeAll, expect, test } from 'vitest'
import { nextVersion } from '../scripts/nextVersion.mjs'
import { packUpdate, findOrCreatePublicKey } from '../scripts/signUpdate.mjs'
import { startServer } from './app'
import { startAndroidApp } from './installedApp'
import { findJoinedTeams } from './samples'

const site = 'https://dizi.example.com'
let server: Awaited<ReturnType<typeof startServer>>
let phone: Awaited<ReturnType<typeof startAndroidApp>>
let key: string

beforeAll(async () => {
  server = await startServer({
    PUBLIC_URL: site,
    WECHAT_PHONE_APP_ID: 'wx1',
    WECHAT_PHONE_APP_SECRET: 'hidden',
    DEMO: 'on',
  })
  key = join(server.folder, 'key.pem')
  // Must come before publishing: the same key signs the update, and the phone is started with its
  // public half, so it accepts what the script packs.
  const known = findOrCreatePublicKey(key)
  // Publishes into the server's own folder, so the server offers 20201231 while the phone starts
  // with 20200618. The update is thus waiting from the first start.
  await promisify(execFile)(process.execPath, ['scripts/publish-update.mjs', '20201231'], {
    env: {
      ...process.env,
      NODE_ENV: 'production',
      DATA_DIR: server.folder,
      PUBLIC_URL: site,
      UPDATE_KEY: key,
      WECHAT_MINI_PROGRAMS: 'crm=gh_1,notice=gh_2',
    },
  })
  phone = await startAndroidApp({
    folder: 'dist/phone',
    version: '20200618',
    publicKey: known,
    site,
    server: server.address,
  })
})

const published = (file: string) => join(server.folder, 'appUpgrade', file)
/**
 * Replaces whatever was offered before. Without `minVersion` the field is undefined, which JSON
 * leaves out, so the offer then has no such condition.
 */
const offer = (version: string, { packed, proof }: ReturnType<typeof packUpdate>, minVersion?: string) => {
  writeFileSync(published('package.wgt'), packed)
  writeFileSync(published('appVersion.txt'), JSON.stringify({ jsVersion: version, minVersion, ...proof }))
}

/** Restarts the app, waits until it has checked for an update, and opens the page with its versions. */
async function openVersions({ areNewer }: { areNewer: boolean }) {
  await phone.page.goto('https://localhost/')
  await phone.tap('设置')
  await phone.tap('个人设置')
  // The dot or the version text appears only after the check for updates. Opening the next page
  // earlier could show a result that isn't there yet.
  if (areNewer) await phone.page.locator('.van-badge--dot').waitFor()
  else await phone.sees(/版本 \d{8}/)
  await phone.tap('系统')
}

test('if the first page has failed, it loads once the person has allowed the app to use the network', async () => {
  // The request of the app's first start must be over: it would otherwise be the one that fails.
  await phone.sees('微信登录')
  // Set before the restart, so that it meets the first request of the new start.
  phone.intercept('/center/my/getInfo')
  await phone.restart()
  await phone.sees(/^加载失败/)
  // Plays the return from the system's question about the network. The app must take this as the
  // occasion to try again, without a tap.
  await phone.sendEvent('appStateChange', { isActive: true })
  await phone.sees('微信登录')
})

test('cancelling the sign-in with WeChat doesn’t lead into the demo account', async () => {
  await phone.tap('微信登录')
  await phone.sees('没有完成微信登录')
  // The title shows that the person is still on the sign-in page. The demo account is entered only
  // by its own button.
  expect(await phone.title()).toBe('登陆')
})

test('sessions, pictures, files, links and the back button work in the phone app', async () => {
  // The session that starts here is used by the tests below, which restart the app without signing
  // in again.
  await phone.tap('登录演示帐号')
  await phone.sees('小满烘焙坊')

  await phone.tap('设置')
  await phone.tap('个人设置')
  await phone.tap('头像')
  const chooser = phone.page.waitForEvent('filechooser')
  await phone.tap('从相册选择')
  await (await chooser).setFiles('server/content/pictures/cash-1.png')
  const avatar = phone.page.locator('.page:not(.under) .van-cell', { hasText: '头像' }).locator('img')
  // The app's own pages live on localhost, so an address below the site shows that the uploaded
  // picture is in use and that file paths were completed.
  await expect.poll(() => avatar.getAttribute('src')).toMatch(new RegExp(`^${site}/files/`))

  // The target is encoded inside `goto`, so the app has to unpack it and open that page above the
  // current ones.
  await phone.sendEvent('appUrlOpen', {
    url: `${site}/office/home/main?goto=${encodeURIComponent('/office/project/lanhe')}`,
  })
  await expect.poll(phone.title).toBe('dizi')
  const drawn = phone.page.locator('.page:not(.under) img').first()
  const width = () => drawn.evaluate((image: HTMLImageElement) => image.naturalWidth)
  // A picture has a natural width of 0 until it has loaded, so 750 proves that it arrived.
  await expect.poll(width).toBe(750)

  // The back button uncovers the pages in the reverse order of their opening. Three presses reach
  // the first page, and only the fourth may send the app to the background.
  for (const title of ['设置', '我的', '首页']) {
    await phone.sendEvent('backButton')
    await expect.poll(phone.title).toBe(title)
  }
  expect(phone.isHidden()).toBe(false)
  await phone.sendEvent('backButton')
  await expect.poll(phone.isHidden).toBe(true)
})

/** Opens a page by a link in another app. */
async function openLink() {
  await phone.sendEvent('appUrlOpen', { url: `${site}/office/home/main?goto=%2Foffice%2Fproject%2Flanhe` })
  await expect.poll(phone.title).toBe('dizi')
}

test('a link to a page cancels an open question, but WeChat’s replies don’t', async () => {
  const { sessionId, teamId } = await findTeam('cash')
  const { obj: expenses } = await server.post('/cash/rec/getList', { teamId, inOut: 'out' }, sessionId)
  await phone.restart(`cash/rec/info_out?teamId=${teamId}&recId=${expenses.list[0].recId}`)
  await phone.tap('删除')
  await phone.sees('确定要删除吗?')
  // Has the form of WeChat's reply, which reaches the app as a link too but names no page to open.
  await phone.sendEvent('appUrlOpen', { url: `${site}/app/wx1/oauth?code=1&state=2` })
  // A fixed wait, because success means that nothing changes: there is no event to wait for.
  await phone.page.waitForTimeout(500)
  await phone.sees('确定要删除吗?')

  await openLink()
  await expect.poll(() => phone.shown('确定要删除吗?').count()).toBe(0)

  // The question after saving waits until the person is back, whether the link comes before the reply or after it.
  for (const waitsForReply of [true, false]) {
    // Each round restarts on an empty form. In the first, the question is already open when the
    // link arrives; in the second, the link follows the tap at once, so the reply may come while
    // the other page is on top.
    await phone.restart(`cash/rec/edit_out?teamId=${teamId}`)
    await phone.page.getByLabel('￥').fill('30')
    await phone.tap('保存')
    if (waitsForReply) await phone.sees('继续添加吗?')
    await openLink()
    await expect.poll(() => phone.shown('继续添加吗?').count()).toBe(0)
    // Back on the form, the question must appear after all, or there would be no 返回 to tap.
    await phone.sendEvent('backButton')
    await phone.tap('返回')
    await expect.poll(phone.title).toBe('首页')
  }

  await phone.restart(`cash/rec/edit_out?teamId=${teamId}`)
  await phone.tap('日期')
  await phone.sees('确定')
  await openLink()
  // Checked once, without polling: by the time the linked page has its title, the picker must be
  // gone.
  expect(await phone.shown('确定').count()).toBe(0)
})

test('a comment that was saved while a link opened doesn’t come back as unsaved', async () => {
  const { sessionId, teamId } = await findTeam('proj')
  const ask = async (name: string, body: object) => (await server.post(`/proj/task/${name}`, body, sessionId)).obj
  const { taskId } = (await ask('getList', { teamId })).list[0]
  await phone.restart(`proj/task/info?teamId=${teamId}&taskId=${taskId}`)
  await phone.tap('评论')
  await phone.type('评论', '摊位费已付')
  await phone.tap('确定')
  // Follows the tap on 确定 directly, so the form is covered while the comment may still be on its
  // way.
  await openLink()
  // Waits on the server's side, as the restart would otherwise cut off the saving that the test
  // relies on.
  await expect.poll(async () => JSON.stringify(await ask('getFullInfo', { taskId }))).toContain('摊位费已付')
  await phone.restart()
  // Had the comment been kept as unsaved input, the restart would have reopened the task instead
  // of the first page.
  await expect.poll(phone.title).toBe('首页')
})

test('an update is installed with one tap, and the person stays signed in', async () => {
  await openVersions({ areNewer: true })
  await phone.tap('系统升级')
  await phone.sees('应用资源更新完成！')
  // The package is in place, but the old version runs until the person confirms.
  expect(phone.version()).toBe('20200618')
  await phone.tap('确认')
  await phone.sees('小满烘焙坊')
  expect(phone.version()).toBe('20201231')

  await openVersions({ areNewer: false })
  await phone.sees('当前版本号：20201231')
  expect(await phone.shown('系统升级').count()).toBe(0)

  // A release made after 20201231 gets today's number. A second one on the same day must still be
  // higher, or phones would take it for the version they have.
  const today = nextVersion('20201231')
  expect(Number(nextVersion(today)), 'version of a second update on one day').toBeGreaterThan(Number(today))
})

test.each([
  {
    fault: 'changed on its way',
    make() {
      const update = packUpdate('dist/phone', key)
      // Flips one bit after the proof was made, so package and proof no longer belong together.
      update.packed[1000]! ^= 1
      return update
    },
  },
  {
    fault: 'signed with another key',
    make() {
      // Makes a separate key, whose public half the phone has never been given. The proof fits the
      // package, but not the phone's key.
      const foreign = join(server.folder, 'foreign.pem')
      findOrCreatePublicKey(foreign)
      return packUpdate('dist/phone', foreign)
    },
  },
])('a package that was $fault is refused, and the app keeps its version', async ({ make }) => {
  // The number is higher than the installed one, so the update is offered. The package is refused
  // only once it has been downloaded.
  offer('20210101', make())
  await openVersions({ areNewer: true })
  await phone.tap('系统升级')
  await phone.sees(/^安装wgt文件失败\[.*\]：.+/)
  await phone.tap('确认')
  expect(phone.version()).toBe('20201231')
})

test('if an update doesn’t start, the app returns to the version before', async () => {
  const folder = join(server.folder, 'broken')
  mkdirSync(folder)
  // Points the page at scripts which the package doesn't contain. It is signed with the right key
  // below, so it passes the check and fails only when started.
  writeFileSync(
    join(folder, 'index.html'),
    readFileSync('dist/phone/index.html', 'utf8').replace(/\/assets\//g, '/lost/'),
  )
  offer('20210102', packUpdate(folder, key))
  await openVersions({ areNewer: true })
  await phone.tap('系统升级')
  await phone.tap('确认')
  // The broken version has to be seen running first. Otherwise the final check would also pass if
  // it had never been installed.
  await expect.poll(phone.version).toBe('20210102')
  await phone.sees('小满烘焙坊')
  expect(phone.version()).toBe('20201231')
})

test('an update that needs newer plugins is only offered to phones that have them from the store', async () => {
  // The phone came from the store as 20200618 and now runs 20201231 from an update. The minimum of
  // 20201231 must be compared with the former: the running version would meet it.
  offer('20210103', packUpdate('dist/phone', key), '20201231')
  await openVersions({ areNewer: false })
  await phone.sees('请先在应用商店更新本应用')
  expect(await phone.shown('系统升级').count()).toBe(0)
})

test('an update without a valid version isn’t offered, and a missing package is reported', async () => {
  const update = packUpdate('dist/phone', key)
  // As text, 2099 sorts after 20201231, so a plain comparison of strings would offer it.
  offer('2099', update)
  await openVersions({ areNewer: false })
  await phone.sees('服务器版本号：—')
  expect(await phone.shown('系统升级').count()).toBe(0)

  offer('20210103', update)
  await openVersions({ areNewer: true })
  // The package disappears after the check has found the version, so the failure falls into the
  // download.
  rmSync(published('package.wgt'))
  await phone.tap('系统升级')
  await phone.sees('下载wgt失败！')
})

/** Returns the demo account's team of a product, and a session. */
async function findTeam(product: string) {
  // Signs in to the demo account separately from the phone, so tests can prepare and read its data
  // while the app runs.
  const { sessionId } = await server.post('/center/login/loginByDemo')
  const teams = await findJoinedTeams((path) => server.post(path, {}, sessionId))
  // If the product has no team, nothing is spread and `teamId` is undefined.
  return { sessionId, ...teams.find(({ projectId }) => projectId === product)! }
}

test('members can clock only in the team’s own Wi-Fi', async () => {
  const { sessionId, teamId } = await findTeam('attend')
  const set = (name: string, values: object) => server.post(`/attend/team/${name}`, { teamId, ...values }, sessionId)
  await set('updateInOutTime', { inTime: '无', outTime: '无' })
  // The phone's network is called Workshop. The similar name must not count, so names have to be
  // compared as a whole.
  await set('updateWifi', { wifiSSID: 'Workshop-5G' })

  // Restarts the app on the clocking page, so that it reads the settings just changed on the
  // server.
  const openClock = () => phone.restart(`attend/my/attendout?teamId=${teamId}`)
  await openClock()
  await phone.sees(/^位置信息用于打卡/)
  await phone.tap('确认')
  await phone.sees('当前WIFI(Workshop)不是打卡点')
  await phone.tap('确认')
  await expect.poll(phone.title).toBe('首页')

  // Several networks are separated by commas, and being in one of them is enough.
  await set('updateWifi', { wifiSSID: 'Home,Workshop' })
  await openClock()
  await phone.sees('Workshop')
  await phone.page.getByRole('button', { name: '下班打卡' }).click()
  await phone.sees('继续打卡')
})

test('with the approximate position only, clocking asks for the precise one instead of blaming the person or the Wi-Fi', async () => {
  const { sessionId, teamId } = await findTeam('attend')
  const openClock = () => phone.restart(`attend/my/attendout?teamId=${teamId}`)
  phone.setPositioning('approximate')
  // `jd` is the longitude and `wd` the latitude, as the same numbers show where the web view's
  // position is set.
  const gpsList = [{ location: '工坊', jd: 120.16, wd: 30.25 }]
  await server.post('/attend/team/updateMultiGPS', { teamId, gpsList }, sessionId)
  await openClock()
  await phone.page.getByRole('button', { name: '打卡' }).click()
  // The missing precision must be named before the distance, since a rough position can put
  // somebody far away who is standing at the spot.
  await phone.sees(/^没有获得精确位置.*\s您离打卡点还有\d+米/)
  await phone.tap('确认')

  // With a Wi-Fi set as well, the same cause has to be named rather than a wrong network.
  await server.post('/attend/team/updateWifi', { teamId, wifiSSID: 'Workshop' }, sessionId)
  await openClock()
  await phone.sees(/^没有获得精确位置/)
  await phone.tap('确认')
  await expect.poll(phone.title).toBe('首页')
  // The phone is shared, so the precise position is given back for the tests that follow.
  phone.setPositioning('precise')
})

// The longitude reveals the source: the web view returns 120.16, so 121 must come from the phone's
// own search. In the first case, that search takes 6 seconds and the web view is off by 800
// metres, so waiting pays. In the second, the search never ends and the web view's 30 metres have
// to do.
test.each([
  { phones: 'that need long for a precise position', searchTime: 6000, accuracy: 800, found: /^经度:121/, seconds: 30 },
  { phones: 'without Google’s services', searchTime: Infinity, accuracy: 30, found: /^经度:120/, seconds: 15 },
])('members can clock by GPS on phones $phones', async ({ searchTime, accuracy, found, seconds }) => {
  const { sessionId, teamId } = await findTeam('attend')
  const gpsList = [{ location: '工坊', jd: 120.16, wd: 30.25 }]
  await server.post('/attend/team/updateMultiGPS', { teamId, gpsList }, sessionId)
  phone.setSearchTime(searchTime)
  // The position that the web view returns.
  await phone.page.context().setGeolocation({ longitude: 120.16, latitude: 30.25, accuracy })

  await phone.restart(`attend/my/attendout?teamId=${teamId}`)
  await phone.sees('定位中...')
  // Taken once the search is on screen, so the start of the app doesn't count towards the limit.
  const start = Date.now()
  await phone.sees(found)
  expect(Date.now() - start).toBeLessThan(seconds * 1000)
})

test('a sign-in at a customer’s leads to the settings once while positioning is switched off', async () => {
  const { teamId } = await findTeam('crm')
  phone.setPositioning('off')
  await phone.restart(`crm/outsign/main?teamId=${teamId}`)
  await phone.sees(/^定位失败/)
  await phone.tap('确认')
  await phone.sees('GPS尚未开启')
  phone.setPositioning('precise')
  await phone.tap('重新定位')
  await phone.sees(/^经度:/)
  // The list covers the whole run, so this also requires that no earlier test opened the settings.
  // The second attempt, with positioning on again, must not add an entry.
  expect(phone.openedSettings).toEqual(['location'])
})

// `cause` is the name of the phone's method to call, and `as const` keeps it narrow enough for
// that. With `intercept` the first tap saves nothing, with `loseReply` it has already saved, but
// the person sees the same message.
test.each([
  { fault: 'a proxy answers in place of the server', cause: 'intercept' },
  { fault: 'the reply is lost', cause: 'loseReply' },
] as const)('a form stays open if $fault, and the next tap saves it once', async ({ fault: detail, cause }) => {
  const { sessionId, teamId } = await findTeam('cash')
  await phone.restart(`cash/rec/edit_out?teamId=${teamId}`)
  await phone.type('请输入', '12')
  // The name of the fault serves as the summary, so each case later finds its own expense alone.
  await phone.type('请输入摘要', detail)
  phone[cause]('/cash/rec/create')
  await phone.tap('保存')
  await phone.sees(/^网络中断，不知道是否已保存/)
  await phone.tap('保存')
  await phone.sees('保存成功')
  // One entry is right in both cases: none would mean that the repeat was swallowed, two that it
  // was saved again.
  expect((await server.post('/cash/rec/getList', { teamId, detail }, sessionId)).obj.list).toHaveLength(1)
})

test('if the phone refuses the camera, the app says so and leads to the settings', async () => {
  await phone.restart('office/mysetting/main')
  await phone.tap('头像')
  const chooser = phone.page.waitForEvent('filechooser')
  await phone.tap('拍照')
  await phone.tap('确认')
  const field = (await chooser).element()
  // Plays what the browser reports when the chooser closes without a picture. The app then has to
  // find out that the camera was refused.
  await field.dispatchEvent('cancel')
  await phone.sees('尚未授权,不能使用相机')
  await phone.tap('去授权')
  // Earlier tests have left entries in the list, so only the latest counts.
  await expect.poll(() => phone.openedSettings.at(-1)).toBe('application_details')
})

test('if the web view is too old to start the app, a message says what to update', async () => {
  const page = await phone.page.context().newPage()
  // Runs before the page's own scripts, so the check for an old web view already gets false for
  // every feature.
  await page.addInitScript(() => (CSS.supports = () => false))
  // An empty main script stands for one that can't run: the app never starts and can't show the
  // message itself.
  await page.route('**/assets/index-*.js', (route) => route.fulfill({ contentType: 'text/javascript', body: '' }))
  // A new page doesn't go through the phone's restart, so the start screen is put up by hand. It
  // must be taken away again, or it would cover the message.
  phone.startScreen.isShown = true
  await page.goto('https://localhost/')
  await page.getByText('请更新 Android System WebView').waitFor()
  await expect.poll(() => phone.startScreen.isShown).toBe(false)
  await page.close()
})

test('the codes of forms and CRM invitations are shown', async () => {
  const { sessionId, teamId } = await findTeam('form')
  const { obj: forms } = await server.post('/form/form/getList', { teamId }, sessionId)
  const code = phone.page.locator('.van-image-preview img')
  // Gives 0 until the picture has been decoded, so a value above 0 means that a code is really
  // shown.
  const width = () => code.evaluate((image: HTMLImageElement) => image.naturalWidth)

  await phone.restart(`form/rec/main?teamId=${teamId}&formId=${forms.list[0].formId}`)
  await phone.tap('今日二维码')
  await expect.poll(width).toBeGreaterThan(0)

  await phone.restart(`crm/lead/main_claim?teamId=${(await findTeam('crm')).teamId}`)
  await phone.sees(/^合计:\d+个$/)
  for (const step of ['更多', '邀请填写', '下载二维码']) await phone.tap(step)
  await expect.poll(width).toBeGreaterThan(0)
})

// These two products were given a mini program when the update was published. The first is entered
// through its home page with the target encoded in `goto`, the second at the page itself.
test.each([
  { product: 'crm', path: (page: string) => `/office/home/main?goto=${encodeURIComponent(page)}` },
  { product: 'notice', path: (page: string) => page },
])('an invitation to $product opens the page that its mini program expects', async ({ product, path }) => {
  const { teamId } = await findTeam(product)
  await phone.restart(`${product}/team/invite?teamId=${teamId}`)
  await phone.tap('分享给好友')
  await expect.poll(() => phone.sharedPaths.at(-1)).toBe(path(`/${product}/user/apply?teamId=${teamId}`))
})

test('an invitation to a product without a mini program is shared with its sentence', async () => {
  const { teamId } = await findTeam('cash')
  await phone.restart(`cash/team/invite?teamId=${teamId}`)
  await phone.tap('分享给好友')
  // Compares the whole list, so the sentence must have been shared exactly once and by no test
  // before.
  await expect.poll(() => phone.sharedTexts).toEqual([expect.stringMatching(/^\S+邀请您加入团队:\S+ https:\/\/\S+$/)])
})

test('an invitation to customers opens above the home page of the CRM', async () => {
  await phone.restart(`crm/lead/main_claim?teamId=${(await findTeam('crm')).teamId}`)
  await phone.sees(/^合计:\d+个$/)
  for (const step of ['更多', '邀请填写', '邀请客户填写']) await phone.tap(step)
  // The inner page is encoded together with its question mark, so its parameters stay part of
  // `goto` and don't become parameters of the home page.
  await expect.poll(() => phone.sharedPaths.at(-1)).toMatch('/crm/home/main?goto=%2Fcrm%2Flead%2FcreateFromExternal%3F')
})

test('a document opens in the phone’s own viewer', async () => {
  const { sessionId, teamId } = await findTeam('filing')
  await phone.restart(`filing/home/main?teamId=${teamId}`)
  await phone.tap('我的文件')
  await phone.tap('上传文件')
  const chooser = phone.page.waitForEvent('filechooser')
  await phone.tap('聊天文件')
  // The name has a space, a percent sign and Chinese characters, each of which breaks if the name
  // is encoded or decoded once too often.
  await (await chooser).setFiles({ name: '价格 100%.xlsx', mimeType: '', buffer: Buffer.from('PK') })
  const row = phone.page.locator('.record', { hasText: '价格 100%.xlsx' })
  await row.click()
  await expect.poll(() => phone.openedDocuments).toEqual(['价格 100%.xlsx'])

  const search = { teamId, rootType: 'personal', keyword: '价格 100%' }
  const { obj: found } = await server.post('/filing/file/getList', search, sessionId)
  const { pathname } = new URL(found.list[0].fileUrl)
  // Loses the reply for the file itself. The document must open nevertheless, called by the last
  // part of its address instead of its real name.
  phone.loseReply(pathname)
  await row.click()
  await expect
    .poll(() => phone.openedDocuments.slice(1), { message: 'without its name' })
    .toEqual([pathname.split('/').at(-1)])
})

test('payslips ask for their owner’s fingerprint each time they are opened', async () => {
  const { teamId, teamName } = await findTeam('salary')

  phone.touch('foreign')
  await phone.restart(`salary/teamsalary/main?teamId=${teamId}`)
  await phone.sees('指纹验证失败T.T')
  // The page asks without a tap, and only for the fingerprint while the sensor works.
  expect(phone.unlockQuestions).toEqual(['fingerprint'])
  phone.blockSensor('Android')
  await phone.tap('重新再试')
  // Skips the first question. On Android the app asks for the fingerprint again and falls back to
  // the passcode after the sensor has refused.
  await expect.poll(() => phone.unlockQuestions.slice(1)).toEqual(['fingerprint', 'passcode'])
  phone.blockSensor('iPhone')
  await phone.tap('重新再试')
  // Three questions are known by now. On an iPhone, the passcode must be asked for at once.
  await expect.poll(() => phone.unlockQuestions.slice(3)).toEqual(['passcode'])
  await phone.sees('指纹验证失败T.T')
  phone.touch('own')
  await phone.tap('重新再试')
  await expect.poll(phone.title).toBe(teamName)

  phone.touch('foreign')
  // Coming back must lock the page again, although it was opened with the right finger a moment
  // ago.
  await phone.leaveForAWhile()
  await phone.sees('指纹验证失败T.T')
  expect(await phone.shown('您还没有任何工资记录').count()).toBe(0)
})

test('a payslip below another page asks for the fingerprint after going back', async () => {
  const { teamId, teamName } = await findTeam('salary')
  phone.touch('own')
  await phone.restart(`salary/teamsalary/main?teamId=${teamId}`)
  await expect.poll(phone.title).toBe(teamName)
  // Covers the unlocked payslips with another page, so they aren't on screen while the person is
  // away.
  await phone.sendEvent('appUrlOpen', { url: `${site}/office/project/lanhe` })
  await expect.poll(phone.title).toBe('dizi')

  phone.touch('foreign')
  await phone.leaveForAWhile()
  // The absence has to be remembered for the covered page: going back must ask instead of showing
  // it.
  await phone.sendEvent('backButton')
  await phone.sees('指纹验证失败T.T')
})

test('after the phone has ended the app, unsaved input comes back with its pages, within a day', async () => {
  const { teamId } = await findTeam('cash')
  // Limited to the visible field, because pages below may hold the same one.
  const detail = phone.page.getByPlaceholder('请输入摘要').filter({ visible: true })
  const isFirstPage = () => expect.poll(phone.title).toBe('首页')
  await phone.restart(`cash/rec/main?teamId=${teamId}`)
  await phone.tap('+支出')
  await detail.fill('打车去湖滨')

  // The phone ends the app again before its pages have opened.
  const startScript = '**/start-*.js'
  // The handler never answers, so the start script stays pending and the app gets no further.
  await phone.page.route(startScript, () => {}, { times: 1 })
  const isStarting = phone.page.waitForRequest(startScript)
  // The page can't finish loading while the script hangs, so only the arrival of the document is
  // awaited.
  await phone.page.goto('https://localhost/', { waitUntil: 'commit' })
  await isStarting

  const payslips = await findTeam('salary')
  phone.touch('own')
  // The restart opens payslips above the pages brought back. The input must have survived the
  // broken start before, and the lock on top must not stop the way back to it.
  await phone.restart(`salary/home/main?teamId=${payslips.teamId}`)
  await expect.poll(phone.title).toBe(payslips.teamName)
  phone.touch('foreign')
  await phone.leaveForAWhile()
  await phone.sees('指纹验证失败T.T')
  await phone.sendEvent('backButton')
  await detail.waitFor()
  expect(await detail.inputValue()).toBe('打车去湖滨')

  await phone.page.getByLabel('￥').fill('30')
  await phone.tap('保存')
  await phone.tap('返回')
  await phone.sees('打车去湖滨')
  // What was saved is no longer unsaved input, so this start must bring nothing back.
  await phone.restart()
  await isFirstPage()

  const openForm = () => phone.restart(`cash/rec/edit_out?teamId=${teamId}`)
  await openForm()
  await detail.fill('打车去码头')
  // Leaving the app keeps the input for a later start. Discarding it with 离开 afterwards must
  // remove that copy too, even though the page is then kept from hearing that it is hidden.
  await phone.leaveForAWhile()
  await phone.sendEvent('backButton')
  await phone.tap('离开')
  await isFirstPage()
  // The phone ends the app without telling it.
  await phone.page.evaluate(() =>
    addEventListener('visibilitychange', (event) => event.stopImmediatePropagation(), true),
  )
  await phone.restart()
  await isFirstPage()

  await openForm()
  await detail.fill('打车去码头')
  // Starts the app 25 hours later, just past the day for which input is kept.
  await phone.restart('', 25)
  await isFirstPage()
})

test('an approver’s reason comes back with its page, but not after the decision', async () => {
  const { sessionId, teamId } = await findTeam('appr')
  const reason = phone.page.getByPlaceholder(/^请输入审批理由/)
  // Takes an application that still awaits this account's decision, as only such a page has the
  // field for a reason.
  const waiting = await server.post('/appr/applyApprove/getMyNeedApproveList', { teamId, page: 1, rows: 1 }, sessionId)
  await phone.restart(`appr/apply/info?teamId=${teamId}&applyId=${waiting.obj.list[0].applyId}`)
  await reason.fill('请写明份数')
  await phone.restart()
  // Polled, because the page and its input come back only some time after the restart.
  await expect.poll(() => reason.inputValue()).toBe('请写明份数')
  await phone.tap('退回')
  await phone.sees('已退回')
  // The reason went out with the decision. If it were still kept, this start would lead back to
  // the application instead of the first page.
  await phone.restart()
  await expect.poll(phone.title).toBe('首页')
})
