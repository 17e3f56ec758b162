import { bare, comparableName } from './names'
import { endsOf, findTitles, isPayTitle, matches, patterns } from './payTitles'
import { looksLikeName } from './personNames'
import { hasAmount, type FilledCell, type Row } from './sheetCells'

/** A table in a pay sheet. */
export interface Table {
  /** The text above the table, such as "11月工资". */
  caption?: string
  /** From left to right, without empty ones. */
  columns: Column[]
  /** The columns of the people's names and their net pay, if they are certain. */
  names?: Column
  net?: Column
}

export interface Column {
  /** The text above the title. */
  caption?: string
  /** Undefined for a column without a title between others. */
  title?: FilledCell
  cells: FilledCell[]
}

/** Finds the tables in a pay sheet. `nameTitle` is the title above the names, if the person had to point it out. */
export function findTables(rows: Row[], nameTitle: string): Table[] {
  recognise(rows, nameTitle)
  const begun: Column[][] = []
  /** For each column of the sheet, the column of the last table that has begun there. */
  const above: Column[] = []
  for (const [index, row] of rows.entries()) {
    const titles = findTitles(rows, index, above)
    for (const cell of row) if (cell && !cell.isTitle) above[cell.column]?.cells.push(cell)
    const [first, last] = endsOf(titles)
    // Small firms may leave out the title above the names.
    const hasUntitledNames = first > 0 && !above[first - 1] && looksLikeName(rows[index + 1]?.[first - 1]?.text ?? '')
    const start = hasUntitledNames ? first - 1 : first
    const below = rows.slice(index + 1, index + 6)
    let end = last
    // "实发 |  | ": amounts after the last title may be a loan and the rest of the wage.
    while (last >= 0 && !above[end + 1] && below.some((row) => row[end + 1]?.isAmount)) end++
    for (let column = start; column <= end; column++)
      above[column] = { caption: rows[index - 1]?.[column]?.text, title: titles[column], cells: [] }
    begun.push(above.slice(start, end + 1))
  }
  const tables = begun.map(withMergedTitles).flatMap(separate).filter((columns) => columns.some(({ cells }) => cells.length))
  const found = tables.map((columns): Table => {
    const caption = columns.find((column) => column.caption)?.caption
    // "部门 | 负责人 | 人数 | 实发": such a table pays nobody.
    if (columns.some(({ title }) => matches(title, patterns.sums))) return { caption, columns }
    const net = findNetPay(columns)
    return { caption, columns, names: findNames(columns, net), net }
  })
  repeatHeadings(tables)
  return found
}

/** Pages often repeat the titles, but not the headings above the first ones. */
function repeatHeadings(tables: Column[][]) {
  const first = new Map<string, Column[]>()
  for (const columns of tables) {
    const titles = columns.map(({ title }) => title?.text).join('\n')
    if (!first.has(titles)) first.set(titles, columns)
    for (const [index, column] of columns.entries()) column.title = first.get(titles)![index]!.title
  }
}

/**
 * "姓名" may be merged above two columns, one with numbers and one with names: both get the title. Leaves out empty
 * columns below merged titles, because they would separate a table from its names.
 */
function withMergedTitles(columns: Column[]) {
  let [last, end] = [undefined as FilledCell | undefined, 0]
  return columns.filter((column, index) => {
    if (column.title) [last, end] = [column.title, index + (column.title.columns ?? 1)]
    else if (index < end && (last?.isNameTitle || isPayTitle(last)) && column.cells.length) column.title = last
    return column.title || column.cells.length || index >= end
  })
}

/** Notes which cells are titles above names, and which are names. */
function recognise(rows: Row[], nameTitle: string) {
  /** Words below "姓名" anywhere in the sheet: another table may name the same people below another title. */
  const known = new Set<string>()
  const above: Row = []
  const cells = rows.flat().filter((cell) => !!cell)
  for (const cell of cells) {
    cell.isChosen = cell.text === nameTitle
    cell.isNameTitle = cell.isChosen || matches(cell, ...patterns.sureNames, patterns.names)
    if (cell.isNameTitle) above[cell.column] = cell
    else if (above[cell.column] && isWord(cell)) known.add(comparableName(cell.text))
  }
  for (const cell of cells) cell.isName = known.has(comparableName(cell.text)) || looksLikeName(cell.text)
}

