/*
 * Plays an author and two readers of notices in one app and checks reminders, the editor and a
 * linked form. The phones keep their state from test to test, so several tests call leave before
 * they tap their way to the notices. Content gets into the editor through real keys, simulated
 * paste events and commands of the browser's debugging protocol, and is then compared with what
 * the published notice shows. Photos are plain rectangles that the tests tell apart by their
 * width.
 */
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { openSamples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let author: Phone
let readers: Phone[]
beforeAll(async () => {
  app = await startApp()
  // Promise.all keeps the order of the names, so the first person becomes the author and the other
  // two the readers.
  const people = ['赵立春', '孙芒种', '周白露']
  ;[author, ...readers] = (await Promise.all(people.map(phoneOf))) as [Phone, ...Phone[]]
})

/**
 * Pages with the class "under" can be in the document together with the current one; without this
 * filter their content would match too.
 */
const top = ({ page }: Phone) => page.locator('.page:not(.under)')

async function phoneOf(name: string) {
  const phone = await app.phone()
  await phone.signIn(name)
  return phone
}

const textOf = ({ page }: Phone) => page.getByLabel('图文内容')

/**
 * The width serves as the photo's identity: tests find it again as naturalWidth.
 */
const photoOf = (width: number) =>
  sharp({ create: { width, height: 600, channels: 3, background: '#b87' } })
    .jpeg()
    .toBuffer()

async function addPhoto(phone: Phone, width: number) {
  const photos = textOf(phone).locator('img')
  // If there are 2 photos, nth(2) exists once a third one has been added, wherever the caret has
  // put it.
  const before = await photos.count()
  // The click triggers this event, so waiting for it has to start earlier.
  const chooser = phone.page.waitForEvent('filechooser')
  await phone.page.getByLabel('图片').click()
  await (await chooser).setFiles({ name: 'a.jpg', mimeType: 'image/jpeg', buffer: await photoOf(width) })
  await photos.nth(before).waitFor()
}

/** Pastes a photo alone, like a screenshot, or with the words that it was copied with. Excel adds one to each table. */
async function paste(phone: Phone, words = '', html = `<p>${words}<img src="blob:null/1"></p>`) {
  // The bytes travel to the browser as a plain array of numbers, from which the page builds the
  // file again.
  const photo = { bytes: [...(await photoOf(320))], words, html }
  await textOf(phone).evaluate((text, { bytes, words, html }) => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([Uint8Array.from(bytes)], 'a.jpg', { type: 'image/jpeg' }))
    // Without words the clipboard holds nothing but the file, and the default HTML goes unused.
    if (words) {
      clipboardData.setData('text/plain', words)
      clipboardData.setData('text/html', html)
    }
    // A scripted paste event inserts nothing by itself. Whatever appears in the text comes from
    // the editor's own handling of it.
    text.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, photo)
}

test('only people who haven’t read a notice are reminded', async () => {
  await author.tap('小满通知')
  await author.page.getByLabel('新增').click()
  await author.type('主题', '国庆')
  await author.page.keyboard.press('Enter')
  const colleague = readers[0]!
  await colleague.tap('小满通知')
  // This notice shows that the list has loaded. Otherwise the count of zero below could come from
  // an empty page.
  await colleague.sees('周末排班')
  expect(await colleague.shown('国庆').count(), 'notices that Enter in the subject has published').toBe(0)
  await colleague.leave()
  await textOf(author).pressSequentially('三号到五号休息')
  await addPhoto(author, 900)
  // Reload, as if the phone had ended the app: the draft must still be there.
  await author.page.reload()
  await textOf(author).locator('img').waitFor()
  await author.tap('所有成员')
  for (const name of ['孙芒种', '周白露', '吴霜降']) await author.tap(name)
  await author.tap('确定(3)')
  await author.sees('3人')
  await author.tap('发布')
  await author.tap('小满通知')
  // The draft of the next notice must not open for editing this one.
  await author.page.getByLabel('新增').click()
  await author.type('主题', '元旦')
  await author.page.goBack()
  await author.tap('国庆')
  await author.tap('编辑')
  await author.type('主题', '国庆放假')
  await author.tap('发布')
  await author.sees('国庆放假')
  // The three chosen people count, the author doesn't.
  await author.sees('已读0人,未读3人')

  // Two of the three recipients open the notice, so 吴霜降 stays the one to remind.
  for (const reader of readers) {
    await reader.tap('小满通知')
    await reader.tap('国庆放假')
    await reader.sees('三号到五号休息')
    const picture = top(reader).locator('.rich-text img')
    // naturalWidth is 0 until the picture has loaded, hence the polling.
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(900)
    expect(await top(reader).innerText()).not.toMatch(/未读|编辑/)
  }

  // The author's page was opened before the readers came, so its label still has the old counts.
  // The list behind it must have the new ones.
  await author.tap('已读0人,未读3人')
  await expect.poll(() => top(author).locator('.name').allInnerTexts()).toEqual(['孙芒种', '周白露'])
  await author.tap('未读(1)')
  await author.sees('吴霜降')
  await author.tap('提醒所有未读人员')
  await author.tap('发表')
  // A reminder doesn't count as reading.
  await author.sees('未读(1)')
  const sent = await (await fetch(`${app.server.address}/outside`)).text()
  // [^] also matches line breaks, so the name and the reminder may be on different lines.
  expect(sent).toMatch(/吴霜降[^]*赵立春在“国庆放假”的评论中提到了你/)
  expect(sent).not.toMatch(/孙芒种、|周白露、/)

  await author.page.goBack()
  await author.tap('提醒查看')
  await author.tap('发表')
  await author.sees('国庆放假')
  const again = await (await fetch(`${app.server.address}/outside`)).text()
  // Splitting yields one part more than there are reminders: 3 parts mean 2, one from the list of
  // unread people and one from 提醒查看.
  expect(again.split('赵立春在“国庆放假”的评论中提到了你').length - 1, 'reminders of who hasn’t read').toBe(2)
})

