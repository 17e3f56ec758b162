import {
  findNames,
  findNetPay,
  findOnlyTotal,
  isAmountColumn,
  looksLikeNames,
  mayBeNames,
  type Column,
} from './payColumns'
import { endsOf, findTitles, markNames } from './payTitles'
import { isPayTitle, matches, patterns } from './payWords'
import { looksLikeName } from './personNames'
import { includesAmount, type FilledCell, type Row } from './sheetCells'

/** A table in a pay sheet. */
export interface Table {
  /** From left to right, without empty ones. */
  columns: Column[]
  /** The columns of the people's names and their net pay, if they are certain. */
  names?: Column
  net?: Column
}

/** Finds the tables in a pay sheet. `nameTitle` is the title above the names, if the person had to point it out. */
export function findTables(rows: Row[], nameTitle: string): Table[] {
  markNames(rows, nameTitle)
  const begun: Column[][] = []
  /** For each column of the sheet, the column of the table to which its cells belong so far. */
  const openColumns: Column[] = []
  for (const [index, row] of rows.entries()) {
    const titles = findTitles(rows, index, openColumns)
    for (const cell of row) if (cell && !cell.isTitle) openColumns[cell.column]?.cells.push(cell)
    if (!titles.length) continue
    const [start, end] = endsOfTable(titles, rows.slice(index + 1, index + 6), openColumns)
    // Right below people, a table has no caption.
    const captions = includesAmount(rows[index - 1] ?? []) ? [] : rows[index - 1]
    for (let column = start; column <= end; column++)
      openColumns[column] = { caption: captions?.[column], title: titles[column], cells: [] }
    begun.push(openColumns.slice(start, end + 1))
  }
  const tables = begun.map(withMergedTitles).flatMap(separate)
  const written = tables.filter((columns) => columns.some(({ cells }) => cells.length))
  repeatHeadings(written)
  // A table may repeat its titles on each page, or above each person.
  const isAlone = new Set(written.map(titlesOf)).size === 1
  return written.map((columns) => readTable(columns, isAlone))
}

/** Returns the first and the last column of a table. Some titles may be missing there. */
function endsOfTable(titles: Row, below: Row[], openColumns: Column[]) {
  let [start, end] = endsOf(titles)
  // Small firms may leave out the title above the names.
  if (!openColumns[start - 1] && looksLikeName(below[0]?.[start - 1]?.text ?? '')) start--
  // Amounts after the last title may be a loan and the rest of the wage.
  while (!openColumns[end + 1]?.title && below.some((row) => row[end + 1]?.isAmount)) end++
  return [start, end] as const
}

/** `isAlone` is true if the sheet has no table with other titles. */
function readTable(columns: Column[], isAlone: boolean): Table {
  // "部门 | 负责人 | 人数 | 实发": such a table pays nobody.
  if (columns.some(({ title }) => matches(title, patterns.headcount))) return { columns }
  const net = findNetPay(columns) ?? (isAlone ? findOnlyTotal(columns) : undefined)
  return { columns, names: findNames(columns, net), net }
}

const titlesOf = (columns: Column[]) => columns.map(({ title }) => title?.text).join('\n')

/** Pages often repeat the titles, but not the headings above the first ones. */
function repeatHeadings(tables: Column[][]) {
  const first = new Map<string, Column[]>()
  for (const columns of tables) {
    const titles = titlesOf(columns)
    if (!first.has(titles)) first.set(titles, columns)
    for (const [index, column] of columns.entries()) column.title = first.get(titles)![index]!.title
  }
}

/**
 * "姓名" may be merged above two columns, one with numbers and one with names: both get the title. Leaves out empty
 * columns below merged titles, because they would separate a table from its names.
 */
function withMergedTitles(columns: Column[]) {
  let [last, end] = [undefined as FilledCell | undefined, 0]
  return columns.filter((column, index) => {
    if (column.title) [last, end] = [column.title, index + (column.title.columns ?? 1)]
    else if (index < end && (last?.isNameTitle || isPayTitle(last)) && column.cells.length) column.title = last
    return column.title || column.cells.length || index >= end
  })
}

/** Separates tables that stand side by side, each with its own people. */
function separate(columns: Column[]) {
  const tables: Column[][] = []
  for (const [index, column] of columns.entries()) {
    if (isEmpty(column)) continue
    const current = tables.at(-1) ?? []
    const isBeside = !isEmpty(columns[index - 1])
    const begins = isBeside ? beginsBeside : beginsAfterGap
    if (begins(columns.slice(index), current)) tables.push(takeNumbers(current))
    tables.at(-1)!.push(column)
  }
  return tables
}

const isEmpty = (column: Column | undefined) => !column?.title && !column?.cells.length
const hasPay = (columns: Column[]) => columns.some(({ title }) => isPayTitle(title))
const hasNamesAndPay = (columns: Column[]) => columns.some(mayBeNames) && hasPay(columns)
const hasSureNameTitle = ({ title }: Column) => matches(title, ...patterns.sureNames)

function beginsBeside(columns: Column[], current: Column[]) {
  const [column] = columns
  const mayHaveStaff = mayBeNames(column!) && (looksLikeNames(column!) || hasPay(columns))
  if (hasNamesAndPay(current) && mayHaveStaff) return true
  return hasSureNameTitle(column!) && current.some(mayBeNames) && current.some(isAmountColumn)
}

/**
 * Whether the columns after an empty one are another table: "姓名 | 实发 |  | 员工 | 请假天数". If they go on with the same
 * people, they aren't: "姓名 | 底薪 |  | 实发 | 师傅".
 */
function beginsAfterGap(columns: Column[], current: Column[]) {
  if (!current.some(mayBeNames) || (hasNamesAndPay(current) && !isAmountColumn(columns[0]!))) return true
  const gap = columns.findIndex(isEmpty)
  const next = gap < 0 ? columns : columns.slice(0, gap)
  const first = next.find((column) => mayBeNames(column) || isAmountColumn(column))
  return (current.length > 1 && next.some(hasSureNameTitle)) || (!!first && mayBeNames(first))
}

/** Removes repeated titles from the end of a table: the second 序号 in "序号 | 实发 | 序号 | 姓名" numbers the next people. */
function takeNumbers(columns: Column[]) {
  const isRepeated = ({ title }: Column, index: number) =>
    !isPayTitle(title) && columns.slice(0, index).some((column) => column.title?.text === title?.text)
  const start = columns.findLastIndex((column, index) => !isRepeated(column, index)) + 1
  return columns.splice(start)
}
