/*
 * Follows work reports through the browser: writing, sending, reading, correcting, leaving a draft
 * and scrolling a large table. One app and two signed-in phones are set up once and shared, so
 * what one test sends is still there for the next. The order matters: the third test corrects the
 * report that the first one sends. The later tests use the colleague's phone for drafts and for
 * the table.
 */
import { beforeAll, expect, test } from 'vitest'
import { addDays, today as currentDay } from '../rules/dates'
import { reportPeriod } from '../rules/workrept'
import { phoneWith, startApp, type Phone } from './app'
import { openSamples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let accountant: Phone
let colleague: Phone
/**
 * The sample team for `workrept`, looked up with the accountant's samples; both phones open their
 * pages with this id.
 */
let teamId: string
beforeAll(async () => {
  app = await startApp()
  ;[accountant, colleague] = [await app.phone(), await app.phone()]
  await accountant.signIn('吴霜降')
  await colleague.signIn('周白露')
  teamId = (await openSamples(accountant)).teamOf('workrept')
})

/**
 * Pages marked `under` stay in the document, so a plain locator could match text or buttons on a
 * page beneath the current one.
 */
const top = ({ page }: Phone) => page.locator('.page:not(.under)')
/** Today's report has the first card. */
const today = (phone: Phone) => top(phone).locator('.record').first()

test('a report survives a lost connection and a restart, and only its recipients can read it', async () => {
  await accountant.open(`/workrept/home/main?teamId=${teamId}`)
  await today(accountant).click()
  await accountant.type('报告内容', '对完本月的账，差两张发票')
  await accountant.page.getByPlaceholder('请输入内容').first().fill('12.5')
  await accountant.tap('请选择')
  await accountant.tap('孙芒种')
  await accountant.page.getByLabel('添加抄送人').click()
  await accountant.tap('赵立春')
  await accountant.tap('确定(1)')
  await accountant.tap('不推送')
  await accountant.tap('仅推送给主送人')
  // Listens before the two taps, because the event comes as soon as the second tap opens the
  // chooser.
  accountant.page.once('filechooser', (chooser) => chooser.setFiles('server/content/pictures/cash-1.png'))
  await accountant.tap('附件')
  await accountant.tap('拍照或相册')
  // The picture has to be in the form before the connection is cut, so that going offline meets
  // the sending of the report.
  await top(accountant).locator('.files img').waitFor()

  await accountant.page.context().setOffline(true)
  await accountant.tap('提交上传')
  await accountant.sees(/填写的内容还在/)
  await accountant.page.context().setOffline(false)
  // A reload drops what the page held in memory. Seeing the recipient afterwards shows that the
  // draft was kept elsewhere.
  await accountant.page.reload()
  await accountant.sees('孙芒种')
  await accountant.tap('提交上传')
  await accountant.sees(/主送：孙芒种/)
  const sent = await (await fetch(`${app.server.address}/outside`)).text()
  // `[^→]*` can't cross another arrow, so the captured name belongs to the same message as the
  // report. `exec` takes the first match: a message to 赵立春, who only gets a copy, would fail here
  // if it stood in front.
  expect(/→ (\S+) [^→]*吴霜降提交了日报/.exec(sent)?.[1], 'who is told of the new report').toBe('孙芒种')
  await accountant.sees('12.5')
  await accountant.tap('编辑')
  await accountant.type('报告内容', '对完本月的账，发票都找到了')
  await accountant.tap('提交上传')
  await accountant.sees('对完本月的账，发票都找到了')
  await accountant.sees(/抄送：赵立春/)
  // The correction changed only the text, so the photo must be there exactly once, neither lost
  // nor added again.
  expect(await top(accountant).locator('.files img').count()).toBe(1)

  await accountant.open(`/workrept/home/main?teamId=${teamId}`)
  // Simulates a page on http in a browser that refuses to copy.
  await accountant.page.evaluate(() => {
    Object.defineProperty(navigator, 'clipboard', { value: undefined })
    // Both ways of copying have to fail. With `clipboard` undefined a page can still fall back on
    // `execCommand`, whose `false` means a refusal.
    document.execCommand = () => false
  })
  await today(accountant).getByLabel('点赞和评论').click()
  await accountant.tap('全文复制')
  await accountant.sees('无法复制，请长按文字复制')

  // The next report starts with the template, the same recipient and the same choice of whom to notify.
  await accountant.open(`/workrept/home/main?teamId=${teamId}`)
  await accountant.hasLoaded()
  // On the first of a month, yesterday's report is in the list of the month before.
  if (currentDay().endsWith('-01')) await accountant.page.getByLabel('上个月').click()
  // The box gives a corner and a size, so half the size is added to hit the middle: an icon at x
  // 300 that is 20 wide is tapped at 310. Such a tap reaches whatever lies on top at that point.
  const plus = await top(accountant).locator('.record .van-icon-plus').first().boundingBox()
  await accountant.page.touchscreen.tap(plus!.x + plus!.width / 2, plus!.y + plus!.height / 2)
  await accountant.sees('孙芒种')
  expect(await top(accountant).innerText(), 'who is told of the next report').toContain('仅推送给主送人')
  expect(await accountant.page.getByPlaceholder('报告内容').inputValue()).toContain('今日完成：')

  // The colleague is neither the main recipient nor copied in, so searching for the author must
  // end in a refusal.
  await colleague.open(`/workrept/rept/search?flag=all&teamId=${teamId}`)
  await colleague.tap('搜索团队成员')
  await colleague.tap('吴霜降')
  await colleague.sees('无权查看')
})

test('somebody outside the team can read a report by its link, but do nothing else', async () => {
  const { ask } = await openSamples(colleague)
  // Each answer holds the key to the next request: `userId` for the list, `recId` for the report,
  // and `guid` for the link that the outsider opens.
  const { userId } = (await ask('/workrept/my/getInfo', { teamId })).obj
  const { recId } = (await ask('/workrept/rept/getList', { teamId, userId })).obj.list[0]
  const { guid, detail } = (await ask('/workrept/rept/getInfo', { recId })).obj

  const outsider = await app.phone()
  await outsider.signIn('郑新来')
  await outsider.open(`/workrept/rept/info?guid=${guid}&teamId=${teamId}`)
  await outsider.sees('非团队成员')
  await outsider.sees(detail)
  // Exactly one button may be enabled. A usable button for commenting or editing would raise the
  // count.
  expect(await top(outsider).getByRole('button', { disabled: false }).count()).toBe(1)
})

test('a report for everybody is still for everybody after a correction', async () => {
  await accountant.open(`/workrept/home/main?teamId=${teamId}`)
  // Opens the report that the first test sent, so this test can't run without it.
  await today(accountant).click()
  await accountant.tap('编辑')
  await accountant.page.getByLabel('添加抄送人').click()
  await accountant.tap('所有人')
  await accountant.tap('确定')
  await accountant.tap('提交上传')
  await accountant.sees(/抄送：所有人/)
  await accountant.tap('编辑')
  await accountant.type('报告内容', '对完本月的账，发票都交了')
  await accountant.tap('提交上传')
  // Waiting for the new text makes sure that `innerText` below reads the corrected report, whose
  // recipients this second correction didn't touch.
  await accountant.sees('对完本月的账，发票都交了')
  expect(await top(accountant).innerText(), 'readers of the corrected report').toContain('抄送：所有人')
})

test('leaving a new report asks only if the phone doesn’t store all of it', async () => {
  // Tomorrow's date, for which these tests send no report. All visits below open this same address
  // and so share one draft.
  const { reptDate } = reportPeriod('日报', addDays(currentDay(), 1))
  const address = `/workrept/rept/edit?${new URLSearchParams({ teamId, reptType: '日报', reptDate })}`
  const { page } = colleague
  const leave = () => top(colleague).getByLabel('返回').click()
  let letGo = () => {}
  // The callback of a `Promise` runs at once, so `letGo` is the real resolver before the route
  // needs it. The first upload is held until it is called; with `times: 1`, later uploads pass.
  const isLetGo = new Promise<void>((resolve) => (letGo = resolve))
  await page.route('**/files', (route) => isLetGo.then(() => route.continue()), { times: 1 })
  await colleague.openWithin(address)
  page.once('filechooser', (chooser) => chooser.setFiles('server/content/pictures/cash-1.png'))
  await colleague.tap('附件')
  await colleague.tap('拍照或相册')
  await colleague.sees('上传中')
  await page.goBack()
  await colleague.sees('有文件还没有上传成功，确定要离开吗?')
  await colleague.tap('继续填写')
  // The report waits for the photo. Going back first ends the waiting.
  await colleague.tap('提交上传')
  await colleague.sees('文件上传中，点返回可修改')
  await page.goBack()
  await leave()
  await colleague.sees('有文件还没有上传成功，确定要离开吗?')
  await colleague.tap('离开')
  await expect.poll(colleague.title).toBe('首页')
  // Called only after leaving, so the photo counted as not uploaded during both questions. The
  // held request can now go on.
  letGo()

  await colleague.openWithin(address)
  // Tabs of one browser context share their storage. In the first round only the colleague types,
  // and leaving asks nothing; in the second the other window types last, and leaving must ask.
  const otherWindow = phoneWith(await page.context().newPage())
  await otherWindow.open(address)
  await colleague.type('报告内容', '修好了烤箱')
  await leave()
  await expect.poll(colleague.title).toBe('首页')

  await colleague.openWithin(address)
  await colleague.type('报告内容', '修好了烤箱，换了灯')
  await otherWindow.type('报告内容', '清点了仓库')
  await leave()
  await colleague.sees('填写的内容还没有保存，确定要离开吗?')
  await colleague.tap('离开')
  await otherWindow.page.close()
})

test('a report that is begun again from the CRM keeps its draft, with the latest figures', async () => {
  const { reptDate } = reportPeriod('周报', currentDay())
  const text = top(colleague).getByPlaceholder('报告内容')
  // `openWithin` first leaves the report. It would fail if the app asked whether to do so.
  async function begin(crmSummary: string) {
    const query = new URLSearchParams({ teamId, reptType: '周报', reptDate, crm_detail: crmSummary })
    await colleague.openWithin(`/workrept/rept/edit?${query}`)
    return text.inputValue()
  }
  const template = await begin('跟进：1次')
  // The form is edited but ends as it started. Beginning again must then give the template,
  // without a second CRM part.
  for (const typed of ['修好了', template]) await text.fill(typed)
  expect(await begin('跟进：1次'), 'draft whose changes were undone').toBe(template)
  await text.fill('修好了烤箱')
  expect(await begin('跟进：1次')).toBe('修好了烤箱\nCRM：\n跟进：1次')
  await text.press('End')
  // Types with the keyboard behind the figures, since `fill` would replace the whole text.
  await text.pressSequentially('，都谈好了')
  expect(await begin('跟进：1次')).toBe('修好了烤箱\nCRM：\n跟进：1次，都谈好了')
  // Only the figures are exchanged, 1次 for 2次; the words typed before and after them stay.
  expect(await begin('跟进：2次')).toBe('修好了烤箱\nCRM：\n跟进：2次，都谈好了')
})

test('a table of 500 colleagues renders only visible rows, and its columns don’t move while scrolling', async () => {
  const { page } = colleague
  // Fetches the real reply and replaces only its columns and rows, so its other fields stay as the
  // server sent them. The table gets 2 + 20 = 22 columns.
  await page.route('**/workrept/report/getList', async (route) => {
    const response = await route.fetch()
    const reply = await response.json()
    const days = Array.from({ length: 20 }, (_, day) => String(day + 1))
    reply.obj.columnList = ['姓名', '合计', ...days]
    reply.obj.list = Array.from({ length: 500 }, (_, index) => ({
      姓名: `同事${index + 1}`,
      合计: '1',
      // The widest value is far below and not rendered at first. The column must have room for it from the start.
      1: index === 400 ? '1234567890' : '1',
    }))
    await route.fulfill({ response, json: reply })
  })
  await colleague.open(`/workrept/report/main?teamId=${teamId}`)
  await colleague.sees('同事1')
  const content = top(colleague).locator('main')
  const rows = top(colleague).getByRole('row')
  // The left edge of day 2, the column right after the one with the widest value. If day 1 grew
  // once that value is rendered, this edge would move.
  const right = async () =>
    (await top(colleague).getByRole('columnheader', { name: '2', exact: true }).boundingBox())!.x
  const before = await right()
  // Index 400 is 同事401, and 0.8 × 500 = 400 rows, so the second step renders the widest value. The
  // last step returns to the top, where the edge must still be the same.
  for (const [name, share] of [
    ['同事500', 1],
    ['同事401', 0.8],
    ['同事1', 0],
  ] as const) {
    await content.evaluate((main, share) => main.scrollTo(0, main.scrollHeight * share), share)
    await top(colleague).getByRole('row', { name, exact: false }).first().waitFor()
    expect(await rows.count()).toBeLessThan(60)
    expect(await right()).toBe(before)
  }

  // After scrolling down and to the right, each number is still below the heading with its day.
  await content.evaluate((main) => main.scrollTo(0, main.scrollHeight / 2))
  const number = rows.filter({ hasText: '同事250' }).getByRole('cell').last()
  await number.evaluate((cell) => cell.scrollIntoView({ block: 'center', inline: 'end' }))
  // This heading is `aria-hidden`, which `getByRole` passes over by default, so a selector finds
  // it.
  const day = top(colleague).locator('[aria-hidden] th').last()
  const boxOf = async (part: typeof day) => (await part.boundingBox())!
  await expect.poll(async () => (await boxOf(day)).x - (await boxOf(number)).x).toBe(0)
  // A top edge of 0 or less would mean that the heading had scrolled off the screen; the next
  // check puts it above the number.
  expect((await boxOf(day)).y).toBeGreaterThan(0)
  expect((await boxOf(day)).y).toBeLessThan((await boxOf(number)).y)
})
