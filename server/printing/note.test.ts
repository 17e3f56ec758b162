/*
 * Tests printed notes in two ways. Some tests go through the server: they create a note, sign its
 * address and open the link without a session. The others call `notePdf` directly, while spies on
 * pdfkit's prototype record what is measured and drawn. All tests share one server and one user,
 * so the clock and the spies are reset after each.
 */
import PDFDocument from 'pdfkit'
import { afterEach, expect, test, vi } from 'vitest'
import { openTestServer, teamIdOfProduct } from '../testing/server'
import { notePdf } from './pdf'

const testServer = await openTestServer()
const lin = await testServer.signIn('lin')
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Opens an address without a session, as the iframe in the phone app does. */
const open = (address: string) => testServer.server.request(address, { headers: { accept: 'text/html' } })

/** Creates a stock note for 3 pieces at 0.075 each. Returns the address that prints it. */
async function writeNote(projectId: string, remark = '') {
  const teamId = await teamIdOfProduct(lin, projectId)
  const { prodId } = (await lin(`/${projectId}/prod/create`, { teamId, prodName: '<b>螺丝</b>', unit: '盒' })).obj
  const itemList = [{ prodId, qty: '3', price: '0.075' }]
  const { inId } = (await lin(`/${projectId}/stockin/create`, { teamId, itemList, remark })).obj
  return { teamId, inId, address: `/${projectId}/stockin/printNote?inId=${inId}&teamId=${teamId}&type=pdf` }
}
const sign = async (address: string) => (await lin('/common/signLink', { address })).obj as string

test('a signed link shows one document for ten minutes, if its signer may read it', async () => {
  const { address } = await writeNote('vip')
  const other = await writeNote('vip')
  // With a platform the answer is HTML, whose text can be searched.
  const onScreen = `${address}&platform=android`
  const signed = await sign(onScreen)
  const shown = await (await open(signed)).text()
  expect(shown).toContain('&lt;b&gt;螺丝&lt;/b&gt;')
  // 3 × 0.075 is 0.225, shown as 0.23, while the price keeps its three decimals.
  expect(shown).toMatch(/>0\.075<.*>0\.23</s)

  const stranger = await testServer.signIn('new')
  const ofStranger = (await stranger('/common/signLink', { address: onScreen })).obj
  // None of these may show a note: an address without a signature, a signed link whose id was
  // changed, and a link signed by a stranger. The other note has the same product name, so it
  // would be noticed too.
  for (const refused of [onScreen, signed.replace(/inId=\d+/, `inId=${other.inId}`), ofStranger]) {
    expect(await (await open(refused)).text()).not.toContain('螺丝')
  }
  // One minute past the limit. Only `Date` is faked, so real timers go on running.
  vi.useFakeTimers({ now: Date.now() + 11 * 60_000, toFake: ['Date'] })
  expect(await (await open(signed)).text()).toContain('链接已失效')
})

test('a note is printed as a PDF, and shows prices only if the team’s settings allow it', async () => {
  const { address, teamId } = await writeNote('stock', '加急\n'.repeat(200))
  const pdf = await open(await sign(address))
  expect(pdf.headers.get('content-type')).toBe('application/pdf')
  expect(await pdf.text()).toMatch(/^%PDF/)

  // Looks for the price in HTML, because pdfkit compresses the text of a PDF. Each call signs and
  // opens the address anew, after the setting has changed.
  const showsPrice = async () => (await (await open(await sign(`${address}&platform=ios`))).text()).includes('0.075')
  await lin('/stock/team/setEnablePrice', { teamId })
  expect(await showsPrice()).toBe(true)
  await lin('/stock/team/setUnEnablePrice', { teamId })
  expect(await showsPrice()).toBe(false)
})

