import { parseDecimal, round } from './decimals'
import { maxMoneyWholeDigits, type Money } from './money'
import { comparableName, countEach } from './names'
import { toFixedDecimals } from './numbers'
import { choosePayLists, findTables, type Column, type Table } from './payTables'
import { hasAmount } from './payTitles'

/*
 * How a pay sheet is read, whatever an office uploads:
 *
 * 1. A row of titles begins a table, or several: it is cut where the table of other people begins.
 * 2. Each cell below belongs to the last table that has titles on both sides of it.
 * 3. Titles tell which columns have a table's names and its net pay: "姓名", "实发工资". Below an unknown title, such as
 *    "教练", names are recognised by their surnames.
 * 4. Tables with both columns are pay lists, and become one table. The other tables pay nobody.
 * 5. If there is no pay list, the office chooses the columns in the largest table.
 */

/** The table that `readPaySheet` finds in a spreadsheet: each row has a cell for each column title. */
export interface PaySheet {
  /** Empty if no titles were found. `rows` then has all rows of the sheet, so that the person can point out the titles. */
  titles: string[]
  /** The columns with the names and the net pay; "" if that isn't certain. */
  columns?: PayColumns
  /** The rows of other tables are included if they have amounts. Their cells are to the right of all titles. */
  rows: string[][]
  /** The cells from which `rows` was made. */
  sources: Row[]
  /** Rows that are hidden in the spreadsheet, for example by a filter. */
  hidden: ReadonlySet<readonly string[]>
  /** All texts in rows with amounts. They may name people in lists that couldn't be read. */
  textsBesideAmounts: readonly string[]
}

export interface PayColumns {
  userNameField: string
  payAmtField: string
}

/** A cell of a spreadsheet: its text as people see it, or a number if the cell has no number format. */
export type Cell = string | number | FormattedNumber | undefined

export interface FormattedNumber {
  value: number
  /** The number as people see it. Its format may hide the cents. */
  text: string
}

/** Cells that are merged into one. The text is in the first column of the top row. */
export interface MergedCells {
  column: number
  /** Number of merged columns, by default 1. */
  columns?: number
  top: number
  bottom: number
}

/** A cell that has a text. */
export interface FilledCell {
  text: string
  /** Index of the cell's row in the spreadsheet. */
  row: number
  /** Index of the cell's column in the spreadsheet. */
  column: number
  /** The number in the cell, or NaN. The text may show fewer decimals. */
  value: number
  /** Number of columns that the cell covers, if it is merged with cells beside it. */
  columns?: number
  /** Whether the cell is merged with cells below or above it. */
  hasSeveralRows?: boolean
  /** Whether the text was copied from a merged cell that begins in a row above. */
  isRepeated?: boolean
  isAmount: boolean
  /** Whether the text may be a person's name. */
  isName?: boolean
  /** Whether the text is a title above names. */
  isNameTitle?: boolean
  isTitle?: boolean
  /** Whether the person has pointed out this title. */
  isChosen?: boolean
  /** For a column title below headings: all of them, such as "扣款 · 社保". */
  whole?: string
}

/** A row of the spreadsheet, or a part of it: the other cells are undefined. */
export type Row = (FilledCell | undefined)[]

/**
 * Finds the people in a pay sheet and what they are paid. `nameTitle` is the title above the names, if the person had to
 * point it out.
 */
export function readPaySheet(
  cells: readonly (readonly Cell[])[],
  merged: readonly MergedCells[] = [],
  hiddenRows: ReadonlySet<number> = new Set(),
  nameTitle = '',
): PaySheet {
  const all = fillRows(cells, merged).filter((row) => row.some(Boolean))
  const tables = findTables(all, nameTitle)
  const { lists, isCertain } = choosePayLists(tables)
  const { titles, columns, people } = lists.length ? join(lists, isCertain) : { titles: [], people: all }
  const others = lists.length ? tables.filter((table) => !lists.includes(table)) : []
  const unread = others.flatMap((table) => rowsOf(table.columns)).filter(hasAmount)
  const sources = [...people, ...unread.map((row) => [...titles.map(() => undefined), ...row])]
  const rows = sources.map(textsOf)
  const isHidden = (_: string[], index: number) => hiddenRows.has(sources[index]!.find(Boolean)!.row)
  const textsBesideAmounts = all.filter(hasAmount).flatMap(textsOf)
  return { titles, columns, rows, sources, hidden: new Set(rows.filter(isHidden)), textsBesideAmounts }
}

function fillRows(cells: readonly (readonly Cell[])[], merged: readonly MergedCells[]) {
  // Leaves out empty cells at the end of the sheet: cells with nothing but a border may go on for a million rows.
  const written = cells.slice(0, cells.findLastIndex((row) => row.some(textOf)) + 1)
  const width = written.reduce((widest, row) => Math.max(widest, row.findLastIndex(textOf) + 1), 0)
  const rows = written.map((row, index): Row =>
    Array.from({ length: width }, (_, column) => filled(row[column], index, column)),
  )
  for (const { column, columns, top, bottom } of merged.filter(({ column }) => column < width)) {
    const cell = rows[top]?.[column]
    if (cell) Object.assign(cell, { columns, hasSeveralRows: bottom > top })
    // Only the text is repeated: if an amount is merged over several people, the first gets it.
    for (let row = top + 1; row <= bottom && row < rows.length; row++)
      rows[row]![column] = cell && { ...cell, row, value: NaN, isRepeated: true }
  }
  return rows
}

