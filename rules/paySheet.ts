import { parseDecimal, round } from './decimals'
import { maxMoneyWholeDigits, type Money } from './money'
import { comparableName, countEach } from './names'
import { choosePayLists, findTables, type Column, type Table } from './payTables'
import { fillRows, hasAmount, textsOf, type Cell, type MergedCells, type Row } from './sheetCells'

/*
 * How a pay sheet is read, whatever an office uploads:
 *
 * 1. A row of titles begins a table, or several side by side: they are separated where other people's columns begin.
 * 2. A cell belongs to the nearest table above that spans the cell's column.
 * 3. Titles tell which columns have a table's names and its net pay: "姓名", "实发工资". Below an unknown title, such as
 *    "教练", names are recognised by their surnames.
 * 4. Tables with both columns are pay lists, and become one table. The other tables pay nobody.
 * 5. If there is no pay list, the office chooses the columns. Even then, amounts of one table never reach people of another.
 */

/** The table that `readPaySheet` finds in a spreadsheet: each row has a cell for each column title. */
export interface PaySheet {
  /** Empty if no titles were found. `rows` then has all rows of the sheet, so that the person can point out the titles. */
  titles: string[]
  /** The columns with the names and the net pay; "" if that isn't certain. */
  columns?: PayColumns
  /** The people's rows, then other tables' rows with amounts. The latter have their cells after the last titled column. */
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
  const { lists, isCertain } = choosePayLists(tables)
  const { titles, columns, people } = lists.length ? joinTables(lists, isCertain) : { titles: [], people: all }
  const others = lists.length ? tables.filter((table) => !lists.includes(table)) : []
  const otherRows = others.flatMap((table) => rowsOf(table.columns)).filter(hasAmount)
  const sources = [...people, ...otherRows.map((row) => [...titles.map(() => undefined), ...row])]
  const rows = sources.map(textsOf)
  const isHidden = (_: string[], index: number) => hiddenRows.has(sources[index]!.find(Boolean)!.row)
  const textsBesideAmounts = all.filter(hasAmount).flatMap(textsOf)
  return { titles, columns, rows, sources, hidden: new Set(rows.filter(isHidden)), textsBesideAmounts }
}

interface JoinedColumn {
  /** Columns with the same key become one. */
  key: string
  title: string
  /** The column of each table, by the table's number. */
  parts: (Column | undefined)[]
}

/**
 * Joins tables into one. Columns of names, of net pay, and with the same title become one column. If `isCertain` is false,
 * only those of names do, unless all titles are equal: the office then chooses the amounts of one table.
 */
function joinTables(tables: Table[], isCertain: boolean) {
  const isPaidTwice = isCertain && paysTwice(tables)
  const others = tables.flatMap(({ columns, net }) => columns.filter((column) => column !== net).map(titleOf))
  // If "税后工资" is the net pay of one list, but comes before a loan in another, the joined column needs another title.
  const netTitle = tables.map(({ net }) => (net ? titleOf(net) : '')).find((title) => !others.includes(title))
  const joined: JoinedColumn[] = []
  for (const [number, { columns, names, net }] of tables.entries()) {
    const used = columns.filter((column) => column.cells.length || column === net)
    const ownTitles = distinct(used.map(titleOf))
    const netKey = isPaidTwice ? `net ${number}` : 'net'
    let index = joined.length - 1
    for (const [position, column] of used.entries()) {
      const own = [ownTitles[position], isCertain || columns.map(titleOf)].join()
      const key = column === names ? 'names' : column === net && isCertain ? netKey : own
      // Further lists' columns follow those to their left, so that deductions stay before the net pay.
      const next = isCertain && !isPaidTwice ? index + 1 : joined.length
      index = joined.findIndex((one) => one.key === key)
      if (index < 0) {
        index = next
        joined.splice(index, 0, { key, title: (key === 'net' && netTitle) || titleOf(column), parts: [] })
      }
      joined[index]!.parts[number] = column
    }
  }
  const titles = distinct(withCaptions(joined, tables))
  const [{ names, net }] = tables as [Table]
  const titleIn = (column?: Column) => titles[joined.findIndex(({ parts }) => column && parts[0] === column)] ?? ''
  const people = tables.flatMap((_, number) => rowsOf(joined.map(({ parts }) => parts[number])))
  return { titles, columns: { userNameField: titleIn(names), payAmtField: isPaidTwice ? '' : titleIn(net) }, people }
}

/** Tells equal titles of several tables apart by the tables' captions: "10月工资 · 实发", "11月工资 · 实发". */
function withCaptions(joined: JoinedColumn[], tables: Table[]) {
  const captionOf = ({ parts }: JoinedColumn) => tables[parts.findIndex(Boolean)]!.caption
  return joined.map((column) => {
    const captions = joined.filter(({ title }) => title === column.title).map(captionOf)
    const caption = new Set(captions).size > 1 && captionOf(column)
    return caption ? `${caption} · ${column.title}` : column.title
  })
}

const titleOf = ({ title, cells }: Column) => title?.fullTitle ?? title?.text ?? `第${cells[0]!.column + 1}列`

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
