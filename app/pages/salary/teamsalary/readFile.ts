import type { CellObject, WorkSheet } from '@e965/xlsx'
import { CFB, read } from '@e965/xlsx/dist/xlsx.mini.min'
import { format as write, isDateFormat, isValidFormat } from 'numfmt'
import Papa from 'papaparse'
import { readPaySheet, type PaySheet } from '@/rules/paySheet'
import type { Cell, MergedCells } from '@/rules/sheetCells'
import { markUncalculatedFormulas } from './markUncalculatedFormulas'
import { addBuiltInFormats } from './addBuiltInFormats'

export interface NamedSheet extends PaySheet {
  /** Name of the sheet; "" for a CSV file. */
  name: string
  /** Reads the sheet again, with somebody who works here but isn't a member. */
  readWith(person: string): NamedSheet
}

/**
 * Reads an .xlsx or CSV file and returns the sheets that pay people. If there are none, returns all that aren't empty.
 * `members` are the names of those who work here.
 */
export async function readSheets(file: File, members: readonly string[]): Promise<NamedSheet[]> {
  const tables = await (/\.xlsx$/i.test(file.name) ? readWorkbook : readText)(file)
  const sheets = tables.map(({ name, read }) => readNamed(name, read, members))
  const filled = sheets.filter(({ rows, hidden }) => rows.length > hidden.size)
  const withNames = filled.filter(({ titles }) => titles.length)
  return withNames.length ? withNames : filled
}

type ReadSheet = (members: readonly string[]) => PaySheet

const readNamed = (name: string, read: ReadSheet, members: readonly string[]): NamedSheet => ({
  name,
  ...read(members),
  readWith: (person) => readNamed(name, read, [...members, person]),
})

async function readText(file: File) {
  const { data } = Papa.parse<string[]>(decode(await file.arrayBuffer()), { skipEmptyLines: true })
  const cells = data.map((row) => row.map((text) => (pictureFormula.test(text) ? '' : text)))
  return [{ name: '', read: (members: readonly string[]) => readPaySheet(cells, members) }]
}

/** A picture inside a cell, such as a signature. Programs that can't show it store a text or an error instead. */
const pictureFormula = /^=?(_xlfn\.)?DISPIMG\(/i

/** Chinese versions of Excel save CSV files in GB 18030, not in UTF-8. */
function decode(bytes: ArrayBuffer) {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('gb18030').decode(bytes)
  }
}

async function readWorkbook(file: File) {
  const files = CFB.read(new Uint8Array(await file.arrayBuffer()), { type: 'buffer' })
  addBuiltInFormats(files)
  markUncalculatedFormulas(files)
  // Removes the colour theme: nobody needs it here, and the library fails on some themes.
  CFB.utils.cfb_del(files, '/xl/theme/theme1.xml')
  const options = { dense: true, cellNF: true, cellStyles: true }
  const { SheetNames, Sheets, Workbook } = read(CFB.write(files, { fileType: 'zip', type: 'array' }), options)
  const isFrom1904 = Workbook?.WBProps?.date1904 ?? false
  const visible = SheetNames.filter((_, index) => !Workbook?.Sheets?.[index]?.Hidden)
  return visible.map((name) => ({ name, read: readSheet(Sheets[name]!, isFrom1904) }))
}

function readSheet(sheet: WorkSheet, isFrom1904: boolean): ReadSheet {
  const { '!data': rows = [], '!merges': merges = [], '!cols': columns = [], '!rows': heights = [] } = sheet
  // Spreadsheet programs may hide a column or row by setting its size to 0.
  const isHidden = (column: number) => columns[column]?.hidden || columns[column]?.width === 0
  const hidden = new Set([...heights.keys()].filter((row) => heights[row]?.hidden || heights[row]?.hpt === 0))
  const cells = Array.from(rows, (row) => Array.from(row ?? [], (cell) => cell && shown(cell, isFrom1904)))
  const filledIn = (row: Cell[]) => [...row.keys()].filter((column) => (row[column] ?? '') !== '')
  // Removes hidden columns only if they have values: an empty one separates the table from notes beside it.
  const hiddenColumns = new Set(cells.flatMap(filledIn).filter(isHidden))
  const visibleCells = (row: Cell[]) => row.filter((_, column) => !hiddenColumns.has(column))

  const merged: MergedCells[] = []
  for (const { s: first, e: last } of merges) {
    // The text of a merged cell moves to its first visible column.
    let column = first.c
    while (column < last.c && isHidden(column)) column++
    if (isHidden(column)) continue
    const text = cells[first.r]?.[first.c]
    if (text !== undefined) cells[first.r]![column] = text
    const visibleBefore = (end: number) => visibleCells(Array.from({ length: end })).length
    const start = visibleBefore(column)
    merged.push({ column: start, columns: visibleBefore(last.c + 1) - start, top: first.r, bottom: last.r })
  }
  const visibleRows = cells.map(visibleCells)
  return (members) => readPaySheet(visibleRows, members, merged, hidden)
}

/** Returns a cell as Excel shows it. The library's own text would round 4999.995 down. */
function shown(
  { t: type, v: value, w: text, z: format = 'General', f: formula }: CellObject,
  isFrom1904: boolean,
): Cell {
  if (pictureFormula.test(formula ?? text ?? '')) return undefined
  if (type !== 'n' || typeof value !== 'number') return text
  const pattern = String(format)
    .replace('上午/下午', '[$-804]AM/PM')
    // "[$-F800]" and "[$-F400]" stand for the computer's own date and time formats, whatever follows them.
    .replace(/^\[\$-F800\].*/i, 'yyyy"年"m"月"d"日"')
    .replace(/^\[\$-F400\].*/i, 'h:mm:ss')
  if (pattern === 'General' || pattern === '@' || !isValidFormat(pattern)) return value
  // If `isFrom1904`, the workbook counts days from 1904: dates must be shifted, but not durations such as "170:30".
  const isDate = isDateFormat(pattern)
  const isDay = isFrom1904 && isDate && !/\[[hms]+\]/i.test(pattern)
  const written = write(pattern, isDay ? value + 1462 : value)
  // Number formats may show zero as a dash, and negative numbers only by their colour: write "0" and the minus sign.
  if (!/\d/.test(written)) return value && written
  const signed = value < 0 && !written.includes('-') ? `-${write(pattern, -value)}` : written
  return isDate ? signed : { text: signed, value }
}
