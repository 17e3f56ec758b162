import * as fields from '../calls/fields'
import { notePage } from './page'
import { notePdf } from './pdf'

/** A document as it stands on paper, whatever its kind. What is empty is left out, a column of nothing too. */
export interface PrintedNote {
  teamName: string
  title: string
  /** Facts above the table, by their labels. The first is the document's number, which further pages repeat. */
  head: Facts
  /** Rows of the table, each value under the title of its column. */
  lines: readonly Facts[]
  /** Columns that are aligned on the right. */
  numbers: readonly string[]
  /** What stands below the lines, such as totals. */
  foot: Facts
  /** What stands at the end. */
  pictures?: readonly PrintedPicture[]
}
export type Facts = Readonly<Record<string, string>>

export interface PrintedPicture {
  label: string
  /** As JPEG. */
  content: Buffer
  /** The most that it takes on paper, in points. */
  height: number
}

/** Phones name their platform when they show the document on their screen, where not all can show a PDF. */
export const printFields = { platform: fields.text('平台') }

export async function printedNote(note: PrintedNote, { platform }: { platform: string }) {
  const titles = Object.keys(note.lines[0] ?? {}).filter((title) => note.lines.some((line) => line[title]))
  const filled = { ...note, head: withoutEmpty(note.head), foot: withoutEmpty(note.foot), titles }
  return platform
    ? respond(String(notePage(filled)), {
        'content-type': 'text/html; charset=utf-8',
        'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; img-src data:",
      })
    : respond(await notePdf(filled), { 'content-type': 'application/pdf' })
}

export type FilledNote = PrintedNote & { titles: readonly string[] }

const withoutEmpty = (facts: Facts) => Object.fromEntries(Object.entries(facts).filter(([, value]) => value))

const respond = (content: BodyInit, headers: Record<string, string>) =>
  new Response(content, { headers: { ...headers, 'cache-control': 'no-store' } })
