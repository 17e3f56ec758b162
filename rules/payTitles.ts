import { comparableName } from './names'
import { isPayTitle, matches, patterns } from './payWords'
import { looksLikeName } from './personNames'
import { includesAmount, isWord, textsOf, type FilledCell, type Row } from './sheetCells'

/**
 * Marks titles above names, and texts that may be names. `nameTitle` is the title above the names, if the person had to
 * point it out.
 */
export function markNames(rows: Row[], nameTitle: string) {
  /** Words below "姓名" anywhere in the sheet: another table may name the same people below another title. */
  const known = new Set<string>()
  /** For each column of the sheet, the last title above names. */
  const nameTitles: Row = []
  const cells = rows.flat().filter((cell) => !!cell)
  for (const cell of cells) {
    cell.isNameTitle = cell.text === nameTitle || matches(cell, ...patterns.sureNames, patterns.names)
    if (cell.isNameTitle) nameTitles[cell.column] = cell
    else if (nameTitles[cell.column] && isWord(cell)) known.add(comparableName(cell.text))
  }
  for (const cell of cells) cell.isName = known.has(comparableName(cell.text)) || looksLikeName(cell.text)
}

/**
 * Returns the titles of the tables that begin in the row at `index`, and marks their cells. For each column of the sheet,
 * `openColumns` has the column of the table above to which its cells belong so far.
 */
export function findTitles(rows: Row[], index: number, openColumns: { title?: FilledCell }[]): Row {
  const row = rows[index]!
  // A title that is merged with cells below it begins no other table there.
  for (const cell of row) if (cell?.isRepeated) cell.isTitle = rows[index - 1]?.[cell.column]?.isTitle
  if (row.some((cell) => cell?.isNameTitle)) markNumberTitles(row, openColumns)
  const below = rows.slice(index + 1, index + 6)
  const isNameBelow = ({ text, column }: FilledCell) => !!openColumns[column]?.title?.isNameTitle && looksLikeName(text)
  const isRightBelow = ({ column }: FilledCell) => !!rows[index - 1]?.[column]?.isTitle
  const isApart = standsApart(rows, index)
  // A row right below the titles explains them, unless it has a title for names: "必填 | 合同工资 | 自动计算实发".
  const runs = runsOf(row, below).filter(
    (run) =>
      run.some((cell) => cell.isNameTitle) || isApart || !(run.every(isRightBelow) || areRemarks(run, isNameBelow)),
  )
  // "部门 | 负责人 |  |  | 实发金额": empty cells may stand between titles if the row has no amounts.
  const isWhole = runs.flat().length > 2 && !includesAmount(row) && areTitles(runs.flat(), below)
  if (!isWhole && !isApart && !runs.some((run) => areTitles(run, below))) return []
  // "二组 | 组长 |  | 姓名 | 借支": another table begins beside the one above.
  const isNew = ({ column }: FilledCell) => !openColumns[column]
  const titled = runs.filter((run) => areTitles(run, below) || run.some(isKnownTitle) || run.every(isNew))
  return withSubtitles(withHeadings(markTitles(row, titled.length ? titled : runs), rows, index), below)
}

/** Beside 姓名, numbers are titles, too, such as days or styles, unless a table above goes on in their column. */
function markNumberTitles(row: Row, openColumns: { title?: FilledCell }[]) {
  for (const cell of row) {
    if (!cell) continue
    const names = openColumns.findLastIndex((open, column) => column < cell.column && open?.title?.isNameTitle)
    if (!openColumns[cell.column] || row[names]?.isNameTitle) cell.isAmount = false
  }
}

export const endsOf = (row: Row) => [row.findIndex(Boolean), row.findLastIndex(Boolean)] as const

/**
 * Whether a row without amounts stands above amounts, and below an empty row or a caption. It then begins a table,
 * whatever its words are: "谁 | 几天 | 一天 | 一共".
 */
function standsApart(rows: Row[], index: number) {
  const [previous = [], row = [], next = []] = [rows[index - 1]?.filter(Boolean), rows[index], rows[index + 1]]
  const cells = row.filter((cell) => !!cell)
  const isBelowGap = previous.length < 2 || previous[0]!.row < cells[0]!.row - 1
  const aboveAmounts = cells.filter(({ column }) => next[column]?.isAmount)
  // "二店 | 店长：张伟" is a caption, too.
  const mayBeTitles = !includesAmount(cells) && !cells.some(({ text }) => /[:：]/.test(text) || isDashOrSum(text))
  // Unlike titles, words about a person may be equal: "王芳 | 无 | 无 | 无".
  const areDifferent = new Set(textsOf(cells)).size === cells.length
  return isBelowGap && mayBeTitles && areDifferent && aboveAmounts.length > 1
}

/** Titles are neither dashes nor sums: "阿依古丽 | 停发工资 | -", "二车间 | 共3人 | 实发17400元". */
const isDashOrSum = (text: string) => /^[-—/]+$|\d{3}元/.test(text)

/** Cells beside one another. */
type Run = FilledCell[]

