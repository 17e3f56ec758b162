import { bare } from './names'
import { isPayTitle, matches, patterns } from './payWords'
import { includesAmount, isWord, type FilledCell } from './sheetCells'

export interface Column {
  /** The cell above the title, such as "11月工资". */
  caption?: FilledCell
  /** Undefined for a column without a title. */
  title?: FilledCell
  cells: FilledCell[]
}

const only = (found: Column[]) => (found.length === 1 ? found[0] : undefined)
export const isAmountColumn = ({ title, cells }: Column) => !matches(title, patterns.noAmounts) && includesAmount(cells)

/** Finds the column of the net pay. Returns undefined if people may get another amount: the office then chooses. */
export function findNetPay(columns: Column[]) {
  const isNet = ({ title }: Column) => !!title && patterns.net.test(bare(title.fullTitle ?? title.text))
  const isCost = (column: Column) => matches(column.title, patterns.costs) && !isNet(column)
  const amounts = withoutSplit(columns.filter((column) => isAmountColumn(column) && !isCost(column)))
  const isNetIfLast = (column: Column) =>
    column === amounts.at(-1) && isPayTitle(column.title) && !isPartOfPay(column, amounts)
  const named = amounts.filter(isNet)
  const total = named.at(-1)
  // "银行实发 | 现金实发 | 实发合计"
  const hasTotal = total && isSumOf(total, named.slice(0, -1))
  // "实发补贴 | 税后工资": either may be the net pay.
  const possible = amounts.filter((column) => isNet(column) || isNetIfLast(column))
  // Next month's column may still be empty.
  const empty = possible.length ? [] : columns.filter(isNet)
  const net = hasTotal ? total : only([...possible, ...empty])
  return net && isCorrected(net, amounts) ? undefined : net
}

/** Whether the last amount is only a part of the pay: "东店 · 工资 | 西店 · 工资", "底薪 | 天数 | 日薪 | 工资". */
function isPartOfPay({ title, cells }: Column, amounts: Column[]) {
  const [quantity, price] = amounts.slice(-3, -1)
  const furtherPay = amounts.slice(0, -3).filter((column) => !matches(column.title, patterns.quantity))
  const lacksFurtherPay = ({ row, value }: FilledCell) =>
    !!value &&
    furtherPay.some((column) => amountIn(column, row)) &&
    areEqualAmounts(amountIn(quantity!, row) * amountIn(price!, row), value)
  return amounts.slice(0, -1).some((other) => other.title?.text === title?.text) || cells.some(lacksFurtherPay)
}

/**
 * Finds a total that can only be the net pay: "姓名 | 底薪 | 提成 | 合计". Returns undefined if it may lack deductions or
 * include expenses.
 */
export function findOnlyTotal(columns: Column[]) {
  const amounts = columns.filter(isAmountColumn)
  const total = amounts.at(-1)
  if (!total || !matches(total.title, patterns.total, patterns.wholeAmount)) return undefined
  const parts = columns.slice(columns.indexOf(amounts[0]!), columns.indexOf(total))
  const isUnclear = (column: Column) =>
    !isAmountColumn(column) ||
    isPayTitle(column.title) ||
    matches(column.title, patterns.corrections, patterns.costs, patterns.months)
  const pay = parts.filter(({ title }) => matches(title, patterns.money))
  // "日工资 | 早班 | 晚班 | 合计": this may be a number of days.
  const isLess = total.cells.some(({ row, value }) => pay.some((part) => value + 0.006 < amountIn(part, row)))
  return pay.length && !isLess && !parts.some(isUnclear) && !isPartOfPay(total, amounts) ? total : undefined
}

const amountIn = ({ cells }: Column, row: number) => cells.find((cell) => cell.row === row)?.value || 0
export const areEqualAmounts = (one: number, other: number) => Math.abs(one - other) < 0.006

/** Whether each amount of a column is the sum of those in several others. */
const isSumOf = ({ cells }: Column, parts: Column[]) =>
  cells.every(({ row, value }) =>
    areEqualAmounts(
      value || 0,
      parts.reduce((sum, part) => sum + amountIn(part, row), 0),
    ),
  )

