import { bare, comparableName, countEach } from './names'
import type { PersonPay } from './payLines'
import type { PayColumns } from './paySheet'
import { comparableTitle } from './payTitles'

/** Limits for a pay sheet, checked in the app and on the server. */
export const maxPayslips = 2000
export const maxColumns = 100

/** Whether employees may read a column: yes or no by its title. */
export type Ticks = Record<string, boolean>

/** Returns the ticks by comparable title. If two titles are then equal, the hidden column counts. */
export function comparableTicks(ticks: Ticks): Ticks {
  const found = new Map<string, boolean>()
  for (const [title, isTicked] of Object.entries(ticks)) {
    const comparable = comparableTitle(title)
    found.set(comparable, isTicked && found.get(comparable) !== false)
  }
  return Object.fromEntries(found)
}

export interface ColumnsToTick {
  titles: readonly string[]
  lines: readonly PersonPay[]
  columns: PayColumns
  /** Ticks of earlier payrolls. */
  ticks: Ticks
}

/**
 * Returns which columns employees may read, unless the office decides otherwise. Figures are ticked as in earlier
 * payrolls. New ones are ticked if they stand between the name and the net pay, and their title has no private word. Words
 * aren't: the next remarks may not be for employees. Leaves out columns without a title or a value.
 */
export function tickColumns({ titles, lines, columns, ticks }: ColumnsToTick): Ticks {
  const fixed = [titles.indexOf(columns.userNameField), titles.indexOf(columns.payAmtField)]
  const between = titles.slice(Math.min(...fixed) + 1, Math.max(...fixed))
  const earlier = comparableTicks(ticks)
  const isNewTicked = (title: string) =>
    between.includes(title) && !privateWords.test(bare(title)) && !wasHidden(comparableTitle(title), earlier, titles)
  const found = titles.flatMap((title, column) => {
    const texts = lines.map(({ cells }) => bare(cells[column]!)).filter(isFilled)
    if (fixed.includes(column) || untitled.test(title) || !texts.length) return []
    return [[title, areFigures(texts) && (earlier[comparableTitle(title)] ?? isNewTicked(title))]]
  })
  return Object.fromEntries(found)
}

/**
 * Whether all columns of this name were hidden, and one of them is gone: probably, only the heading above it has changed,
 * as from "老板用 · 评级" to "内部 · 评级".
 */
function wasHidden(title: string, earlier: Ticks, titles: readonly string[]) {
  const nameOf = (whole: string) => whole.split('·').at(-1)
  const alike = Object.keys(earlier).filter((one) => nameOf(one) === nameOf(title))
  return !alike.some((one) => earlier[one]) && !alike.every((one) => titles.map(comparableTitle).includes(one))
}

/** Whether a text says something. "-" and "无" count as empty. */
const isFilled = (text: string) => /[\p{L}\d]/u.test(text) && text !== '无'

function areFigures(texts: string[]) {
  const words = texts.filter((text) => /\p{L}/u.test(text))
  // "462", "未参保", "未参保": the others must see what was deducted.
  const isSameWord = words.length > 1 && words.length < texts.length && new Set(words).size === 1
  return isSameWord || texts.filter(isFigure).length > texts.length / 2
}

/** Whether a text is a number, a time or a date, perhaps with a unit: "-300", "22天", "2026年12月1日". */
const isFigure = (text: string) => /^\P{L}*\d/u.test(text) && !/\p{L}{3}/u.test(text)
/** "第4列": a column without a title is named by its position, where next month's sheet may have company costs. */
const untitled = /第\d+列(\(\d+\))?$/
/**
 * Words in the titles of columns that employees don't see, such as the employer's share of the insurance. They do see
 * what is deducted from them ("单位代扣社保", "还公司借款"), and a unit such as "（单位：元）" hides nothing.
 */
const privateWords =
  /公开|可见|不[给对向]员工|(单位(?!:)|公司|企业|雇主)(?!代?扣|借|罚)|成本|利润|毛利|净利|employer|company|cost|profit/i

/** Returns each name's member id, or "" if the name is unknown or occurs twice in `names` or `members`. */
export function findMemberIds(names: readonly string[], members: readonly { userId: string; userName: string }[]) {
  const sought = names.map(comparableName)
  const times = countEach(sought)
  const bearers = countEach(members.map(({ userName }) => comparableName(userName)))
  const idOf = new Map(members.map(({ userId, userName }) => [comparableName(userName), userId]))
  return sought.map((name) => (times.get(name) === 1 && bearers.get(name) === 1 ? idOf.get(name)! : ''))
}
