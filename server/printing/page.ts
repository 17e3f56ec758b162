/*
 * Builds a complete HTML document from a note, with its styles and pictures inside, so that it
 * loads nothing else. `html` escapes the values put into it, and only the styles pass through
 * `raw`. `fitTable` supplies column widths for paper, while on screens the browser chooses them.
 */
import { html, raw } from 'hono/html'
import { fitTable } from './columns'
import { nameOfNote, type Facts, type NoteWithColumnTitles } from './printedNote'

/** The document as HTML, for screens and for paper of any width. */
export const notePage = (note: NoteWithColumnTitles) => {
  const { teamName, title, head, titles, lines, numbers, foot, pictures = [] } = note
  // The stylesheet also selects cells by this attribute: `td[align=right]` keeps numbers on one
  // line.
  const align = (column: string) => (numbers.includes(column) ? 'right' : 'left')
  // What goes through `raw` isn't escaped. `fitted` therefore puts only numbers and fixed words
  // into the styles, and refers to columns by position instead of title.
  return html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width" />
      <title>${nameOfNote(note)}</title>
      <style>
        ${raw(style + fitted(note))}
      </style>
      <header>
        ${teamName}
        <h1>${title}</h1>
      </header>
      ${list(head)}
      <table>
        <thead>
          <tr>
            ${titles.map((column) => html`<th align="${align(column)}">${column}</th>`)}
          </tr>
        </thead>
        <tbody>
          ${lines.map(
            (line) =>
              html`<tr>
                ${titles.map((column) => html`<td align="${align(column)}">${line[column]}</td>`)}
              </tr>`,
          )}
        </tbody>
      </table>
      ${list(foot)}
      ${pictures.map(
        ({ caption, parts, height }) =>
          html`<figure class="${parts.length > 1 ? 'long' : ''}">
            <figcaption>${caption}</figcaption>
            ${parts.map(
              (part) =>
                html`<img
                  src="data:image/jpeg;base64,${part.toString('base64')}"
                  alt=""
                  style="max-height: ${height}pt"
                /> `,
            )}
          </figure>`,
      )}
    </html>`
}

/**
 * Each label shares a `div` with its value, so the two stay together when the facts wrap onto a
 * new row.
 */
const list = (facts: Facts) =>
  html`<dl>
    ${Object.entries(facts).map(
      ([label, value]) =>
        html`<div>
          <dt>${label}：</dt>
          <dd>${value}</dd>
        </div>`,
    )}
  </dl>`

/**
 * Styles that fit a wide table on paper, where nobody can scroll. Its text is a little smaller than in the PDF, because
 * each browser has other fonts.
 */
function fitted(note: NoteWithColumnTitles) {
  const { isSideways, scale, widths } = fitTable(note)
  // In portrait format at full size, the general styles are enough.
  if (scale === 1 && !isSideways) return ''
  // CSS counts children from 1. Widths on the header cells suffice, because a table with fixed
  // layout takes its columns from the first row: a part of 0.25 in the first column becomes
  // `th:nth-child(1) { width: 25% }`.
  const columns = widths.map((part, index) => `th:nth-child(${index + 1}) { width: ${part * 100}% }`)
  return `
@page { size: ${isSideways ? 'landscape' : 'auto'} }
@media print {
table { table-layout: fixed; font-size: ${scale * 0.9}em }
th { white-space: normal }
${columns.join('\n')}
}`
}

/**
 * The side padding of 0.4em equals `cellPadding`, with which `fitTable` calculates, so change both
 * together. `.long` allows page breaks within a picture of several parts, which may be higher than
 * a page.
 */
const style = `
@page { margin: 8mm }
body { margin: 0 auto; max-width: 190mm; padding: 16px; color: #000; font: 14px/1.5 system-ui, sans-serif }
header { text-align: center }
h1 { margin: 0 0 12px; font-size: 20px }
dl { display: flex; flex-wrap: wrap; gap: 4px 24px; margin: 8px 0 }
dl div { display: flex }
dt { flex: none }
dd { margin: 0; white-space: pre-wrap; overflow-wrap: anywhere }
table { width: 100%; border-collapse: collapse }
th, td { border: 1px solid #000; padding: 0.3em 0.4em; vertical-align: top; overflow-wrap: anywhere }
th { white-space: nowrap }
td { white-space: pre-line }
td[align=right] { white-space: nowrap; font-variant-numeric: tabular-nums }
tr, figure { break-inside: avoid }
figure { margin: 8px 0 }
.long { break-inside: auto }
figcaption { break-after: avoid; overflow-wrap: anywhere }
img { max-width: 100%; margin-bottom: 4px; vertical-align: top }
@media print { body { max-width: none; padding: 0 1px } }
`
