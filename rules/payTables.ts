import { bare, comparableName } from './names'
import type { FilledCell, Row } from './paySheet'
import { endsOf, findTitleRows, hasAmount, headingOver, isPayTitle, matches, patterns } from './payTitles'
import { looksLikeName } from './personNames'

/** A table in a pay sheet. */
export interface Table {
  /** From left to right, without empty ones. */
  columns: Column[]
  /** The columns of the people's names and their net pay, if they are certain. */
  names?: Column
  net?: Column
}

export interface Column {
  /** Undefined for a column without a title between others. */
  title?: FilledCell
  cells: FilledCell[]
}

/** Finds the tables in a pay sheet. `nameTitle` is the title above the names, if the person had to point it out. */
export function findTables(rows: Row[], nameTitle: string): Table[] {
  recognise(rows, nameTitle)
  const titleRows = findTitleRows(rows)
  const tables: Table[] = []
  /** For each column of the sheet, the cells that belong to no table yet, from the last one up. */
  const free = (rows[0] ?? []).map((): FilledCell[] => [])
  // Begins with the last row, because a cell belongs to the nearest titles above it.
  for (const row of [...rows].reverse()) {
    const titles = titleRows.get(row) ?? []
    const [start, end] = endsOf(titles)
    const columns = free.slice(start, end + 1).map((cells, index) => {
      const column = start + index
      // "姓名" may be merged above two columns, one with numbers and one with names.
      const merged = cells.length ? headingOver(column, titles, []) : undefined
      return { title: titles[column] ?? merged, cells: cells.splice(0).reverse() }
    })
    const begun = cut(columns).filter((columns) => columns.some(({ cells }) => cells.length))
    tables.unshift(...begun.map((columns) => ({ columns, ...findNamesAndPay(columns) })))
    for (const cell of row) if (cell && !cell.isTitle) free[cell.column]!.push(cell)
  }
  // Pages often repeat the titles, but not the headings above the first ones.
  const first = new Map<string, Table>()
  for (const { columns } of tables) {
    const titles = columns.map(({ title }) => title?.text).join('\n')
    const earlier = first.get(titles) ?? { columns }
    first.set(titles, earlier)
    for (const [index, column] of columns.entries()) column.title = earlier.columns[index]!.title
  }
  return tables
}

/** Notes which cells are titles above names, and which are names. */
function recognise(rows: Row[], nameTitle: string) {
  /** Words below "姓名" anywhere in the sheet: another table may name the same people below another title. */
  const known = new Set<string>()
  const above: Row = []
  const cells = rows.flat().filter((cell) => !!cell)
  for (const cell of cells) {
    cell.isChosen = bare(cell.text) === bare(nameTitle)
    cell.isNameTitle = cell.isChosen || matches(cell, ...patterns.sureNames, patterns.names)
    if (cell.isNameTitle) above[cell.column] = cell
    else if (above[cell.column] && isWord(cell)) known.add(comparableName(cell.text))
  }
  for (const cell of cells) cell.isName = known.has(comparableName(cell.text)) || looksLikeName(cell.text)
}

/** Cuts a table where that of other people begins. */
function cut(columns: Column[]) {
  const tables: Column[][] = []
  for (const [index, column] of columns.entries()) {
    if (isEmpty(column)) continue
    const current = tables.at(-1) ?? []
    const isBeside = !isEmpty(columns[index - 1])
    const begins = isBeside ? beginsBeside : beginsAfterGap
    if (begins(columns.slice(index), current)) tables.push(isBeside ? takeNumbers(current) : [])
    tables.at(-1)!.push(column)
  }
  return tables
}

const isEmpty = (column: Column | undefined) => !column?.title && !column?.cells.length
const hasAmounts = ({ title, cells }: Column) => !matches(title, patterns.numbers) && hasAmount(cells)
const isPaid = (columns: Column[]) => columns.some(mayBeNames) && columns.some(({ title }) => isPayTitle(title))
const isSure = ({ title }: Column) => !!title?.isChosen || matches(title, ...patterns.sureNames)

function beginsBeside([column]: Column[], current: Column[]) {
  if (isPaid(current) && mayBeNames(column!) && areNames(column!)) return true
  return isSure(column!) && current.some(mayBeNames) && current.some(hasAmounts)
}

