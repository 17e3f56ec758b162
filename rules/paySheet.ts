import { parseDecimal, round } from './decimals'
import { maxMoneyWholeDigits, type Money } from './money'
import { findNameColumn, findNetPay } from './payColumns'
import { findTables, haveSamePeople, type Table } from './payTables'
import { saysTotal } from './payWords'
import { fillRows, includesAmount, textsOf, type Cell, type MergedCells, type Row } from './sheetCells'

/*
 * How a pay sheet becomes payslips:
 *
 * 1. sheetCells.ts fills merged cells and recognises amounts.
 * 2. payTables.ts marks the names of members, and splits the sheet until each part has one table. payTitles.ts reads its
 *    titles.
 * 3. payColumns.ts finds the columns of the people and of their net pay.
 * 4. This file joins the tables that pay different people. If a column isn't certain, the office chooses it.
 * 5. payLines.ts finds the rows of each person, and the amount that the payslip shows.
 *
 * Titles are recognised by the words in payWords.ts: new words belong there. A rare layout needs no rule of its own: the
 * office chooses the columns, or changes the sheet in Excel.
 */

/** The tables of a spreadsheet that pay people, joined into one. */
export interface PaySheet {
  /** Empty if nobody was found. `rows` then has all rows of the sheet, so that the office can point out a person. */
  titles: string[]
  /** The columns of the names and the net pay. "" stands for one that the office has to choose. */
  found: PayColumns
  /** The last amount. If the net pay isn't certain, it is probably here. */
  lastAmount: string
  rows: string[][]
  /** The cells of each row in `rows`. */
  sources: Row[]
  /** Rows that are hidden in the spreadsheet, for example by a filter. */
  hidden: ReadonlySet<readonly string[]>
  /** All texts in rows with amounts. They may name members in tables that couldn't be read. */
  textsBesideAmounts: readonly string[]
}

export interface PayColumns {
  userNameField: string
  payAmtField: string
}

/** Finds the people in a pay sheet and what they are paid. */
export function readPaySheet(
  cells: readonly (readonly Cell[])[],
  members: readonly string[],
  merged: readonly MergedCells[] = [],
  hiddenRows: ReadonlySet<number> = new Set(),
): PaySheet {
  const all = fillRows(cells, merged).filter((row) => row.some(Boolean))
  const joined = joinTables(findTables(all, members).map(findPay))
  const sources = joined.titles.length ? joined.sources : all
  const rows = sources.map(textsOf)
  const hidden = new Set(rows.filter((_, index) => hiddenRows.has(sources[index]!.find(Boolean)!.row)))
  const textsBesideAmounts = all.filter(includesAmount).flatMap(textsOf)
  return { ...joined, sources, rows, hidden, textsBesideAmounts }
}

type PaidTable = ReturnType<typeof findPay>
function findPay(table: Table) {
  const nameColumn = findNameColumn(table)
  const { net, last } = findNetPay(table)
  const rows = table.rows.filter((row) => !saysTotal(row))
  return {
    ...table,
    nameColumn,
    net,
    last,
    /** Names beside amounts. */
    people: rows.flatMap((row) => (includesAmount(row) && row[nameColumn]?.text) || []),
    /** The sum of the net pay, or of the last amount if the net pay isn't certain. */
    sum: rows.reduce((sum, row) => sum + (row[net < 0 ? last : net]?.amount ?? 0), 0),
  }
}

/** Joins the tables that pay different people. */
function joinTables(all: PaidTable[]) {
  const { tables, isPaidTwice, staysApart } = chooseTables(all)
  const columns = joinColumns(tables, staysApart)
  // Captions tell the amounts of several months apart: "10月 · 实发", "11月 · 实发".
  const isRepeated = (title: string) => columns.filter((other) => other.title === title).length > 1
  const texts = columns.map(({ title, caption }) => (caption && isRepeated(title) ? `${caption} · ${title}` : title))
  const titles = numberRepeated(texts)
  /** Returns the title of a column of the first table. */
  const titleOf = (column?: number) => titles[columns.findIndex(({ indexes }) => indexes[0] === column)] ?? ''
  const [first] = tables
  return {
    titles,
    found: { userNameField: titleOf(first?.nameColumn), payAmtField: isPaidTwice ? '' : titleOf(first?.net) },
    lastAmount: isPaidTwice ? '' : titleOf(first?.last),
    sources: tables
      .flatMap(({ rows }, table) => rows.map((row) => columns.map(({ indexes }) => row[indexes[table] ?? -1])))
      .filter((row) => row.some(Boolean)),
  }
}

/**
 * Chooses the tables that become payslips. If it isn't certain what most of the money is paid for, or if people are in two
 * tables, the amounts of each table stay in their own columns: the office then chooses one of them.
 */
function chooseTables(all: PaidTable[]) {
  const certain = all.filter(({ nameColumn, net }) => nameColumn >= 0 && net >= 0)
  const others = all.filter((table) => !certain.includes(table)).sort((one, other) => other.sum - one.sum)
  const paid = certain.reduce((total, { sum }) => total + sum, 0)
  const isUnclear = !certain.length || others.some(({ sum }) => sum > paid / 2)
  const isPaidTwice = certain.some((table, index) =>
    certain.slice(0, index).some((other) => haveSamePeople(table.people, other.people)),
  )
  // Other tables are added if they have further people: the office then learns that these aren't paid.
  const paidPeople = new Set(certain.flatMap(({ people }) => people))
  const hasFurtherPeople = ({ people }: PaidTable) => people.some((name) => !paidPeople.has(name))
  // The columns of the first table are those found. An unclear one comes first, so that the office is asked.
  const tables = isUnclear ? [...others, ...certain] : [...certain, ...others.filter(hasFurtherPeople)]
  return { tables, isPaidTwice, staysApart: isUnclear || isPaidTwice }
}

/** Joins columns with the same key. Others go behind their left neighbour, so that deductions stay before the net pay. */
function joinColumns(tables: PaidTable[], staysApart: boolean) {
  /** `indexes` has the column's index in each table. */
  const joined: { key: string; title: string; caption: string; indexes: number[] }[] = []
  for (const [table, { caption, titles, rows, nameColumn, net }] of tables.entries()) {
    const texts = numberRepeated(titles.map((title, column) => title?.fullTitle ?? `第${column + 1}列`))
    const keyOf = (column: number) => {
      if (column === nameColumn) return 'names'
      if (staysApart) return `table ${table}: ${texts[column]}`
      return column === net ? 'net pay' : `title: ${texts[column]}`
    }
    let position = joined.length - 1
    for (const [column, title] of texts.entries()) {
      if (column !== net && !rows.some((row) => row[column])) continue
      const key = keyOf(column)
      const known = joined.findIndex((one) => one.key === key)
      position = known >= 0 ? known : staysApart ? joined.length : position + 1
      if (known < 0) joined.splice(position, 0, { key, title, caption, indexes: [] })
      joined[position]!.indexes[table] = column
    }
  }
  return joined
}

/** Makes titles unique: two columns with the same title would become one on the payslip. */
function numberRepeated(titles: string[]) {
  const taken = new Set<string>()
  for (const title of titles) {
    let [name, number] = [title, 1]
    while (taken.has(name)) name = `${title}(${++number})`
    taken.add(name)
  }
  return [...taken]
}

/** An amount as sheets write it: "¥8,123.456" is 8123.46. */
export function parsePay(cell: string): Money | undefined {
  const amount = parseDecimal(cell, 2, maxMoneyWholeDigits)
  return amount && round(amount, 2)
}
