import { parseDecimal, round } from './decimals'
import { maxMoneyWholeDigits, type Money } from './money'
import { toFixedDecimals } from './numbers'

/** Limits for a pay sheet, checked in the app and on the server. */
export const maxPayslips = 2000
export const maxColumns = 100

/** The table that `readPaySheet` finds in a spreadsheet: each row has a cell for each column title. */
export interface PaySheet {
  /**
   * Empty if no row of titles was found. `rows` then has all rows of the sheet, so that the person can point out the
   * titles.
   */
  titles: string[]
  rows: string[][]
  /** The column titles of each list of people that the sheet contains, with "" for a column without a title. */
  lists: string[][]
}

/** A cell of a spreadsheet: its text as people see it, or a number if the cell has no number format. */
export type Cell = string | number | undefined

/** Cells below one another that are merged into one. The text is in the top row. */
export interface MergedRows {
  column: number
  top: number
  bottom: number
}

/**
 * Finds the table of people in a pay sheet, whatever heading is above it. Several lists, below or beside one another,
 * are joined. `nameTitle` is the title above the names, if the person had to point it out.
 */
export function readPaySheet(
  cells: readonly (readonly Cell[])[],
  merged: readonly MergedRows[] = [],
  hiddenRows: ReadonlySet<number> = new Set(),
  nameTitle?: string,
): PaySheet {
  // Leaves out empty cells at the end of the sheet: cells with nothing but a border may go on for a million rows.
  const written = cells.slice(0, cells.findLastIndex((row) => row.some(textOf)) + 1)
  const width = written.reduce((widest, row) => Math.max(widest, row.findLastIndex(textOf) + 1), 0)
  const texts = written.map((row) => Array.from({ length: width }, (_, column) => textOf(row[column])))
  const nameColumnsOf = nameTitle ? (row: string[]) => columnsNamed(nameTitle, row) : findNameTitles(texts)
  const mergedTexts = merged.filter(({ column }) => column < width)
  fillMerged(texts, mergedTexts, new Set(texts.flatMap(nameColumnsOf)))

  // Leaves out hidden rows, except those with titles.
  const isShown = (row: string[], index: number) => !hiddenRows.has(index) || nameColumnsOf(row).length > 0
  const rows = texts.filter((row, index) => row.some(Boolean) && isShown(row, index))
  if (!rows.some((row) => nameColumnsOf(row).length)) return { titles: [], rows, lists: [] }
  return joined(readTables(rows, nameColumnsOf))
}

const columnsNamed = (title: string, row: string[]) =>
  row.flatMap((text, column) => (bare(text) === bare(title) ? column : []))

type NameColumnsOf = (row: string[]) => number[]

interface List {
  columns: { name: string; isTitled: boolean }[]
  rows: string[][]
}

function readTables(rows: string[][], nameColumnsOf: NameColumnsOf): List[] {
  const beside = findTableBeside(rows, nameColumnsOf)
  if (beside) {
    const parts = [rows.map((row) => row.slice(0, beside)), rows.map((row) => row.slice(beside))]
    return parts.flatMap((part) => readTables(part, nameColumnsOf))
  }
  const toNextList = () => rows.findIndex((row) => nameColumnsOf(row).length)
  rows.splice(0, toNextList())
  const lists: List[] = []
  while (rows.length) {
    const nameColumns = nameColumnsOf(rows[0]!)
    const titles = takeTitles(rows, nameColumns[0]!)
    const people = rows.splice(0, toNextList() < 0 ? rows.length : toNextList())
    lists.push(...readBeside(titles, people, nameColumns))
  }
  return lists
}

/**
 * Looks for two tables side by side of which one begins further down, so that its titles are beside a person of the
 * other. Returns the first column of the right table.
 */
