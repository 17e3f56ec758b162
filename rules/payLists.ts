import { comparableName, countEach } from './names'
import { isAmountColumn, mayBeNames, type Column } from './payColumns'
import type { Table } from './payTables'
import { isPayTitle, matches, patterns } from './payWords'

/** The probable content of a column. */
export type ColumnKind = 'names' | 'net' | undefined

interface JoinedColumn {
  title: string
  kind: ColumnKind
  /** The column of each table, by the table's index. */
  parts: (Column | undefined)[]
}

/**
 * Joins the tables that pay people into one. If they aren't certain, joins all tables that may have people, and the office
 * chooses the columns.
 */
export function joinPayLists(tables: Table[]) {
  const { lists, isCertain } = choosePayLists(tables)
  const columns = isCertain ? joinCertainLists(lists) : joinPossibleLists(lists)
  const titles = distinct(withCaptions(columns, lists))
  return { lists, columns: columns.map((column, index) => ({ ...column, title: titles[index]! })) }
}

function choosePayLists(tables: Table[]) {
  const withPeople = tables.filter(({ columns }) => columns.some(mayBeNames))
  withPeople.sort((one, other) => size(other) - size(one))
  const lists = findTitledLists(withPeople)
  const unpaid = withPeople.filter(({ net }) => !net)
  const rival = lists[0] && unpaid.find((table) => mayBeStaff(table, lists) || mayBeWholePay(table, lists))
  if (lists[0]?.names && !rival) {
    const helpers = unpaid.filter((table) => areHelpers(table, lists))
    for (const table of helpers) table.net = findHelpersPay(table)
    return { lists: tables.filter((table) => table.names && [...lists, ...helpers].includes(table)), isCertain: true }
  }
  const first = rival ?? lists[0]
  return { lists: first ? [first, ...withPeople.filter((table) => table !== first)] : withPeople, isCertain: false }
}

/** Returns the largest number of amounts in a column. */
const size = ({ columns }: Table) =>
  Math.max(...columns.map(({ cells }) => cells.filter((cell) => cell.isAmount).length))

/** Finds the lists with a title for the net pay. `tables` begins with the largest. */
function findTitledLists(tables: Table[]) {
  const paying = tables.filter(({ net }) => net)
  const ofStaff = paying.filter(({ net }) => !matches(net!.title, patterns.netOrCustomers))
  // "姓名 | 欠款 | 实付": customers may have such a list beside the staff's.
  return ofStaff[0] && size(ofStaff[0]) * 2 >= size(paying[0]!) ? ofStaff : paying
}

/**
 * Whether a table may pay the staff, although only others have a title for the net pay. "姓名 | 底薪 | 提成 | 合计" may be
 * the staff's, and "姓名 | 小时 | 实发" that of a few temporary workers.
 */
function mayBeStaff(table: Table, lists: Table[]) {
  const isAboutMoney = table.columns.some((column) => isAmountColumn(column) && matches(column.title, patterns.money))
  const paid = lists.flatMap(({ net }) => net!.cells).length
  // Firms may have more helpers than staff, but rarely twice as many.
  return isAboutMoney && countOthers(table, lists) > paid * (findHelpersPay(table) ? 2 : 1)
}

/**
 * Whether people who are in a list may get what another table says: "姓名 | 底薪 | 计件 | 合计" has the whole pay, and
 * "姓名 | 件数 | 工资" only that for piecework.
 */
function mayBeWholePay(table: Table, lists: Table[]) {
  const amounts = table.columns.filter(isAmountColumn)
  const total = amounts.at(-1)
  const isOfSamePeople = (list: Table) => countOthers(table, [list]) < peopleIn([table]).size / 2
  const isDetailed = (list: Table) => table.columns.length >= list.columns.length
  return (
    matches(total?.title, patterns.total, patterns.wholeAmount, patterns.wages) &&
    lists.some((list) => isOfSamePeople(list) && isDetailed(list) && sumOf(total!) > sumOf(list.net!) / 2)
  )
}

const sumOf = ({ cells }: Column) => cells.reduce((sum, { value }) => sum + (value || 0), 0)

/** "代课老师 | 节数 | 代课费": helpers get the last amount of their list, unless another list pays them. */
const areHelpers = (table: Table, lists: Table[]) =>
  !!findHelpersPay(table) && countOthers(table, lists) === peopleIn([table]).size

function findHelpersPay({ columns }: Table) {
  const amounts = columns.filter(isAmountColumn)
  const last = amounts.at(-1)
  const isUnclear = amounts.some(({ title }) => isPayTitle(title) || matches(title, patterns.costs))
  // "姓名 | 基数 | 养老 | 医疗 | 合计" is about insurance, but "姓名 | 底薪 | 保险 | 合计" about wages.
  const hasWages = columns.some(({ title }) => matches(title, patterns.wages))
  const telling = [columns[0]!.caption, ...(hasWages ? [last] : columns).map((column) => column?.title)]
  const isOther = telling.some((cell) => matches(cell, patterns.corrections, patterns.sales))
  return !isUnclear && !isOther && matches(last?.title, patterns.helpersPay) ? last : undefined
}