/** Separates tables that stand side by side, each with its own people. */
function separate(columns: Column[]) {
  const tables: Column[][] = []
  for (const [index, column] of columns.entries()) {
    if (isEmpty(column)) continue
    const current = tables.at(-1) ?? []
    const isBeside = !isEmpty(columns[index - 1])
    const begins = isBeside ? beginsBeside : beginsAfterGap
    if (begins(columns.slice(index), current)) tables.push(isBeside ? takeNumbers(current) : [])
    tables.at(-1)!.push(column)
  }
  return tables
}

const isEmpty = (column: Column | undefined) => !column?.title && !column?.cells.length
const hasAmounts = ({ title, cells }: Column) => !matches(title, patterns.numbers) && hasAmount(cells)
const hasNamesAndPay = (columns: Column[]) => columns.some(mayBeNames) && columns.some(({ title }) => isPayTitle(title))
const hasNameTitle = ({ title }: Column) => !!title?.isChosen || matches(title, ...patterns.sureNames)

function beginsBeside([column]: Column[], current: Column[]) {
  if (hasNamesAndPay(current) && mayBeNames(column!) && areNames(column!)) return true
  return hasNameTitle(column!) && current.some(mayBeNames) && current.some(hasAmounts)
}

/**
 * Whether the columns after an empty one are another table: "姓名 | 实发 |  | 员工 | 请假天数". If they go on with the same
 * people, they aren't: "姓名 | 底薪 |  | 实发 | 师傅".
 */
function beginsAfterGap(columns: Column[], current: Column[]) {
  if (!current.some(mayBeNames) || (hasNamesAndPay(current) && !hasAmounts(columns[0]!))) return true
  const gap = columns.findIndex(isEmpty)
  const next = gap < 0 ? columns : columns.slice(0, gap)
  const first = next.find((column) => mayBeNames(column) || hasAmounts(column))
  return (current.length > 1 && next.some(hasNameTitle)) || (!!first && mayBeNames(first))
}

/** Removes the last columns of a table if they number the people of the next one: "实发 | 序号 | 姓名". */
function takeNumbers(columns: Column[]) {
  const isOther = ({ title }: Column, index: number) =>
    matches(title, patterns.numbers) || columns.slice(0, index).some((column) => column.title?.text === title?.text)
  const start = columns.findLastIndex((column, index) => !isOther(column, index)) + 1
  return columns.splice(start)
}

const only = (found: Column[] = []) => (found.length === 1 ? found[0] : undefined)
const bestOf = (found: Column[], kinds: RegExp[]) =>
  kinds.map((kind) => found.filter(({ title }) => title && kind.test(bare(title.fullTitle ?? title.text)))).find((best) => best.length)

function findNetPay(columns: Column[]) {
  const amounts = withoutSplit(columns.filter((one) => hasAmounts(one) && !matches(one.title, patterns.costs)))
  const last = bestOf(amounts.slice(-1), patterns.netIfLast) ?? []
  const titled = bestOf(amounts, [patterns.net]) ?? []
  const sum = titled.at(-1)
  // "银行实发 | 现金实发 | 实发合计"
  if (sum && isSumOf(sum, titled.slice(0, -1)) && !paysAnotherAmount(amounts, sum)) return sum
  // "实发补贴 | 税后工资": either may be the net pay.
  const net = only(titled.length ? [...new Set([...titled, ...last])] : (bestOf(columns, [patterns.net]) ?? last))
  return net && paysAnotherAmount(amounts, net) ? undefined : net
}

const amountIn = ({ cells }: Column, row: number) => cells.find((cell) => cell.row === row)?.value || 0

/** Whether each amount of a column is the sum of those in several others. */
const isSumOf = ({ cells }: Column, parts: Column[]) =>
  parts.length > 1 &&
  cells.every(({ row, value }) => {
    const sum = parts.reduce((total, part) => total + amountIn(part, row), 0)
    return Number.isNaN(value) || Math.abs(sum - value) < 0.006
  })

/** Leaves out the last columns if they only split the amount before them: "工资 | 现金 | 转账". */
function withoutSplit(columns: Column[]) {
  const whole = columns.findLastIndex(({ title }) => !matches(title, patterns.waysToPay))
  return columns[whole] && isSumOf(columns[whole], columns.slice(whole + 1)) ? columns.slice(0, whole + 1) : columns
}

/**
 * Whether people get another amount than the net pay, because later columns add to it or subtract from it:
 * "应发 | 实发工资 | 报销 | 合计".
 */
