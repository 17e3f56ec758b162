import { parseDecimal, round } from './decimals'
import { maxMoneyWholeDigits, type Money } from './money'
import { bare, comparableName, countEach } from './names'
import { toFixedDecimals } from './numbers'

/** The table that `readPaySheet` finds in a spreadsheet: each row has a cell for each column title. */
export interface PaySheet {
  /**
   * Empty if no row of titles was found. `rows` then has all rows of the sheet, so that the person can point out the
   * titles.
   */
  titles: string[]
  /** The columns that the lists share for names and net pay; "" if that isn't certain. */
  columns?: PayColumns
  rows: string[][]
  /** The cells from which `rows` was made. */
  sources: Row[]
  /** Rows that are hidden in the spreadsheet, for example by a filter. */
  hidden: ReadonlySet<readonly string[]>
  /** All texts in rows with amounts. They may name people in lists that couldn't be read. */
  textsBesideAmounts: readonly string[]
}

/** A cell of a spreadsheet: its text as people see it, or a number if the cell has no number format. */
export type Cell = string | number | FormattedNumber | undefined

export interface FormattedNumber {
  value: number
  /** The number as people see it. Its format may hide the cents. */
  text: string
}

/** Cells that are merged into one. The text is in the first column of the top row. */
export interface MergedCells {
  column: number
  /** Number of merged columns, by default 1. */
  columns?: number
  top: number
  bottom: number
}

/** A cell that has a text. */
interface FilledCell {
  text: string
  /** Index of the cell's row in the spreadsheet. */
  row: number
  /** Index of the cell's column in the spreadsheet. */
  column: number
  /** The number in the cell, or NaN. The text may show fewer decimals. */
  value: number
  /** Number of columns that the cell covers, if it is merged with cells beside it. */
  columns?: number
  /** Whether the cell is merged with cells below or above it. */
  hasSeveralRows?: boolean
  /** Whether the text was copied from a merged cell that begins in a row above. */
  isRepeated?: boolean
  /** For a column title: the heading that it shares with its neighbours. */
  heading?: string
}

type Row = (FilledCell | undefined)[]

/**
 * Finds the table of people in a pay sheet, whatever heading is above it. Several lists, below or beside one another,
 * are joined. `nameTitle` is the title above the names, if the person had to point it out.
 */
export function readPaySheet(
  cells: readonly (readonly Cell[])[],
  merged: readonly MergedCells[] = [],
  hiddenRows: ReadonlySet<number> = new Set(),
  nameTitle = '',
): PaySheet {
  // Leaves out empty cells at the end of the sheet: cells with nothing but a border may go on for a million rows.
  const written = cells.slice(0, cells.findLastIndex((row) => row.some(textOf)) + 1)
  const width = written.reduce((widest, row) => Math.max(widest, row.findLastIndex(textOf) + 1), 0)
  const all = written.map((row, index): Row =>
    Array.from({ length: width }, (_, column) => filled(row[column], index, column)),
  )
  const mergedInTable = merged.filter(({ column }) => column < width)
  fillMerged(all, mergedInTable)

  const filledRows = all.filter((row) => row.some(Boolean))
  const textsBesideAmounts = filledRows.filter(hasAmount).flatMap(textsOf)
  const lists = readTables(all, nameTitle)
  const { titles, columns, sources } = lists.some(({ titles }) => titles.length)
    ? joined(lists)
    : { titles: [], columns: undefined, sources: filledRows }
  const rows = sources.map(textsOf)
  const isHidden = (_: string[], index: number) => hiddenRows.has(sources[index]!.find(Boolean)!.row)
  return { titles, columns, rows, sources, hidden: new Set(rows.filter(isHidden)), textsBesideAmounts }
}

interface List {
  /** Empty if it isn't known which column has the names. */
  titles: string[]
  rows: Row[]
  /** The titles above the names and the net pay; "" if they aren't known. */
  columns: [names: string, net: string]
}

