import { compare, parseDecimal } from './decimals'
import type { Money } from './money'
import { bare, comparableName, countEach } from './names'
import { formatMoney, toFixedDecimals } from './numbers'
import { areEqualAmounts } from './payColumns'
import { parsePay, type PayColumns, type PaySheet } from './paySheet'
import { matches, patterns } from './payWords'
import { isWord, type FilledCell, type Row } from './sheetCells'

/** Limits for a pay sheet, checked in the app and on the server. */
export const maxPayslips = 2000
export const maxColumns = 100

/** A person's row in a pay sheet. The person's payslip is made from it. */
export interface PersonPay {
  userName: string
  payAmt: Money
  /** Texts of the row. The net amount is as in the sheet, but with all cents. */
  cells: string[]
  /** Index of the row in the spreadsheet. */
  row: number
  isHidden: boolean
  /**
   * Whether the row adds up people above. The row of a boss who earns as much as all of them looks the same, so that the
   * office can still tick it.
   */
  isTotal: boolean
}

/**
 * Finds the lines with a name and an amount. `furtherRows` are rows of these people that no payslip shows: the parts of a
 * total, and rows below a merged name. `leftOut` is everything else, such as totals and signatures.
 */
export function readPayLines({ titles, rows, sources, hidden }: PaySheet, columns: PayColumns) {
  const [nameColumn, amountColumn] = [titles.indexOf(columns.userNameField), titles.indexOf(columns.payAmtField)]
  const lines: PersonPay[] = []
  const summed: SummedRow[] = []
  const furtherRows: string[][] = []
  const leftOut: string[][] = []
  /** The row of the person above, if further rows may belong to it. */
  let above: Row = []
  /** The lines of the person above since the last total. */
  let ownLines: PersonPay[] = []
  const isWorkColumn = titles.map((title) => patterns.work.test(bare(title)))
  const lineOf = (userName: string, payAmt: Money, cells: string[], row: number): PersonPay => {
    const ownCells = [...cells]
    ownCells[nameColumn] = userName
    ownCells[amountColumn] = netPayText(cells[amountColumn]!, payAmt)
    return { userName, payAmt, cells: ownCells, row, isHidden: hidden.has(cells), isTotal: false }
  }
  for (const [index, cells] of rows.entries()) {
    const source = sources[index]!
    const pay = source[amountColumn]
    const name =
      source[nameColumn] ?? (pay?.value && continues(above, source, isWorkColumn) ? above[nameColumn] : undefined)
    const payAmt = pay && !Number.isNaN(pay.value) && parsePay(toFixedDecimals(pay.value, 2))
    const isOwnTotal = addsUpOwnLines(source, ownLines, name, pay)
    const isTotal = !isOwnTotal && isNamedTotal(source, name, pay)
    const userName = isOwnTotal ? ownLines[0]!.userName : name?.text
    const isPerson = !!userName && !isTotal
    // Rows below a total, or below somebody on leave, may be other people's.
    if (source[nameColumn] || isTotal) above = isPerson && pay?.value ? source : []
    if (isOwnTotal) {
      // The total replaces the lines that it adds up.
      furtherRows.push(...lines.splice(-ownLines.length).map((line) => line.cells))
      summed.splice(-ownLines.length)
    }
    if (isTotal || isOwnTotal || ownLines[0]?.userName !== userName) ownLines = []
    const { row } = source.find(Boolean)!
    if (isTotal) summed.push({ row, total: pay?.value, figures: [] })
    if (isPerson && payAmt) {
      const line = lineOf(userName, payAmt, cells, row)
      lines.push(line)
      if (!isOwnTotal) ownLines.push(line)
      const words = source.map((cell) => !!cell && cell !== name && isWord(cell))
      summed.push({ row, line, words, figures: [Number(payAmt), ...source.map((cell) => cell?.value ?? NaN)] })
    } else if (isPerson && name?.isRepeated) {
      furtherRows.push(cells)
      if (ownLines[0]) removeParts(ownLines[0].cells, source, amountColumn)
    } else leftOut.push(cells)
  }
  markTotals(summed)
  return { lines, furtherRows, leftOut }
}

/**
 * Removes from a person's cells what a further row of theirs has, too, except the net pay. The payslip would otherwise show
 * the first of several amounts as if it were the only one.
 */
function removeParts(cells: string[], furtherRow: Row, amountColumn: number) {
  for (const [column, cell] of furtherRow.entries())
    if (cell && !cell.isRepeated && column !== amountColumn) cells[column] = ''
}

