/*
 * Checks comments and attachments with two signed-in phones, one of the owner and one of a
 * colleague. Generated pictures are handed to the page whenever it opens a file chooser, and are
 * then checked as other people get them: turned upright, scaled down and without metadata. Other
 * tests cover paging through many comments and uploads that are cancelled or fail. Both phones are
 * shared by all tests, so a test that attaches files first sets its own selection, which replaces
 * the former one.
 */
import { beforeAll, expect, test } from 'vitest'
import sharp from 'sharp'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let owner: Phone
let colleague: Phone
let photo: { name: string; mimeType: string; buffer: Buffer }
beforeAll(async () => {
  const app = await startApp()
  owner = await app.phone()
  colleague = await app.phone()
  await Promise.all([owner.signIn('林小满'), colleague.signIn('孙芒种')])
  // Phones store upright photos like this: the pixels lie sideways, and the metadata says how to turn the picture.
  const buffer = await sharp({ create: { width: 3600, height: 1200, channels: 3, background: 'teal' } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer()
  photo = { name: 'IMG_0001.JPG', mimeType: 'image/jpeg', buffer }
})

/** Selects these files whenever the page asks for some. */
const carry = ({ page }: Phone, files: (typeof photo)[]) =>
  page.removeAllListeners('filechooser').on('filechooser', (chooser) => chooser.setFiles(files))

/**
 * Gives a test a notice of its own, so that comments of other tests can't disturb its counts. The
 * id is for direct requests, the address for opening the page.
 */
async function createNotice(subject: string) {
  const { ask, teamOf } = await openSamples(owner)
  const teamId = teamOf('notice')
  const { noticeId } = (await ask('/notice/notice/create', { teamId, subject })).obj
  return { noticeId, notice: `/notice/notice/info?teamId=${teamId}&noticeId=${noticeId}` }
}

test('a colleague sees a comment with its mention and picture', async () => {
  const { notice } = await createNotice('周五盘点')

  carry(owner, [photo])
  await owner.open(notice)
  await owner.tap('评论')
  await owner.type('回复内容', '带上本子')
  await owner.page.getByLabel('提醒成员').click()
  await owner.tap('孙芒种')
  const attach = async () => {
    await owner.page.getByLabel('附件').click()
    await owner.tap('拍照或相册')
  }
  // Going back cancels the upload, but not the comment.
  await owner.page.route('**/files', () => {}, { times: 1 })
  // Listens before the upload starts and is awaited before going back. Otherwise the test might go
  // back before there is any upload to cancel.
  const sending = owner.page.waitForRequest('**/files')
  await attach()
  await sending
  await owner.page.evaluate(() => history.back())
  await owner.shown('上传中...').waitFor({ state: 'hidden' })
  await attach()
  await owner.sees('图片.jpg')
  await owner.tap('发表')
  await owner.sees('周五盘点')
  await owner.sees(/带上本子 @孙芒种/)

  await colleague.open(notice)
  await colleague.sees(/带上本子 @孙芒种/)
  const picture = colleague.page.locator('.van-image-preview img')
  await colleague.doubleTap('图片.jpg', () => picture.waitFor())
  const size = () => picture.evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight])
  // The sideways 3600 × 1200 becomes an upright 1200 × 3600, which is then scaled by 0.9 to 1080 ×
  // 3240. Swapped numbers would mean that the orientation was ignored.
  await expect.poll(size).toEqual([1080, 3240])
  // The double tap's first tap has opened the picture. If the second wasn't ignored, it would soon close the picture.
  await colleague.page.waitForTimeout(1000)
  expect(await picture.isVisible()).toBe(true)
})

test('a new comment doesn’t have the picture of the last one', async () => {
  const { teamOf, ids } = await openSamples(owner)
  const teamId = teamOf('form')
  // The inner call finds a form, and its ids are needed to ask for a record of that form.
  const { recId } = await ids('form', 'rec/getList', await ids('form', 'form/getList'))
  carry(owner, [photo])
  await owner.open(`/form/rec/info?${new URLSearchParams({ teamId, recId: recId! })}`)
  await owner.tap('评论')
  await owner.type('请输入评论,最多200字', '到货了')
  await owner.tap('附件')
  await owner.sees(/^IMG_0001/)
  await owner.tap('确定')
  await owner.sees(/：到货了$/)
  await owner.tap('评论')
  await owner.type('请输入评论,最多200字', '已入库')
  await owner.tap('确定')
  await owner.sees(/：已入库$/)
  // Both comments are on the page by now, so a count of one proves that the second was sent
  // without the first one's picture.
  expect(await owner.shown(/IMG_0001/).count(), 'comments with the picture').toBe(1)
})