function readTables(rows: Row[], nameTitle: string): List[] {
  const readHalves = (all: Row[], end: number) => halves(all, end).flatMap((half) => readTables(half, nameTitle))
  const gap = findGap(rows)
  if (gap) return readHalves(rows, gap)
  const titleRows = findTitleRows(rows, nameTitle)
  const rest = joinHeadings(rows, titleRows)
  const takeRows = (atLeast = 0) => {
    const next = rest.findIndex((row, index) => index >= atLeast && titleRows.has(row))
    return rest.splice(0, next < 0 ? rest.length : next)
  }
  const above = takeRows()
  // A single amount above the titles is a total.
  const lists = above.filter(hasAmount).length > 1 ? [unreadable(above)] : []
  let titles: Row = []
  while (rest.length) {
    const nameColumns = titleRows.get(rest[0]!)!
    if (nameColumns.length) {
      titles = withEarlierHeadings(takeTitles(rest, nameColumns), titles)
      const people = takeRows()
      const all = [titles, ...people]
      const further = findGap(all) || findRepetition(titles, people, nameColumns)
      if (further) lists.push(...readHalves(all, further))
      else lists.push(readList(titles, people, nameColumns, nameTitle))
    } else lists.push(unreadable(takeRows(1)))
  }
  return lists
}

const halves = (rows: Row[], end: number) => [rows.map((row) => row.slice(0, end)), rows.map((row) => row.slice(end))]

/**
 * Finds an empty column between two lists, or returns 0. The lists may begin in different rows:
 *
 *     姓名 | 实发 |  |
 *     张伟 | 5000 |  | 姓名 | 借支
 */
function findGap(rows: Row[]) {
  // A single text, such as "11月实发工资", is a heading.
  const titleRows = rows.filter(
    (row) => row.filter(Boolean).length > 1 && (row.some(isNameTitle) || row.some(isNetTitle)),
  )
  const columns = [...(rows[0] ?? []).keys()]
  const nets = columns.filter((column) => titleRows.some((row) => isNetTitle(row[column])))
  const isGap = (column: number) => !rows.some((row) => row[column]) && halves(titleRows, column).flat().some(isWhole)
  const isBeforeNames = (column: number) =>
    titleRows.some((row) => row.slice(column).some(isNameTitle)) || hasNames(rows, column, nets.at(-1)!)
  return columns.slice(nets[0]).findLast((column) => isGap(column) && isBeforeNames(column)) ?? 0
}

/** Whether a column from `start` to `end` may have names, such as "张伟, 李娜, 王芳", but not "现金, 转账, 现金". */
function hasNames(rows: Row[], start: number, end: number) {
  const people = rows.filter((row) => start < end && hasAmount(row.slice(start)))
  const wordsIn = (column: number) => new Set(people.map((row) => row[column]?.text ?? '').filter(isWord))
  return people[0]?.some((_, column) => column >= start && column <= end && wordsIn(column).size * 1.5 > people.length)
}

const isWord = (text: string) => /\p{L}/u.test(text)
const hasAmount = (row: Row) => row.some(showsAmount)

/** A list without a known title for the names. Without amounts, it is a heading or a line of signatures. */
const unreadable = (rows: Row[]): List => ({
  titles: [],
  rows: rows.some(hasAmount) ? rows.filter((row) => row.some(Boolean)) : [],
  columns: ['', ''],
})

/** The rows that begin a list with its own titles, each with the columns of names. */
type TitleRows = Map<Row, number[]>

function findTitleRows(rows: Row[], nameTitle: string) {
  const found: TitleRows = new Map()
  const chosen = { test: (text: string) => text === bare(nameTitle) }
  let namesAbove: number[] = []
  let peopleStart = 0
  for (const [index, row] of rows.entries()) {
    const names = [...row.keys()].filter((column) => isTitle(row[column], [chosen, ...nameTitles]))
    const isSure = isWhole(row) || row.some((cell) => isTitle(cell, [chosen, ...sureNameTitles]))
    if (!isSure && !isTitleRow(row, rows.slice(index + 1, index + 4))) continue
    // Units, for example, may stand between the titles and the first person.
    if (!names.length && !rows.slice(peopleStart, index).some(hasAmount)) continue
    // "张伟 | 5000 | 姓名 | 借支": a small table begins beside a person.
    const isBeside = namesAbove.some((column) => row[column]) && !namesAbove.some((column) => names.includes(column))
    if (isBeside && hasAmount(row)) continue
    found.set(row, names)
    peopleStart = index + 1
    // Titles without pay may be those of a small table that begins above the people.
    if (nameTitle || row.some((cell) => isTitle(cell, amountTitles))) namesAbove = names
  }
  return found
}

/**
 * Whether a row has titles, even without "姓名". Otherwise, 王芳 would get amounts from the columns of the list above:
 *
 *     临时工 | 单价 |    | 工钱
 *     王芳   |  200 | 10 | 2000
 */
