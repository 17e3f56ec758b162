import dayjs from 'dayjs'
import { and, asc, eq, inArray, sql } from 'drizzle-orm'
import { today, type Period } from '../../../rules/dates'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { crmRecord } from '../../tables/crm'
import { visibleTo } from './records'

const monthAndDay = (day: dayjs.Dayjs) => (day.month() + 1) * 100 + day.date()
const isLeapYear = (day: dayjs.Dayjs) => dayjs(`${day.year()}-02-28`).add(1, 'day').month() === 1

/** The days of a period as numbers: 228 is 28 February. Outside leap years, 29 February counts as the 28th. */
function birthdaysFrom(first: string, last: string) {
  const birthdays: number[] = []
  for (let day = dayjs(first); !day.isAfter(last); day = day.add(1, 'day')) {
    birthdays.push(monthAndDay(day))
    if (monthAndDay(day) === 228 && !isLeapYear(day)) birthdays.push(229)
  }
  return birthdays
}

/** Condition for the customers whom the member sees and whose birthday is on one of these days, by default today. */
export const isCustomerWithBirthday = (membership: Membership, startDate = today(), endDate = startDate) =>
  and(eq(crmRecord.ifCus, 'Y'), inArray(crmRecord.birthday, birthdaysFrom(startDate, endDate)), visibleTo(membership))

type Asked = Paging & Period

/** A page of the customers with a birthday on these days, sorted by birthday. */
export async function pageOfBirthdays(db: Database, membership: Membership, { startDate, endDate, page, rows }: Asked) {
  const matches = isCustomerWithBirthday(membership, startDate, endDate)
  const { cusId, cusName, birthdate, birthday } = crmRecord
  const days = `{${birthdaysFrom(startDate, endDate).join()}}`
  const list = await db
    .select({ cusId, cusName, birthdate })
    .from(crmRecord)
    .where(matches)
    .orderBy(sql`array_position(${days}::integer[], ${birthday})`, asc(cusId))
    .limit(rows)
    .offset((page - 1) * rows)
  return { list, total: await db.$count(crmRecord, matches) }
}
