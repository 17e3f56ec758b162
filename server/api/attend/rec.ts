/*
 * Records clock-ins and clock-outs, and reports them by day, by member and by month. A clock-in
 * passes a check of the place or the WIFI network before `clock` stores it. Reports go the other
 * way: the attendance code supplies days with their slots, which `dayFields` turns into the flat,
 * numbered fields that pages read, while `totalsIn` adds up a month for both the statistics and
 * the rankings. Today's endpoints and the clocking endpoints come from small factories that take
 * the way (in or out) and, for today's, the shift.
 */
import * as v from 'valibot'
import {
  attendanceEventNames,
  attendanceEvents,
  noFixedTime,
  timeOf,
  attendanceTotals,
  type ClockingRecord,
} from '../../../rules/attend'
import { isDate, monthEnd } from '../../../rules/dates'
import type { YesNo } from '../../database/columns'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, type Team } from '../../calls/guards'
import type { Database } from '../../database'
import {
  attendanceByMember,
  attendanceOn,
  scheduleOf,
  sumUpDays,
  type AttendanceDay,
} from '../../domain/attend/attendance'
import {
  clock,
  requireNear,
  requireWifi,
  findSlot,
  type ClockingShift,
  type ClockingWay,
} from '../../domain/attend/clocking'
import { settingsOf } from '../../domain/teamRecord'

/** Returns the reply's fields for a clock-in or clock-out of a day, such as `inStatus` or `tempOutTime2`. */
function clockFields<W extends ClockingWay, P extends ClockingShift>(way: W, pair: P, record?: ClockingRecord) {
  // A team with one shift has no third or fourth slot. `record` is then undefined, and the fields
  // still appear, with empty values.
  const { status = '', time = '', diff = 0, bukaId = '' } = record ?? {}
  const Way = way === 'in' ? 'In' : 'Out'
  // TypeScript doesn't keep the names of keys that are computed from templates, so the cast states
  // them again. A key renamed here must be renamed in the type as well, since the compiler won't
  // notice the difference.
  return {
    [`${way}Status${pair}`]: status,
    // Pages take "00:00" to mean that no time was recorded.
    [`temp${Way}Time${pair}`]: time || '00:00',
    [`${way}Diff${pair}`]: diff,
    [`${way}BukaId${pair}`]: bukaId,
  } as Record<`${W}${'Status' | 'BukaId'}${P}` | `temp${Capitalize<W>}Time${P}`, string> &
    Record<`${W}Diff${P}`, number>
}

/**
 * Relies on the order of the slots: in, out, then in and out of the second shift.
 */
const dayFields = ({ recDate, slots: [first, second, third, fourth] }: AttendanceDay) => ({
  recDate,
  ...clockFields('in', '', first),
  ...clockFields('out', '', second),
  ...clockFields('in', '2', third),
  ...clockFields('out', '2', fourth),
})

/**
 * Creates an endpoint that returns one of the caller's clock-ins or clock-outs of today, with the team's settings for
 * it.
 */
const today = <W extends ClockingWay, P extends ClockingShift>(way: W, pair: P) =>
  query(anyMember, {}, async ({ db, team, member }) => {
    const { slots, now } = scheduleOf(team)
    // A range of a single day, so the member has one day at most.
    const [own] = await attendanceByMember(db, team, { startDate: now.day, endDate: now.day, userId: member.userId })
    const slot = findSlot(slots, way, pair)
    // Records are matched to the schedule by `place`, not by position in the array.
    const record = own!.days[0]?.slots.find(({ place }) => place === slot?.place)
    const Way = way === 'in' ? 'In' : 'Out'
    const { pointType, wifiSSID } = settingsOf(team) as Record<'pointType' | 'wifiSSID', string>
    // The due time has three cases: empty if the team has no such shift, `noFixedTime` if the
    // shift has no set time, and otherwise a time of day. The keys follow `way` and `pair`: for
    // `out` and `2` they are `ifAttendOut2`, `myOutTime2`, `outTime2` and so on.
    return {
      pointType,
      wifiSSID,
      ...({
        [`ifAttend${Way}${pair}`]: record?.time ? 'Y' : 'N',
        [`my${Way}Time${pair}`]: record?.time ?? '',
        [`${way}Time${pair}`]: !slot ? '' : slot.due === null ? noFixedTime : timeOf(slot.due),
        [`${way}Status${pair}`]: record?.status ?? '',
        [`${way}Diff${pair}`]: record?.diff ?? 0,
      } as Record<`ifAttend${Capitalize<W>}${P}`, YesNo> &
        Record<`my${Capitalize<W>}Time${P}` | `${W}${'Time' | 'Status'}${P}`, string> &
        Record<`${W}Diff${P}`, number>),
    }
  })
export const getTodayIn = today('in', '')
export const getTodayOut = today('out', '')
export const getTodayIn2 = today('in', '2')
export const getTodayOut2 = today('out', '2')

const position = { gpsJd: fields.degrees('位置', 180), gpsWd: fields.degrees('位置', 90) }
/**
 * Accepts an empty string in place of the value, and treats a missing field as empty. Clocking by
 * WIFI uses it because a device may not know its position.
 */
const maybe = <Schema extends v.GenericSchema>(schema: Schema) => v.optional(v.union([v.literal(''), schema]), '')
const mode = { mode: v.optional(v.picklist(['', 'pm'], '打卡时段不正确'), '') }
/**
 * Requests say `pm` for the second shift, while field names and slots use `2`.
 */
const pairOf = (mode: '' | 'pm'): ClockingShift => (mode ? '2' : '')
const byPosition = { ...position, ...mode }
const byWifi = {
  wifiSSID: fields.requiredText('WIFI名称'),
  wifiBSSID: fields.text('WIFI', 50),
  gpsJd: maybe(position.gpsJd),
  gpsWd: maybe(position.gpsWd),
  location: fields.text('位置', 500),
  ...mode,
}