function paysAnotherAmount(columns: Column[], net: Column) {
  const index = columns.indexOf(net)
  const later = columns.slice(index + 1, index + 9)
  return net.cells.some(({ row, value }) => {
    let results = [value]
    return later.some((column) => {
      const amount = amountIn(column, row)
      if (!amount) return false
      if (results.some((result) => result !== value && Math.abs(result - amount) < 0.006)) return true
      // "实发 | 底薪 | 扣款": the first amount may be followed by its parts.
      if (!matches(column.title, patterns.waysToPay, patterns.earlier))
        results = results.flatMap((result) => [result + amount, ...(index ? [result - amount] : [])])
      return false
    })
  })
}

function findNames(columns: Column[], net?: Column) {
  const isTotal = ({ text }: FilledCell) => /[合小总共]计|汇总|总共/.test(bare(text))
  const totals = new Set(columns.flatMap(({ cells }) => cells.filter(isTotal).map(({ row }) => row)))
  const withWords = new Set(columns.flatMap(({ cells }) => cells.filter(isWord).map(({ row }) => row)))
  const amounts = (net ? [net] : columns.filter(hasAmounts)).flatMap(({ cells }) =>
    cells.filter((cell) => cell.isAmount && cell.value),
  )
  const paid = new Set(amounts.map(({ row }) => row).filter((row) => withWords.has(row) && !totals.has(row)))
  const coversPaid = ({ cells }: Column) => cells.filter(({ row }) => paid.has(row)).length >= paid.size * 0.75
  const maybe = columns.filter(mayBeNames)
  const possible = maybe.length > 1 ? maybe.filter(coversPaid) : maybe
  const chosen = possible.filter(({ title }) => title?.isChosen)
  const named = possible.filter((column) => column.title?.isNameTitle || areNames(column))
  // "师傅 | 搭档 | 实发": the first column may have nicknames, which aren't recognised.
  const recognised = named[0] === possible[0] || named.some(({ title }) => title?.isNameTitle) ? named : []
  const best = chosen.length ? chosen : (bestOf(possible, patterns.sureNames) ?? recognised)
  return only(best) ?? only(best.filter(areNames))
}

const isWord = ({ text }: FilledCell) => /^\D*\p{L}\D*$/u.test(text)

/** Whether a column may have the names of a table's people: words that are mostly different. A few may be namesakes. */
function mayBeNames({ title, cells }: Column) {
  if (!title) return areNames({ cells })
  if (title.isNameTitle) return true
  if (isPayTitle(title) || matches(title, patterns.noNames, patterns.money)) return false
  const words = new Set(cells.filter(isWord).map(({ text }) => text))
  return words.size * 1.5 > cells.length
}

/** Whether most texts of a column look like names, and nearly all of these differ. Jobs such as 安装 look like names, too. */
function areNames({ cells }: Column) {
  const names = cells.filter((cell) => cell.isName)
  return names.length * 2 > cells.length && new Set(names.map(({ text }) => text)).size * 1.25 > names.length
}

/** Returns the tables that pay people. If that isn't certain, returns all in which the office may find them. */
export function choosePayLists(tables: Table[]) {
  const size = ({ columns }: Table) =>
    Math.max(...columns.map(({ cells }) => cells.filter((cell) => cell.isAmount).length))
  const withPeople = tables.filter(({ columns }) => columns.some(mayBeNames))
  withPeople.sort((one, other) => size(other) - size(one))
  const paying = withPeople.filter(({ net }) => net)
  const titled = paying.filter(({ net }) => matches(net!.title, patterns.net, patterns.netIfLast[0]!))
  // "姓名 | 欠款 | 实付": customers may have such a list beside the staff's.
  const lists = titled[0] && size(titled[0]) * 2 >= size(paying[0]!) ? titled : paying
  const namesIn = ({ names }: Table) => names?.cells.map(({ text }) => comparableName(text)) ?? []
  const paid = new Set(lists.flatMap(namesIn))
  const isMainLeftOut = withPeople.some(
    (table) =>
      !table.net &&
      matches(table.columns.filter(hasAmounts).at(-1)?.title, patterns.money) &&
      new Set(namesIn(table).filter((name) => !paid.has(name))).size > paid.size,
  )
  if (lists[0]?.names && !isMainLeftOut) return { lists: tables.filter((table) => lists.includes(table) && table.names), isCertain: true }
  return { lists: isMainLeftOut ? withPeople : [...new Set([...lists.slice(0, 1), ...withPeople])], isCertain: false }
}
