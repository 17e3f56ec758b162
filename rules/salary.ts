import { compare, parseDecimal } from './decimals'
import type { Money } from './money'
import { bare, comparableName, countEach } from './names'
import { formatMoney, toFixedDecimals } from './numbers'
import { isNumberOrTime, parsePay, type PayColumns, type PaySheet } from './paySheet'
import { parsePhone } from './phones'

/** Limits for a pay sheet, checked in the app and on the server. */
export const maxPayslips = 2000
export const maxColumns = 100

/** A person's row in a pay sheet. The person's payslip is made from it. */
export interface PersonPay {
  userName: string
  payAmt: Money
  cells: string[]
}

/**
 * Finds the lines with a name and an amount. `furtherRows` are the other rows of people whose name is merged over
 * several rows; `leftOut` is everything else, such as totals and signatures.
 */
export function readPayLines({ titles, rows, sources }: Omit<PaySheet, 'lists'>, columns: PayColumns) {
  const [nameColumn, amountColumn] = [titles.indexOf(columns.userNameField), titles.indexOf(columns.payAmtField)]
  const [left, right] = [Math.min(nameColumn, amountColumn), Math.max(nameColumn, amountColumn)]
  const lines: PersonPay[] = []
  const furtherRows: string[][] = []
  const leftOut: string[][] = []
  for (const [index, cells] of rows.entries()) {
    const [name, pay] = [sources[index]![nameColumn], sources[index]![amountColumn]]
    // If an amount is merged over several people, only the first gets it: otherwise, it would be paid several times.
    const payAmt =
      pay && !pay.isRepeated && parsePay(pay.value === undefined ? pay.text : toFixedDecimals(pay.value, 2))
    const isPerson =
      name &&
      !isTotal(name.text, cells.slice(0, nameColumn)) &&
      (name.hasSeveralRows || !isSignedTotal(cells.slice(left + 1, right)))
    if (isPerson && payAmt) lines.push({ userName: name.text, payAmt, cells })
    else if (isPerson && name.isRepeated) furtherRows.push(cells)
    else leftOut.push(cells)
  }
  return { lines, furtherRows, leftOut }
}

/**
 * Titles of the columns in which somebody has a number or a time, such as "170:30". For others, these columns may say
 * "-", "无" or "请假". Columns with longer words aren't among them: remarks such as "明年不续签" may not be for employees.
 */
export function findNumberTitles({ titles, rows, sources }: PaySheet, lines: readonly PersonPay[]) {
  const people = new Set(lines.map(({ cells }) => cells))
  const peopleSources = sources.filter((_, index) => people.has(rows[index]!))
  const hasNumbers = (_title: string, column: number) => {
    const cells = peopleSources.flatMap((row) => row[column] ?? [])
    return cells.some(isNumberOrTime) && !cells.some(({ text }) => longWords.test(bare(text)))
  }
  return new Set(titles.filter(hasNumbers))
}
const longWords = /[^\d.,:/-]{4}/

/** The net amount as the payslip shows it: as in the sheet, but with all cents. */
export function netPayText({ cells, payAmt }: PersonPay, amountColumn: number) {
  const text = cells[amountColumn]!
  const shown = parseDecimal(text)
  return shown && !compare(shown, payAmt) ? text : formatMoney(payAmt)
}

/**
 * Recognises a row of totals by a word such as "小计", in the name or in a cell to its left. On the left, the word must
 * not be part of a longer name: "数据汇总组" is a department.
 */
const isTotal = (name: string, before: string[]) =>
  /合计|总计|小计|共计|汇总/.test(bare(name)) ||
  before.some((cell) => /(合计|总计|小计|共计|汇总)($|\P{Script=Han}|人数|人民币|金额|工资)/u.test(bare(cell)))

/** Recognises a row of totals in which somebody has signed in the column of names. */
const isSignedTotal = (cellsBeforePay: string[]) =>
  cellsBeforePay.some((cell) => /^(合计|小计|总计|总额):?$/.test(bare(cell)))

/** Returns each name's member id, or "" if the name is unknown or occurs twice in `names` or `members`. */
export function findMemberIds(names: readonly string[], members: readonly { userId: string; userName: string }[]) {
  const sought = names.map(comparableName)
  const times = countEach(sought)
  const bearers = countEach(members.map(({ userName }) => comparableName(userName)))
  const idOf = new Map(members.map(({ userId, userName }) => [comparableName(userName), userId]))
  return sought.map((name) => (times.get(name) === 1 && bearers.get(name) === 1 ? idOf.get(name)! : ''))
}

/**
 * Describes people who share a name by all words and the phone number in their row, such as "部门：销售部，岗位：店长".
 * Returns these texts by the people's cells. A name that is unique in the sheet counts, too, if several members have it.
 */
export function describeNamesakeRows(
  lines: readonly PersonPay[],
  titles: readonly string[],
  numberTitles: ReadonlySet<string>,
  { userNameField }: PayColumns,
  members: readonly { userName: string }[],
) {
  const names = lines.map(({ userName }) => comparableName(userName))
  const times = countEach(names)
  const bearers = countEach(members.map(({ userName }) => comparableName(userName)))
  const isUnique = (name: string) => times.get(name) === 1 && (bearers.get(name) ?? 0) < 2
  const saysWho = (title: string, cell: string) =>
    title !== userNameField && ((!numberTitles.has(title) && hasWords(cell)) || isMobile(cell))
  const describe = (cells: string[]) =>
    titles.flatMap((title, column) => (saysWho(title, cells[column]!) ? `${title}：${cells[column]}` : [])).join('，')
  const namesakes = lines.filter((_, index) => !isUnique(names[index]!))
  return new Map<readonly string[], string>(namesakes.map(({ cells }) => [cells, describe(cells)]))
}

/** Whether a text has words. Codes such as "YG001" have none: members have no staff number to compare them with. */
const hasWords = (text: string) => /\p{Script=Han}|^\D*\p{L}{2}\D*$/u.test(text)
const isMobile = (text: string) => /^1\d{10}$/.test(parsePhone(text))

/** Whether two sheets pay the same people, in whatever order. */
export function haveSamePeople(names: readonly string[], others: readonly string[]) {
  const [some, rest] = [names, others].map((list) => list.map(comparableName).sort().join('\n'))
  return some === rest
}