test('readers see the words, photos, spaces and tables of a notice where its author put them', async () => {
  const { page, tap, type } = author
  const text = textOf(author)
  /** Each line's words, or its photo's width, and the height that it takes up. */
  const layout = (phone: Phone) =>
    top(phone)
      .locator('.rich-text')
      .evaluate((text) =>
        [...text.querySelectorAll('p, img')].map((line) => {
          const content = line instanceof HTMLImageElement ? line.naturalWidth : (line as HTMLElement).innerText
          // Spaces may be stored as non-breaking ones, and an empty line can read as a line break.
          // Both are evened out, so that an empty line becomes ''.
          return [String(content).replaceAll('\u00a0', ' ').trim(), line.clientHeight]
        }),
      )
  await author.leave()
  await tap('小满通知')
  await page.getByLabel('新增').click()
  await type('主题', '新烤箱')
  await text.click()
  await page.keyboard.type('到货')
  await addPhoto(author, 310)
  await paste(author)
  // Typing goes on without waiting for the pasted photo, which must still end up above these
  // words.
  await page.keyboard.type('温度    时间')
  await text.locator('img').nth(1).waitFor()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  const emptyLines = '<div><br></div><div dir="auto"><font size="2"><span><br></span></font></div>'
  // The clipboard also holds a photo of width 320, but as there are words, it must not be
  // inserted: the expected lines contain 320 once. Both kinds of empty line in the HTML must
  // survive between 试用 and 试吃.
  await paste(author, '试用', `<div>试用</div>${emptyLines}<div>试吃</div>`)
  await page.keyboard.press('Enter')
  await page.keyboard.type('30 * 40')
  // Pasting without any text, such as a copied PDF file, must not move the caret. The editor loses the focus for a moment.
  await text.dispatchEvent('paste')
  // Keys that are pressed before the focus is back would miss the editor.
  await page.waitForFunction(() => document.activeElement?.matches('.rich-text'))
  await page.keyboard.type(' * 50')
  await page.keyboard.press('Enter')
  await page.keyboard.type('https://meet.example/1')
  // Selects the whole address, so that the paste replaces it: just the one ending in 2 is expected
  // later.
  await page.keyboard.press('Shift+Home')
  await paste(author, 'https://meet.example/2')
  await page.keyboard.press('Enter')
  const keyboard = await page.context().newCDPSession(page)
  // Inserts the text in one go, without key events. The tab must stay, and the two line breaks
  // must give an empty line between 面粉 and 鸡蛋.
  await keyboard.send('Input.insertText', { text: '面粉\t3袋\n\n鸡蛋' })
  await page.keyboard.type('10盘')
  await page.keyboard.press('Enter')
  const phones = Array<string>(32).fill('13800138000')
  // The attribute is ProseMirror's, for rows that were copied from a table in the editor.
  await paste(author, '早班', '<table data-pm-slice="1 1 -2 []"><tr><td>早班</td><td>小满</td></tr></table>')
  await paste(author, phones.join('\t'), `<table><tr><td>${phones.join('</td><td>')}</td></tr></table>`)
  // After a table is pasted, the caret must be below it, so these words come after the last cell.
  await page.keyboard.type('电话')
  await text.getByText('小满').click()
  await page.keyboard.press('End')
  // A table of a single cell, pasted inside another cell, must add its words there instead of a
  // nested table.
  await paste(author, '芒种', '<table><tr><td>芒种</td></tr></table>')
  await page.keyboard.type('替')
  // Copies the cell's line 小满芒种替 and pastes it in front of 试吃. The next typed word shows that the
  // caret follows the pasted words, which gives 小满芒种替请试吃.
  await page.keyboard.press('Shift+Home')
  await page.keyboard.press('Control+c')
  await text.getByText('试吃').click()
  await page.keyboard.press('Home')
  await page.keyboard.press('Control+v')
  await page.keyboard.type('请')
  await tap('发布')
  await tap('小满通知')
  await tap('新烤箱')
  await tap('编辑')
  // From here on the saved notice is edited. Words that are typed or pasted after a click on a
  // photo must go below it and not replace it.
  await text.locator('img').first().click()
  await page.keyboard.type('正面')
  await text.locator('img').nth(1).click()
  await paste(author, '背面')
  await text.getByText('到货').click()
  // The caret is in 到货, so this photo must land between that line and the photo of width 310, with
  // 安装 below it.
  await addPhoto(author, 330)
  await page.keyboard.type('安装')
  // Measured in the editor before publishing; the reader's page must later match it in words and
  // heights.
  const written = await layout(author)
  const lines = ['到货', '330', '安装', '310', '正面', '320', '背面', '温度    时间', '', '试用', '', '']
  lines.push('小满芒种替请试吃', '30 * 40 * 50', 'https://meet.example/2', '面粉\t3袋', '', '鸡蛋10盘', '')
  lines.push('早班', '小满芒种替', ...phones, '电话')
  expect(written.map(([content]) => content)).toEqual(lines)
  await tap('发布')
  await author.sees('保存成功')

  const reader = readers[0]!
  await reader.leave()
  await reader.tap('小满通知')
  await reader.tap('新烤箱')
  await reader.sees('试用')
  await expect.poll(() => layout(reader)).toEqual(written)
  const heights = Object.fromEntries(written)
  // Equal heights mean that a number in a narrow column takes up one line, like 到货, and isn't
  // wrapped.
  expect(heights[phones[0]!], 'height of a number in a table of 32 columns').toBe(heights['到货'])
})

