import { index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import type { AttendanceApplicationType } from '../../rules/attend'
import { day, degrees, id, primaryId, insertTime } from '../database/columns'

/** Clock-ins and clock-outs; rules/attend.ts explains `place`, `minute` and `due`. */
export const attendClock = pgTable(
  'attend_clock',
  {
    teamId: id().notNull(),
    userId: id().notNull(),
    recDate: day().notNull(),
    place: integer().notNull(),
    /** Minutes after midnight on `recDate`, in the team's time zone; over 1440 on the next date. */
    minute: integer().notNull(),
    /** Minutes after midnight at which the member had to clock by that day's settings; null without a fixed time. */
    due: integer(),
    clockedAt: insertTime(),
    pointType: text().notNull(),
    longitude: degrees(),
    latitude: degrees(),
    location: text().notNull().default(''),
    wifiSsid: text().notNull().default(''),
    wifiBssid: text().notNull().default(''),
  },
  (table) => [
    primaryKey({ columns: [table.teamId, table.userId, table.recDate, table.place] }),
    index('attend_clock_day').on(table.teamId, table.recDate),
  ],
)

/** Applications for leave, overtime, work elsewhere or a forgotten clock-in or clock-out. Their status is in `flow`. */
export const attendBuka = pgTable(
  'attend_buka',
  {
    bukaId: primaryId(),
    teamId: id().notNull(),
    bukaType: text().$type<AttendanceApplicationType>().notNull(),
    startDate: day().notNull(),
    startPlace: integer().notNull(),
    endDate: day().notNull(),
    endPlace: integer().notNull(),
    remark: text().notNull().default(''),
  },
  (table) => [index('attend_buka_days').on(table.teamId, table.endDate)],
)

/** Days off that a team has set for a year. Without a row, an earlier year's weekdays apply; see `daysOffOf`. */
export const attendLeaveDay = pgTable(
  'attend_leave_day',
  {
    teamId: id().notNull(),
    year: integer().notNull(),
    /**
     * The year's days off as "MM-DD", joined by commas. Null if the team has gone back to weekends and public holidays.
     */
    day: text(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.year] })],
)
