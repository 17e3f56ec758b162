import { sql } from 'drizzle-orm'
import * as v from 'valibot'
import {
  dayKindNames,
  dayKinds,
  freeTime,
  timeOf,
  totalsOf,
  type Slot,
  type SlotRecord,
} from '../../../rules/attendance'
import { isDate, monthEnd } from '../../../rules/dates'
import { distanceBetween } from '../../../rules/distance'
import type { YesNo } from '../../columns'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, type Membership, type Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { memberDays, recordsOn, scheduleOf, type MemberDays } from '../../subjects/attendance'
import { settingsOf } from '../../subjects/teamRecord'
import { attendClock } from '../../tables/attendance'

type Way = 'in' | 'out'
/** Which two of the day's clocks: "" for the first, "2" for those of the afternoon. */
type Pair = '' | '2'

/** The fields in which pages look for one of a day's clocks: `inStatus`, `tempOutTime2`. */
function clockFields<W extends Way, P extends Pair>(way: W, pair: P, record?: SlotRecord) {
  const { status = '', time = '', diff = 0, bukaId = '' } = record ?? {}
  const Way = way === 'in' ? 'In' : 'Out'
  return {
    [`${way}Status${pair}`]: status,
    // Midnight stands for no time at all.
    [`temp${Way}Time${pair}`]: time || '00:00',
    [`${way}Diff${pair}`]: diff,
    [`${way}BukaId${pair}`]: bukaId,
  } as Record<`${W}${'Status' | 'BukaId'}${P}` | `temp${Capitalize<W>}Time${P}`, string> &
    Record<`${W}Diff${P}`, number>
}

const dayFields = ({ recDate, slots: [first, second, third, fourth] }: MemberDays['days'][number]) => ({
  recDate,
  ...clockFields('in', '', first),
  ...clockFields('out', '', second),
  ...clockFields('in', '2', third),
  ...clockFields('out', '2', fourth),
})