/** Whether texts within a table say something about its people, and aren't the titles of another. */
function areRemarks(run: Run, isNameBelow: (cell: FilledCell) => boolean) {
  if (run.some(({ text }) => isDashOrSum(text))) return true
  // "张伟 | 产假 | 工资未到手" is about somebody on leave. In "牧工 | 天数 | 实发", the title 牧工 only looks like a name.
  const aboutMoney = run.filter((cell) => matches(cell, patterns.money))
  return run.some(isNameBelow) && aboutMoney.length < 2 && !run.some((cell) => matches(cell, patterns.payBesideNames))
}

/** Marks cells as titles and returns their row without the other cells. */
function markTitles(row: Row, titled: Run[]): Row {
  for (const cell of titled.flat()) cell.isTitle = true
  return row.map((cell) => (titled.some((run) => run.includes(cell!)) ? cell : undefined))
}

/** Returns groups of texts that stand beside one another and may be titles. */
function runsOf(row: Row, below: Row[]) {
  const runs: Run[] = []
  let end = -1
  for (const cell of row) {
    if (!cell || cell.isTitle || cell.isAmount) continue
    // A column without a title doesn't separate its neighbours if it has values: "临时工 | 单价 |  | 工钱".
    const isFilledBelow = cell.column === end + 1 && below.some((row) => row[end])
    if (cell.column <= end || isFilledBelow) runs.at(-1)!.push(cell)
    else runs.push([cell])
    end = cell.column + (cell.columns ?? 1)
  }
  // "张伟 | 员工 | 5000": a single known word beside an amount is somebody's job.
  const isBesideAmount = ({ column }: FilledCell) => [row[column - 1], row[column + 1]].some((cell) => cell?.isAmount)
  const mayBeTitles = (run: Run) => !run.some(isBesideAmount) || run.filter(isKnownTitle).length > 1
  return runs.filter((run) => mayBeTitles(run) && !run.every((cell) => matches(cell, patterns.captions)))
}

/** Whether texts are titles: known ones, or texts about money above the amounts in the rows below. */
function areTitles(run: Run, below: Row[]) {
  if (run.some(isKnownTitle)) return run.length > 1
  const aboveAmounts = run.filter(({ column }) => below.some((row) => row[column]?.isAmount))
  return aboveAmounts.length > 1 && aboveAmounts.some((cell) => matches(cell, patterns.money))
}

/** Adds the headings above titles, such as "加班小时" above "平日" and "休息日". */
function withHeadings(titles: Row, rows: Row[], index: number, [start, end] = endsOf(titles)): Row {
  // A text above the first column describes the whole table.
  const isHeading = (cell: FilledCell | undefined, column: number) =>
    column > start && column <= end && !matches(cell, patterns.captions)
  const headings = (rows[index - 1] ?? []).map((cell, column) => (isHeading(cell, column) ? cell : undefined))
  // Without merged cells, the row may be anything, and nobody knows how far a heading goes.
  if (!headings.some(isWide) || includesAmount(headings)) return titles
  return underHeadings(withHeadings(headings, rows, index - 1, [start, end]), titles)
}

/** Adds titles that stand below a shared heading in the next rows. */
function withSubtitles(titles: Row, [next = [], ...further]: Row[]): Row {
  const isBelowHeading = ({ column }: FilledCell) => !titles[column] && !!headingOver(column, titles, next)
  const added = next.map((cell) => (cell?.isRepeated ? undefined : cell))
  const subtitles = runsOf(added, []).filter((run) => run.some(isBelowHeading))
  return subtitles.length ? withSubtitles(underHeadings(titles, markTitles(next, subtitles)), further) : titles
}

/** Adds to each title the heading above it. If a column has only a heading, this is its title. */
function underHeadings(above: Row, titles: Row): Row {
  const headings = above.map((_, column) => headingOver(column, above, titles))
  // A text above the names describes the whole table, such as "2026年工资": it is no heading.
  const ofTable = headings.filter((one, column) => titles[column]?.isNameTitle)
  return above.map((upper, column) => {
    const [title, heading] = [titles[column], headings[column]]
    if (!title) return upper
    if (!heading || heading.text === title.text || ofTable.includes(heading)) return title
    return { ...title, fullTitle: `${heading.fullTitle ?? heading.text} · ${title.text}` }
  })
}

const isWide = (cell: FilledCell | undefined) => (cell?.columns ?? 1) > 1

/** Finds the heading in the row `above` that a title shares with its neighbours. */
function headingOver(column: number, above: Row, titles: Row) {
  const start = above.findLastIndex((cell, index) => cell && index <= column)
  const heading = above[start]
  if (!heading) return undefined
  // Without merged cells, as in CSV files, a heading goes on to the next.
  const columns = heading.columns ?? (above.some(isWide) ? 1 : Infinity)
  return titles[start] && column < start + columns ? heading : undefined
}

const isKnownTitle = (cell: FilledCell) => cell.isNameTitle || isPayTitle(cell)
