import dayjs from 'dayjs'

const dateFormat = 'YYYY-MM-DD'
const weekdayNames = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

export const periodNames = ['不限', '今日', '昨日', '本周', '本月', '本年', '上周', '上月', '去年'] as const
export type PeriodName = (typeof periodNames)[number]

export function today() {
  return dayjs().format(dateFormat)
}

/** Current local time as "YYYY-MM-DD HH:mm:ss". */
export function now() {
  return dayjs().format('YYYY-MM-DD HH:mm:ss')
}

/** Current time in this time zone, by default the local one, as "YYYY-MM-DD HH:mm:ss". */
export const nowIn = (timeZone?: string) => new Date().toLocaleString('sv', { timeZone })

/** Returns "" if the text is no date. */
export function formatDate(text: string | null | undefined, pattern = dateFormat) {
  const date = dayjs(text || null)
  return date.isValid() ? date.format(pattern) : ''
}

/** "一月" to "十二月". */
export const monthNames = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二'].map(
  (number) => `${number}月`,
)

/** "12月25日"; dates of other years begin with the year. */
export function shortDate(date: string, day = today()) {
  return formatDate(date, date.slice(0, 4) === day.slice(0, 4) ? 'M月D日' : 'YYYY年M月D日')
}

/** "12-25 09:30"; times of other years begin with the year. */
export function shortTime(time: string, day = today()) {
  return formatDate(time, time.slice(0, 4) === day.slice(0, 4) ? 'MM-DD HH:mm' : 'YYYY-MM-DD HH:mm')
}

/** "12月25日 周五"; dates of other years begin with the year. */
export function dateWithWeekday(date: string, day = today()) {
  return `${shortDate(date, day)} ${weekdayName(date)}`
}

/** "周一" to "周日". */
export function weekdayName(date: string) {
  return weekdayNames[dayjs(date).day()]
}

/** First day of the month that is `offset` months after that of `day`; by default, of this month. */
export function monthStart(offset = 0, day = today()) {
  return dayjs(day).startOf('month').add(offset, 'month').format(dateFormat)
}

/** Last day of the month that is `offset` months after that of `day`; by default, of this month. */
export function monthEnd(offset = 0, day = today()) {
  return dayjs(monthStart(offset, day)).endOf('month').format(dateFormat)
}

/** The days from `startDate` to `endDate`, both included. In filters, "" stands for no limit. */
export interface Period {
  startDate: string
  endDate: string
}

/** First and last day of a named period, both included, or "" for "不限". Weeks begin on Monday. */
export function period(name: PeriodName, day = today()) {
  const [startDate, endDate] = boundaries(name, day)
  return { name, startDate, endDate }
}

function boundaries(name: PeriodName, day: string): [string, string] {
  switch (name) {
    case '不限':
      return ['', '']
    case '今日':
      return [day, day]
    case '昨日':
      return [addDays(day, -1), addDays(day, -1)]
    case '本周':
      return week(day)
    case '上周':
      return week(addDays(day, -7))
    case '本月':
      return [monthStart(0, day), monthEnd(0, day)]
    case '上月':
      return [monthStart(-1, day), monthEnd(-1, day)]
    case '本年':
      return year(dayjs(day).year())
    case '去年':
      return year(dayjs(day).year() - 1)
  }
}

function week(day: string): [string, string] {
  const monday = addDays(day, -((dayjs(day).day() + 6) % 7))
  return [monday, addDays(monday, 6)]
}

function year(number: number): [string, string] {
  return [`${number}-01-01`, `${number}-12-31`]
}

export function previousDay(day: string) {
  return addDays(day, -1)
}

/** Returns all dates from the first to the last, both included. */
export function datesBetween(startDate: string, endDate: string) {
  // Counts the days, because comparing dates as text would never end: "10000-01-01" sorts before "9999-12-31".
  const count = dayjs(endDate).diff(startDate, 'day') + 1
  return Array.from({ length: count }, (_, index) => addDays(startDate, index))
}

export function addDays(day: string, count: number) {
  return dayjs(day).add(count, 'day').format(dateFormat)
}

/** "YYYY-MM-DD HH:mm" at the next full hour. */
export const nextHour = () => dayjs().add(1, 'hour').format('YYYY-MM-DD HH:00')

/** Whether the text is a date that exists, written as "YYYY-MM-DD". */
export function isDate(text: string) {
  return isWritten(text, dateFormat)
}

/** Whether the text is a date and time that exist, written as "YYYY-MM-DD HH:mm", with or without seconds. */
export function isDateTime(text: string) {
  return isWritten(text, 'YYYY-MM-DD HH:mm') || isWritten(text, 'YYYY-MM-DD HH:mm:ss')
}

/**
 * Whether the text is a date in exactly this format. Long texts are refused unparsed: parsing them could take seconds.
 */
function isWritten(text: string, pattern: string) {
  return text.length === pattern.length && formatDate(text, pattern) === text
}
