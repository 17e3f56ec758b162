import { bare } from './names'
import type { Table } from './payTables'
import { comparableTitle, isPerson } from './payTitles'
import { matches, patterns } from './payWords'
import { includesAmount, type FilledCell, type Row } from './sheetCells'

/** Finds the column of the people whom a table pays. Returns -1 if it isn't certain: the office then chooses. */
export function findNameColumn({ titles, rows }: Table) {
  const isPaid = (column: number) => rows.some((row) => isPerson(row[column]) && includesAmount(row))
  const people = [...titles.keys()].filter((column) => isPaid(column) && !matches(titles[column], patterns.otherPeople))
  const named = people.filter((column) => matches(titles[column], patterns.names))
  const first = named[0] ?? people[0] ?? -1
  // Columns after 姓名 may name mentors. If another column has the same people, either is right.
  const others = people.filter((column) => !named.length || named.includes(column) || column < first)
  const isOther = (row: Row, column: number) =>
    isPerson(row[column]) && isPerson(row[first]) && row[column]!.text !== row[first]!.text
  return others.some((column) => rows.some((row) => isOther(row, column))) ? -1 : first
}

/** Finds the columns of the net pay and of the last amount. `net` is -1 if it isn't certain: the office then chooses. */
export function findNetPay(table: Table) {
  const { titles, rows } = table
  const columns = [...titles.keys()]
  const isAmount = (column: number) =>
    rows.some((row) => row[column]?.isAmount) && !matches(titles[column], patterns.noAmounts, patterns.costs)
  const amounts = columns.filter(isAmount)
  // Parts of the net pay, such as "现金", are left out.
  const main = amounts.filter((column) => !changesNothing(titles[column]))
  const last = main.at(-1) ?? -1
  const isNet = (column: number) => saysNetPay(titles[column]?.fullTitle, ...patterns.net)
  const likely = main.filter((column) => isNet(column) || (column === last && isNetIfLast(main, table)))
  // Otherwise, the only net pay may be a way of paying, such as "银行实发", or the amounts aren't filled in yet.
  const candidates = [likely, amounts.filter(isNet), columns.filter(isNet)]
  const [net = -1, ...others] = candidates.find((found) => found.length) ?? []
  const isCertain = !others.length && !rows.some((row) => isChanged(row, net, amounts, titles))
  return { net: isCertain ? net : -1, last }
}

/** Whether a title means the net pay, and not a part of it: "绩效 · 实发". */
function saysNetPay(title = '', ...sought: RegExp[]) {
  // "实发工资（含奖金）" isn't only a bonus.
  const text = bare(title).replace(/\(.*?\)/g, '')
  return sought.some((pattern) => pattern.test(text)) && !patterns.otherPay.test(text)
}

/** Whether an amount leaves the net pay as it is: a part of it, or the pay of another month. */
const changesNothing = (title: FilledCell | undefined) => matches(title, patterns.waysToPay, patterns.otherTimes)
const amountIn = (row: Row, column: number) => row[column]?.amount ?? 0
/** Whether two amounts are equal to the cent. */
const areEqual = (one: number, other: number) => !!one && Math.abs(one - other) < 0.006

/** Whether the last amount is the net pay although its title may also stand above the gross pay: "底薪 | 社保 | 工资". */
function isNetIfLast(amounts: number[], { titles, rows }: Table) {
  const last = amounts.at(-1)!
  const comparable = titles.map((title) => comparableTitle(title?.text ?? ''))
  // "东店 · 工资 | 西店 · 工资": people get both.
  const isRepeated = comparable.indexOf(comparable[last]!) < last
  const isNet = saysNetPay(titles[last]?.text, ...patterns.netIfLast)
  return isNet && !isRepeated && !rows.some((row) => isPart(row, amounts, titles))
}

/** Whether the last amount is only for the pieces or days: "底薪 | 件数 | 单价 | 工资". */
function isPart(row: Row, amounts: number[], titles: Row) {
  const [quantity = 0, price = 0, last = 0] = amounts.slice(-3).map((column) => amountIn(row, column))
  const isPay = (column: number) => amountIn(row, column) && matches(titles[column], patterns.numbers)
  return areEqual(quantity * price, last) && amounts.slice(0, -3).some(isPay)
}

/** Whether later amounts change the net pay: "实发工资 5000 | 扣房租 300 | 打卡金额 4700". */
function isChanged(row: Row, net: number, amounts: number[], titles: Row) {
  const pay = amountIn(row, net)
  /** Amounts that people would get if some of the columns so far were added or deducted. */
  const possiblePay: number[] = []
  /** Sums of all columns so far, each added or deducted. Parts of the net pay are left out as soon as they add up to it. */
  let changes = [0]
  // Only eight amounts are tried, because each triples the number of possible results.
  for (const column of amounts.filter((column) => column > net && amountIn(row, column)).slice(0, 8)) {
    const amount = amountIn(row, column)
    if (possiblePay.some((result) => areEqual(result, amount))) return true
    const isPaid = matches(titles[column], patterns.total, patterns.waysToPay)
    if (isPaid && !areEqual(pay, amount) && changes.some((change) => areEqual(pay + change, amount))) return true
    if (changesNothing(titles[column])) continue
    changes = changes.flatMap((change) => [change + amount, change - amount])
    if (changes.some((change) => areEqual(change, pay))) changes = [0]
    if (isFurtherPay(amount, pay, titles[column])) return true
    const before = [pay, ...possiblePay]
    possiblePay.push(...before.map((result) => result + amount))
    // If the net pay comes first, its parts follow. In "实发 5000 | 底薪 4800 | 奖金 200", the difference is only the bonus.
    if (net !== amounts[0]) possiblePay.push(...before.map((result) => result - amount))
  }
  return false
}

/** Whether an amount replaces the net pay or is paid besides it: "实发 4999.6 | 取整 5000", "实发工资 | 奖金 | 实发奖金". */
const isFurtherPay = (amount: number, pay: number, title: FilledCell | undefined) =>
  matches(title, patterns.furtherPay) || (Math.abs(amount - pay) < 1 && !areEqual(amount, pay))
