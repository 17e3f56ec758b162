import { parseDecimal, round } from './decimals'
import { mostMoneyDigits, type Money } from './money'
import { formatNumber } from './numbers'

/** What both sides accept of a pay sheet. */
export const mostPaid = 2000
export const mostColumns = 100

/** A pay sheet: each row has a cell for each title. */
export interface PaySheet {
  titles: string[]
  rows: string[][]
}

/** Text as the sheet shows it, or a number that it shows as it comes. */
export type Cell = string | number | undefined

/** Rows of a column that are one cell, which is written in the first of them. */
export interface MergedRows {
  column: number
  top: number
  bottom: number
}

/**
 * Finds the table in a sheet: the titles are in the first row that names people, below whatever heading the sheet
 * has, and in those right under it. Columns and rows without content are left out.
 */
export function readPaySheet(cells: readonly (readonly Cell[])[], merged: readonly MergedRows[] = []): PaySheet {
  const texts = cells.map((row) => Array.from(row, textOf))
  const top = Math.max(
    0,
    texts.findIndex((row) => row.some(isNameTitle)),
  )
  const nameColumn = texts[top]?.findIndex(isNameTitle) ?? -1
  fillMerged(texts, merged, nameColumn)
  const [first = [], ...rows] = texts.slice(top).filter((row) => row.some(Boolean))
  const width = Math.max(0, ...[first, ...rows].map((row) => row.length))
  let titles = Array.from({ length: width }, (_, column): Title => ({ text: first[column] ?? '', group: '' }))
  while (rows[0] && hasTitles(rows[0], titles, nameColumn)) titles = underGroups(titles, rows.shift()!)

  titles = titles.map(({ text, group }, column) => ({ text: text || `第${column + 1}列`, group }))
  const columns = titles.map((_, column) => column).filter((column) => rows.some((row) => row[column]))
  return {
    titles: distinct(columns.map((column) => titles[column]!)),
    rows: rows.map((row) => columns.map((column) => row[column] ?? '')),
  }
}

/** Sheets hold numbers with far more digits than they show. */
function textOf(cell: Cell) {
  if (typeof cell === 'number') return String(Number(formatNumber(cell, Math.abs(cell) < 1 ? 4 : 2)))
  return (cell ?? '').replace(/\s+/g, ' ').trim()
}

/** Each row gets what holds for it. But what is one cell beside a name of several rows is that person's once. */
function fillMerged(texts: string[][], merged: readonly MergedRows[], nameColumn: number) {
  const names = merged.filter(({ column }) => column === nameColumn)
  for (const { column, top, bottom } of merged) {
    if (column !== nameColumn && names.some((name) => name.top === top && name.bottom === bottom)) continue
    for (const row of texts.slice(top + 1, bottom + 1)) row[column] = texts[top]![column] ?? ''
  }
}

interface Title {
  text: string
  /** What stands above it and its neighbours. */
  group: string
}

/** Whether a row goes on with the titles above it: it names columns that have no name yet, and nobody. */
function hasTitles(row: string[], above: Title[], nameColumn: number) {
  if (nameColumn < 0) return false
  if (row[nameColumn]) return isNameTitle(row[nameColumn])
  return row.some((text, column) => text && !above[column]!.text) && !row.some(parsePay)
}

function underGroups(above: Title[], row: string[]) {
  return above.map((title, column) => {
    const text = row[column]
    if (!text || text === title.text) return title
    return { text, group: above.slice(0, column + 1).findLast((group) => group.text)?.text ?? '' }
  })
}

/** Two columns of one title would be one on the slip. */
function distinct(titles: Title[]) {
  const times = countEach(titles.map(({ text }) => text))
  const taken = new Set<string>()
  for (const { text, group } of titles) {
    const title = times.get(text)! > 1 ? group + text : text
    let [name, number] = [title, 1]
    while (taken.has(name)) name = `${title}(${++number})`
    taken.add(name)
  }
  return [...taken]
}

const isNameTitle = (title: string) => /^(员工|职工)?(姓名|名字|名称)$/.test(bare(title))
const amountTitles = [/实发|实付|到手/, /净额|净工资/, /应发|合计|总额/, /工资|金额/]

/** The columns that probably hold the names and the net amounts; "" where none does. */
export function guessColumns({ titles }: PaySheet) {
  const amount = amountTitles.map((words) => titles.findLast((title) => words.test(title))).find(Boolean)
  return { userNameField: titles.find(isNameTitle) ?? '', payAmtField: amount ?? '' }
}

/** An amount as sheets write it: "¥8,123.456" is 8123.46. */
export function parsePay(cell: string): Money | undefined {
  const amount = parseDecimal(cell, 2, mostMoneyDigits)
  return amount && round(amount, 2)
}

export interface PayLine {
  userName: string
  payAmt: Money
  cells: string[]
}

/** The lines that pay somebody; `leftOut` are those without a name or amount, such as totals and signatures. */
export function readPayLines({ titles, rows }: PaySheet, columns: { userNameField: string; payAmtField: string }) {
  const [nameColumn, amountColumn] = [titles.indexOf(columns.userNameField), titles.indexOf(columns.payAmtField)]
  const lines: PayLine[] = []
  const leftOut: string[][] = []
  for (const cells of rows) {
    const [userName, payAmt] = [cells[nameColumn] ?? '', parsePay(cells[amountColumn] ?? '')]
    if (userName && payAmt && !cells.slice(0, nameColumn + 1).some(isTotal)) lines.push({ userName, payAmt, cells })
    else leftOut.push(cells)
  }
  return { lines, leftOut }
}

/** "生产部小计" stands where the names are, or before them. */
const isTotal = (cell: string) => /合计|总计|小计|共计|汇总/.test(bare(cell))

/** Names are the same however many blanks stand in them. */
const bare = (name: string) => name.normalize('NFKC').replace(/\s/g, '')

/** Whose name each is: a member's when exactly one has it and it stands there once. */
export function matchNames(names: readonly string[], members: readonly { userId: string; userName: string }[]) {
  const times = countEach(names.map(bare))
  const bearers = countEach(members.map(({ userName }) => bare(userName)))
  const idOf = new Map(members.map(({ userId, userName }) => [bare(userName), userId]))
  return names.map(bare).map((name) => (times.get(name) === 1 && bearers.get(name) === 1 ? idOf.get(name)! : ''))
}

function countEach(names: string[]) {
  const counts = new Map<string, number>()
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1)
  return counts
}