const clockByPosition = (way: ClockingWay) =>
  command(anyMember, byPosition, async ({ db, ...membership }, { gpsJd, gpsWd, mode }) => {
    // Has to run before `clock`. Its result isn't used, so it stops a clock-in from too far away
    // by throwing.
    requireNear(membership.team, { longitude: gpsJd, latitude: gpsWd })
    await clock(db, membership, way, pairOf(mode), { longitude: String(gpsJd), latitude: String(gpsWd) })
    return saved(null, '打卡成功')
  })
export const attendInByGPS = clockByPosition('in')
export const attendOutByGPS = clockByPosition('out')

const clockByWifi = (way: ClockingWay) =>
  command(anyMember, byWifi, async ({ db, ...membership }, { wifiSSID, wifiBSSID, gpsJd, gpsWd, location, mode }) => {
    requireWifi(membership.team, wifiSSID)
    // Turns the numbers into text before testing for emptiness: a longitude of 0 becomes "0" and
    // is kept, where `gpsJd || null` would drop it. An empty string becomes null.
    const position = { longitude: String(gpsJd) || null, latitude: String(gpsWd) || null, location }
    const where = { ...position, wifiSsid: wifiSSID, wifiBssid: wifiBSSID }
    await clock(db, membership, way, pairOf(mode), where)
    return saved(null, '打卡成功')
  })
export const attendInByWifi = clockByWifi('in')
export const attendOutByWifi = clockByWifi('out')

export const getList = query(
  anyMember,
  {
    /** Without a date, the records of the current working day. */
    date: fields.optionalDate('日期'),
    kind: v.optional(v.picklist(['', ...attendanceEventNames], '请选择打卡类型'), ''),
    ...fields.paging,
  },
  async ({ db, team }, { date, kind, page, rows }) => {
    const records = await attendanceOn(db, team, date || scheduleOf(team).now.day)
    // Filters before cutting out the page; otherwise pages would come out short. One matching slot
    // is enough to keep a member. Pages count from 1, so page 2 of 20 rows takes the records from
    // index 20 to 39.
    const wanted = kind ? records.filter(({ slots }) => slots.some(attendanceEvents[kind].matches)) : records
    const list = wanted
      .slice((page - 1) * rows, page * rows)
      .map(({ userId, userName, avatarUrl, ...day }) => ({ userId, userName, avatarUrl, ...dayFields(day) }))
    return { list }
  },
)

/**
 * Adding "-01" lets the check for dates judge months too: "2031-03" passes, "2031-13" doesn't.
 */
const month = {
  ym: v.pipe(
    v.string('请选择月份'),
    v.check((month) => isDate(`${month}-01`), '请选择月份'),
  ),
}
const inMonth = (ym: string) => ({ startDate: `${ym}-01`, endDate: monthEnd(0, `${ym}-01`) })

async function monthOf(db: Database, team: Team, userId: string, ym: string) {
  // Nobody found means an empty list, not an error.
  const [member] = await attendanceByMember(db, team, { ...inMonth(ym), userId })
  return member?.days ?? []
}
/**
 * Removes the status "缺卡" (time missing) from the caller's own records: older versions of the app offer to apply for a
 * correction only where the status is empty.
 */
const withoutMissing = ({ recDate, slots }: AttendanceDay) => ({
  recDate,
  slots: slots.map((slot) => (slot.status === '缺卡' ? { ...slot, status: '' } : slot)),
})
export const getMyList = query(anyMember, month, async ({ db, team, member }, { ym }) =>
  (await monthOf(db, team, member.userId, ym)).map(withoutMissing).map(dayFields),
)
export const getListByUserId = query(anyMember, { userId: fields.id, ...month }, async ({ db, team }, { userId, ym }) =>
  (await monthOf(db, team, userId, ym)).map(dayFields),
)

/**
 * Shared by the statistics and the rankings, so that a member's figures agree in both.
 */
const totalsIn = (db: Database, team: Team, ym: string) =>
  sumUpDays(db, team, inMonth(ym), (days) => attendanceTotals(days.map(({ slots }) => slots)))

export const getStatList = query(anyMember, month, async ({ db, team }, { ym }) => ({
  list: await totalsIn(db, team, ym),
}))

type Figure = 'lateCount' | 'lateMinute' | 'bukaCount' | 'lackCount'

/** Ranks members by a figure such as minutes late, highest first. Leaves out those with 0. */
async function rank(db: Database, team: Team, ym: string, figure: Figure) {
  const members = await totalsIn(db, team, ym)
  // `filter` makes a new array, so sorting leaves the totals as they were. Members with equal
  // figures keep their order.
  return members.filter((member) => member[figure]).sort((one, other) => other[figure] - one[figure])
}
/** Pages send both `sort` and `bukaType` to every ranking, which uses one of them at most. */
const ranking = {
  ...month,
  sort: v.optional(v.picklist(['', 'lateCount', 'lateMinute'], '排行不正确'), ''),
  bukaType: fields.text('打卡类型'),
}
/**
 * An empty `sort` ranks by the number of times late, not by minutes.
 */
export const getRankByLate = query(anyMember, ranking, ({ db, team }, { ym, sort }) =>
  rank(db, team, ym, sort || 'lateCount'),
)
export const getRankByBukaType = query(anyMember, ranking, ({ db, team }, { ym }) => rank(db, team, ym, 'bukaCount'))
export const getRankByLack = query(anyMember, ranking, ({ db, team }, { ym }) => rank(db, team, ym, 'lackCount'))