test('older comments load on demand, and stay complete while a colleague adds and deletes some', async () => {
  const { noticeId, notice } = await createNotice('年会报名')
  const { ask } = await openSamples(colleague)
  const about = { docType: 'notice', docId: noticeId }
  let written = 0
  const write = async (count: number) => {
    // Writes one comment after the other, so that the numbers follow the order of creation. The
    // counter is kept between calls: after 230 comments, the next five get 231 to 235.
    for (const last = written + count; written < last;) {
      await ask('/notice/reply/create', { ...about, detail: `第${++written}位` })
    }
  }
  const shown = async () => {
    const text = await owner.page.locator('.page:not(.under)').innerText()
    // Returns the numbers in the order of the page. Comparing the whole list therefore finds gaps,
    // duplicates and wrong order alike.
    return [...text.matchAll(/第(\d+)位/g)].map(([, number]) => Number(number))
  }
  const numbers = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index)

  await write(230)
  await owner.open(notice)
  await owner.sees(/第230位/)
  // The page starts with the latest 100 comments, and each tap on the button adds up to 100 older
  // ones.
  expect(await shown()).toEqual(numbers(131, 230))
  await owner.tap('显示更多')
  await expect.poll(shown).toEqual(numbers(31, 230))

  await write(5)
  await colleague.open(notice)
  await colleague.tap('显示更多')
  await colleague.tap(/第100位/)
  await colleague.tap('删除')
  await colleague.sees('确定要删除吗?')
  await colleague.tap('删除')
  await colleague.shown(/第100位/).waitFor({ state: 'detached' })
  await owner.tap('评论')
  await owner.type('回复内容', '第236位')
  await owner.tap('发表')
  // The owner's own comment also brings in the colleague's five and removes the deleted one, while
  // the older comments that were already loaded stay. The list still begins at 31.
  await expect.poll(shown).toEqual(numbers(31, 236).filter((number) => number !== 100))
  await owner.tap('显示更多')
  // The remaining 30 must follow without a gap or a repetition, although additions and a deletion
  // have shifted all positions counted from the newest. Then there is nothing more to load, and
  // the button disappears.
  await expect.poll(shown).toEqual(numbers(1, 236).filter((number) => number !== 100))
  expect(await owner.shown('显示更多').count()).toBe(0)
})

test('photos are uploaded again after a lost connection, and the record is saved with them', async () => {
  carry(owner, [photo, photo])
  await owner.open('/office/home/main')
  await owner.tap('小满记账')
  await owner.tap('新增支出')
  await owner.type('请输入', '12')
  let lost = 0
  // Fails the first two uploads, one for each photo, and lets later ones through.
  await owner.page.route('**/files', (route) => (lost++ < 2 ? route.abort() : route.continue()))
  await owner.tap('附件')
  await owner.tap('拍照或相册')
  // Saving starts only after both uploads have failed, so the two pictures in the record can only
  // come from a new attempt.
  await expect.poll(() => lost).toBe(2)
  await owner.tap('保存')
  await owner.tap('返回')
  await owner.page.locator('.page:not(.under) .record', { hasText: '-12.00' }).click()
  await expect.poll(() => owner.page.locator('.files img').filter({ visible: true }).count()).toBe(2)
})

test('photos don’t tell where they were taken, long screenshots stay readable, and HEIC is only taken as a file', async () => {
  const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const
  const small = sharp({ create: { width: 900, height: 600, channels: 3, background: 'teal', noise } })
  const screenshot = sharp({ create: { width: 1200, height: 20_000, channels: 3, background: 'white' } })
  const place = { IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '31/1 13/1 49/1' } }
  // So strongly compressed that the app can only make it larger.
  const buffer = await small.withExif(place).jpeg({ quality: 10 }).toBuffer()
  // Covers a usual JPEG, a JPEG under a PNG name, a file that the browser can't read as a picture,
  // and a very long screenshot.
  carry(owner, [
    { name: 'mmexport1.jpg', mimeType: 'image/jpeg', buffer },
    { name: 'a JPEG.png', mimeType: 'image/png', buffer },
    { name: 'IMG_0002.HEIC', mimeType: '', buffer: Buffer.from('a format that Chromium lacks') },
    { name: 'Screenshot.png', mimeType: 'image/png', buffer: await screenshot.png().toBuffer() },
  ])
  const { teamOf } = await openSamples(owner)
  await owner.open(`/cash/rec/edit_out?teamId=${teamOf('cash')}`)
  await owner.tap('附件')
  await owner.tap('拍照或相册')
  await owner.sees('这张图片无法使用，请换一张')
  await owner.tap('确认')
  const thumbnails = owner.page.locator('.files img').filter({ visible: true })
  // Three of the four files get through: one unusable picture must not stop the others.
  await expect.poll(() => thumbnails.count()).toBe(3)
  const stored = await thumbnails.evaluateAll((images) => images.map((image) => (image as HTMLImageElement).src))
  const pictures = stored.map(async (address) => {
    // Without this suffix, the address leads to the stored picture instead of its thumbnail, so
    // that the real size and metadata can be checked.
    const file = await owner.page.request.get(address.replace('@!wh200', ''))
    const { format, width, height, exif } = await sharp(await file.body()).metadata()
    return [format, width, height, exif]
  })
  // The missing metadata shows that the place is gone, even where a picture keeps its size. The
  // screenshot shrinks only from 1200 to 980 pixels in width, so its text stays legible.
  expect(await Promise.all(pictures)).toEqual([
    ['jpeg', 900, 600, undefined],
    ['png', 900, 600, undefined],
    ['jpeg', 980, 16_330, undefined],
  ])

  await owner.tap('附件')
  // This way takes files as they are, so the same HEIC that was refused as a picture is accepted.
  await owner.tap('聊天文件')
  await owner.sees('文件.heic')
})
