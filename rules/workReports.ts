import dayjs from 'dayjs'
import { period } from './dates'

export const reportTypes = ['日报', '周报', '月报', '年报'] as const
export type ReportType = (typeof reportTypes)[number]

const spoken = (day: string) => dayjs(day).format('YYYY年M月D日')

/** The period that a work report of this day covers, as reports name it. */
export function reportPeriod(type: ReportType, day: string) {
  if (type === '日报') return spoken(day)
  if (type === '月报') return dayjs(day).format('YYYY年M月')
  if (type === '年报') return `${dayjs(day).year()}年${dayjs(day).month() < 6 ? '中' : '末'}`
  const { startDate, endDate } = period('本周', day)
  return `${spoken(startDate)}至${spoken(endDate)}`
}
