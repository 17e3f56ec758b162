/*
 * Chooses which columns and facts of a note are worth printing, then passes the result to
 * `notePage` for HTML or to `notePdf` for a PDF.
 */
import * as fields from '../calls/fields'
import { notePage } from './page'
import { notePdf } from './pdf'
import type { Facts, PrintedNote } from './printedNote'

/** Phones send their platform to get HTML instead of a PDF, which not all of them can show. */
export const printFields = { platform: fields.text('平台') }

export async function noteResponse(note: PrintedNote, { platform }: { platform: string }) {
  // Takes the titles from the first line alone, so a key that only later lines have is not
  // printed. A column stays if at least one line has text in it, and '0' counts as text.
  const titles = Object.keys(note.lines[0] ?? {}).filter((title) => note.lines.some((line) => line[title]))
  const filled = { ...note, head: withoutEmpty(note.head), foot: withoutEmpty(note.foot), titles }
  return platform
    ? respond(String(notePage(filled)), {
        'content-type': 'text/html; charset=utf-8',
        'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; img-src data:",
      })
    : respond(await notePdf(filled), { 'content-type': 'application/pdf' })
}

const withoutEmpty = (facts: Facts) => Object.fromEntries(Object.entries(facts).filter(([, value]) => value))

const respond = (content: BodyInit, headers: Record<string, string>) =>
  new Response(content, { headers: { ...headers, 'cache-control': 'no-store' } })
