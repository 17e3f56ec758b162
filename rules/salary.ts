import { parseDecimal, round } from './decimals'
import type { Money } from './money'

/** What both sides accept of a pay sheet. */
export const mostPaid = 2000
export const mostColumns = 100

/** A pay sheet: each row has a cell for each title. */
export interface PaySheet {
  titles: string[]
  rows: string[][]
}

/** What programs for sheets put into cells. */
export type Cell = string | number | boolean | Date | null | undefined

/**
 * Finds the table in a sheet: the titles are in the first row that names people, below whatever heading the sheet
 * has. Columns and rows without content are left out.
 */
export function readPaySheet(cells: readonly (readonly Cell[])[]): PaySheet {
  const written = cells.map((row) => row.map(textOf)).filter((row) => row.some(Boolean))
  const found = written.findIndex((row) => row.some(isNameTitle))
  const [first = [], ...rows] = written.slice(Math.max(found, 0))
  const width = Math.max(0, ...[first, ...rows].map((row) => row.length))
  const columns = Array.from({ length: width }, (_, column) => column).filter((column) =>
    rows.some((row) => row[column]),
  )
  return {
    titles: distinct(columns.map((column) => first[column] || `第${column + 1}列`)),
    rows: rows.map((row) => columns.map((column) => row[column] ?? '')),
  }
}

/** Sheets hold numbers with far more digits than they show. */
function textOf(cell: Cell) {
  if (typeof cell === 'number') return String(Number(cell.toFixed(Math.abs(cell) < 1 ? 4 : 2)))
  if (cell instanceof Date) return cell.toISOString().slice(0, 10)
  return String(cell ?? '')
    .replace(/\s+/g, ' ')
    .trim()
}

/** Two columns of one title would be one on the slip. */
function distinct(titles: string[]) {
  const taken = new Set<string>()
  for (const title of titles) {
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
  const amount = parseDecimal(cell.replace(/^[¥￥]|元$/g, ''), 2, 14)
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
    if (userName && payAmt && !/^(合计|总计|小计|共计)/.test(bare(userName))) lines.push({ userName, payAmt, cells })
    else leftOut.push(cells)
  }
  return { lines, leftOut }
}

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