function filled(cell: Cell, row: number, column: number): FilledCell | undefined {
  const text = textOf(cell)
  const value = typeof cell === 'object' ? cell.value : cell
  return text
    ? {
        text,
        row,
        column,
        isAmount: !!parsePay(text),
        value: typeof value === 'number' ? value : Number(parseDecimal(text, 10)),
      }
    : undefined
}

/**
 * Spreadsheets store more decimals than they show. Numbers with more than four decimals are rounded to two, or to four
 * if they are below 1.
 */
function textOf(cell: Cell) {
  if (typeof cell !== 'number') return (typeof cell === 'object' ? cell.text : (cell ?? '')).replace(/\s+/g, ' ').trim()
  const short = Number(toFixedDecimals(cell, 4))
  const isExact = short === Number(cell.toPrecision(15))
  return String(isExact || Math.abs(cell) < 1 ? short : Number(toFixedDecimals(cell, 2)))
}

const textsOf = (row: Row) => row.map((cell) => cell?.text ?? '')

/**
 * Joins tables into one. They share the columns of names and net pay, and those with the same title. If `isCertain` is
 * false, they share only the names: the office then chooses the amounts of one table.
 */
function join(tables: Table[], isCertain: boolean) {
  const isTwice = isCertain && paysTwice(tables)
  const others = tables.flatMap(({ columns, net }) => columns.filter((column) => column !== net).map(titleOf))
  // "税后工资" may be the net pay of one list, but come before a loan in another.
  const netTitle = tables.map(({ net }) => (net ? titleOf(net) : '')).find((title) => !others.includes(title))
  const joined: { key: string; title: string }[] = []
  const keys = new Map<Column | undefined, string>()
  for (const [number, { columns, names, net }] of tables.entries()) {
    const titles = columns.map(titleOf)
    let left = joined.length - 1
    for (const [index, column] of columns.entries()) {
      if (!column.cells.length && column !== net) continue
      const times = titles.slice(0, index).filter((title) => title === titles[index]).length
      const own = [titles[index], times, isCertain || titles].join()
      const key = column === names ? 'names' : column === net && isCertain ? `net ${isTwice && number}` : own
      const place = joined.findIndex((one) => one.key === key)
      const title = (key === 'net false' && netTitle) || titles[index]!
      // Further lists' columns follow those to their left, so that deductions stay before the net pay.
      const next = isCertain && !isTwice ? left + 1 : joined.length
      if (place < 0) joined.splice(next, 0, { key, title })
      left = place < 0 ? next : place
      keys.set(column, key)
    }
  }
  const titles = distinct(joined.map(({ title }) => title))
  const titleIn = (column?: Column) => titles[joined.findIndex(({ key }) => key === keys.get(column))] ?? ''
  const [{ names, net }] = tables as [Table]
  const people = tables.flatMap(({ columns }) =>
    rowsOf(joined.map(({ key }) => columns.find((column) => keys.get(column) === key))),
  )
  return { titles, columns: { userNameField: titleIn(names), payAmtField: isTwice ? '' : titleIn(net) }, people }
}

const titleOf = ({ title, cells }: Column) => title?.whole ?? title?.text ?? `第${cells[0]!.column + 1}列`

function rowsOf(columns: (Column | undefined)[]) {
  const rows = new Map<number, Row>()
  for (const [index, column] of columns.entries()) {
    for (const cell of column?.cells ?? []) {
      if (!rows.has(cell.row)) rows.set(cell.row, Array(columns.length).fill(undefined))
      rows.get(cell.row)![index] = cell
    }
  }
  return [...rows].sort(([one], [other]) => one - other).map(([, row]) => row)
}

/** Makes titles unique: two columns with the same title would become one on the payslip. */
function distinct(titles: string[]) {
  const taken = new Set<string>()
  for (const title of titles) {
    let [name, number] = [title, 1]
    while (taken.has(name)) name = `${title}(${++number})`
    taken.add(name)
  }
  return [...taken]
}

/** Whether most people are in several lists, for example one for each month: the office has to choose. */
function paysTwice(lists: Table[]) {
  const namesIn = ({ names, net }: Table) => {
    const paid = new Set(net!.cells.map(({ row }) => row))
    return new Set(names!.cells.filter(({ row }) => paid.has(row)).map(({ text }) => comparableName(text)))
  }
  const times = [...countEach(lists.flatMap((list) => [...namesIn(list)])).values()]
  return times.filter((lists) => lists > 1).length > times.length / 2
}

/** Returns which columns hold the names and the net amounts; "" if that isn't certain. */
export const guessColumns = ({ columns }: Pick<PaySheet, 'columns'>): PayColumns =>
  columns ?? { userNameField: '', payAmtField: '' }

/** An amount as sheets write it: "¥8,123.456" is 8123.46. */
export function parsePay(cell: string): Money | undefined {
  const amount = parseDecimal(cell, 2, maxMoneyWholeDigits)
  return amount && round(amount, 2)
}