function isTitleRow(row: Row, below: Row[]) {
  const paid = below.filter(hasAmount)
  // Somebody on leave has no amounts, but may have the same job as the next person.
  const isJob = (cell: Row[number], column: number) => paid.some((person) => cell && cell.text === person[column]?.text)
  // A single text is a heading or a remark.
  if (row.filter(Boolean).length < 2 || hasAmount(row) || row.some(isJob)) return false
  if (row.some(isNameTitle) || row.some(isNetTitle)) return true
  const first = row.findIndex(Boolean)
  const aboveAmounts = row.filter((_, column) => column > first && paid.some((person) => showsAmount(person[column])))
  // "产假" and "停薪" stand beside people on leave; "店长：张伟", "组长" and "5人" beside the name of a department.
  const mayBeTitle = (text: string) =>
    isWord(text) && !/假|停|离职|[:：]|[^时]长|领班|主任|主管|经理|负责人|\d人/.test(text)
  return new Set(textsOf(aboveAmounts).filter(mayBeTitle)).size > 1
}

/**
 * Spreadsheets store more decimals than they show. Numbers with more than four decimals are rounded to two, or to four
 * if they are below 1.
 */
function textOf(cell: Cell) {
  if (typeof cell !== 'number') return (typeof cell === 'object' ? cell.text : (cell ?? '')).replace(/\s+/g, ' ').trim()
  const short = Number(toFixedDecimals(cell, 4))
  const isExact = short === Number(cell.toPrecision(15))
  return String(isExact || Math.abs(cell) < 1 ? short : Number(toFixedDecimals(cell, 2)))
}

function filled(cell: Cell, row: number, column: number): FilledCell | undefined {
  const text = textOf(cell)
  const value = typeof cell === 'object' ? cell.value : cell
  return text
    ? { text, row, column, value: typeof value === 'number' ? value : Number(parseDecimal(text, 10)) }
    : undefined
}

const textsOf = (row: Row) => row.map((cell) => cell?.text ?? '')
const showsAmount = (cell: FilledCell | undefined) => !!cell && !!parsePay(cell.text)
const isTitle = (cell: FilledCell | undefined, kinds: Pick<RegExp, 'test'>[]) =>
  !!cell && kinds.some((kind) => kind.test(bare(cell.text)))
const isNameTitle = (cell: FilledCell | undefined) => isTitle(cell, personTitles)
const isNetTitle = (cell: FilledCell | undefined) => isTitle(cell, netTitles)
const isWhole = (row: Row) => row.some(isNameTitle) && row.some(isNetTitle)

/**
 * Copies the text of a merged cell into each of its rows, but not the number: if an amount is merged over several people,
 * only the first gets it.
 */
function fillMerged(rows: Row[], merged: readonly MergedCells[]) {
  for (const { column, columns, top, bottom } of merged) {
    const cell = rows[top]?.[column]
    if (cell) Object.assign(cell, { columns, hasSeveralRows: bottom > top })
    for (let row = top + 1; row <= bottom && row < rows.length; row++)
      rows[row]![column] = cell && { ...cell, row, value: NaN, isRepeated: true }
  }
}

/**
 * Removes the title rows from `rows` and returns the columns' titles. There can be several such rows: "扣款" above "社保"
 * and "个税", for example.
 */
function takeTitles(rows: Row[], nameColumns: number[]) {
  let titles = rows.shift()!
  while (rows[0] && hasTitles(rows[0], titles, nameColumns)) titles = underHeadings(titles, rows.shift()!)
  return titles
}

/** Whether a row continues the titles above it: it adds titles, and has neither a name nor an amount. */
function hasTitles(row: Row, above: Row, nameColumns: number[]) {
  const names = nameColumns.filter((column) => row[column])
  if (names.length) return names.every((column) => row[column]!.text === above[column]!.text)
  return row.some((cell, column) => cell && !above[column]) && !row.some(showsAmount)
}

/** Joins a row of titles with the headings above it. Where the row is empty, the heading is the column's title. */
const underHeadings = (above: Row, titles: Row): Row =>
  above.map((upper, column) => {
    const title = titles[column]
    if (!title || title.text === upper?.text) return upper
    const heading = headingOver(column, above, titles)
    return { ...title, heading: heading && wholeTitle(heading.text, heading.heading) }
  })

