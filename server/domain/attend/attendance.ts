import { and, asc, between, eq, getTableColumns, gte, lte, sql } from 'drizzle-orm'
import {
  toClockingRecords,
  requiredClockings,
  momentInWorkingDay,
  type ActualClocking,
  type ClockingRecord,
  type WorkingHours,
} from '../../../rules/attend'
import { datesBetween, type Period } from '../../../rules/dates'
import type { Team } from '../../calls/guards'
import type { Database } from '../../database'
import { createGroupFinder } from '../../createGroupFinder'
import { attendBuka, attendClock } from '../../tables/attend'
import { flow } from '../../tables/flow'
import { account } from '../../tables/people'
import { teamMember } from '../../tables/teams'
import { daysOffInYears } from './daysOff'
import { settingsOf, localTimeOf } from '../teamRecord'

/**
 * The times at which the team's members have to clock in and out, and the current time with the working day to which it
 * belongs: 02:00 can belong to the day before.
 */
export function scheduleOf(team: Team) {
  const settings = settingsOf(team) as unknown as WorkingHours
  const slots = requiredClockings(settings)
  return { slots, now: momentInWorkingDay(slots, localTimeOf(team)) }
}

interface Wanted extends Period {
  /** Limits the result to this member. */
  userId?: string
}

export interface AttendanceDay {
  recDate: string
  slots: ClockingRecord[]
}

/** The attendance of each member on each day that they were in the team, including former members. */
export const attendanceByMember = (db: Database, team: Team, wanted: Wanted) =>
  sumUpDays(db, team, wanted, (days) => ({ days }))

/**
 * Calls `sumUp` with each member's days and returns the results. Only one member's days are in memory at a time: for a
 * large team's whole month, garbage collection would slow down the server.
 */
export async function sumUpDays<Sum extends object>(
  db: Database,
  team: Team,
  { startDate, endDate, userId }: Wanted,
  sumUp: (days: AttendanceDay[]) => Sum,
) {
  const { teamId } = team
  const { slots, now } = scheduleOf(team)
  const members = await membersOf(db, teamId, userId)
  const clocksOf = await clocksIn(db, teamId, { startDate, endDate, userId })
  const applicationsOf = createGroupFinder(await approvedIn(db, teamId, { startDate, endDate, userId }), 'userId')
  const dates = datesBetween(startDate, endDate)
  const daysOff = await daysOffInYears(db, teamId, [...new Set(dates.map((date) => Number(date.slice(0, 4))))])

  return members.flatMap(({ userId, userName, avatarUrl, joinedAt, leftAndBack, ifValue }) => {
    const turns = [localTimeOf(team, joinedAt).slice(0, 10), ...leftAndBack]
    const applications = applicationsOf(userId)
    const clocksOn = clocksOf(userId)
    const days = dates.flatMap((recDate, day) => {
      const clocks = clocksOn[day] ?? []
      const isThere = turns.filter((turn) => turn <= recDate).length % 2 === 1
      if (!isThere && !clocks.length) return []
      const isDayOff = daysOff.has(recDate)
      const slotRecords = toClockingRecords({
        recDate,
        slots,
        clocks,
        applications,
        isDayOff,
        isExpected: isThere && !turns.includes(recDate),
        now,
      })
      return { recDate, slots: slotRecords }
    })
    return ifValue === 'Y' || days.length ? { userId, userName, avatarUrl, ...sumUp(days) } : []
  })
}

const membersOf = (db: Database, teamId: string, userId?: string) =>
  db
    .select({
      userId: teamMember.userId,
      userName: teamMember.userName,
      avatarUrl: account.smallAvatarUrl,
      joinedAt: teamMember.joinedAt,
      leftAndBack: teamMember.leftAndBack,
      ifValue: teamMember.ifValue,
    })
    .from(teamMember)
    .innerJoin(account, eq(account.userId, teamMember.userId))
    .where(and(eq(teamMember.teamId, teamId), userId ? eq(teamMember.userId, userId) : undefined))
    .orderBy(asc(teamMember.yjm), asc(teamMember.userId))

/** The attendance of everybody who was in the team on this day. */
export async function attendanceOn(db: Database, team: Team, date: string) {
  const members = await attendanceByMember(db, team, { startDate: date, endDate: date })
  return members.flatMap(({ days, ...member }) => days.map((day) => ({ ...member, ...day })))
}

const approvedIn = (db: Database, teamId: string, { startDate, endDate, userId }: Wanted) =>
  db
    .select({ ...getTableColumns(attendBuka), userId: flow.applicantId })
    .from(attendBuka)
    .innerJoin(flow, eq(flow.docId, attendBuka.bukaId))
    .where(
      and(
        eq(attendBuka.teamId, teamId),
        eq(flow.teamId, teamId),
        gte(attendBuka.endDate, startDate),
        lte(attendBuka.startDate, endDate),
        eq(flow.applyStatus, '已通过'),
        userId ? eq(flow.applicantId, userId) : undefined,
      ),
    )
    .orderBy(asc(attendBuka.bukaId))

/**
 * Returns a function that finds when a member clocked in and out, as one list per day from `startDate` on. The database
 * returns one JSON text per member: a large team's month as thousands of rows would take ten times as long.
 */
async function clocksIn(db: Database, teamId: string, { startDate, endDate, userId }: Wanted) {
  const { userId: ofUser, recDate, place, minute, due } = attendClock
  const found = await db
    .select({
      userId: ofUser,
      clocks: sql<string>`json_agg(array[${recDate} - ${startDate}::date, ${place}, ${minute}, ${due}])::text`,
    })
    .from(attendClock)
    .where(
      and(
        eq(attendClock.teamId, teamId),
        between(recDate, startDate, endDate),
        userId ? eq(ofUser, userId) : undefined,
      ),
    )
    .groupBy(ofUser)
  const textOf = new Map(found.map(({ userId, clocks }) => [userId, clocks]))
  return (userId: string) => {
    const days: ActualClocking[][] = []
    const clocks: [day: number, place: number, minute: number, due: number | null][] = JSON.parse(
      textOf.get(userId) ?? '[]',
    )
    for (const [day, place, minute, due] of clocks) (days[day] ??= []).push({ place, minute, due })
    return days
  }
}