test('a text typed over a selection of several lines replaces just these lines, also for readers', async () => {
  const { page, tap, type } = author
  const text = textOf(author)
  const keyboard = await page.context().newCDPSession(page)
  const insert = (text: string) => keyboard.send('Input.insertText', { text })
  // Imitates an input method: the letters appear as a provisional text with the caret behind them,
  // then the final text replaces them.
  const compose = async (pinyin: string, text: string) => {
    const end = pinyin.length
    await keyboard.send('Input.imeSetComposition', { text: pinyin, selectionStart: end, selectionEnd: end })
    await insert(text)
  }
  const select = (from: string, to: string) =>
    text.evaluate(
      async (text, [from, to]) => {
        const line = (words: string) => [...text.querySelectorAll('p')].find((it) => it.textContent === words)!
        // Offset 1 puts both ends behind the first character. From 早班 to 晚班, the selection runs
        // from the first 班 up to and including 晚, so 早 and the second 班 remain.
        getSelection()!.setBaseAndExtent(line(from!).firstChild!, 1, line(to!).firstChild!, 1)
        // The editor notices the selection a moment later.
        await new Promise((noticed) => setTimeout(noticed, 100))
      },
      [from, to],
    )
  const table = '<table><tr><td>早班</td><td>小满</td></tr><tr><td>晚班</td><td>芒种</td></tr></table>'
  const selectAll = () => page.keyboard.press('Control+a')
  // In the second case 早 is followed by the typed 新排班, 小满 is emptied, 晚班 keeps 班, and 芒种 is
  // untouched. The last '' is the line below the table.
  const cases: [subject: string, html: string, select: () => Promise<void>, lines: string[]][] = [
    ['全部', table, selectAll, ['新排班']],
    ['单元格', table, () => select('早班', '晚班'), ['早新排班', '', '班', '芒种', '']],
    ['表格以后', `${table}<p>请准时</p>`, () => select('晚班', '请准时'), ['早班', '小满', '晚新排班', '', '准时']],
  ]
  for (const [subject, html, select, lines] of cases) {
    await author.leave()
    await tap('小满通知')
    // Each case runs once with plain insertion and once through an input method, as the two reach
    // the editor in different ways.
    for (const write of [() => insert('新排'), () => compose('xin', '新排')]) {
      await page.getByLabel('新增').click()
      await type('主题', subject)
      await text.click()
      await selectAll()
      await paste(author, '早班', html)
      await select()
      await write()
      // A second insertion shows that the caret stays right behind the first one.
      await insert('班')
      await tap('发布')
      await tap('小满通知')
      await tap(subject)
      const shown = top(author).locator('.rich-text p')
      await expect.poll(() => shown.allInnerTexts(), { message: subject }).toEqual(lines)
      await page.goBack()
    }
  }
})

