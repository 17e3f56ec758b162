import chineseDays from 'chinese-days'
import { and, eq, inArray } from 'drizzle-orm'
import { addDays, datesBetween, weekdayName } from '../../../rules/dates'
import type { Database } from '../../database'
import { attendLeaveDay } from '../../tables/attend'

const usual = new Map<number, string>()

/** Weekends and public holidays as "MM-DD", joined by commas. Weekends that were declared working days are left out. */
export function officialDaysOff(year: number) {
  if (!usual.has(year)) usual.set(year, findDaysOff(year).join())
  return usual.get(year)!
}

function findDaysOff(year: number) {
  const [first, last] = [`${year}-01-01`, `${year}-12-31`]
  // The government announces holidays and working weekends late in the year before. Until then, weekends and the
  // holidays fixed by law are days off.
  const isAnnounced = chineseDays.getHolidaysInRange(first, last, false).length > 0
  const holidays = isAnnounced ? [] : lawfulHolidays(year)
  const isOff = (date: string) =>
    isAnnounced ? chineseDays.isHoliday(date) : ['周六', '周日'].includes(weekdayName(date)) || holidays.includes(date)
  return datesBetween(first, last)
    .filter(isOff)
    .map((date) => date.slice(5))
}

function lawfulHolidays(year: number) {
  const lunar = (day: string) => chineseDays.getSolarDateFromLunar(`${year}-${day}`).date
  const newYear = lunar('01-01')
  return [
    ...['01-01', '05-01', '05-02', '10-01', '10-02', '10-03'].map((day) => `${year}-${day}`),
    ...[-1, 0, 1, 2].map((offset) => addDays(newYear, offset)),
    ...[chineseDays.getSolarTermDate(year, 4, 'pure_brightness'), lunar('05-05'), lunar('08-15')],
  ]
}

/** The team's days off in these years, as "YYYY-MM-DD". */
export async function daysOffInYears(db: Database, teamId: string, years: readonly number[]) {
  const changed = await db
    .select()
    .from(attendLeaveDay)
    .where(and(eq(attendLeaveDay.teamId, teamId), inArray(attendLeaveDay.year, [...years])))
  const daysOf = (year: number) => changed.find((each) => each.year === year)?.day ?? officialDaysOff(year)
  return new Set(
    years.flatMap((year) =>
      daysOf(year)
        .split(',')
        .map((day) => `${year}-${day}`),
    ),
  )
}
