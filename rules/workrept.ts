import dayjs from 'dayjs'
import { addDays, period, today } from './dates'

export const reportTypes = ['日报', '周报', '月报', '年报'] as const
export type ReportType = (typeof reportTypes)[number]

/** People who are notified of a new report. */
export const pushChoices = { 不推送: 'NONE', 仅推送给主送人: 'TO', 推送给主送人及抄送人: 'TO_COPYTO' } as const
export type PushChoice = (typeof pushChoices)[keyof typeof pushChoices]

export interface ReportPeriod {
  /** Name of the period: "2024年3月7日", "2024年3月4日至2024年3月10日", "2024年3月", "2024年中" or "2024年末". */
  reptDate: string
  endDate: string
}

const spoken = (day: string) => dayjs(day).format('YYYY年M月D日')

/** Returns the reporting period that contains this day. For a "年报", it is half a year. */
export function reportPeriod(type: ReportType, day: string): ReportPeriod {
  if (type === '日报') return { reptDate: spoken(day), endDate: day }
  if (type === '周报') {
    const { startDate, endDate } = period('本周', day)
    return { reptDate: `${spoken(startDate)}至${spoken(endDate)}`, endDate }
  }
  if (type === '月报') return { reptDate: dayjs(day).format('YYYY年M月'), endDate: period('本月', day).endDate }
  const [year, month] = [day.slice(0, 4), day.slice(5, 7)]
  return month < '07'
    ? { reptDate: `${year}年中`, endDate: `${year}-06-30` }
    : { reptDate: `${year}年末`, endDate: `${year}-12-31` }
}

/** Finds a period by its name; returns undefined if there is none. */
export function parseReportPeriod(type: ReportType, reptDate: string) {
  const [year, month = '12', day = '1'] = reptDate.slice(0, 40).match(/\d+/g) ?? []
  if (year?.length !== 4) return
  const part = reptDate.endsWith('中') ? '6' : month
  const named = reportPeriod(type, [year, part.padStart(2, '0'), day.padStart(2, '0')].join('-'))
  return named.reptDate === reptDate ? named : undefined
}

/**
 * All periods of a month ("2024年3月", for daily reports) or a year ("2024年", for the others) that have begun by
 * `day`, the latest first. A week belongs to the year of its Sunday, but the current week to the current year, where
 * people look for it.
 */
export function periodsIn(type: ReportType, monthOrYear: string, day = today()) {
  const [year = '', month] = monthOrYear.match(/\d+/g) ?? []
  const within = [year, ...(month ? [month.padStart(2, '0')] : [])].join('-')
  const periods: ReportPeriod[] = []
  let first = dayjs(within).format('YYYY-MM-DD')
  while (first <= day) {
    const next = reportPeriod(type, first)
    const isRunning = next.endDate > day && day.startsWith(within)
    if (!next.endDate.startsWith(within) && !isRunning) break
    periods.unshift(next)
    first = addDays(next.endDate, 1)
  }
  return periods
}

/** Name of a month ("2024-03") or year ("2024") in lists: "2024年3月" or "2024年". */
export const monthOrYearName = (monthOrYear: string) =>
  dayjs(monthOrYear).format(monthOrYear.length === 4 ? 'YYYY年' : 'YYYY年M月')

/**
 * Shortens a period's name by what the heading above it says already: below "2024年3月", "2024年3月8日" becomes "8日". Names
 * of half-years, such as "2024年中", stay whole.
 */
export function shortPeriodName(type: ReportType, reptDate: string, heading: string) {
  if (type === '年报') return reptDate
  return type === '周报' ? reptDate.replace(heading, '').replace(heading, '') : reptDate.replace(heading, '')
}

/** Whether a report may still be changed: until `allowDelayDay` days after its period, or always if that is -1. */
export const isOpenForEditing = (endDate: string, allowDelayDay: number, day = today()) =>
  allowDelayDay === -1 || day <= addDays(endDate, allowDelayDay)

export const closedForEditingMessage = '当前报告已到期，无法编辑修改'