function beginsAfterGap(columns: Column[], current: Column[]) {
  if (!current.some(mayBeNames) || (isPaid(current) && !hasAmounts(columns[0]!))) return true
  const gap = columns.findIndex(isEmpty)
  const next = gap < 0 ? columns : columns.slice(0, gap)
  const first = next.find((column) => mayBeNames(column) || hasAmounts(column))
  return (current.length > 1 && next.some(isSure)) || (!!first && mayBeNames(first))
}

/** Removes the last columns of a table if they number the people of the next one: "实发 | 序号 | 姓名". */
function takeNumbers(columns: Column[]) {
  const isOther = ({ title }: Column, index: number) =>
    matches(title, patterns.numbers) || columns.slice(0, index).some((column) => column.title?.text === title?.text)
  const start = columns.findLastIndex((column, index) => !isOther(column, index)) + 1
  return columns.splice(start)
}

function findNamesAndPay(columns: Column[]): Pick<Table, 'names' | 'net'> {
  const only = (found: Column[] = []) => (found.length === 1 ? found[0] : undefined)
  const bestOf = (found: Column[], kinds: RegExp[]) =>
    kinds.map((kind) => found.filter(({ title }) => matches(title, kind))).find((best) => best.length)
  const withAmounts = columns.filter(hasAmounts)
  const nets =
    bestOf(withAmounts, [patterns.net]) ??
    bestOf(columns, [patterns.net]) ??
    bestOf(withAmounts.slice(-1), patterns.last)
  const net = only(nets)

  const isTotal = ({ text }: FilledCell) => /[合小总共]计|汇总|总共/.test(bare(text))
  const totals = new Set(columns.flatMap(({ cells }) => cells.filter(isTotal).map(({ row }) => row)))
  const paid = (net ? [net] : withAmounts).flatMap(({ cells }) => cells.filter(({ isAmount }) => isAmount))
  const rows = new Set(paid.map(({ row }) => row).filter((row) => !totals.has(row)))
  const isFull = ({ cells }: Column) => cells.filter(({ row }) => rows.has(row)).length >= rows.size * 0.75
  const full = columns.filter((column) => mayBeNames(column) && isFull(column))
  const chosen = full.filter(({ title }) => title!.isChosen)
  const named = full.filter((column) => column.title!.isNameTitle || areNames(column))
  const best = chosen.length ? chosen : (bestOf(full, patterns.sureNames) ?? named)
  return { names: only(best) ?? only(best.filter(areNames)), net }
}

const isWord = ({ text }: FilledCell) => /^\D*\p{L}\D*$/u.test(text)

/** Whether a column may have the names of a table's people: words that are nearly all different. */
function mayBeNames({ title, cells }: Column) {
  if (!title || title.isNameTitle) return !!title
  if (isPayTitle(title) || matches(title, patterns.noNames, patterns.money)) return false
  const words = new Set(cells.filter(isWord).map(({ text }) => text))
  return words.size * 1.5 > cells.length
}

function areNames({ cells }: Column) {
  const names = cells.filter((cell) => cell.isName)
  return names.length * 2 > cells.length && new Set(names.map(({ text }) => text)).size * 1.25 > names.length
}

/** Returns the tables that pay people. If that isn't certain, returns all in which the office may find them. */
export function choosePayLists(tables: Table[]) {
  const size = ({ columns }: Table) =>
    Math.max(...columns.map(({ cells }) => cells.filter((cell) => cell.isAmount).length))
  const withPeople = tables.filter(({ columns }) => columns.some(mayBeNames))
  withPeople.sort((one, other) => size(other) - size(one))
  const paying = withPeople.filter(({ net }) => net)
  const sure = paying.filter(({ net }) => matches(net!.title, patterns.net, patterns.last[0]!))
  // "姓名 | 欠款 | 实付": customers may have such a list beside the staff's.
  const lists = sure[0] && size(sure[0]) * 2 >= size(paying[0]!) ? sure : paying
  if (lists[0]?.names) return { lists: tables.filter((table) => lists.includes(table) && table.names), isCertain: true }
  return { lists: [...new Set([...lists.slice(0, 1), ...withPeople])], isCertain: false }
}
