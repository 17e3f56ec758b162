import * as fields from '../calls/fields'
import { notePage } from './page'
import { notePdf } from './pdf'

/** A document for printing. Facts and columns without any values are left out. */
export interface PrintedNote {
  teamName: string
  title: string
  /** Facts above the table, by their labels. The first is the document's number, which further pages repeat. */
  head: Facts
  /** Rows of the table, each value under the title of its column. */
  lines: readonly Facts[]
  /** Columns that are aligned on the right. */
  numbers: readonly string[]
  /** Facts below the table, such as totals. */
  foot: Facts
  /** Pictures at the end of the document. */
  pictures?: readonly PrintedPicture[]
}
export type Facts = Readonly<Record<string, string>>

export interface PrintedPicture {
  /** Line above the picture. */
  caption: string
  /** The picture as a JPEG file, or the parts of a long picture, from top to bottom. None if only the caption is printed. */
  parts: readonly Buffer[]
  /** Greatest height of each part on paper, in points. */
  height: number
}

/** Phones send their platform to get HTML instead of a PDF, which not all of them can show. */
export const printFields = { platform: fields.text('平台') }

export async function noteResponse(note: PrintedNote, { platform }: { platform: string }) {
  const titles = Object.keys(note.lines[0] ?? {}).filter((title) => note.lines.some((line) => line[title]))
  const filled = { ...note, head: withoutEmpty(note.head), foot: withoutEmpty(note.foot), titles }
  return platform
    ? respond(String(notePage(filled)), {
        'content-type': 'text/html; charset=utf-8',
        'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; img-src data:",
      })
    : respond(await notePdf(filled), { 'content-type': 'application/pdf' })
}

export type NoteWithColumnTitles = PrintedNote & { titles: readonly string[] }

const withoutEmpty = (facts: Facts) => Object.fromEntries(Object.entries(facts).filter(([, value]) => value))

const respond = (content: BodyInit, headers: Record<string, string>) =>
  new Response(content, { headers: { ...headers, 'cache-control': 'no-store' } })