const isWide = (cell: FilledCell | undefined) => (cell?.columns ?? 1) > 1

/** Finds the heading in the row `above` that a title shares with its neighbours. */
function headingOver(column: number, above: Row, titles: Row) {
  const start = above.findLastIndex((cell, index) => cell && index <= column)
  const heading = above[start]
  if (!heading) return undefined
  // Without merged cells, as in CSV files, a heading goes on to the next.
  const columns = heading.columns ?? (above.some(isWide) ? 1 : Infinity)
  return (isWide(heading) || titles[start]) && column < start + columns ? heading : undefined
}

/** Joins the titles in each row with "姓名" with the headings above them, and removes the rows of these headings. */
function joinHeadings(rows: Row[], titleRows: TitleRows) {
  const joined: Row[] = []
  for (const row of rows) {
    const nameColumns = titleRows.get(row) ?? []
    const titles = [row]
    while (nameColumns.length && joined.length && !titleRows.get(joined.at(-1)!)?.length) {
      const headings = findHeadings(joined.at(-1)!, row, nameColumns)
      if (!headings.some(Boolean)) break
      titles.unshift(headings)
      joined.pop()
    }
    joined.push(Object.assign(row, titles.reduce(underHeadings)))
  }
  return joined
}

/**
 * Returns the heading above each title, such as "加班小时" above "平日" and "休息日". A text above the names or the net pay
 * is about the whole sheet.
 */
function findHeadings(above: Row, titles: Row, nameColumns: number[]): Row {
  const headingOf = (column: number) => headingOver(column, above, titles)
  const netColumns = titles.flatMap((cell, column) => (isNetTitle(cell) ? column : []))
  const ofSheet = [...nameColumns, ...netColumns].map(headingOf)
  const headings = above.filter((cell) => cell && !ofSheet.includes(cell) && !sheetTexts.test(bare(cell.text)))
  // Without merged cells, the row may be anything, and nobody knows how far a heading goes.
  if (!headings.some(isWide) || above.some(showsAmount)) return []
  return titles.map((title, column) => {
    const heading = title ? headingOf(column) : above[column]
    return heading && headings.includes(heading) ? { ...heading, columns: 1 } : undefined
  })
}

