/*
 * Takes files through uploading, sharing, moving, renaming and downloading, including uploads that
 * fail. The tests depend on their order: the second one creates the folder into which the third
 * and fourth upload, and the file chooser's handler from the first test keeps supplying the same
 * two pictures. The fourth test removes the manager's session, so tests that need this person
 * signed in on that phone must come before it. The last test signs in on a phone of its own, and
 * runs once with the shared app and once with an app that uses a local object storage.
 */
import { createServer } from 'node:http'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { freePort } from '../scripts/freePort.mjs'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let manager: Phone, stranger: Phone
beforeAll(async () => {
  app = await startApp()
  manager = await app.phone()
  stranger = await app.phone()
  await manager.signIn('林小满')
})

/**
 * Pages that are covered by another one stay in the document with the class `under`. Without this
 * filter, a locator could match their rows and buttons too.
 */
const top = ({ page }: Phone) => page.locator('.page:not(.under)')

test('people without an account open an uploaded picture by its link until it is deleted', async () => {
  const { page } = manager
  const row = (name: string) => top(manager).locator('.record', { hasText: name })
  await manager.tap('小满文件柜')
  await manager.tap('新建个人文件夹')
  await manager.type('请输入', '合同')
  await manager.tap('保存')
  await manager.tap('合同')

  // The name has a dot but no real extension: the list must show it whole, including what follows
  // "v1".
  const quotation = { name: '报价v1.2 终稿', mimeType: '', buffer: Buffer.from('总价：8000元') }
  // Answers one chooser only. The lasting handler for the pictures is added after this upload, as
  // otherwise both would answer the same chooser.
  page.once('filechooser', (chooser) => chooser.setFiles(quotation))
  await manager.tap('上传文件')
  await manager.tap('聊天文件')
  await row(quotation.name).waitFor()

  // The first of two files fails to upload twice, then the folder's page closes.
  const loseNextSave = () => page.route('**/filing/file/create', (call) => call.abort(), { times: 1 })
  // The interception ends after one call, so the save of the other picture reaches the server.
  await loseNextSave()
  page.on('filechooser', (chooser) =>
    chooser.setFiles(['cash-1.png', 'cash-2.png'].map((name) => `server/content/pictures/${name}`)),
  )
  await manager.tap('上传文件')
  await manager.tap('拍照或相册')
  await manager.sees('上传失败')
  // Playwright's `waitFor` refuses a locator that matches several elements, so this also shows
  // that just one of the two pictures has been saved.
  await row('cash-').waitFor()
  await loseNextSave()
  await manager.tap('重试')
  await manager.sees('上传失败')
  // `dispatchEvent` returns false if a listener has prevented the default action, which is how a
  // page makes the browser ask before closing.
  const closes = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  expect(await page.evaluate(closes), 'closing the app without a question').toBe(false)
  await manager.leave()
  await manager.sees('文件夹“合同”有文件上传失败')
  // Both interceptions are used up by now, so this attempt can succeed, although the folder's page
  // is no longer open.
  await manager.tap('重试')
  await manager.sees('上传完成')
  await manager.tap('小满文件柜')
  await manager.tap('合同')
  await manager.sees('cash-2.png')

  // The second round undoes the first: the mark must appear and then vanish again.
  for (const [action, state] of [
    ['收藏', 'visible'],
    ['取消收藏', 'detached'],
  ] as const) {
    await row('cash-1.png').getByRole('button', { name: '更多' }).click()
    await manager.tap(action)
    await row('cash-1.png').getByLabel('已收藏').waitFor({ state })
  }

  await row('cash-1.png').getByRole('button', { name: '更多' }).click()
  await manager.tap('分享')
  await manager.tap('设置密码')
  await manager.tap('生成分享链接')
  await manager.sees('转发给好友')
  // The link comes first and the password second.
  const [address, password] = await top(manager).locator('.address').allInnerTexts()

  await stranger.open(address!)
  await stranger.page.getByLabel('请输入密码').fill('?')
  await stranger.tap('打开文件')
  await stranger.sees('密码不正确')
  await stranger.page.getByLabel('请输入密码').fill(password!)
  await stranger.tap('打开文件')
  await stranger.sees('cash-1.png')
  const picture = stranger.page.getByRole('img')
  // `decode` fails for a broken picture, and the natural width comes from the file itself, so this
  // proves that the picture has really arrived.
  expect(await picture.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth))).toBe(390)

  await page.goBack()
  await row('cash-1.png').getByRole('button', { name: '更多' }).click()
  await manager.tap('删除')
  await page.locator('.van-dialog__confirm').click()
  await row('cash-1.png').waitFor({ state: 'detached' })
  await manager.sees('cash-2.png')
  await stranger.open(address!)
  await stranger.sees('链接已失效')

  await manager.tap('新建文件夹')
  await manager.type('请输入', '已签')
  await manager.tap('保存')
  await manager.sees('已签')
  await row('cash-2.png').getByRole('button', { name: '更多' }).click()
  await manager.tap('移动')
  await manager.tap('共享文件')
  await manager.sees('公司资料')
  await manager.tap('返回上一级')
  await manager.tap('个人文件')
  // Tick the parent folder, then its subfolder: the file must move to the one that was ticked last.
  await manager.tap('合同')
  await top(manager).locator('.place', { hasText: '合同' }).getByRole('button', { name: '下级' }).click()
  await manager.tap('已签')
  await manager.tap('确定')
  // The page for choosing a folder also shows "已签". Tapping before it has closed could tick the
  // folder there instead of opening it.
  await page.waitForURL((url) => !url.pathname.endsWith('/manage/list'))
  await manager.tap('已签')
  await expect.poll(manager.title).toBe('已签')
  await manager.hasLoaded()
  // `count` doesn't wait, so the folder must be open and loaded before.
  expect(await row('cash-2.png').count(), 'moved files in the folder that was ticked last').toBe(1)

  await row('cash-2.png').getByRole('button', { name: '更多' }).click()
  await manager.tap('重命名')
  await manager.type('请输入', '租房合同')
  await manager.tap('保存')
  // Only the name without its extension was typed: renaming must keep ".png".
  await manager.sees('租房合同.png')
})