test('Backspace below a table marks it; a letter keeps the table, another Backspace deletes it', async () => {
  const { page, tap } = author
  const text = textOf(author)
  await author.leave()
  await tap('小满通知')
  await page.getByLabel('新增').click()
  await text.click()
  await paste(author, '早班', '<table><tr><td>早班</td><td>小满</td></tr></table>')
  // The last paragraph is the empty line below the table.
  await text.locator('p').last().click()
  const keyboard = await page.context().newCDPSession(page)
  const pressHardware = () => page.keyboard.press('Backspace')
  /** On-screen keyboards send no key, only the command. */
  const pressOnScreen = async () => {
    const key = { windowsVirtualKeyCode: 229, key: 'Unidentified' }
    await keyboard.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: ['deleteBackward'] })
    await keyboard.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
  }
  const lines = () => text.locator('p').allInnerTexts()
  const marked = text.locator('.selectedCell')
  // The first press marks the table, and 班 then goes into the line below it. Of the next three
  // presses, one deletes 班, one marks the table again and one deletes it. Undoing restores the
  // table and the empty line, from which the second way of pressing starts.
  for (const press of [pressHardware, pressOnScreen]) {
    await press()
    await marked.waitFor()
    await page.keyboard.type('班')
    expect(await lines()).toEqual(['早班', '小满', '班'])
    expect(await marked.count()).toBe(0)
    await press()
    await press()
    await marked.waitFor()
    await press()
    expect(await text.locator('table').count()).toBe(0)
    await page.keyboard.press('Control+z')
    expect(await lines()).toEqual(['早班', '小满', '\n'])
  }
  await paste(author, '晚班', '<table><tr><td>早班</td></tr></table><ul><li>晚班</li></ul>')
  await text.getByText('晚班').click()
  await page.keyboard.press('Home')
  // The caret is at the start of a list right below a table, where the deletion must not cost the
  // list its words.
  await pressOnScreen()
  expect(await lines(), 'words of a list below a table').toContain('晚班')
})

test('a form linked from a notice is submitted with a photo, to the team that made the form', async () => {
  const { ask, teamOf, find } = await openSamples(author)
  const teamId = teamOf('notice')
  const form = await find('form', 'form/getList', 'formId', { formName: '设备报修' })
  // The notice belongs to one team and the linked form to another.
  const notice = { teamId, subject: '报修办法', linkFormId: form!.formId }
  const { noticeId } = (await ask('/notice/notice/create', notice)).obj

  const reader = readers[0]!
  await reader.open(`/notice/notice/info?${new URLSearchParams({ teamId, noticeId })}`)
  await reader.tap('去填写')
  const answer = (question: string) => top(reader).getByRole('group', { name: question, exact: true })
  for (const question of ['设备', '位置', '问题']) await answer(question).getByRole('textbox').fill('烤箱')
  // The notice was opened with its own team's id, so the link has to switch to the form's team.
  const openedWith = new URL(reader.page.url()).searchParams.get('teamId')
  expect(openedWith, 'the team that a linked form opens with').toBe(teamOf('form'))
  await reader.tap('马上')
  // The listener is in place before the taps that lead to the file chooser.
  reader.page.once('filechooser', (chooser) => chooser.setFiles('server/content/pictures/cash-1.png'))
  await answer('照片').getByRole('button').click()
  await reader.tap('拍照或相册')
  await answer('照片').locator('img').waitFor()
  await reader.tap('提交')
  await reader.sees('提交成功')
})