/** Texts above a table that are no headings: "单位：元", "2026年11月", "11月工资表". */
const sheetTexts = /^[^(]*:|^[\d年月日份/.-]+$|(工资|薪).*[表单条](\(|$)/

/** Lists further down often repeat the titles, but not the headings above them. */
const withEarlierHeadings = (titles: Row, earlier: Row) =>
  titles.every((title, column) => !title?.heading && title?.text === earlier[column]?.text) ? earlier : titles

/** Finds the column where the titles repeat because a list of other people begins there. Returns 0 if there is none. */
function findRepetition(titles: Row, people: Row[], [first = 0, ...more]: number[]) {
  const texts = textsOf(titles).map(bare)
  // Without an amount between two columns of names, the second may name the supervisors of the people in the first.
  const next = more.find(
    (column) =>
      texts[column] === texts[first] &&
      !hasSameTexts(column, first, people) &&
      bestOf(amountTitles, texts.slice(first, column)),
  )
  if (!next) return 0
  return texts.findLastIndex((text, column) => column < next && text !== texts[first - next + column]) + 1
}

/** Whether all texts of a column are also in another one. */
const hasSameTexts = (column: number, other: number, rows: Row[]) =>
  rows.every((row) => !row[column] || bare(row[column].text) === bare(row[other]?.text ?? ''))

function readList(titles: Row, rows: Row[], [first = 0, ...more]: number[], nameTitle: string): List {
  const isFilled = (column: number) => rows.some((row) => row[column])
  const texts = titles.map((title, column) => title?.text ?? (isFilled(column) ? `第${column + 1}列` : ''))
  const repeated = more.filter((column) => hasSameTexts(column, first, [titles, ...rows]))
  const columns = [...texts.keys()].filter((column) => texts[column] && !repeated.includes(column))
  const own = distinct(columns.map((column) => wholeTitle(texts[column]!, titles[column]?.heading)))
  const people = rows.map((row) => columns.map((column) => row[column])).filter((row) => row.some(Boolean))
  const { userNameField, payAmtField } = guessColumns(withoutEmptyColumns(own, people))
  const names = own.find((title) => bare(title) === bare(nameTitle)) ?? userNameField
  const pay = payAmtField || bestOf(amountTitles, own)?.at(-1)
  const both = [names, pay].map((title) => columns[own.indexOf(title!)] ?? NaN)
  const isOwn = !hasFurtherNames(rows, texts, Math.min(...both), Math.max(...both))
  const isBeside = !nameTitle && isBesideStaff(rows, texts, both[0]!, both[1]!)
  return { titles: own, rows: people, columns: isBeside ? ['', payAmtField] : [names, isOwn ? payAmtField : ''] }
}

/**
 * Whether the column `names` may belong to a small table on either side of the staff, whose net pay is in the column `net`:
 *
 *     技师 | 实发 |  | 姓名 | 出勤
 *     张伟 | 5000 |  | 王芳 |   22
 */
function isBesideStaff(rows: Row[], texts: string[], names: number, net: number) {
  const isTotal = (row: Row) => row.some((cell) => cell && /[合小总共]计:?$/.test(bare(cell.text)))
  const people = rows.filter((row) => showsAmount(row[net]) && !isTotal(row))
  if (names > net) return texts.slice(net, names).includes('') && hasNames(people, 0, net)
  const gap = texts.lastIndexOf('', net)
  return gap > names && !bestOf(amountTitles, texts.slice(names, gap)) && hasNames(people, gap + 1, net)
}

/**
 * Whether the columns `start` and `end`, one with names and one with net pay, may belong to different people:
 *
 *     姓名 | 工资 |  | 讲师 | 实发
 *     张伟 | 5000 |  | 王芳 |  900
 */
function hasFurtherNames(rows: Row[], texts: string[], start: number, end: number) {
  const amounts = texts.findIndex((_, column) => column >= start && rows.some((row) => showsAmount(row[column])))
  const mayEndList = (text: string) => !text || bestOf(netTitles, [text])
  const isEnd = (text: string, column: number) => column > start && column >= amounts && mayEndList(text)
  return texts.some((text, column) => isEnd(text, column) && hasNames(rows, column + 1, end))
}

/**
 * Leaves out empty columns. If all columns of net pay ("实发") are empty, they stay: without them, gross pay ("应发") would
 * be taken for the net pay.
 */
function withoutEmptyColumns(titles: string[], rows: Row[]) {
  const filled = titles.filter((_, column) => rows.some((row) => row[column]))
  const nets = bestOf(netTitles, titles) ?? []
  const kept = nets.some((title) => filled.includes(title)) ? filled : [...filled, ...nets]
  const columns = [...titles.keys()].filter((column) => kept.includes(titles[column]!))
  return {
    titles: columns.map((column) => titles[column]!),
    rows: rows.map((row) => columns.map((column) => row[column])),
  }
}

/**
 * Joins the lists into one table. They share a column for the names and one for the net pay, whatever its titles are.
 * Lists pay nobody if one of the two isn't known: their cells are to the right of all titles.
 */
function joined(lists: List[]) {
  const complete = lists.filter(({ columns }) => columns.every(Boolean))
  const read = complete.length ? complete : lists.filter(({ titles }) => titles.length)
  const shared = [0, 1].map((kind) => {
    const own = read.map(({ columns }) => columns[kind]!).filter(Boolean)
    // "税后工资" may be the net pay of one list, but come before a loan in another.
    const isElsewhere = (title: string) =>
      read.some(({ titles, columns }) => columns[kind] !== title && titles.includes(title))
    return own.find((title) => !isElsewhere(title)) ?? own[0] ?? ''
  })
  if (hasFurtherPay(read)) shared[1] = ''
  const titlesOfLists = read.map(({ titles, columns }) =>
    distinct(titles.map((title) => shared[columns.indexOf(title)] || (shared.includes(title) ? `${title}(2)` : title))),
  )
  const all = titlesOfLists.reduce((all, further) => addTitles(all, further, shared))
  const people = read.flatMap((list, index) => {
    const columns = all.map((title) => titlesOfLists[index]!.indexOf(title))
    return list.rows.map((row) => columns.map((column) => row[column]))
  })
  // A column that is empty in one list keeps its place for the others.
  const { titles, rows } = withoutEmptyColumns(all, people)
  const unread = lists.filter((list) => !read.includes(list)).flatMap((list) => list.rows)
  const sources = [...rows, ...unread.map((row) => [...titles.map(() => undefined), ...row])]
  return { titles, columns: { userNameField: shared[0]!, payAmtField: shared[1]! }, sources }
}

/** Whether most people have a wage in one list and, for example, a bonus in another: the office has to choose. */
function hasFurtherPay(lists: List[]) {
  const namesIn = ({ titles, rows, columns }: List) => {
    const [nameColumn, netColumn] = columns.map((title) => titles.indexOf(title))
    return new Set(rows.filter((row) => row[netColumn!]).map((row) => comparableName(row[nameColumn!]?.text ?? '')))
  }
  const times = [...countEach(lists.flatMap((list) => [...namesIn(list)])).values()]
  const netTitles = new Set(lists.map(({ columns }) => columns[1]))
  return netTitles.size > 1 && times.filter((lists) => lists > 1).length > times.length / 2
}

/** Adds the titles of a further list. Those between its names and its net pay stay there. */
function addTitles(all: string[], further: string[], shared: string[]) {
  const placesIn = (titles: string[]) => shared.map((title) => titles.indexOf(title)).sort((one, other) => one - other)
  const [[start = 0, end], [, place]] = [placesIn(further), placesIn(all)]
  const added = further.filter((title) => !all.includes(title))
  const between = further.slice(start + 1, end).filter((title) => added.includes(title))
  return [...new Set([...all.slice(0, place), ...between, ...all.slice(place), ...added])]
}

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

const headingEnd = ' · '
const wholeTitle = (text: string, heading?: string) => (heading ? heading + headingEnd + text : text)

/** Titles without their headings, unless several titles would then be equal. */
function lowerTitles(titles: string[]) {
  const lower = titles.map((title) => title.split(headingEnd).at(-1)!)
  const times = countEach(lower)
  return titles.map((title, column) => (times.get(lower[column]!) === 1 ? lower[column]! : title))
}

/**
 * Patterns for column titles; in each list, the most certain comes first. A remark may follow a title, as in
 * "*姓名（必填）", but not a number: "姓名(2)" is a second column of names.
 */
const sureNameTitles = [/^\*?(员工|职工)?姓名(\(\D*\))?[*:]?$/, /^\*?(员工|职工)?(名字|名称)(\(\D*\))?[*:]?$/]
// Totals of departments have the names of their heads.
const otherNameTitle = /^(?!.*(负责人|主管)).*姓名|^(employee|full|staff)?name/i
const personTitles = [...sureNameTitles, otherNameTitle]
const nameTitles = [...sureNameTitles, /^\*?(户名|员工)(\(\D*\))?[*:]?$/, otherNameTitle]
const netTitles = [/实发|实付|实得(?!.*分)|实际发|到手/, /净额|净工资|税后工资|实领/]
const amountTitles = [...netTitles, /工资|金额|合计/]

/**
 * Tries the patterns in order. Returns all titles that match the first successful one, or undefined if none succeeds.
 */
function bestOf(kinds: RegExp[], titles: string[]) {
  const lower = lowerTitles(titles).map(bare)
  return kinds.map((kind) => titles.filter((_, column) => kind.test(lower[column]!))).find((found) => found.length)
}

export interface PayColumns {
  userNameField: string
  payAmtField: string
}

/** Guesses which columns hold the names and the net amounts; "" if that isn't certain. */
export function guessColumns({ titles, columns }: Pick<PaySheet, 'titles' | 'columns'>): PayColumns {
  if (columns) return columns
  const only = (found: string[] = []) => (found.length === 1 && !/上个?月/.test(found[0]!) ? found[0]! : '')
  const [names, net] = [nameTitles, netTitles].map((kinds) => only(bestOf(kinds, titles)))
  const signOf = (title: string) => {
    if (title === names) return 'n'
    if (title === net || bestOf(netTitles, [title])) return 'p'
    // "户名" and "员工" often belong to the same list.
    return bestOf(personTitles, [title]) ? 'o' : bestOf(nameTitles, [title]) ? 'h' : ''
  }
  // Other names among these columns may belong to a list beside this one: the person has to choose, because the wrong
  // column would give people somebody else's pay.
  const isCertain = /^h*(nh*p*|p*h*n)[oh]*$/.test(titles.map(signOf).join(''))
  return { userNameField: isCertain ? names! : '', payAmtField: net! }
}

/** An amount as sheets write it: "¥8,123.456" is 8123.46. */
export function parsePay(cell: string): Money | undefined {
  const amount = parseDecimal(cell, 2, maxMoneyWholeDigits)
  return amount && round(amount, 2)
}
