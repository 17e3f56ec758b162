import { parseDecimal } from './decimals'
import { maxMoneyWholeDigits } from './money'
import { toFixedDecimals } from './numbers'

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
  /** Whether the text is a number that may be an amount. Account numbers have too many digits. */
  isAmount: boolean
  /** The amount with all its decimals. A merged cell has it only in its first row, so that it is added up once. */
  amount?: number
  /** Number of columns that the cell covers, if it is merged with cells beside it. */
  columns?: number
  /** Whether the text was copied from a merged cell that begins in a row above. */
  isCopy?: boolean
  /**
   * Whether the text is the name of a member. In a new team, only the first name below each 姓名 is marked. `findTables`
   * does this.
   */
  isPerson?: boolean
  /** A column title with the headings above it, such as "扣款 · 社保". */
  fullTitle?: string
}

/**
 * A row of the spreadsheet, or a part of it: the other cells are undefined. The index of a cell is its `column`, but in a
 * `Table` or `PaySheet` that of its title.
 */
export type Row = (FilledCell | undefined)[]

/** Returns the rows of a spreadsheet as far as they have texts. Merged texts are repeated in each row. */
export function fillRows(cells: readonly (readonly Cell[])[], merged: readonly MergedCells[]) {
  // Leaves out empty cells at the end of the sheet: cells with nothing but a border may go on for a million rows.
  const written = cells.slice(0, cells.findLastIndex((row) => row.some(textOf)) + 1)
  const width = written.reduce((widest, row) => Math.max(widest, row.findLastIndex(textOf) + 1), 0)
  const rows = written.map((row, index): Row =>
    Array.from({ length: width }, (_, column) => readCell(row[column], index, column)),
  )
  for (const { column, columns, top, bottom } of merged.filter(({ column }) => column < width)) {
    const cell = rows[top]?.[column]
    if (cell) cell.columns = columns
    // Only the text is repeated: if an amount is merged over several people, the first gets it.
    for (let row = top + 1; row <= bottom && row < rows.length; row++)
      rows[row]![column] = cell && { ...cell, row, amount: undefined, isCopy: true }
  }
  return rows
}

function readCell(cell: Cell, row: number, column: number): FilledCell | undefined {
  const text = textOf(cell)
  if (!text) return undefined
  const number = parseDecimal(String(typeof cell === 'object' ? cell.value : cell), 10, maxMoneyWholeDigits)
  return { text, row, column, isAmount: !!number, amount: number ? Number(number) : undefined }
}

/** Spreadsheets store more decimals than they show: more than four are rounded to two, or to four below 1. */
function textOf(cell: Cell) {
  if (typeof cell !== 'number') return (typeof cell === 'object' ? cell.text : (cell ?? '')).replace(/\s+/g, ' ').trim()
  const short = Number(toFixedDecimals(cell, 4))
  const isExact = short === Number(cell.toPrecision(15))
  return String(isExact || Math.abs(cell) < 1 ? short : Number(toFixedDecimals(cell, 2)))
}

export const textsOf = (row: Row) => row.map((cell) => cell?.text ?? '')
export const includesAmount = (cells: Row) => cells.some((cell) => cell?.isAmount)
