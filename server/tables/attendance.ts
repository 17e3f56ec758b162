import { index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { day, degrees, id, writtenAt } from '../columns'

/** When members came and left; rules/attendance.ts says what it means. */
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

/** The days off of a year that a team has changed; other years have the usual ones. */
export const attendLeaveDay = pgTable(
  'attend_leave_day',
  {
    teamId: id().notNull(),
    year: integer().notNull(),
    /** "MM-DD", joined by commas. */
    day: text().notNull(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.year] })],
)