/** Leaves out the last columns if they only split the amount before them: "工资 | 现金 | 转账". */
function withoutSplit(columns: Column[]) {
  const whole = columns.findLastIndex(({ title }) => !matches(title, patterns.waysToPay))
  return columns[whole] && isSumOf(columns[whole], columns.slice(whole + 1)) ? columns.slice(0, whole + 1) : columns
}

/**
 * Whether later columns add to the net pay or subtract from it, and then show what people really get:
 * "应发 | 实发工资 | 报销 | 合计".
 */
function isCorrected(net: Column, amounts: Column[]) {
  const index = amounts.indexOf(net)
  // Each further column doubles the number of possible results.
  const later = amounts.slice(index + 1, index + 9)
  // "实发工资 | 奖金 | 实发奖金": people get both.
  if (later.some(({ title }) => matches(title, patterns.furtherPay) && !matches(title, patterns.waysToPay))) return true
  return net.cells.some(({ row, value }) => {
    let results = [value]
    return later.some((column) => {
      const amount = amountIn(column, row)
      // "实发 4999.6 | 取整 5000"
      const isRounded = Math.abs(amount - value) < 1 && !areEqualAmounts(amount, value)
      if (isRounded || results.some((result) => amount && result !== value && areEqualAmounts(result, amount)))
        return true
      if (matches(column.title, patterns.waysToPay, patterns.earlierPay)) return false
      // "实发 | 底薪 | 扣款": the first amount may be followed by its parts.
      results = results.flatMap((result) => [result + amount, ...(index ? [result - amount] : [])])
      return false
    })
  })
}

/** Finds the column with the names of those who are paid. Returns undefined if several columns may have them. */
export function findNames(columns: Column[], net?: Column) {
  const paid = findPaidRows(columns, net)
  const coversPaid = ({ cells }: Column) => cells.length >= paid.size * 0.75
  const withNames = columns.filter(mayBeNames)
  const possible = withNames.length > 1 ? withNames.filter(coversPaid) : withNames
  const [sure] = patterns.sureNames
    .map((pattern) => possible.filter(({ title }) => matches(title, pattern)))
    .filter((found) => found.length)
  const named = possible.filter((column) => column.title?.isNameTitle || looksLikeNames(column))
  // "师傅 | 搭档 | 实发": the first column may have nicknames, which aren't recognised.
  const recognised = named[0] === possible[0] || named.some(({ title }) => title?.isNameTitle) ? named : []
  const best = sure ?? recognised
  return only(best) ?? only(best.filter(looksLikeNames))
}

/** Returns the rows that pay somebody. Totals don't, nor do rows that are prepared for further people. */
function findPaidRows(columns: Column[], net?: Column) {
  const cells = columns.flatMap((column) => column.cells)
  const rowsWith = (isSought: (cell: FilledCell) => boolean) => new Set(cells.filter(isSought).map(({ row }) => row))
  const totals = rowsWith((cell) => matches(cell, patterns.total))
  // A total may stand there without a word.
  const withWords = rowsWith(isWord)
  const amounts = (net ? [net] : columns.filter(isAmountColumn)).flatMap((column) => column.cells)
  const paid = amounts.filter(({ value }) => value).map(({ row }) => row)
  return new Set(paid.filter((row) => withWords.has(row) && !totals.has(row)))
}

/** Whether a column may have the names of a table's people: words that are mostly different. A few may be namesakes. */
export function mayBeNames({ title, cells }: Column) {
  if (!title) return looksLikeNames({ cells })
  if (title.isNameTitle) return true
  if (isPayTitle(title) || matches(title, patterns.noNames, patterns.money)) return false
  const words = new Set(cells.filter(isWord).map(({ text }) => text))
  return words.size * 1.5 > cells.length
}

/** Whether most texts of a column look like names, and nearly all of these differ. Jobs such as 安装 look like names, too. */
export function looksLikeNames({ cells }: Pick<Column, 'cells'>) {
  const names = cells.filter((cell) => cell.isName)
  const others = cells.filter((cell) => !cell.isName && !matches(cell, patterns.total))
  return names.length > others.length && new Set(names.map(({ text }) => text)).size * 1.25 > names.length
}
