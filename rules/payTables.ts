import { bare, comparableName } from './names'
import { isNameTitle, isPerson, isTitleRow, readTitles } from './payTitles'
import { matches, patterns } from './payWords'
import { includesAmount, textsOf, type FilledCell, type Row } from './sheetCells'

/** A table in a pay sheet. Each row has a cell for each title; both may be undefined. */
export interface Table {
  /** The text above the titles, such as "11月". */
  caption: string
  titles: Row
  rows: Row[]
}

/** Finds the tables in a sheet. Tables that repeat the titles for further people, as on each page, are joined. */
export function findTables(rows: Row[], members: readonly string[]) {
  markPeople(rows, members)
  const tables: Table[] = []
  const namesIn = (table: Table) => textsOf(table.rows.flat().filter(isPerson))
  const titlesIn = (table: Table) => textsOf(table.titles).join('\n')
  for (const table of split(rows).map(readTable)) {
    const alike = tables.filter((other) => titlesIn(other) === titlesIn(table))
    const first = alike.find((other) => !haveSamePeople(namesIn(other), namesIn(table)))
    if (first) first.rows.push(...table.rows)
    else tables.push(table)
  }
  // Tables that pay nobody, such as a summary of departments, are left out.
  return tables.filter(({ titles, rows }) =>
    titles.some((title, column) => !matches(title, patterns.otherPeople) && rows.some((row) => isPerson(row[column]))),
  )
}

/** Whether two tables share at least half of their people, for example if there is a table for each month. */
export function haveSamePeople(one: string[], other: string[]) {
  const shared = one.filter((name) => other.includes(name))
  return shared.length > 0 && shared.length * 2 >= Math.max(one.length, other.length)
}

/** "张 伟（新）" is 张伟. */
const withoutRemark = (name: string) => comparableName(name).replace(/(\p{L})[*(\d].*$/u, '$1')
const cellsIn = (rows: Row[]) => rows.flatMap((row) => row.filter((cell) => !!cell))
const columnsOf = (cell: FilledCell) => Array.from({ length: cell.columns ?? 1 }, (_, index) => cell.column + index)

/** Marks the names of members, and the first name below 姓名: otherwise, nobody would be found in a new team. */
function markPeople(rows: Row[], members: readonly string[]) {
  const known = new Set(members.map(withoutRemark))
  /** Columns that have a title for names, but no name yet. */
  const awaited = new Set<number>()
  for (const row of rows) {
    for (const cell of cellsIn([row])) {
      // Beside an amount, 员工 is somebody's position: "张伟 | 5000 | 员工".
      const isTitle = matches(cell, patterns.names) || (isNameTitle(cell) && !includesAmount(row))
      const mayBeName = /\p{L}{2}/u.test(bare(cell.text)) && !matches(cell, patterns.total)
      const isFirstName = awaited.has(cell.column) && includesAmount(row) && mayBeName
      if (isTitle) columnsOf(cell).forEach((column) => awaited.add(column))
      else if (isFirstName) {
        known.add(withoutRemark(cell.text))
        awaited.delete(cell.column)
      }
    }
  }
  for (const cell of cellsIn(rows)) cell.isPerson = known.has(withoutRemark(cell.text))
}

/** Splits a sheet between columns and between rows, until each part has one table. */
function split(rows: Row[]): Row[][] {
  const column = findTableBeside(rows)
  const parts = column > 0 ? splitColumns(rows, column) : splitRows(rows)
  return parts.length > 1 ? parts.flatMap(split) : [rows]
}

/**
 * Returns the first column of a table that begins beside another, or -1: "姓名 | 实发 |  | 姓名 | 实发". It begins after an empty
 * column, or where the titles are repeated, and has names before its amounts.
 */
function findTableBeside(rows: Row[]) {
  const { titles, start: top } = readTitles(rows)
  const columns = [...titles.keys()]
  const filled = new Set(cellsIn(rows.slice(top)).flatMap(columnsOf))
  const first = Math.min(...filled)
  const hasPeople = (column: number) => rows.some((row) => isPerson(row[column]))
  const hasAmounts = (column: number) =>
    rows.some((row) => row[column]?.isAmount) && !rows.some((row) => matches(row[column], patterns.noAmounts))
  const isRepeated = (title: FilledCell | undefined) =>
    titles.find((other) => other?.text === title?.text)?.column !== title?.column

  return columns.findIndex((start) => {
    if (start <= first || (filled.has(start - 1) && !isRepeated(titles[start]))) return false
    const nameColumn = columns.slice(start).find(hasPeople)
    if (nameColumn === undefined || columns.slice(start, nameColumn + 1).some(hasAmounts)) return false
    if (isNameTitle(titles[nameColumn])) return true
    // Mentors have no table of their own: "姓名 |  | 师傅 | 底薪 | 实发".
    const left = columns.slice(0, start).findLast((column) => filled.has(column))!
    if (nameColumn === start && isNameTitle(titles[left])) return false
    // Without a title for names, the people may be those to the left, once more: "姓名 | 底薪 |  | 收款人 | 实发".
    const isOther = (row: Row) =>
      isPerson(row[nameColumn]) && !textsOf(row.slice(0, start)).includes(row[nameColumn]!.text)
    return rows.some(isOther)
  })
}

function splitColumns(rows: Row[], start: number) {
  const without = (from: number, to?: number) =>
    rows.map((row) => [...row].fill(undefined, from, to)).filter((row) => row.some(Boolean))
  return [without(start), without(0, start)]
}

/** Splits a sheet above the titles of each further table. */
function splitRows(rows: Row[]) {
  const starts: number[] = []
  let titles = { start: 0, end: -1 }
  for (const index of rows.keys()) {
    // Right below titles, only 姓名 begins a table. Other words explain the titles: "必填 | 合同工资 | 自动计算实发".
    const isExplanation = index === titles.end && !rows[index]!.some((cell) => matches(cell, patterns.names))
    if (index < titles.end || isExplanation || !isTitleRow(rows, index, titles.end > 0)) continue
    titles = readTitles(rows, index)
    const hasCaption = titles.start > 0 && cellsIn([rows[titles.start - 1]!]).length === 1
    starts.push(hasCaption ? titles.start - 1 : titles.start)
  }
  const parts = [0, ...starts.slice(1)].map((start, index) => rows.slice(start, starts[index + 1]))
  // A part is empty if two rows of titles share their headings.
  return parts.filter((part) => part.length)
}

function readTable(rows: Row[]): Table {
  const { start, end, titles } = readTitles(rows)
  const below = rows.slice(end)
  const isUsed = (column: number) => !!titles[column] || below.some((row) => row[column])
  // A column without a title or a neighbour has notes beside the table.
  const isOwn = (column: number) => isUsed(column) && (titles[column] || isUsed(column - 1) || isUsed(column + 1))
  const columns = [...titles.keys()].filter(isOwn)
  const read = (row: Row) => columns.map((column) => row[column])
  return { caption: cellsIn(rows.slice(0, start)).at(-1)?.text ?? '', titles: read(titles), rows: below.map(read) }
}
