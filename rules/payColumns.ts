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
export function findNetPay({ titles, rows }: Table) {
  const isNet = (column: number) => saysNetPay(titles[column]?.fullTitle, patterns.net, patterns.netInEnglish)
  const isAmount = (column: number) =>
    rows.some((row) => row[column]?.isAmount) && !matches(titles[column], patterns.noAmounts, patterns.costs)
  const amounts = [...titles.keys()].filter(isAmount)
  // Parts of the net pay, such as "现金", are left out.
  const main = amounts.filter((column) => !changesNothing(titles[column]))
  const last = main.at(-1) ?? -1
  const comparable = titles.map((title) => comparableTitle(title?.text ?? ''))
  // "东店 · 工资 | 西店 · 工资": people get both.
  const isRepeated = comparable.indexOf(comparable[last]!) < last
  const isLastNet =
    saysNetPay(titles[last]?.text, patterns.netIfLast) && !isRepeated && !rows.some((row) => isPart(row, main, titles))
  const likely = main.filter((column) => isNet(column) || (column === last && isLastNet))
  // Next month's amounts may not be filled in yet.
  const candidates = [likely, amounts.filter(isNet), [...titles.keys()].filter(isNet)]
  const [net = -1, ...others] = candidates.find((columns) => columns.length) ?? []
  const isCertain = !others.length && !rows.some((row) => isChanged(row, amounts, net, titles))
  return { net: isCertain ? net : -1, last }
}

function saysNetPay(title = '', ...sought: RegExp[]) {
  // "实发工资（含奖金）" isn't only a bonus.
  const text = bare(title).replace(/\(.*?\)/g, '')
  return sought.some((pattern) => pattern.test(text)) && !patterns.otherPay.test(text)
}

/** Whether an amount leaves the net pay as it is: a part of it, or the pay of another month. */
const changesNothing = (title: FilledCell | undefined) => matches(title, patterns.waysToPay, patterns.otherTimes)
const valueOf = (row: Row, column: number) => row[column]?.value || 0
/** Whether two amounts are equal to the cent. */
const areEqual = (one: number, other: number) => !!one && Math.abs(one - other) < 0.006

/** Whether the last amount is only for the pieces or days: "底薪 | 件数 | 单价 | 工资". */
function isPart(row: Row, amounts: number[], titles: Row) {
  const [quantity = 0, price = 0, last = 0] = amounts.slice(-3).map((column) => valueOf(row, column))
  const isPay = (column: number) => valueOf(row, column) && matches(titles[column], patterns.numbers)
  return areEqual(quantity * price, last) && amounts.slice(0, -3).some(isPay)
}

/** Whether later amounts change the net pay: "实发工资 | 扣房租 | 打卡金额". */
function isChanged(row: Row, amounts: number[], net: number, titles: Row) {
  const position = amounts.indexOf(net)
  const pay = valueOf(row, net)
  let results = [pay]
  // Each further column triples the number of possible results.
  return amounts.slice(position + 1, position + 8).some((column) => {
    const amount = valueOf(row, column)
    if (results.slice(1).some((result) => areEqual(result, amount))) return true
    if (!amount || changesNothing(titles[column])) return false
    // "实发 4999.6 | 取整 5000", "实发工资 | 奖金 | 实发奖金"
    const isRounded = Math.abs(amount - pay) < 1 && !areEqual(amount, pay)
    if (isRounded || matches(titles[column], patterns.furtherPay)) return true
    // If the net pay comes first, its parts follow: "实发 5000 | 底薪 5200 | 扣款 200".
    results = results.flatMap((result) => [result, result + amount, ...(position ? [result - amount] : [])])
    return false
  })
}