/** Whether a row adds up those of the person above: "张伟 | 圆领 | 1680", "张伟 | 高领 | 1462", "张伟 | 小计 | 3142". */
function addsUpOwnLines(row: Row, ownLines: PersonPay[], name?: FilledCell, pay?: FilledCell) {
  const isOthers = name && name.text !== ownLines[0]?.userName && !matches(name, patterns.total)
  if (ownLines.length < 2 || !pay || isOthers || !row.some((cell) => matches(cell, patterns.total))) return false
  const sum = ownLines.reduce((total, { payAmt }) => total + Number(payAmt), 0)
  return areEqualAmounts(sum, pay.value)
}

/**
 * Whether a row without a name goes on with the person above. Piecework lists may write the name only into the first of a
 * person's rows, which would otherwise be taken for the whole pay. `isWorkColumn` marks columns in which numbers are
 * styles or dates.
 */
function continues(above: Row, row: Row, isWorkColumn: boolean[]) {
  const isWork = (cell: FilledCell | undefined, column: number) =>
    !!cell && (isWorkColumn[column] || !isFigure(cell.text))
  return row.some((cell, column) => isWork(cell, column) && isWork(above[column], column))
}

/** Whether a row says that it adds up others, even if somebody has signed in the column of names. */
function isNamedTotal(row: Row, name?: FilledCell, pay?: FilledCell) {
  const before = cellsBetween(row, -1, name?.column ?? Infinity)
  // If a person has several rows, "合计" stands in that of the person's own total.
  const after = name?.hasSeveralRows ? [] : cellsBetween(row, name?.column, pay?.column)
  return (
    matches(name, patterns.total) ||
    before.some((cell) => matches(cell, patterns.totalBeforeName)) ||
    after.some((cell) => matches(cell, patterns.totalAfterName))
  )
}

/** Cells between two columns of the spreadsheet. In the joined table, further lists may have their columns elsewhere. */
const cellsBetween = (row: Row, one = NaN, other = NaN) =>
  row.filter((cell) => cell && cell.column > Math.min(one, other) && cell.column < Math.max(one, other))

/** The row of a person, or of a total that says so. */
interface SummedRow {
  row: number
  line?: PersonPay
  /** The net amount of a total. */
  total?: number
  /** For each column except that of the names, whether the row has a word there, such as a job. */
  words?: boolean[]
  /** The net pay, then the numbers in all cells. NaN stands for other cells. */
  figures: number[]
}

/** Marks rows in which somebody has signed beside a total, such as "总经理 | 林小满 | 17237.42". */
function markTotals(rows: SummedRow[]) {
  const nameIn = ({ line }: SummedRow) => comparableName(line?.userName ?? '')
  const times = countEach(rows.map(nameIn))
  // Lists side by side were read one after the other, but their total is below all of them.
  rows.sort((one, other) => one.row - other.row)
  for (const [index, row] of rows.entries()) {
    const hasOwnRow = times.get(nameIn(row))! > 1
    const mayBeTotal = !!row.line && summable(rows.slice(0, index)).some((others) => addsUp(row, others, hasOwnRow))
    if (mayBeTotal) row.line!.isTotal = !isPartOfTotal(rows, index)
  }
}

/** Whether a total further down shows that a row is a person's: it only adds up if this row is included. */
function isPartOfTotal(rows: SummedRow[], index: number) {
  let sum = 0
  return rows.some(({ line, total }, position) => {
    if (line && !line.isTotal) sum += Number(line.payAmt)
    return position > index && !!total && Math.abs(sum - total) < position * 0.0051
  })
}

/** Returns the groups of rows that a total may add up. It may leave out hidden people. */
function summable(above: SummedRow[]) {
  const isTotal = ({ line }: SummedRow) => !line || line.isTotal
  return [above, above.filter(({ line }) => !line?.isHidden)].flatMap((rows) => [
    rows.filter((row) => !isTotal(row)),
    // A department begins after the last total.
    rows.slice(rows.findLastIndex(isTotal) + 1),
    // A boss who earns as much as the others together may have been taken for a total.
    rows,
  ])
}

/**
 * Whether a row is the total of others. A net pay that equals their sum may be a coincidence: all other figures must be
 * sums, too, unless there are several people and whoever has signed also has a row of their own.
 */
function addsUp({ figures, words }: SummedRow, others: SummedRow[], hasOwnRow: boolean) {
  const paid = others.filter(({ figures }) => figures[0]).length
  // Somebody with two jobs may earn as much in one of them as the only colleague above.
  const hasJob = () => others.some((other) => other.words?.some((hasWord, column) => hasWord && words?.[column]))
  if (!paid || (paid === 1 && (!hasOwnRow || hasJob()))) return false
  const compared = paid > 1 && hasOwnRow ? figures.slice(0, 1) : figures
  return compared.every((figure, column) => {
    const sum = others.reduce((total, { figures }) => total + (figures[column] || 0), 0)
    // The sheet may have added up amounts with more decimals: each person can change the sum by half a cent.
    return !(Math.abs(sum - figure) > others.length * 0.0051)
  })
}

