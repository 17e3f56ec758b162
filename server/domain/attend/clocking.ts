import { sql } from 'drizzle-orm'
import type { RequiredClocking } from '../../../rules/attend'
import { metresBetween, type Position } from '../../../rules/places'
import type { Membership, Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { attendClock } from '../../tables/attend'
import { scheduleOf } from './attendance'
import { settingsOf } from '../teamRecord'

export type ClockingWay = 'in' | 'out'
/** The shift for which somebody clocks in or out: "" is the first of the day, "2" the second in teams that have two. */
export type ClockingShift = '' | '2'

/** Returns the required clock-in or clock-out of a shift, or undefined if the team doesn't have this shift. */
export const findSlot = (
  slots: readonly RequiredClocking[],
  way: ClockingWay,
  shift: ClockingShift,
): RequiredClocking | undefined => slots.filter(({ isIn }) => isIn === (way === 'in'))[shift ? 1 : 0]

/**
 * Distance in metres from the team's clocking points at which people can still clock in, because phones may misjudge
 * their position by this much.
 */
const tolerance = 500

/**
 * Refuses people who are too far from the team's clocking points. Teams may also allow clocking in anywhere, or only by
 * Wi-Fi.
 */
export function requireNear({ settings, gpsList }: Team, here: Position) {
  if (settings.pointType === 'none') return
  if (settings.pointType !== 'GPS') refuseMethod()
  const distances = gpsList.map(({ jd, wd }) => metresBetween(here, { longitude: Number(jd), latitude: Number(wd) }))
  const nearest = Math.round(Math.min(...distances))
  if (nearest > tolerance) refuse(`您离打卡点还有${nearest}米，请到${tolerance}米以内打卡`)
}

export function requireWifi({ settings }: Team, name: string) {
  if (settings.pointType !== 'WIFI') refuseMethod()
  if (!String(settings.wifiSSID).split(',').includes(name)) refuse(`当前WIFI(${name})不是打卡点`)
}

const refuseMethod = () => refuse('打卡方式已更改，请返回后重新打卡')

/**
 * Clocks a member in or out at the server's time. If they do so repeatedly, the first clock-in and the last clock-out
 * count.
 */
export async function clock(
  db: Database,
  { team, member }: Membership,
  way: ClockingWay,
  pair: ClockingShift,
  positionOrWifi: Partial<typeof attendClock.$inferInsert>,
) {
  const { slots, now } = scheduleOf(team)
  const { place, due } = findSlot(slots, way, pair) ?? refuse('打卡次数已更改，请返回后重新打卡')
  const pointType = String(settingsOf(team).pointType)
  const clocked = { minute: now.minute, due, pointType, clockedAt: sql`localtimestamp`, ...positionOrWifi }
  const { teamId, userId, recDate, place: ofDay } = attendClock
  const added = db
    .insert(attendClock)
    .values({ teamId: team.teamId, userId: member.userId, recDate: now.day, place, ...clocked })
  const target = [teamId, userId, recDate, ofDay]
  await (way === 'in' ? added.onConflictDoNothing() : added.onConflictDoUpdate({ target, set: clocked }))
}
