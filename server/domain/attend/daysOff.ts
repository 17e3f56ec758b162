import chineseDays from 'chinese-days'
import { desc, eq } from 'drizzle-orm'
import { addDays, datesBetween, weekdayName } from '../../../rules/dates'
import type { Database } from '../../database'
import { attendLeaveDay } from '../../tables/attend'

const calendars = new Map<string, string>()

/**
 * Weekends and public holidays as "MM-DD", joined by commas. Weekends that were declared working days are left out. On
 * `changedWeekdays`, a team does the opposite of others: with ["周一", "周六"], it rests on Mondays and works on Saturdays.
 */
export function officialDaysOff(year: number, changedWeekdays: readonly string[] = []) {
  const key = [year, ...changedWeekdays].join()
  if (!calendars.has(key)) calendars.set(key, findDaysOff(year, changedWeekdays).join())
  return calendars.get(key)!
}

const isWeekend = (date: string) => ['周六', '周日'].includes(weekdayName(date))

function findDaysOff(year: number, changedWeekdays: readonly string[]) {
  const holidays = holidaysOf(year)
  const isOff = (date: string) => {
    if (holidays.includes(date)) return true
    return changedWeekdays.includes(weekdayName(date)) ? !isWeekend(date) : chineseDays.isHoliday(date)
  }
  return datesBetween(`${year}-01-01`, `${year}-12-31`)
    .filter(isOff)
    .map((date) => date.slice(5))
}

function holidaysOf(year: number) {
  // The government announces holidays and working weekends late in the year before. Until then, weekends and the
  // holidays fixed by law are days off.
  const announced = chineseDays.getHolidaysInRange(`${year}-01-01`, `${year}-12-31`, false)
  return announced.length ? announced : lawfulHolidays(year)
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

/**
 * Returns the weekdays on which a team works or rests unlike others. Only November and December count: they have no public
 * holidays, and many teams begin to mark their days in the middle of a year.
 */
function findChangedWeekdays(year: number, daysOff: readonly string[]) {
  const usual = officialDaysOff(year).split(',')
  const isOff = (date: string) => daysOff.includes(date.slice(5)) || date > `${year}-12-31`
  // A team that closes for the winter would otherwise rest on these weekdays all year.
  const isClosed = (date: string) => datesBetween(addDays(date, -3), addDays(date, 3)).every(isOff)
  const changed = datesBetween(`${year}-11-01`, `${year}-12-31`)
    .filter((date) => isOff(date) !== usual.includes(date.slice(5)) && !isClosed(date))
    .map(weekdayName)
  // Companies that work every other Saturday differ in up to five of the nine weeks: they keep the usual weekdays.
  return [...new Set(changed)].filter((name) => changed.filter((each) => each === name).length > 5)
}

/**
 * The first year that may keep the weekdays of an earlier one. Before it, years without days of their own had the usual
 * weekdays, by which people have been paid.
 */
const firstInheritingYear = 2027

/**
 * Returns a function that finds the team's days off in a year, as "MM-DD" joined by commas. A year for which the team has
 * set nothing keeps the weekdays of the latest earlier one.
 */
export async function daysOffOf(db: Database, teamId: string) {
  const own = await db
    .select()
    .from(attendLeaveDay)
    .where(eq(attendLeaveDay.teamId, teamId))
    .orderBy(desc(attendLeaveDay.year))
  return (year: number) => {
    const latest = own.find((each) => each.year <= year)
    if (!latest || latest.day === null) return officialDaysOff(year)
    if (latest.year === year) return latest.day
    if (year < firstInheritingYear) return officialDaysOff(year)
    return officialDaysOff(year, findChangedWeekdays(latest.year, latest.day.split(',')))
  }
}

/** The team's days off in these years, as "YYYY-MM-DD". */
export async function daysOffInYears(db: Database, teamId: string, years: readonly number[]) {
  const daysOff = await daysOffOf(db, teamId)
  return new Set(
    years.flatMap((year) =>
      daysOff(year)
        .split(',')
        .map((day) => `${year}-${day}`),
    ),
  )
}
