import { compare, parseDecimal } from './decimals'
import type { Money } from './money'
import { formatMoney, toFixedDecimals } from './numbers'
import { parsePay, type PayColumns, type PaySheet } from './paySheet'
import { saysTotal } from './payWords'
import { includesAmount, type FilledCell, type Row } from './sheetCells'

/** An amount that a pay sheet pays to a person. The person's payslip is made from it. */
export interface PersonPay {
  userName: string
  payAmt: Money
  /** Texts of the row. The net amount is as in the sheet, but with all cents. */
  cells: string[]
  /** Index of the row in the spreadsheet. */
  row: number
  isHidden: boolean
  /** Whether the row adds up people above. It may still pay a boss who earns as much: the office can tick it. */
  isTotal: boolean
}

interface PayRow {
  source: Row
  texts: string[]
  /** The amount in the column of the net pay. */
  pay?: number
  /** Whether a word such as "合计" says that the row adds up others. */
  hasTotalWord: boolean
  /** Whether the row adds up several people. */
  isTotal?: boolean
}

/**
 * Finds the lines with a name and an amount. `furtherRows` are rows of these people that no payslip shows. `leftOut` is
 * everything else, such as totals and signatures.
 */
export function readPayLines({ titles, rows, sources, hidden }: PaySheet, columns: PayColumns) {
  const [nameColumn, payColumn] = [titles.indexOf(columns.userNameField), titles.indexOf(columns.payAmtField)]
  const isRemark = (column: number) => column > Math.max(nameColumn, payColumn) || titles[column]!.includes('备注')
  const payRows = sources.map((source, index): PayRow => {
    const isLabel = (cell: FilledCell | undefined, column: number) =>
      cell?.isAmount === false && !isRemark(column) && (column === nameColumn || !cell.isCopy)
    // If a row says who or what is paid, its remark may only sound like a total: "张伟 | 5000 | 两月合计".
    const words = source.some(isLabel) ? source.filter((_, column) => !isRemark(column)) : source
    return { source, texts: rows[index]!, pay: source[payColumn]?.amount, hasTotalWord: saysTotal(words) }
  })

  const people = groupByPerson(payRows, nameColumn)
    .map((own) => ({ own, paid: paidRows(own) }))
    .filter(({ paid }) => paid.length)
  const lines = people.flatMap(({ own, paid }) =>
    paid.map((row): PersonPay => {
      const userName = own[0]!.texts[nameColumn]!
      const payAmt = parsePay(toFixedDecimals(row.pay!, 2))!
      const cells = paid.length < own.length ? sharedCells(row, own) : [...row.texts]
      cells[nameColumn] = userName
      const shown = parseDecimal(row.texts[payColumn]!)
      cells[payColumn] = shown && !compare(shown, payAmt) ? row.texts[payColumn]! : formatMoney(payAmt)
      const { row: index } = row.source.find(Boolean)!
      return { userName, payAmt, cells, row: index, isHidden: hidden.has(row.texts), isTotal: !!row.isTotal }
    }),
  )
  const furtherRows = people.flatMap(({ own, paid }) => own.filter((row) => !paid.includes(row)))
  const ofPeople = new Set(people.flatMap(({ own }) => own))
  const leftOut = payRows.filter((row) => !ofPeople.has(row))
  const textsIn = (found: PayRow[]) => found.map(({ texts }) => texts)
  return { lines, furtherRows: textsIn(furtherRows), leftOut: textsIn(leftOut) }
}

/** Returns the rows of each person, and marks those that add up several people. */
function groupByPerson(rows: PayRow[], nameColumn: number) {
  const people: PayRow[][] = []
  /** The rows of the last person, or [] below a total. */
  let own: PayRow[] = []
  /** Rows that a total may add up: all above, or those of the last department. People's own totals aren't among them. */
  const above: PayRow[] = []
  let department: PayRow[] = []

  for (const row of rows) {
    const name = saysTotal([row.source[nameColumn]]) ? undefined : row.source[nameColumn]
    const isOwn = own.length > 0 && (!name || name.text === own[0]!.texts[nameColumn])
    const possibleParts = [
      // Somebody who earns as much as others may have been taken for a total, see `unmarkTotals`.
      above,
      above.filter(({ isTotal }) => !isTotal),
      department,
    ]
    // The sum of the last person's rows alone is no total of several people.
    const addsUpOthers = possibleParts.some((others) => others.length > own.length && addsUpPeople(row, others))

    if (isOwn && !addsUpOthers && addsUpOwnRows(row, own)) {
      // The person's own total: "张伟 | A1 | 1000", " | A2 | 2000", " | 小计 | 3000".
      own.push(row)
      continue
    }
    // If the name is merged over several rows, even "合计" is the person's.
    const isMerged = isOwn && name?.isCopy
    if ((addsUpOthers || row.hasTotalWord) && !isMerged) {
      // The total of several people.
      row.isTotal = true
      if (!name) unmarkTotals(row, above)
      // Without a word such as "合计", the row may pay a boss who earns as much: the office decides.
      else if (!row.hasTotalWord) people.push([row])
      own = []
      department = []
    } else {
      // A payment: the first of the next person, or a further one of the last.
      if (name && !isOwn) {
        own = []
        people.push(own)
      }
      if (name || (isOwn && continues(row, own[0]!))) own.push(row)
      department.push(row)
    }
    above.push(row)
  }
  return people
}

