import type { Font } from 'fontkit'
import { LineBreaker } from 'linebreak'
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { fitTable, cellPadding } from './columns'
import { createPause } from './slices'
import { nameOfNote, type Facts, type NoteWithColumnTitles, type PrintedPicture } from './printedNote'

let font: Font | undefined

/**
 * Opens the Chinese font, which takes longer than the rest of a document. Each PDF contains the letters that it needs,
 * because printers lack them.
 */
async function openFont() {
  const { create } = await import('fontkit')
  const fonts = createRequire(import.meta.url).resolve('@embedpdf/fonts-sc')
  return create(await readFile(join(fonts, '../../fonts/NotoSansHans-Regular.otf'))) as Font
}

const margin = 36
const textSize = 10

/** The document as a PDF on A4 paper. A long one takes seconds. */
export async function notePdf(note: NoteWithColumnTitles) {
  const { default: PDFDocument } = await import('pdfkit')
  const columns = fitTable(note)
  const paper = new PDFDocument({
    size: 'A4',
    layout: columns.isSideways ? 'landscape' : 'portrait',
    margin,
    info: { Title: nameOfNote(note) },
    bufferPages: true,
  })
  const content = buffer(paper)
  const pause = createPause()
  font ??= await openFont()
  paper.font(font as never)

  paper.fontSize(textSize).text(printable(note.teamName), { align: 'center' })
  paper.fontSize(16).text(printable(note.title), { align: 'center' }).moveDown(0.5)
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

/** Names the document on all pages but the first, so that loose sheets can be told apart. */
function numberPages(paper: PDFKit.PDFDocument, { title, head }: NoteWithColumnTitles) {
  const [number = []] = Object.entries(head)
  const { count } = paper.bufferedPageRange()
  for (let page = 1; page < count; page++) {
    paper.switchToPage(page)
    const shown = `${title}　${number.join('：')}　第${page + 1}页，共${count}页`
    paper.fontSize(8).text(printable(shown), margin, margin / 2, { lineBreak: false })
  }
}

/**
 * Allows line breaks after every ten letters of a text that has none, such as "々々々…". Otherwise, pdfkit, which looks
 * for line breaks with the same `LineBreaker`, would need seconds to fit a long one into lines.
 */
const breakable = (text: string) =>
  Array.from(new LineBreaker(text), ({ substring }) =>
    substring.length < 100 ? substring : substring.replace(/.{10}/gu, '$&\u200b'),
  ).join('')

/** An emoji with the signs that belong to it, such as its skin tone or the other members of a family. */
const emoji =
  /(?:\p{Emoji}|\p{Regional_Indicator}|\u20e3)(?:[\ufe0f\p{Emoji_Modifier}\u{e0020}-\u{e007f}]|\u200d\p{Emoji})*/gu

/**
 * Leaves out emoji that the font lacks, which would become crossed boxes. If the font has only the first sign of an
 * emoji, this stays: "1️⃣" becomes "1".
 */
const withoutMissingEmoji = (text: string) =>
  text.replace(emoji, (found) => {
    const first = found.codePointAt(0)!
    return font!.hasGlyphForCodePoint(first) ? String.fromCodePoint(first) : ''
  })

const printable = (text: string) => breakable(withoutMissingEmoji(text))

type Pause = ReturnType<typeof createPause>

async function drawFacts(paper: PDFKit.PDFDocument, facts: Facts, pause: Pause) {
  for (const [label, value] of Object.entries(facts)) {
    paper.text(printable(`${label}：${value}`), margin)
    await pause()
  }
  paper.moveDown(0.5)
}

/** Space between the parts of a long picture. */
const partGap = 12

/** Draws the parts of a long picture side by side, three in a row. */
function drawPicture(paper: PDFKit.PDFDocument, { caption, parts, height }: PrintedPicture) {
  const bottom = paper.page.height - margin
  const columns = parts.length > 1 ? 3 : 1
  const width = (paper.page.width - 2 * margin + partGap) / columns - partGap
  if (paper.y + height + 2 * paper.currentLineHeight(true) > bottom) paper.addPage()
  paper.text(printable(caption), margin)
  let top = paper.y
  for (const [index, part] of parts.entries()) {
    const column = index % columns
    if (index && !column) {
      paper.y += partGap
      if (paper.y + height > bottom) paper.addPage()
      top = paper.y
    }
    paper.y = top
    // Only an image without a top of its own moves `paper.y` below itself.
    paper.image(part, margin + column * (width + partGap), undefined, { fit: [width, height] })
  }
  paper.moveDown(0.5)
}

function halve(text: string) {
  const letters = [...text]
  const middle = letters.length / 2
  return [letters.slice(0, middle).join(''), letters.slice(middle).join('')]
}

/** Draws each cell itself, because pdfkit's own tables cut off text that fills its cell. */
async function drawTable(
  paper: PDFKit.PDFDocument,
  { titles, lines, numbers }: NoteWithColumnTitles,
  columns: ReturnType<typeof fitTable>,
  pause: Pause,
) {
  if (!lines.length) return
  const widths = columns.widths.map((part) => part * (paper.page.width - 2 * margin))
  const shownTitles = titles.map(printable)
  const size = textSize * columns.scale
  const space = cellPadding * size
  // Cells can't continue on the next page: a text that is too high for one row goes on in another.
  const highestRow = (paper.page.height - 2 * margin) / 2
  // A longer text hardly ever fits into one row, and measuring it would hold up other calls.
  const mostMeasured = 5000

  async function drawRow(texts: readonly string[]) {
    const options = texts.map((_text, index) => ({
      width: widths[index]! - 2 * space,
      align: numbers.includes(titles[index]!) ? ('right' as const) : ('left' as const),
    }))
    const heights: number[] = []
    for (const [index, text] of texts.entries()) {
      heights.push(text.length > mostMeasured ? Infinity : paper.heightOfString(text || ' ', options[index]))
      await pause()
    }
    const height = Math.max(...heights)
    if (height > highestRow) {
      const halves = texts.map((text, index) => (heights[index]! > highestRow ? halve(text) : [text, '']))
      for (const half of [0, 1]) await drawRow(halves.map((texts) => texts[half]!))
      return
    }
    if (paper.y + height + 2 * space > paper.page.height - margin) {
      paper.addPage()
      await drawRow(shownTitles)
    }
    const top = paper.y
    let left = margin
    for (const [index, text] of texts.entries()) {
      paper
        .lineWidth(0.5)
        .rect(left, top, widths[index]!, height + 2 * space)
        .stroke()
      paper.text(text, left + space, top + space, options[index])
      await pause()
      left += widths[index]!
    }
    paper.y = top + height + 2 * space
  }

  paper.fontSize(size)
  await drawRow(shownTitles)
  for (const line of lines) await drawRow(titles.map((title) => printable(line[title] ?? '')))
  paper.fontSize(textSize).moveDown(0.5)
}