/** One of today's clocks of the caller, with what the team asks of it. */
const today = <W extends Way, P extends Pair>(way: W, pair: P) =>
  query(anyMember, {}, async ({ db, team, member }) => {
    const { slots, now } = scheduleOf(team)
    const [own] = await memberDays(db, team, { startDate: now.day, endDate: now.day, userId: member.userId })
    const place = placeIn(slots, way, pair)
    const slot = slots[place]
    const record = own!.days[0]?.slots[place]
    const Way = way === 'in' ? 'In' : 'Out'
    const { pointType, wifiSSID } = settingsOf(team) as Record<'pointType' | 'wifiSSID', string>
    const isDone = !!record?.time
    return {
      pointType,
      wifiSSID,
      ...({
        [`ifAttend${Way}${pair}`]: isDone ? 'Y' : 'N',
        [`my${Way}Time${pair}`]: record?.time ?? '',
        [`${way}Time${pair}`]: !slot ? '' : slot.due === null ? freeTime : timeOf(slot.due),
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

const placeIn = (slots: readonly Slot[], way: Way, pair: Pair) =>
  slots.findIndex(({ isIn }, place) => isIn === (way === 'in') && place > 1 === (pair === '2'))

const position = { gpsJd: fields.degrees('位置', 180), gpsWd: fields.degrees('位置', 90) }
const maybe = <Schema extends v.GenericSchema>(schema: Schema) => v.optional(v.union([v.literal(''), schema]), '')
/** "pm" for the clocks of the afternoon, in teams that clock four times a day. */
const mode = { mode: v.optional(v.picklist(['', 'pm'], '打卡时段不正确'), '') }
const byPosition = { ...position, ...mode }
const byWifi = {
  wifiSSID: fields.requiredText('WIFI名称'),
  wifiBSSID: fields.text('WIFI', 50),
  gpsJd: maybe(position.gpsJd),
  gpsWd: maybe(position.gpsWd),
  location: fields.text('位置', 500),
  ...mode,
}

/** How far from its places a team still lets people clock, in metres: phones don't know better where they are. */
const tolerance = 500

const clockByPosition = (way: Way) =>
  command(anyMember, byPosition, async ({ db, ...membership }, { gpsJd, gpsWd, mode }) => {
    const { settings, gpsList } = membership.team
    if (settings.pointType === 'GPS') {
      const here = { longitude: gpsJd, latitude: gpsWd }
      const distances = gpsList.map(({ jd, wd }) =>
        distanceBetween(here, { longitude: Number(jd), latitude: Number(wd) }),
      )
      const nearest = Math.round(Math.min(...distances))
      if (nearest > tolerance) refuse(`您离打卡点还有${nearest}米，请到${tolerance}米以内打卡`)
    } else if (settings.pointType !== 'none') refuseMethod()
    const where = { longitude: String(gpsJd), latitude: String(gpsWd) }
    return clock(db, membership, way, mode, where)
  })
export const attendInByGPS = clockByPosition('in')
export const attendOutByGPS = clockByPosition('out')

const clockByWifi = (way: Way) =>
  command(anyMember, byWifi, async ({ db, ...membership }, { wifiSSID, wifiBSSID, gpsJd, gpsWd, location, mode }) => {
    const { settings } = membership.team
    if (settings.pointType !== 'WIFI') refuseMethod()
    if (!String(settings.wifiSSID).split(',').includes(wifiSSID)) refuse(`当前WIFI(${wifiSSID})不是打卡点`)
    const where = { longitude: String(gpsJd) || null, latitude: String(gpsWd) || null, location }
    return clock(db, membership, way, mode, { ...where, wifiSsid: wifiSSID, wifiBssid: wifiBSSID })
  })
export const attendInByWifi = clockByWifi('in')
export const attendOutByWifi = clockByWifi('out')

const refuseMethod = () => refuse('打卡方式已更改，请返回后重新打卡')

/** The first time of coming counts, and the last of leaving. Only the server knows what time it is. */
async function clock(
  db: Database,
  { team, member }: Membership,
  way: Way,
  mode: '' | 'pm',
  where: Partial<typeof attendClock.$inferInsert>,
) {
  const { slots, now } = scheduleOf(team)
  const slot = slots[placeIn(slots, way, mode && '2')] ?? refuse('打卡次数已更改，请返回后重新打卡')
  const { place, due } = slot
  const { day: recDate, minute } = now
  const clocked = { minute, due, pointType: String(team.settings.pointType), clockedAt: sql`localtimestamp`, ...where }
  const added = db
    .insert(attendClock)
    .values({ teamId: team.teamId, userId: member.userId, recDate, place, ...clocked })
  const { teamId, userId } = attendClock
  const target = [teamId, userId, attendClock.recDate, attendClock.place]
  await (way === 'in' ? added.onConflictDoNothing() : added.onConflictDoUpdate({ target, set: clocked }))
  return saved(null, '打卡成功')
}

export const getList = query(
  anyMember,
  {
    date: fields.date('日期'),
    kind: v.optional(v.picklist(['', ...dayKindNames], '请选择打卡类型'), ''),
    ...fields.paging,
  },
  async ({ db, team }, { date, kind, page, rows }) => {
    const records = await recordsOn(db, team, date)
    const wanted = kind ? records.filter(({ slots }) => slots.some(dayKinds[kind].matches)) : records
    const list = wanted
      .slice((page - 1) * rows, page * rows)
      .map(({ userId, userName, avatarUrl, ...day }) => ({ userId, userName, avatarUrl, ...dayFields(day) }))
    return { list }
  },
)

const month = {
  ym: v.pipe(
    v.string('请选择月份'),
    v.check((month) => isDate(`${month}-01`), '请选择月份'),
  ),
}
const inMonth = (ym: string) => ({ startDate: `${ym}-01`, endDate: monthEnd(0, `${ym}-01`) })

async function monthOf(db: Database, team: Team, userId: string, ym: string) {
  const [member] = await memberDays(db, team, { ...inMonth(ym), userId })
  // Pages put their own words, or a way to explain it, where a clock is missing.
  const withoutMissing = (slots: SlotRecord[]) =>
    slots.map((slot) => (slot.status === '缺卡' ? { ...slot, status: '' } : slot))
  return (member?.days ?? []).map(({ recDate, slots }) => dayFields({ recDate, slots: withoutMissing(slots) }))
}
export const getMyList = query(anyMember, month, ({ db, team, member }, { ym }) => monthOf(db, team, member.userId, ym))
export const getListByUserId = query(anyMember, { userId: fields.id, ...month }, ({ db, team }, { userId, ym }) =>
  monthOf(db, team, userId, ym),
)

const totalsIn = async (db: Database, team: Team, ym: string) =>
  (await memberDays(db, team, inMonth(ym))).map(({ days, ...member }) => ({
    ...member,
    ...totalsOf(days.map(({ slots }) => slots)),
  }))

export const getStatList = query(anyMember, month, async ({ db, team }, { ym }) => ({
  list: await totalsIn(db, team, ym),
}))

type Figure = 'lateCount' | 'lateMinute' | 'bukaCount' | 'lackCount'

/** The members to whom it happened, the most often first. */
async function rank(db: Database, team: Team, ym: string, figure: Figure) {
  const members = await totalsIn(db, team, ym)
  return members.filter((member) => member[figure]).sort((one, other) => other[figure] - one[figure])
}
/** Every ranking is asked with both words, and has use for one at most. */
const ranking = {
  ...month,
  sort: v.optional(v.picklist(['', 'lateCount', 'lateMinute'], '排行不正确'), ''),
  bukaType: fields.text('打卡类型'),
}
export const getRankByLate = query(anyMember, ranking, ({ db, team }, { ym, sort }) =>
  rank(db, team, ym, sort || 'lateCount'),
)
export const getRankByBukaType = query(anyMember, ranking, ({ db, team }, { ym }) => rank(db, team, ym, 'bukaCount'))
export const getRankByLack = query(anyMember, ranking, ({ db, team }, { ym }) => rank(db, team, ym, 'lackCount'))