/** "小顾 1500", "小崔 1500", "老康 3000", "合计 6000": if a total adds up everybody above, 老康 is no total. */
function unmarkTotals(total: PayRow, above: PayRow[]) {
  if (addsUpPeople(total, above)) for (const row of above) row.isTotal = false
}

/** Whether a row adds up several people. "合计" may be missing, and somebody may have signed in its place. */
function addsUpPeople({ source, pay }: PayRow, others: PayRow[]) {
  const payments = others.filter((row) => row.pay).length
  if (!pay || payments < 2) return false
  const sumIn = (column: number) => sumOf(others.map((row) => row.source[column]?.amount))
  // Sheets may have added up amounts with more decimals: each payment can change the sum by half a cent.
  const isSum = (amount: number, column: number) => Math.abs(sumIn(column) - amount) <= payments * 0.0051
  return source.every((cell, column) => cell?.amount === undefined || isSum(cell.amount, column))
}

const sumOf = (amounts: (number | undefined)[]) => amounts.reduce<number>((sum, amount) => sum + (amount ?? 0), 0)

/**
 * Whether a row without a name goes on with the person above: "李娜 | CY2208 | 544 |  ", " | CY2209 | 443 | 987". Without
 * words such as "CY2209", it may be a total below somebody on leave.
 */
function continues({ source, pay }: PayRow, first: PayRow) {
  const isWord = (cell: FilledCell | undefined) => cell?.isAmount === false
  const hasWord = source.some((cell, column) => isWord(cell) && isWord(first.source[column]))
  return (!!pay && !!first.pay) || (includesAmount(source) && hasWord)
}

/** Returns the rows by which a person is paid: their total, or all rows with an amount. */
function paidRows(own: PayRow[]) {
  const paid = own.filter(({ pay }) => pay !== undefined)
  const total = paid.find((row) => addsUpOwnRows(row, paid))
  return total ? [total] : paid
}

/** Whether a row is a person's own total. */
function addsUpOwnRows(total: PayRow, own: PayRow[]) {
  const parts = own.filter((row) => row !== total)
  const filled = ({ source }: PayRow) => source.filter(Boolean).length
  const isShortest = parts.length > 1 && parts.every((part) => filled(part) > filled(total))
  if (!total.pay || !(saysTotal(total.source) || isShortest)) return false

  // The total of a single payment may be that of a department.
  const payments = parts.flatMap(({ pay }) => pay || [])
  if (payments.length) return payments.length > 1 && isRoundedSum(total.pay, payments)
  // If only the total has a net pay, it must add up the other amounts.
  const sums = total.source.flatMap((cell, column) => {
    const amounts = parts.flatMap(({ source }) => source[column]?.amount || [])
    return cell?.amount && amounts.length ? isRoundedSum(cell.amount, amounts) : []
  })
  return sums.length > 0 && sums.every(Boolean)
}

/** Whether an amount is the sum of others, each of which may have been rounded to whole yuan. */
const isRoundedSum = (sum: number, amounts: number[]) => Math.abs(sumOf(amounts) - sum) < amounts.length * 0.51

/** Returns the cells of a person's total, without those that differ between the person's rows. */
function sharedCells(total: PayRow, rows: PayRow[]) {
  return total.texts.map((text, column) => {
    if (text && total.hasTotalWord) return text
    const cells = rows.flatMap(({ source }) => (source[column]?.isCopy ? [] : (source[column] ?? [])))
    const areEqual = cells.every((cell) => !cell.isAmount && cell.text === cells[0]!.text)
    return cells.length === 1 || areEqual ? (cells[0]?.text ?? '') : ''
  })
}
