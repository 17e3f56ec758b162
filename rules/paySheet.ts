import { parseDecimal, round } from './decimals'
import { maxMoneyWholeDigits, type Money } from './money'
import type { Column } from './payColumns'
import { joinPayLists, type ColumnKind } from './payLists'
import { findTables } from './payTables'
import { fillRows, includesAmount, textsOf, type Cell, type MergedCells, type Row } from './sheetCells'

/*
 * How a pay sheet is read, whatever an office uploads:
 *
 * 1. sheetCells.ts fills merged cells and recognises amounts.
 * 2. payTitles.ts finds the rows of titles, by the words in payWords.ts. Names are recognised in personNames.ts.
 * 3. payTables.ts gives each cell to the nearest table above it, and separates tables that stand side by side.
 * 4. payColumns.ts finds the columns with a table's names and its net pay.
 * 5. payLists.ts joins the tables that pay people into one. If they aren't certain, the office chooses the columns. Even
 *    then, amounts of one table never reach people of another.
 * 6. salary.ts makes payslips from the rows, and leaves out totals.
 *
 * New words for titles and totals belong in payWords.ts, new surnames in personNames.ts.
 */

/** The table that `readPaySheet` finds in a spreadsheet: each row has a cell for each column title. */
export interface PaySheet {
  /** Empty if no titles were found. `rows` then has all rows of the sheet, so that the person can point out the titles. */
  titles: string[]
  /** For each title, whether its column may have the names or the net pay. */
  kinds: ColumnKind[]
  /** The people's rows, then other tables' rows with amounts. These are empty below `titles`: their cells follow after them. */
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
  const { lists, columns } = joinPayLists(tables)
  const titles = columns.map(({ title }) => title)
  const people = lists.length ? lists.flatMap((_, index) => rowsOf(columns.map(({ parts }) => parts[index]))) : all
  const others = lists.length ? tables.filter((table) => !lists.includes(table)) : []
  const otherRows = others.flatMap((table) => rowsOf(table.columns)).filter(includesAmount)
  const sources = [...people, ...otherRows.map((row) => [...titles.map(() => undefined), ...row])]
  const rows = sources.map(textsOf)
  const isHidden = (_: string[], index: number) => hiddenRows.has(sources[index]!.find(Boolean)!.row)
  const textsBesideAmounts = all.filter(includesAmount).flatMap(textsOf)
  return {
    titles,
    kinds: columns.map(({ kind }) => kind),
    rows,
    sources,
    hidden: new Set(rows.filter(isHidden)),
    textsBesideAmounts,
  }
}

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

/** Guesses which columns hold the names and the net pay. "" stands for none or several: the office then chooses. */
export function guessColumns({ titles, kinds }: Pick<PaySheet, 'titles' | 'kinds'>): PayColumns {
  const onlyOf = (sought: ColumnKind) => {
    const found = titles.filter((_, index) => kinds[index] === sought)
    return found.length === 1 ? found[0]! : ''
  }
  return { userNameField: onlyOf('names'), payAmtField: onlyOf('net') }
}

/** An amount as sheets write it: "¥8,123.456" is 8123.46. */
export function parsePay(cell: string): Money | undefined {
  const amount = parseDecimal(cell, 2, maxMoneyWholeDigits)
  return amount && round(amount, 2)
}