/** Whether employees may read a column: yes or no by its title. */
export type Ticks = Record<string, boolean>

/** Makes titles of different months comparable: "11月考核（分）", "2026年12月 考核(分)" and "一月份考核【分】". */
export const comparableTitle = (title: string) =>
  bare(title)
    .replace(/\p{Ps}/gu, '(')
    .replace(/\p{Pe}/gu, ')')
    .replace(/\(?(\d+年)?(\d+|[元一二三四五六七八九十]+)月份?\)?|20\d\d[./-]?\d\d?/g, '')

/** Returns the ticks by comparable title. If two titles are then equal, the hidden column counts. */
export function comparableTicks(ticks: Ticks): Ticks {
  const found = new Map<string, boolean>()
  for (const [title, isTicked] of Object.entries(ticks)) {
    const comparable = comparableTitle(title)
    found.set(comparable, isTicked && found.get(comparable) !== false)
  }
  return Object.fromEntries(found)
}

export interface PayTable {
  titles: readonly string[]
  lines: readonly PersonPay[]
  columns: PayColumns
  /** Ticks of earlier payrolls. */
  ticks: Ticks
}

/**
 * Returns which columns employees may read, unless the office decides otherwise. Figures are ticked as in earlier
 * payrolls, or by a rule if they are new. Words aren't: the next remarks may not be for employees. Leaves out columns
 * without a title or a value.
 */
export function tickColumns({ titles, lines, columns, ticks }: PayTable): Ticks {
  const fixed = [titles.indexOf(columns.userNameField), titles.indexOf(columns.payAmtField)]
  const between = titles.slice(Math.min(...fixed) + 1, Math.max(...fixed))
  const earlier = comparableTicks(ticks)
  const isNewTicked = (title: string) =>
    between.includes(title) && !privateWords.test(bare(title)) && !wasHidden(comparableTitle(title), earlier, titles)
  const found = titles.flatMap((title, column) => {
    const texts = lines.map(({ cells }) => bare(cells[column]!)).filter(isFilled)
    if (fixed.includes(column) || untitled.test(title) || !texts.length) return []
    return [[title, areFigures(texts) && (earlier[comparableTitle(title)] ?? isNewTicked(title))]]
  })
  return Object.fromEntries(found)
}

/**
 * Whether all columns of this name were hidden, and one of them is gone: probably, only the heading above it has changed.
 */
function wasHidden(title: string, earlier: Ticks, titles: readonly string[]) {
  const nameOf = (whole: string) => whole.split('·').at(-1)
  const alike = Object.keys(earlier).filter((one) => nameOf(one) === nameOf(title))
  return !alike.some((one) => earlier[one]) && !alike.every((one) => titles.map(comparableTitle).includes(one))
}

/** Whether a text says something. "-" and "无" count as empty. */
const isFilled = (text: string) => /[\p{L}\d]/u.test(text) && text !== '无'

function areFigures(texts: string[]) {
  const words = texts.filter((text) => /\p{L}/u.test(text))
  // "462", "未参保", "未参保": the others must see what was deducted.
  const isSameWord = words.length > 1 && words.length < texts.length && new Set(words).size === 1
  return isSameWord || texts.filter(isFigure).length > texts.length / 2
}

/** Whether a text is a number, a time or a date, perhaps with a unit: "-300", "22天", "2026年12月1日". */
const isFigure = (text: string) => /^\P{L}*\d/u.test(text) && !/\p{L}{3}/u.test(text)
/** "第4列": a column without a title is named by its position, where next month's sheet may have company costs. */
const untitled = /第\d+列$/
const privateWords = /公开|可见|不[给对向]员工|单位|公司|企业|雇主|成本|利润|毛利|净利|employer|company|cost|profit/i

function netPayText(text: string, payAmt: Money) {
  const shown = parseDecimal(text)
  return shown && !compare(shown, payAmt) ? text : formatMoney(payAmt)
}

/** Returns each name's member id, or "" if the name is unknown or occurs twice in `names` or `members`. */
export function findMemberIds(names: readonly string[], members: readonly { userId: string; userName: string }[]) {
  const sought = names.map(comparableName)
  const times = countEach(sought)
  const bearers = countEach(members.map(({ userName }) => comparableName(userName)))
  const idOf = new Map(members.map(({ userId, userName }) => [comparableName(userName), userId]))
  return sought.map((name) => (times.get(name) === 1 && bearers.get(name) === 1 ? idOf.get(name)! : ''))
}