test('a member removed from the readers before saving doesn’t see the folder', async () => {
  const { page } = manager
  await manager.open('/office/home/main')
  await manager.tap('小满文件柜')
  await manager.tap('共享')
  await manager.tap('新建共享文件夹')
  await manager.type('请输入', '合同草稿')
  await top(manager).getByRole('button', { name: '添加可下载的成员' }).click()
  await manager.tap('孙芒种')
  await manager.tap('周白露')
  await manager.tap('确定(2)')
  await page.getByLabel('移除周白露').click()
  // Starts waiting before the tap, as the request could otherwise be gone before anybody listens.
  const created = page.waitForRequest('**/filing/root/create')
  await manager.tap('保存')
  // Digits alone mean a single id: a list such as "12,34" would not match.
  const rights = { readerIds: expect.stringMatching(/^\d+$/), editorIds: '' }
  expect((await created).postDataJSON(), 'one member may download, nobody may upload').toMatchObject(rights)
  await manager.sees('合同草稿')

  const removed = await app.phone()
  await removed.signIn('周白露')
  await removed.tap('小满文件柜')
  await removed.tap('共享')
  // Waits for a folder that this member may see. In a list that is still empty, the missing folder
  // would prove nothing.
  await removed.sees('公司资料')
  expect(await removed.shown('合同草稿').count()).toBe(0)
})

test('a file that a proxy refuses as too large is sent only once, without a button to try again', async () => {
  let tries = 0
  await manager.page.route('**/files', (call) => {
    tries++
    return call.fulfill({ status: 413 })
  })
  await manager.tap('合同草稿')
  await manager.tap('上传文件')
  await manager.tap('拍照或相册')
  // The texts are compared as a whole, so a button to try again would show up here as additional
  // text.
  await expect
    .poll(() => top(manager).locator('.upload').allInnerTexts())
    .toEqual(['cash-1.png\n文件太大，无法上传', 'cash-2.png\n文件太大，无法上传'])
  // Two pictures, one attempt each.
  expect(tries).toBe(2)
  await manager.tap('确认')
})

test('the sign-in page says which uploads have failed because the session has expired', async () => {
  await manager.tap('上传文件')
  // The session ends after the upload menu has opened and before the pictures are chosen, so the
  // page learns of it only while uploading.
  await manager.page.context().clearCookies()
  await manager.tap('拍照或相册')
  await manager.sees('文件夹“合同草稿”有文件上传失败，请登录后重新上传')
})

/** Starts an object storage that accepts all uploads, and sends this content from every address. */
async function startBucket(content: Buffer) {
  const port = await freePort()
  // The page's origin differs from the storage's, so the browser needs the CORS header to let it
  // read replies. `resume` discards the uploaded content: without reading it, "end" would never
  // come and the upload would hang.
  const bucket = createServer((request, reply) => {
    reply.setHeader('access-control-allow-origin', '*')
    request.resume().on('end', () => reply.end(content))
  }).listen(port, '127.0.0.1')
  onTestFinished(() => void bucket.close())
  return `http://127.0.0.1:${port}`
}

test.each(['this server', 'object storage'])('an unplayable film in %s is saved under its name', async (place) => {
  // Four bytes are enough for a file that no browser can play.
  const film = { name: '仓库门口 监控.avi', mimeType: 'video/x-msvideo', buffer: Buffer.from('RIFF') }
  const { phone } = place === 'this server' ? app : await startApp({ OSS_HOST: await startBucket(film.buffer) })
  const accountant = await phone()
  await accountant.signIn('林小满')
  const { teamOf } = await openSamples(accountant)
  await accountant.open(`/cash/rec/edit_out?teamId=${teamOf('cash')}`)
  accountant.page.once('filechooser', (chooser) => chooser.setFiles(film))
  await accountant.tap('附件')
  await accountant.tap('聊天文件')
  // Films must also be offered as a download behind proxies that refuse HEAD requests.
  await accountant.page.route(/\.avi$/, (route) =>
    route.request().method() === 'HEAD' ? route.fulfill({ status: 405 }) : route.continue(),
  )
  await accountant.tap('视频.avi')
  await accountant.sees('这里无法播放这个视频，请下载后观看')
  const saved = accountant.page.waitForEvent('download')
  await accountant.tap('下载')
  // The page calls the film "视频.avi", but the download must have the name of the chosen file.
  expect((await saved).suggestedFilename()).toBe(film.name)
})