test('a PDF leaves out emoji that its font lacks, but no other signs', async () => {
  const texts = vi.spyOn(PDFDocument.prototype as PDFKit.PDFDocument, 'text')
  await notePdf({
    teamName: '花店🌸',
    title: '出库',
    head: { 客户: '👨‍👩‍👧李家👍🏽🇨🇳', 备注: '1️⃣ #2 ©™ 🧔‍♂️ ♂ 𠮷野家' },
    titles: ['🍎', '品名'],
    lines: [{ '🍎': '红', 品名: '苹果🍎' }],
    numbers: [],
    foot: {},
  })
  const printed = texts.mock.calls.map(([text]) => text)
  // The column '🍎' prints an empty title but keeps its cell '红', because cells are looked up by
  // the unchanged title. The two spaces after '™' stood on either side of the removed emoji.
  expect(printed).toEqual(['花店', '出库', '客户：李家', '备注：1 #2 ©™  ♂ 𠮷野家', '', '品名', '红', '苹果'])
})

test('long texts without line breaks are quickly fitted into the lines of a narrow column', async () => {
  const measured = vi.spyOn(PDFDocument.prototype as PDFKit.PDFDocument, 'widthOfString')
  const titles = [...'甲乙丙丁戊己庚辛']
  const others = Object.fromEntries(titles.map((title) => [title, '中'.repeat(50)]))
  for (const unit of ['々', '！ ']) {
    measured.mockClear()
    // Both texts have 4000 letters. Even with the breaks that `breakable` adds, they stay below
    // the 5000 from which `drawTable` halves a text without measuring it.
    const lines = [{ ...others, 甲: unit.repeat(4000 / unit.length) }]
    await notePdf({ teamName: '诊所', title: '采购', head: {}, titles, lines, numbers: [], foot: {} })
    // Counts measured letters instead of seconds, so that the result doesn't depend on the
    // machine's speed.
    const letters = measured.mock.calls.reduce((sum, [text]) => sum + text.length, 0)
    expect(letters, unit).toBeLessThan(200_000)
  }
})

// The three counts reach different branches of `fitTable`. Three columns need a width of 20.3 and
// fit in portrait format, which has 52. Ten need 70.7: 52 / 70.7 is 0.74, less than 0.8, so the
// paper is turned and the text keeps its size. Sixteen need 113.9, so even in landscape format the
// text shrinks to 77 / 113.9, about 0.68.
test.each([3, 10, 16])(
  'a table of %i columns fits on its paper, and each further page names the document',
  async (count) => {
    const amounts = Array.from({ length: count - 1 }, (_, index) => `金额${index}`)
    const titles = ['用品名称', ...amounts]
    const line = Object.fromEntries(titles.map((title) => [title, '1,234,567.89']))
    const cells = vi.spyOn(PDFDocument.prototype as PDFKit.PDFDocument, 'rect')
    const texts = vi.spyOn(PDFDocument.prototype as PDFKit.PDFDocument, 'text')
    await notePdf({
      teamName: '诊所',
      title: '采购',
      head: { 编号: '1203', 主题: '十二月' },
      titles,
      lines: [{ ...line, 用品名称: '请送到二楼仓库。'.repeat(300) }, ...Array(50).fill(line)],
      numbers: amounts,
      foot: {},
    })
    // The spy keeps the `this` of each call, which is the document. Its pages all have the same
    // size, so any of them will do.
    const paper = (cells.mock.contexts[0] as PDFKit.PDFDocument).page
    for (const [left, top, width, height] of cells.mock.calls) {
      expect(width).toBeGreaterThan(25)
      // The margin is 36, which leaves one point for rounding.
      expect(left + width).toBeLessThan(paper.width - 35)
      expect(top + height).toBeLessThan(paper.height - 35)
    }
    // The first page has no such line, so there is one fewer than there are pages.
    const pages = texts.mock.calls.map(([text]) => text).filter((text) => text.includes('编号：1203　第'))
    expect(pages.length).toBeGreaterThan(2)
    expect(pages.at(-1)).toContain(`第${pages.length + 1}页，共${pages.length + 1}页`)
  },
)