/** Returns how many people of a table aren't in the lists. */
function countOthers(table: Table, lists: Table[]) {
  const paid = peopleIn(lists)
  return [...peopleIn([table])].filter((name) => !paid.has(name)).length
}

/** Returns the names in the tables, as far as their columns of names are known. */
function peopleIn(tables: Table[]) {
  const cells = tables.flatMap(({ names }) => names?.cells ?? [])
  return new Set(cells.filter((cell) => !matches(cell, patterns.total)).map(({ text }) => comparableName(text)))
}

/** Joins the columns of names, those of the net pay, and those with the same title. */
function joinCertainLists(lists: Table[]) {
  const isPaidTwice = paysTwice(lists)
  const others = lists.flatMap(({ columns, net }) => columns.filter((column) => column !== net).map(titleOf))
  // If "税后工资" is the net pay of one list, but comes before a loan in another, the joined column needs another title.
  const netTitle = lists.map(({ net }) => titleOf(net!)).find((title) => !others.includes(title))
  const joined = joinColumns(lists, !isPaidTwice, (kind, title, list) => {
    if (!kind) return title
    return kind === 'net' && isPaidTwice ? `net ${list}` : kind
  })
  return joined.map((column) =>
    column.kind === 'net' && netTitle && !isPaidTwice ? { ...column, title: netTitle } : column,
  )
}

/**
 * Joins the columns of names. The office then chooses the amounts of one table, unless all titles are equal. Only the
 * first table's names and net pay are probable.
 */
function joinPossibleLists(tables: Table[]) {
  const joined = joinColumns(tables, false, (kind, title, table) =>
    kind === 'names' ? kind : [title, ...tables[table]!.columns.flatMap((column) => column.title?.text ?? [])].join(),
  )
  return joined.map((column) => (column.parts[0] ? column : { ...column, kind: undefined }))
}

/**
 * Joins columns with the same key. If `keepsOrder` is true, further columns follow those to their left, so that deductions
 * stay before the net pay.
 */
function joinColumns(
  tables: Table[],
  keepsOrder: boolean,
  keyOf: (kind: ColumnKind, title: string, table: number) => string,
) {
  const joined: JoinedColumn[] = []
  const keys: string[] = []
  for (const [number, { columns, names, net }] of tables.entries()) {
    const used = columns.filter((column) => column.cells.length || column === net)
    const titles = distinct(used.map(titleOf))
    let index = joined.length - 1
    for (const [position, column] of used.entries()) {
      const kind = column === names ? 'names' : column === net ? 'net' : undefined
      const key = keyOf(kind, titles[position]!, number)
      const next = keepsOrder ? index + 1 : joined.length
      index = keys.indexOf(key)
      if (index < 0) {
        index = next
        keys.splice(index, 0, key)
        joined.splice(index, 0, { title: titleOf(column), kind, parts: [] })
      }
      joined[index]!.parts[number] = column
    }
  }
  return joined
}

/** Tells equal titles of several tables apart by the tables' captions: "10月工资 · 实发", "11月工资 · 实发". */
function withCaptions(joined: JoinedColumn[], tables: Table[]) {
  const captionOf = ({ parts }: JoinedColumn) =>
    tables[parts.findIndex(Boolean)]!.columns.find(({ caption }) => caption)?.caption?.text
  return joined.map((column) => {
    const captions = joined.filter(({ title }) => title === column.title).map(captionOf)
    const caption = new Set(captions).size > 1 && captionOf(column)
    return caption ? `${caption} · ${column.title}` : column.title
  })
}

const titleOf = ({ title, cells }: Column) => title?.fullTitle ?? title?.text ?? `第${cells[0]!.column + 1}列`

/** Makes titles unique: two columns with the same title would become one on the payslip. */
function distinct(titles: string[]) {
  const taken = new Set<string>()
  for (const title of titles) {
    let [name, number] = [title, 1]
    while (taken.has(name)) name = `${title}(${++number})`
    taken.add(name)
  }
  return [...taken]
}

/** Whether at least half of the people are in several lists, for example one for each month: the office has to choose. */
function paysTwice(lists: Table[]) {
  const namesIn = ({ names, net }: Table) => {
    const paid = new Set(net!.cells.map(({ row }) => row))
    return new Set(names!.cells.filter(({ row }) => paid.has(row)).map(({ text }) => comparableName(text)))
  }
  const times = [...countEach(lists.flatMap((list) => [...namesIn(list)])).values()]
  return times.filter((lists) => lists > 1).length * 2 >= times.length
}
