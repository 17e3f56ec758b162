import dayjs from 'dayjs'
import { formatDate } from '@/rules/dates'

const patterns = { year: 'YYYY', month: 'YYYY-MM', day: 'YYYY-MM-DD', minute: 'YYYY-MM-DD HH:mm' }
export type DateUnit = keyof typeof patterns

/** Whether the text is a date. It may be any other text if a team's date field was a text field before. */
export function isOnWheels(text: string, unit: DateUnit) {
  const known = formatDate(text, patterns[unit])
  return !!known && text.startsWith(known)
}

/**
 * Returns what each wheel shows for a date: ["2024", "03", "07"]. If `text` is no date, the wheels show today or, with
 * minutes, the next full hour.
 */
export function toWheels(text: string, unit: DateUnit, now: string | Date = new Date()): string[] {
  const nextStart = unit === 'minute' ? dayjs(now).add(1, 'hour').startOf('hour') : dayjs(now)
  const moment = isOnWheels(text, unit) ? formatDate(text, patterns.minute) : nextStart.format(patterns.minute)
  const [year, month, day, hour, minute] = moment.split(/\D/) as [string, string, string, string, string]
  return [year, month, day, hour, minute === '00' ? '00' : '30'].slice(0, patterns[unit].split(/\W/).length)
}

export function fromWheels(wheels: readonly string[]) {
  const [date, time] = [wheels.slice(0, 3).join('-'), wheels.slice(3).join(':')]
  return time ? `${date} ${time}` : date
}

const daysIn = ([year, month]: readonly string[]) => dayjs(`${year}-${month}-01`).daysInMonth()

/** Replaces a day that the month doesn't have, such as 31 April, by the month's last day. */
export const clampDay = (wheels: readonly string[]) =>
  wheels.map((value, index) => (index === 2 && Number(value) > daysIn(wheels) ? String(daysIn(wheels)) : value))

const column = (first: number, last: number, label: string, step = 1) =>
  Array.from({ length: (last - first) / step + 1 }, (_, index) => {
    const value = String(first + index * step).padStart(2, '0')
    return { value, text: value + label }
  })
const [years, months, hours, halfHours] = [
  column(2000, 2500, '年'),
  column(1, 12, '月'),
  column(0, 23, '时'),
  column(0, 30, '分', 30),
]

/** First and last date and time on these wheels, as a native field writes them. */
export const dateTimeRange = { first: '2000-01-01T00:00', last: '2500-12-31T23:30' }

/** Columns of the wheels for a date with time, in half hours. The number of days depends on the chosen month. */
export const dateTimeColumns = (wheels: readonly string[]) => [
  years,
  months,
  column(1, daysIn(wheels), '日'),
  hours,
  halfHours,
]
