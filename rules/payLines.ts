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
  /** The amount in the column of the net pay, or NaN. */
  pay: number
  /** Whether a word such as "合计" says that the row adds up others. */
  saysTotal: boolean
  /** Whether the row adds up several people. */
  isTotal?: boolean
}

/**
 * Finds the lines with a name and an amount. `furtherRows` are rows of these people that no payslip shows. `leftOut` is
 * everything else, such as totals and signatures.
 */
export function readPayLines({ titles, rows, sources, hidden }: PaySheet, columns: PayColumns) {
  const [nameColumn, payColumn] = [titles.indexOf(columns.userNameField), titles.indexOf(columns.payAmtField)]
  /** Remarks about a person may sound like a total: "张伟 | 5000 | 两月合计". */
  const isRemark = (column: number) => column > Math.max(nameColumn, payColumn) || titles[column]!.includes('备注')
  const payRows = sources.map((source, index): PayRow => {
    const words = source.filter((_, column) => !source[nameColumn] || !isRemark(column))
    return { source, texts: rows[index]!, pay: source[payColumn]?.value ?? NaN, saysTotal: saysTotal(words) }
  })

  const people = groupByPerson(payRows, nameColumn)
    .map((own) => ({ own, paid: paidRows(own) }))
    .filter(({ paid }) => paid.length)
  const lines = people.flatMap(({ own, paid }) =>
    paid.map((row): PersonPay => {
      const userName = own[0]!.texts[nameColumn]!
      const payAmt = parsePay(toFixedDecimals(row.pay, 2))!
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

/** Returns the rows of each person, and marks those that add up others. */
function groupByPerson(rows: PayRow[], nameColumn: number) {
  const people: PayRow[][] = []
  /** The rows of the last person, or [] below a total. */
  let own: PayRow[] = []
  /** All rows above, without people's own totals. The last department begins at `start`. */
  const above: PayRow[] = []
  let start = 0
  for (const row of rows) {
    const name = saysTotal([row.source[nameColumn]]) ? undefined : row.source[nameColumn]
    const isOwn = own.length > 0 && (!name || name.text === own[0]!.texts[nameColumn])
    // Totals may add up everything above, all but other totals, or the last department.
    const groups = [above, above.filter(({ isTotal }) => !isTotal), above.slice(start)]
    // The sum of only the last person's rows is their own total.
    const isSum = groups.some((others) => others.length > own.length && isSumOf(row, others))
    // If the name is merged over several rows, even "合计" is the person's.
    const isMerged = isOwn && name?.isCopy
    if (isOwn && !isSum && addsUp(row, own)) {
      // The person's own total: "张伟 | A1 | 1000", " | A2 | 2000", " | 小计 | 3000".
      own.push(row)
    } else if ((isSum || row.saysTotal) && !isMerged) {
      // The total of several people. "小顾 1500", "小崔 1500", "老康 3000", "合计 6000": 老康 is no total.
      if (!name && isSumOf(row, above)) for (const person of above) person.isTotal = false
      row.isTotal = true
      if (name && !row.saysTotal) people.push([row])
      own = []
      above.push(row)
      start = above.length
    } else {
      // A payment: the first of the next person, or a further one of the last.
      if (name && !isOwn) people.push((own = []))
      if (name || (isOwn && continues(row, own[0]!))) own.push(row)
      above.push(row)
    }
  }
  return people
}

/** Whether a row adds up several people. "合计" may be missing, and somebody may have signed in its place. */
function isSumOf({ source, pay }: PayRow, others: PayRow[]) {
  if (!pay) return false
  const payments = others.filter((row) => row.pay).length
  if (payments < 2) return false
  const sumIn = (column: number) => others.reduce((sum, { source }) => sum + (source[column]?.value || 0), 0)
  // Sheets may have added up amounts with more decimals: each payment can change the sum by half a cent. Words have the
  // value NaN, for which the comparison is false.
  return source.every((cell, column) => !cell || !(Math.abs(sumIn(column) - cell.value) > payments * 0.0051))
}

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
  const paid = own.filter(({ pay }) => !Number.isNaN(pay))
  const total = paid.find((row) => addsUp(row, paid))
  return total ? [total] : paid
}

/**
 * Whether a row is a person's own total. Compares the net pay or, if the other rows have none, all amounts. The other rows
 * may have rounded them.
 */
function addsUp(total: PayRow, own: PayRow[]) {
  const parts = own.filter((row) => row !== total)
  const isPaid = parts.some(({ pay }) => pay)
  const figuresIn = ({ pay, source }: PayRow) => (isPaid ? [pay] : source.map((cell) => cell?.value))
  const filled = ({ source }: PayRow) => source.filter(Boolean).length
  const mayBeTotal = total.saysTotal || (parts.length > 1 && parts.every((part) => filled(part) > filled(total)))
  const sums = figuresIn(total).flatMap((figure, index) => {
    const figures = parts.flatMap((row) => figuresIn(row)[index] || [])
    const sum = figures.reduce((one, other) => one + other, 0)
    // The total of a single payment may be that of a department.
    return figure && figures.length > (isPaid ? 1 : 0) ? Math.abs(sum - figure) < figures.length * 0.51 : []
  })
  return !!total.pay && mayBeTotal && sums.length > 0 && sums.every(Boolean)
}

/** Returns the cells of a person's total, without those that differ between the person's rows. */
function sharedCells(total: PayRow, rows: PayRow[]) {
  return total.texts.map((text, column) => {
    if (text && total.saysTotal) return text
    const cells = rows.flatMap(({ source }) => (source[column]?.isCopy ? [] : (source[column] ?? [])))
    const areEqual = cells.every((cell) => !cell.isAmount && cell.text === cells[0]!.text)
    return cells.length === 1 || areEqual ? (cells[0]?.text ?? '') : ''
  })
}