function findTableBeside(rows: string[][], nameColumnsOf: NameColumnsOf) {
  let above: number[] = []
  for (const row of rows.filter((row) => nameColumnsOf(row).length)) {
    const names = nameColumnsOf(row)
    const person = above.find((column) => row[column] && !names.includes(column))
    if (person !== undefined && row.some(parsePay)) {
      const [left, right] = [Math.min(person, names[0]!), Math.max(person, names[0]!)]
      const isGap = (column: number) => column > left && column < right && !rows.some((row) => row[column])
      const gap = row.findLastIndex((_, column) => isGap(column))
      return gap < 0 ? right : gap + 1
    }
    above = names
  }
}

/**
 * Spreadsheets store more decimals than they show. Numbers with more than four decimals are rounded to two, or to four
 * if they are below 1.
 */
function textOf(cell: Cell) {
  if (typeof cell !== 'number') return (cell ?? '').replace(/\s+/g, ' ').trim()
  const short = Number(toFixedDecimals(cell, 4))
  const isExact = short === Number(cell.toPrecision(15))
  return String(isExact || Math.abs(cell) < 1 ? short : Number(toFixedDecimals(cell, 2)))
}

/** Returns a function that finds the columns where a row has a title for names, such as "姓名". */
function findNameTitles(rows: string[][]) {
  const columnsOf = (row: string[], kind: RegExp) =>
    row.flatMap((text, column) => (kind.test(bare(text)) ? column : []))
  // "员工" is a title only if the row also has a title for amounts: otherwise it is somebody's job.
  const fits = (row: string[], kind: RegExp) =>
    columnsOf(row, kind).length > 0 && (kind !== holderTitle || row.some((text) => bestOf(amountTitles, [text])))
  const used = nameTitles.find((kind) => rows.some((row) => fits(row, kind)))
  return (row: string[]) => (used && fits(row, used) ? columnsOf(row, used) : [])
}

/**
 * Copies the text of a merged cell into each of its rows. If all these rows belong to one person, only the first row
 * keeps the text: otherwise, an amount would count several times.
 */
function fillMerged(texts: string[][], merged: readonly MergedRows[], nameColumns: ReadonlySet<number>) {
  const names = merged.filter(({ column }) => nameColumns.has(column))
  for (const { column, top, bottom } of merged) {
    if (!nameColumns.has(column) && names.some((name) => name.top === top && name.bottom === bottom)) continue
    for (const row of texts.slice(top + 1, bottom + 1)) row[column] = texts[top]![column] ?? ''
  }
}

interface Title {
  text: string
  /** Heading in the row above, which this title shares with its neighbours; "" if there is none. */
  group: string
}

/**
 * Removes the title rows from `rows` and returns the columns' titles. There can be several such rows: "扣款" above "社保"
 * and "个税", for example.
 */
function takeTitles(rows: string[][], nameColumn: number) {
  let titles = rows.shift()!.map((text): Title => ({ text, group: '' }))
  while (rows[0] && hasTitles(rows[0], titles, nameColumn)) titles = underGroups(titles, rows.shift()!)
  return titles
}

/** Whether a row continues the titles above it: it adds titles, and has neither a name nor an amount. */
function hasTitles(row: string[], above: Title[], nameColumn: number) {
  if (row[nameColumn]) return row[nameColumn] === above[nameColumn]!.text
  return row.some((text, column) => text && !above[column]!.text) && !row.some(parsePay)
}

function underGroups(above: Title[], row: string[]) {
  return above.map((title, column) => {
    const text = row[column]
    if (!text || text === title.text) return title
    return { text, group: above.slice(0, column + 1).findLast((group) => group.text)?.text ?? '' }
  })
}

