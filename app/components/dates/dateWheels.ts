import dayjs from 'dayjs'
import { formatDate } from '@/rules/dates'

const patterns = { year: 'YYYY', month: 'YYYY-MM', day: 'YYYY-MM-DD', minute: 'YYYY-MM-DD HH:mm' }
export type DateUnit = keyof typeof patterns

/** Where the wheels stand: on the given text, or, when it is empty or no date, on today or the next full hour. */
export function toWheels(text: string, unit: DateUnit, now = new Date()): [date: string[], time: string[]] {
  const known = formatDate(text, patterns[unit])
  const isKnown = known && text.startsWith(known)
  const nextStart = unit === 'minute' ? dayjs(now).add(1, 'hour').startOf('hour') : dayjs(now)
  const moment = isKnown ? formatDate(text, patterns.minute) : nextStart.format(patterns.minute)
  const [year, month, day, hour, minute] = moment.split(/\D/) as [string, string, string, string, string]
  return [[year, month, day].slice(0, patterns[unit].split('-').length), [hour, minute === '00' ? '00' : '30']]
}

export const fromWheels = ([date, time]: string[][]) => date!.join('-') + (time ? ` ${time.join(':')}` : '')
