import { bare } from './names'
import { matches, patterns } from './payWords'
import { includesAmount, type FilledCell, type Row } from './sheetCells'

/** Whether a row has the titles of a table. Below another table, it needs more known titles than at the top. */
export function isTitleRow(rows: Row[], index: number, isBelowTable = false) {
  const cells = rows[index]!.filter((cell) => !!cell)
  if (cells.length < 2 || cells.some(isPerson)) return false
  // 姓名 is a title even beside days such as "1 | 2 | 3". But 员工 isn't in "张伟 | 员工 | 5000".
  if (cells.some((cell) => matches(cell, patterns.names))) return true
  if (includesAmount(cells)) return false
  const isKnown = (cell: FilledCell) =>
    matches(cell, patterns.numbers) && rows.slice(index + 1, index + 6).some((row) => row[cell.column]?.isAmount)
  return cells.some(isNameTitle) || cells.filter(isKnown).length > (isBelowTable ? 1 : 0)
}

export const isPerson = (cell: FilledCell | undefined) => !!cell?.isPerson
export const isNameTitle = (cell: FilledCell | undefined) =>
  matches(cell, patterns.names) || (matches(cell, patterns.otherNames) && !matches(cell, patterns.otherPeople))

/** Makes titles of different months comparable: "11月考核（分）", "2026年12月 考核(分)" and "一月份考核【分】". */
export const comparableTitle = (title: string) =>
  bare(title)
    .replace(/\p{Ps}/gu, '(')
    .replace(/\p{Pe}/gu, ')')
    .replace(/\(?(\d+年)?(\d+|[元一二三四五六七八九十]+)月份?\)?|20\d\d[./-]?\d\d?/g, '')

/**
 * Returns the titles in the row at `titleRow` with the headings above and the subtitles below, and where these rows are.
 * A heading is a wide cell: in "加班 · 平日", 加班 is the heading and 平日 the title, or a subtitle if 姓名 is beside 加班.
 */
export function readTitles(rows: Row[], titleRow = rows.findIndex((_, index) => isTitleRow(rows, index))) {
  if (titleRow < 0) return { start: 0, end: 0, titles: (rows[0] ?? []).map(() => undefined) }
  const hasHeading = (row: Row | undefined) => row?.some((cell) => isWide(cell) && !matches(cell, patterns.captions))
  const isText = (row: Row) => !includesAmount(row) && !row.some(isPerson)
  let [start, end] = [titleRow, titleRow + 1]
  while (hasHeading(rows[start - 1]) && isText(rows[start - 1]!)) start--
  while (hasSubtitle(rows[end], rows[end - 1]!) && isText(rows[end]!)) end++
  const block = rows.slice(start, end)
  return { start, end, titles: rows[0]!.map((_, column) => titleOf(block, column)) }
}

const isWide = (cell: FilledCell | undefined) => (cell?.columns ?? 1) > 1
/** Whether a row has titles below a heading: 平日 below the wide heading 加班. */
const hasSubtitle = (row: Row | undefined, above: Row) =>
  row?.some((cell, index) => cell && !cell.isCopy && (above[index] ? isWide(above[index]) : headingOver(above, index)))

/** Returns a column's title after the headings above it: "加班 · 平日". */
function titleOf(block: Row[], column: number) {
  const headings = block.map((row) => headingOver(row, column))
  const own = block.findLastIndex((row) => row[column])
  // A column without a title belongs to the wide one beside it.
  const lowest = own >= 0 ? own : headings.findLastIndex(isWide)
  const title = headings[lowest]
  // A text that begins above the first column describes the whole table, and not this column.
  const first = Math.min(...block.map((row) => row.findIndex(Boolean)))
  const above = headings.slice(0, lowest)
  const texts = above.flatMap((heading) => (heading && heading.column > first ? heading.text : []))
  return title && { ...title, fullTitle: [...new Set([...texts, title.text])].join(' · ') }
}

/** Finds the cell of a row that stands above a column, perhaps as a heading over several. */
function headingOver(row: Row, column: number) {
  const start = row.findLastIndex((cell, index) => cell && index <= column)
  // Without merged cells, as in CSV files, a heading goes on to the next.
  const columns = row[start]?.columns ?? (row.some(isWide) ? 1 : Infinity)
  return column < start + columns ? row[start] : undefined
}