/** Splits lists that stand side by side in the same rows: otherwise two people would share a payslip. */
function readBeside(titles: Title[], rows: string[][], nameColumns: number[]): List[] {
  const [first = 0, ...more] = nameColumns
  const isFilled = (column: number) => rows.some((row) => row[column])
  const texts = titles.map(({ text }, column) => text || (isFilled(column) ? `第${column + 1}列` : ''))
  const again = more.filter((column) => bare(texts[column]!) === bare(texts[first]!))
  const repeated = again.filter((column) =>
    rows.every((row) => !row[column] || bare(row[column]) === bare(row[first]!)),
  )
  // A second column of names begins another list only if there are amounts between the two. Otherwise it may name the
  // supervisors of the people in the first column.
  const hasAmounts = (column: number, index: number) =>
    bestOf(amountTitles, texts.slice(again[index - 1] ?? first, column))
  const others = again.filter((column, index) => !repeated.includes(column) && hasAmounts(column, index))
  const starts = [0, ...others.map((column, index) => startOfList(texts, column, others[index - 1] ?? first))]
  return starts.map((start, listIndex) => {
    const columns = [...texts.keys()].slice(start, starts[listIndex + 1]).filter((column) => !repeated.includes(column))
    const names = distinct(columns.map((column) => ({ ...titles[column]!, text: texts[column]! })))
    return {
      columns: columns.map((column, index) => ({ name: names[index]!, isTitled: !!titles[column]!.text })),
      rows: rows.map((row) => columns.map((column) => row[column]!)),
    }
  })
}

/**
 * A pay sheet can have several lists of people side by side. Returns the column where the list with the names in
 * `nameColumn` begins: after an empty column, or where the titles of the list to its left repeat.
 */
function startOfList(titles: string[], nameColumn: number, namesBefore: number) {
  const gap = titles.lastIndexOf('', nameColumn)
  const isBetween = !titles.slice(gap + 1, nameColumn).some((title) => titles.includes(title, nameColumn))
  if (gap > namesBefore && isBetween) return gap + 1
  let before = 0
  while (titles[nameColumn - before - 1] === titles[namesBefore - before - 1]) before++
  return nameColumn - before
}

function joined(lists: List[]): PaySheet {
  const namesOf = (list: List) => list.columns.map(({ name }) => name)
  const all = [...new Set(lists.flatMap(namesOf))]
  const rows = lists.flatMap((list) => {
    const columns = all.map((title) => namesOf(list).indexOf(title))
    return list.rows.map((row) => columns.map((column) => row[column] ?? '')).filter((row) => row.some(Boolean))
  })
  const filled = all.filter((_, column) => rows.some((row) => row[column]))
  // Leaves out empty columns. If all columns of net pay ("实发") are empty, they stay: without them, gross pay ("应发")
  // would be taken for the net pay.
  const amounts = bestOf(amountTitles, all)
  const titles = amounts?.some((title) => filled.includes(title))
    ? filled
    : all.filter((title) => filled.includes(title) || amounts?.includes(title))
  const columns = titles.map((title) => all.indexOf(title))
  return {
    titles,
    rows: rows.map((row) => columns.map((column) => row[column]!)),
    lists: lists.map((list) => list.columns.map(({ name, isTitled }) => (isTitled ? name : ''))),
  }
}

/**
 * Returns the titles of the columns that certainly belong to the table. Columns beyond an untitled one may hold private
 * notes of whoever made the sheet.
 */
export function findPayTableTitles({ lists }: PaySheet, { userNameField, payAmtField }: PayColumns) {
  const inside = new Set<string>()
  const outside = new Set<string>()
  for (const titles of lists) {
    const [left, right] = [titles.indexOf(userNameField), titles.indexOf(payAmtField)].sort((a, b) => a - b)
    if (left! < 0) continue
    const gap = titles.indexOf('', right)
    const [start, end] = [titles.lastIndexOf('', left) + 1, gap < 0 ? titles.length : gap]
    titles.forEach((title, column) => (column >= start && column < end ? inside : outside).add(title))
  }
  return new Set([...inside].filter((title) => title && !outside.has(title)))
}

/** Makes titles unique: two columns with the same title would become one on the payslip. */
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

/**
 * Patterns for column titles; in each list, the most certain comes first. A remark may follow a title, as in
 * "*姓名（必填）", but not a number: "姓名(2)" is a second column of names.
 */
