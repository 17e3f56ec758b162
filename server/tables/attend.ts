import { index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import type { BukaType } from '../../rules/attend'
import { day, degrees, id, recordId, writtenAt } from '../database/columns'

/** When members came and left; rules/attend.ts says what it means. */
export const attendClock = pgTable(
  'attend_clock',
  {
    teamId: id().notNull(),
    userId: id().notNull(),
    recDate: day().notNull(),
    place: integer().notNull(),
    /** Minutes after the day's midnight where the team is. */
    minute: integer().notNull(),
    /** The team's time as it was then; none for free clocking. */
    due: integer(),
    clockedAt: writtenAt(),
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

/** What explains a clock that is missing or off: leave, a way out, overtime. How it stands is in `flow`. */
export const attendBuka = pgTable(
  'attend_buka',
  {
    bukaId: recordId(),
    teamId: id().notNull(),
    bukaType: text().$type<BukaType>().notNull(),
    startDate: day().notNull(),
    startPlace: integer().notNull(),
    endDate: day().notNull(),
    endPlace: integer().notNull(),
    remark: text().notNull().default(''),
  },
  (table) => [index('attend_buka_days').on(table.teamId, table.endDate)],
)

/** The days off of a year that a team has changed; other years have the usual ones. */
export const attendLeaveDay = pgTable(
  'attend_leave_day',
  {
    teamId: id().notNull(),
    year: integer().notNull(),
    /** "MM-DD", joined by commas; none once the team has gone back to the usual ones. */
    day: text(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.year] })],
)
