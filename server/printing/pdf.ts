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
const textSize = 10
/** Width between the margins of upright A4 paper. */
const uprightRoom = 595 - 2 * margin
/** Tables that would be written smaller than this on upright paper get it sideways. */
const smallestScale = 0.8

/** The note on A4 paper. A long one takes seconds. */
export async function notePdf(note: FilledNote) {
  const { default: PDFDocument } = await import('pdfkit')
  const paper = new PDFDocument({
    size: 'A4',
    margin,
    info: { Title: note.title },
    autoFirstPage: false,
    bufferPages: true,
  })
  const content = buffer(paper)
  const pause = inSlices()
  paper.font((await (font ??= openFont())) as never).fontSize(textSize)

  const columns = await measureColumns(paper, note, pause)
  if (uprightRoom / leastWidth(columns) < smallestScale) paper.options.layout = 'landscape'
  paper.addPage()
  paper.text(note.teamName, { align: 'center' })
  paper.fontSize(16).text(note.title, { align: 'center' }).moveDown(0.5)
  paper.fontSize(textSize)
  await drawFacts(paper, note.head, pause)
  await drawTable(paper, note, columns, pause)
  await drawFacts(paper, note.foot, pause)
  for (const picture of note.pictures ?? []) {
    drawPicture(paper, picture)
    await pause()
  }
  numberPages(paper, note)
  paper.end()
  return new Uint8Array(await content)
}

/** Further pages name their document: nobody could tell whose loose sheets they are. */
function numberPages(paper: PDFKit.PDFDocument, { title, head }: FilledNote) {
  const [number = []] = Object.entries(head)
  const { count } = paper.bufferedPageRange()
  for (let page = 1; page < count; page++) {
    paper.switchToPage(page)
    const shown = `${title}　${number.join('：')}　第${page + 1}页，共${count}页`
    paper.fontSize(8).text(shown, margin, margin / 2, { lineBreak: false })
  }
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

interface Column {
  /** Width that the column needs in text of the usual size. */
  least: number
  /** Share of the width that is left, in proportion to the other columns' shares. */
  share: number
}

/** Texts wider than this can be broken into several lines. */
const unbroken = { title: 4 * textSize, text: 5 * textSize, number: 12 * textSize }

/** Numbers need a whole line each. Texts share the width that is left. */
async function measureColumns(paper: PDFKit.PDFDocument, { titles, lines, numbers }: FilledNote, pause: Pause) {
  const columns: Column[] = []
  for (const title of titles) {
    let longest = 0
    for (const line of lines) {
      // 200 letters fill any line: measuring all of a long text would only take time.
      for (const text of (line[title] ?? '').slice(0, 200).split('\n')) {
        longest = Math.max(longest, Math.min(paper.widthOfString(text), uprightRoom))
      }
      await pause()
    }
    const isNumber = numbers.includes(title)
    const least = Math.max(
      Math.min(paper.widthOfString(title), unbroken.title),
      Math.min(longest, isNumber ? unbroken.number : unbroken.text),
    )
    columns.push({ least: least + 1 + 2 * padding, share: isNumber ? 0 : longest })
  }
  return columns
}

const leastWidth = (columns: readonly Column[]) => columns.reduce((sum, { least }) => sum + least, 0)

function halve(text: string) {
  const letters = [...text]
  const middle = letters.length / 2
  return [letters.slice(0, middle).join(''), letters.slice(middle).join('')]
}

/** Drawn by hand: the package's own tables cut off text that fills its cell. */
async function drawTable(
  paper: PDFKit.PDFDocument,
  { titles, lines, numbers }: FilledNote,
  columns: readonly Column[],
  pause: Pause,
) {
  if (!lines.length) return
  const room = paper.page.width - 2 * margin
  const scale = Math.min(1, room / leastWidth(columns))
  const shares = columns.reduce((sum, { share }) => sum + share, 0) || 1
  const spare = room - leastWidth(columns) * scale
  const widths = columns.map(({ least, share }) => least * scale + (spare * share) / shares)
  const space = padding * scale
  // Cells can't continue on the next page. Texts too long for one row go on in the next.
  const highestRow = (paper.page.height - 2 * margin) / 2

  async function drawRow(texts: readonly string[]) {
    const options = texts.map((_text, place) => ({
      width: widths[place]! - 2 * space,
      align: numbers.includes(titles[place]!) ? ('right' as const) : ('left' as const),
    }))
    const heights: number[] = []
    for (const [place, text] of texts.entries()) {
      heights.push(paper.heightOfString(text || ' ', options[place]))
      await pause()
    }
    const height = Math.max(...heights)
    if (height > highestRow) {
      const halves = texts.map((text, place) => (heights[place]! > highestRow ? halve(text) : [text, '']))
      for (const half of [0, 1]) await drawRow(halves.map((texts) => texts[half]!))
      return
    }
    if (paper.y + height + 2 * space > paper.page.height - margin) {
      paper.addPage()
      await drawRow(titles)
    }
    const top = paper.y
    let left = margin
    for (const [place, text] of texts.entries()) {
      paper
        .lineWidth(0.5)
        .rect(left, top, widths[place]!, height + 2 * space)
        .stroke()
      paper.text(text, left + space, top + space, options[place])
      await pause()
      left += widths[place]!
    }
    paper.y = top + height + 2 * space
  }

  paper.fontSize(textSize * scale)
  await drawRow(titles)
  for (const line of lines) await drawRow(titles.map((title) => breakable(line[title] ?? '')))
  paper.fontSize(textSize).moveDown(0.5)
}