const holderTitle = /^\*?(户名|员工)(\(\D*\))?[*:]?$/
const nameTitles = [/^\*?(员工|职工)?姓名(\(\D*\))?[*:]?$/, /^\*?(员工|职工)?(名字|名称)(\(\D*\))?[*:]?$/, holderTitle]
const netTitles = [/实发|实付|到手/, /净额|净工资|税后工资|实领/]
const amountTitles = [...netTitles, /应发|合计|总额/, /工资|金额/]

/**
 * Tries the patterns in order. Returns all titles that match the first successful one, or undefined if none succeeds.
 */
const bestOf = (kinds: RegExp[], titles: string[]) =>
  kinds.map((kind) => titles.filter((title) => kind.test(bare(title)))).find((found) => found.length)

export interface PayColumns {
  userNameField: string
  payAmtField: string
}

/** Guesses which columns hold the names and the net amounts; "" if that isn't certain. */
export function guessColumns({ titles }: Pick<PaySheet, 'titles'>): PayColumns {
  const only = (found: string[] = []) => (found.length === 1 && !/上个?月/.test(found[0]!) ? found[0]! : '')
  const names = only(bestOf(nameTitles, titles))
  // If there are two columns of names, the person has to choose: the wrong one would give people somebody else's pay.
  const isCertain = !titles.includes(`${names}(2)`)
  return { userNameField: isCertain ? names : '', payAmtField: only(bestOf(netTitles, titles)) }
}

/** An amount as sheets write it: "¥8,123.456" is 8123.46. */
export function parsePay(cell: string): Money | undefined {
  const amount = parseDecimal(cell, 2, maxMoneyWholeDigits)
  return amount && round(amount, 2)
}

/** A person's row in a pay sheet. The person's payslip is made from it. */
export interface PersonPay {
  userName: string
  payAmt: Money
  cells: string[]
}

/** Finds the lines with a name and an amount; `leftOut` are all others, such as totals and signatures. */
export function readPayLines({ titles, rows }: Omit<PaySheet, 'lists'>, columns: PayColumns) {
  const [nameColumn, amountColumn] = [titles.indexOf(columns.userNameField), titles.indexOf(columns.payAmtField)]
  const lines: PersonPay[] = []
  const leftOut: string[][] = []
  for (const cells of rows) {
    const [userName, payAmt] = [cells[nameColumn] ?? '', parsePay(cells[amountColumn] ?? '')]
    if (userName && payAmt && !isTotal(userName, cells.slice(0, nameColumn))) lines.push({ userName, payAmt, cells })
    else leftOut.push(cells)
  }
  return { lines, leftOut }
}

/**
 * Recognises a row of totals by a word such as "小计", in the name or in a cell to its left. On the left, the word must
 * not be part of a longer name: "数据汇总组" is a department.
 */
const isTotal = (name: string, before: string[]) =>
  /合计|总计|小计|共计|汇总/.test(bare(name)) ||
  before.some((cell) => /(合计|总计|小计|共计|汇总)($|\P{Script=Han}|人数|人民币|金额|工资)/u.test(bare(cell)))

/** Removes blanks, so that "张 伟" equals "张伟". */
const bare = (name: string) => name.normalize('NFKC').replace(/\s/g, '')

/** Returns each name's member id, or "" if the name is unknown or occurs twice in `names` or `members`. */
export function findMemberIds(names: readonly string[], members: readonly { userId: string; userName: string }[]) {
  const times = countEach(names.map(bare))
  const bearers = countEach(members.map(({ userName }) => bare(userName)))
  const idOf = new Map(members.map(({ userId, userName }) => [bare(userName), userId]))
  return names.map(bare).map((name) => (times.get(name) === 1 && bearers.get(name) === 1 ? idOf.get(name)! : ''))
}

/** Whether two sheets pay the same people, in whatever order. */
export function haveSamePeople(names: readonly string[], others: readonly string[]) {
  const [some, rest] = [names, others].map((list) => list.map(bare).sort().join('\n'))
  return some === rest
}

function countEach(names: string[]) {
  const counts = new Map<string, number>()
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1)
  return counts
}
