import type { Font } from 'fontkit'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { inSlices } from './slices'
import type { Facts, FilledNote, PrintedPicture } from './note'

let font: Promise<Font> | undefined

/** Reading the font takes longer than the rest. Printers don't have it: each note brings the letters that it needs. */
async function openFont() {
  const { create } = await import('fontkit')
  const fonts = createRequire(import.meta.url).resolve('@embedpdf/fonts-sc')
  return create(await readFile(join(fonts, '../../fonts/NotoSansHans-Regular.otf'))) as Font
}

const margin = 36
const padding = 4
const widestNumber = 100

/** The note on A4 paper. A long one takes seconds. */
export async function notePdf(note: FilledNote) {
  const { default: PDFDocument } = await import('pdfkit')
  const paper = new PDFDocument({ size: 'A4', margin, info: { Title: note.title } })
  const content = buffer(paper)
  const pause = inSlices()
  paper.font((await (font ??= openFont())) as never)

  paper.fontSize(10).text(note.teamName, { align: 'center' })
  paper.fontSize(16).text(note.title, { align: 'center' }).moveDown(0.5)
  paper.fontSize(10)
  await drawFacts(paper, note.head, pause)
  await drawTable(paper, note, pause)
  await drawFacts(paper, note.foot, pause)
  for (const picture of note.pictures ?? []) {
    drawPicture(paper, picture)
    await pause()
  }
  paper.end()
  return new Uint8Array(await content)
}

/**
 * The package measures the rest of a word anew for each line that it fills, which takes seconds where somebody has
 * written without blanks. Such texts may end their lines after every ten letters.
 */
const breakable = (text: string) =>
  text.replace(/(?:(?!\p{sc=Han}{2})[^ \n]){100,}/gu, (word) => word.replace(/.{10}/gu, '$&\u200b'))

type Pause = ReturnType<typeof inSlices>

async function drawFacts(paper: PDFKit.PDFDocument, facts: Facts, pause: Pause) {
  for (const [label, value] of Object.entries(facts)) {
    paper.text(breakable(`${label}：${value}`), margin)
    await pause()
  }
  paper.moveDown(0.5)
}

function drawPicture(paper: PDFKit.PDFDocument, { label, content, height }: PrintedPicture) {
  const withLabel = height + 2 * paper.currentLineHeight(true)
  if (paper.y + withLabel > paper.page.height - margin) paper.addPage()
  paper.text(`${label}：`, margin)
  paper.image(content, { fit: [paper.page.width - 2 * margin, height] }).moveDown(0.5)
}

/** Drawn by hand: the package's own tables cut off text that fills its cell. */
async function drawTable(paper: PDFKit.PDFDocument, { titles, lines, numbers }: FilledNote, pause: Pause) {
  const textsOf = (line: Facts) => titles.map((title) => breakable(line[title] ?? ''))
  const widths = widthsOf(paper, titles, lines, numbers)

  async function drawRow(texts: readonly string[]) {
    const options = texts.map((_text, place) => ({
      width: widths[place]! - 2 * padding,
      align: numbers.includes(titles[place]!) ? ('right' as const) : ('left' as const),
    }))
    let height = 0
    for (const [place, text] of texts.entries()) {
      height = Math.max(height, paper.heightOfString(text || ' ', options[place]))
      await pause()
    }
    if (paper.y + height + 2 * padding > paper.page.height - margin) {
      paper.addPage()
      await drawRow(titles)
    }
    const top = paper.y
    let left = margin
    for (const [place, text] of texts.entries()) {
      paper.rect(left, top, widths[place]!, height + 2 * padding).stroke()
      paper.text(text, left + padding, top + padding, options[place])
      await pause()
      left += widths[place]!
    }
    paper.y = top + height + 2 * padding
  }

  if (!lines.length) return
  paper.lineWidth(0.5)
  await drawRow(titles)
  for (const line of lines) await drawRow(textsOf(line))
  paper.moveDown(0.5)
}

/** Numbers get what they need; texts share the rest. */
function widthsOf(
  paper: PDFKit.PDFDocument,
  titles: readonly string[],
  lines: readonly Facts[],
  numbers: readonly string[],
) {
  const needed = titles.map((title) => {
    if (!numbers.includes(title)) return 0
    const widths = [title, ...lines.map((line) => line[title] ?? '')].map((text) => paper.widthOfString(text))
    return Math.min(Math.max(...widths) + 1, widestNumber) + 2 * padding
  })
  const rest = paper.page.width - 2 * margin - needed.reduce((sum, width) => sum + width, 0)
  return needed.map((width) => width || rest / needed.filter((other) => !other).length)
}
