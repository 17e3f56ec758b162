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

/** Selects `count` copies of `photo` whenever the page asks for files. */
const carryPhotos = ({ page }: Phone, count: number) =>
  page.removeAllListeners('filechooser').on('filechooser', (chooser) => chooser.setFiles(Array(count).fill(photo)))

async function createNotice(subject: string) {
  const { ask, teamOf } = await openSamples(owner)
  const teamId = teamOf('notice')
  const { noticeId } = (await ask('/notice/notice/create', { teamId, subject })).obj
  return { noticeId, notice: `/notice/notice/info?teamId=${teamId}&noticeId=${noticeId}` }
}

test('a colleague sees a comment with its mention and picture', async () => {
  const { notice } = await createNotice('周五盘点')

  carryPhotos(owner, 1)
  await owner.open(notice)
  await owner.tap('评论')
  await owner.type('回复内容', '带上本子')
  await owner.page.getByLabel('提醒成员').click()
  await owner.tap('孙芒种')
  await owner.page.getByLabel('附件').click()
  await owner.tap('拍照或相册')
  await owner.sees('图片.jpg')
  await owner.tap('发表')
  await owner.sees('周五盘点')
  await owner.sees(/带上本子 @孙芒种/)

  await colleague.open(notice)
  await colleague.sees(/带上本子 @孙芒种/)
  const picture = colleague.page.locator('.van-image-preview img')
  await colleague.doubleTap('图片.jpg', () => picture.waitFor())
  const size = () => picture.evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight])
  await expect.poll(size).toEqual([800, 2400])
  // The double tap's first tap has opened the picture. If the second wasn't ignored, it would soon close the picture.
  await colleague.page.waitForTimeout(1000)
  expect(await picture.isVisible()).toBe(true)
})

test('a new comment doesn’t have the picture of the last one', async () => {
  const { teamOf, ids } = await openSamples(owner)
  const teamId = teamOf('form')
  const { recId } = await ids('form', 'rec/getList', await ids('form', 'form/getList'))
  carryPhotos(owner, 1)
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
  expect(await owner.shown(/IMG_0001/).count(), 'comments with the picture').toBe(1)
})

test('older comments load on demand, and stay complete while a colleague adds and deletes some', async () => {
  const { noticeId, notice } = await createNotice('年会报名')
  const { ask } = await openSamples(colleague)
  const about = { docType: 'notice', docId: noticeId }
  let written = 0
  const write = async (count: number) => {
    for (const last = written + count; written < last;) {
      await ask('/notice/reply/create', { ...about, detail: `第${++written}位` })
    }
  }
  const shown = async () => {
    const text = await owner.page.locator('.page:not(.under)').innerText()
    return [...text.matchAll(/第(\d+)位/g)].map(([, number]) => Number(number))
  }
  const numbers = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index)

  await write(230)
  await owner.open(notice)
  await owner.sees(/第230位/)
  expect(await shown()).toEqual(numbers(131, 230))
  await owner.tap('显示更多')
  await expect.poll(shown).toEqual(numbers(31, 230))

  await write(5)
  const { obj: older } = await ask('/notice/reply/getInfoList', about)
  const before = { ...about, beforeReplyId: older[0].replyId }
  const { obj: oldest } = await ask('/notice/reply/getInfoList', before)
  const deleted = oldest.find(({ detail }: { detail: string }) => detail === '第100位')
  await ask('/notice/reply/delete', { replyId: deleted.replyId })
  await owner.tap('评论')
  await owner.type('回复内容', '第236位')
  await owner.tap('发表')
  await expect.poll(shown).toEqual(numbers(31, 236).filter((number) => number !== 100))
  await owner.tap('显示更多')
  await expect.poll(shown).toEqual(numbers(1, 236).filter((number) => number !== 100))
  expect(await owner.shown('显示更多').count()).toBe(0)
})

test('photos are uploaded again after a lost connection, and the record is saved with them', async () => {
  carryPhotos(owner, 2)
  await owner.open('/office/home/main')
  await owner.tap('小满记账')
  await owner.tap('新增支出')
  await owner.type('请输入', '12')
  let lost = 0
  await owner.page.route('**/files', (route) => (lost++ < 2 ? route.abort() : route.continue()))
  await owner.tap('附件')
  await owner.tap('拍照或相册')
  await expect.poll(() => lost).toBe(2)
  await owner.tap('保存')
  await owner.tap('返回')
  await owner.page.locator('.page:not(.under) .record', { hasText: '-12.00' }).click()
  await expect.poll(() => owner.page.locator('.files img').filter({ visible: true }).count()).toBe(2)
})
