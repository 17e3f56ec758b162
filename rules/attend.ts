import { previousDay, type Period } from './dates'

export const leaveTypes = ['年假', '事假', '病假', '调休', '婚假', '产假', '陪产假', '其它'] as const
/**
 * Types of attendance applications. In names, "buka" stands for all of them, not only for a forgotten clock-in or
 * clock-out ("补卡").
 */
export const attendanceApplicationTypes = ['补卡', '外出', '加班', ...leaveTypes] as const
export type AttendanceApplicationType = (typeof attendanceApplicationTypes)[number]
const isLeave = (word: string) => (leaveTypes as readonly string[]).includes(word)

/** Stored instead of a time such as "09:00" if members may clock in or out whenever they like. */
export const noFixedTime = '无'

/**
 * Codes in requests and replies for where an application starts or ends. In teams that clock four times a day, "am" and
 * "pm" are the clock-in and clock-out of the morning, "am2" and "pm2" those of the afternoon. In teams that clock twice
 * a day, "am" and "pm" are the halves of the day.
 */
export const slotCodes = ['am', 'pm', 'am2', 'pm2'] as const
export type SlotCode = (typeof slotCodes)[number]

/** A team's working hours. Without `inTime2`, members clock twice a day instead of four times. */
export interface WorkingHours {
  inTime: string
  outTime: string
  inTime2: string
  outTime2: string
}

/** A clock-in or clock-out that the team's current settings ask for each day. */
export interface RequiredClocking {
  /**
   * Number of the clock-in or clock-out: 0 and 1 in the morning, 2 and 3 in the afternoon. Teams that clock twice a day
   * use 0 and 3, so that old records stay valid when a team changes to four times a day or back.
   */
  place: number
  isIn: boolean
  /** Required time in minutes after midnight, over 1440 at the end of a night shift; null without a fixed time. */
  due: number | null
}

export function requiredClockings({ inTime, outTime, inTime2, outTime2 }: WorkingHours): RequiredClocking[] {
  const times = inTime2 ? [inTime, outTime, inTime2, outTime2] : [inTime, '', '', outTime]
  let last = 0
  return times.flatMap((time, place) => {
    if (!time) return []
    const due = time === noFixedTime ? null : minuteOfDay(time)
    if (due !== null) last = due < last ? due + 1440 : due
    return { place, isIn: place % 2 === 0, due: due === null ? null : last }
  })
}

export function minuteOfDay(time: string) {
  const [hours, minutes] = time.split(':').map(Number)
  return hours! * 60 + minutes!
}

const pad = (number: number) => String(number).padStart(2, '0')
/** "00:00" to "23:59", formatted only once: a month of a large team needs tens of thousands of them. */
const times = Array.from({ length: 1440 }, (_, minute) => `${pad(Math.floor(minute / 60))}:${pad(minute % 60)}`)
export const timeOf = (minute: number) => times[minute % 1440]!

/**
 * Whether each time is later than the one before, and the last one earlier than the first of the next day. Night shifts
 * may go past midnight: 22:00 to 06:00 is in order.
 */
export function isInOrder(times: WorkingHours) {
  const dues = requiredClockings(times).flatMap(({ due }) => due ?? [])
  return dues.every((due, index) => !index || due > dues[index - 1]!) && !(dues.at(-1)! - dues[0]! >= 1440)
}

/** A time within a working day: `minute` 1560 is 02:00 on the next date. */
export interface Moment {
  day: string
  minute: number
}

/** Members may clock in up to this many minutes before work begins. */
const earliest = 4 * 60

/**
 * Finds the working day to which a time such as "2027-01-02 08:49" belongs: leaving at 02:00 counts for the day before. A
 * new working day begins four hours before work does, or halfway between two shifts if they are close together, but never
 * before midnight.
 */
export function momentInWorkingDay(slots: readonly RequiredClocking[], time: string): Moment {
  const [day, minute] = [time.slice(0, 10), minuteOfDay(time.slice(11, 16))]
  const [first, last] = [slots[0]!.due, slots.at(-1)!.due]
  const turn = first === null ? 0 : Math.max(first - earliest, last === null ? 0 : (first + last - 1440) / 2)
  return minute < turn ? { day: previousDay(day), minute: minute + 1440 } : { day, minute }
}

/**
 * Returns the `place` (see `RequiredClocking`) of the clock-in or clock-out at which leave or another application
 * starts or ends. `code` is what requests send for it, such as "pm". `slotCodeAt` does the reverse.
 */
export function slotPlaceOf(code: SlotCode, edge: 'start' | 'end', hasOnlyTwoSlots: boolean) {
  const place = slotCodes.indexOf(code)
  if (!hasOnlyTwoSlots || place > 1) return place
  return place * 2 + (edge === 'end' ? 1 : 0)
}
export const slotCodeAt = (place: number, hasOnlyTwoSlots: boolean): SlotCode =>
  hasOnlyTwoSlots ? (place < 2 ? 'am' : 'pm') : slotCodes[place]!

/** A time at which a member clocked in or out, for the `RequiredClocking` with the same `place`. */
export interface ActualClocking {
  place: number
  minute: number
  /**
   * When the member should have clocked in or out, in minutes after midnight; null without a fixed time. It is stored
   * with each day, so that new working hours make nobody late in hindsight.
   */
  due: number | null
}

/** An approved application: for leave, overtime, work elsewhere, or a forgotten clock-in or clock-out ("补卡"). */
export interface ApprovedApplication extends ApplicationSpan {
  bukaId: string
  bukaType: AttendanceApplicationType
}

export interface ApplicationSpan extends Period {
  startPlace: number
  endPlace: number
}

export interface MemberDay {
  recDate: string
  slots: readonly RequiredClocking[]
  clocks: readonly ActualClocking[]
  /** Later applications override earlier ones. */
  applications: readonly ApprovedApplication[]
  isDayOff: boolean
  /**
   * False on the day on which the member joined, left or came back: no arrival is late then, and no clock-in or
   * clock-out missing.
   */
  isExpected: boolean
  now: Moment
}

/** A member's status at one clock-in or clock-out of a day. */
export interface ClockingRecord {
  isIn: boolean
  place: number
  /** Empty if there is nothing to report, such as on a day off without work. */
  status: string
  /** When the member clocked in or out; empty if they didn't. */
  time: string
  /**
   * When `status` was certain, in minutes after midnight: as soon as the member clocked in or out or, if they didn't,
   * at the required time. 1440 (the end of the day) if no time is required.
   */
  settledAt: number
  /** How many minutes late or early. */
  diff: number
  /** Id of the application that explains the status. */
  bukaId: string
  /**
   * Whether an approved "补卡" excuses a missing, late or early clock-in or clock-out. `status` doesn't always show
   * this: it is "加班" if overtime was approved, too.
   */
  isMadeUp: boolean
}

/**
 * Returns a member's status for each clock-in and clock-out of one day. All lists, counts and rankings are based on it.
 */
export function toClockingRecords(day: MemberDay): ClockingRecord[] {
  // Applies "补卡" first, because overtime counts only where there is a clock-in or clock-out, even one added by
  // "补卡".
  const isLater = ({ bukaType }: ApprovedApplication) => Number(bukaType !== '补卡')
  const applications = [...day.applications].sort((one, other) => isLater(one) - isLater(other))
  return day.slots.map((slot) => slotRecord(slot, { ...day, applications }))
}

function slotRecord({ place, isIn, due }: RequiredClocking, day: MemberDay): ClockingRecord {
  const clock = day.clocks.find((each) => each.place === place)
  const minutesOff = clock && isJudged(isIn, day) ? countMinutesOff(clock, isIn) : 0
  const byClock = clock ? judge(isIn, minutesOff, day.isDayOff) : isMissing(due, day) ? '缺卡' : ''
  let status = byClock
  let bukaId = ''
  let isMadeUp = false
  for (const application of day.applications) {
    if (!covers(application, day.recDate, place)) continue
    const explained = explain(status, application, day)
    if (explained !== status || !bukaId) bukaId = application.bukaId
    status = explained
    isMadeUp = status === '补卡' || (isMadeUp && status === '加班')
  }
  const diff = status === byClock ? minutesOff : 0
  const settledAt = clock?.minute ?? due ?? 1440
  return { isIn, place, status, time: clock ? timeOf(clock.minute) : '', settledAt, diff, bukaId, isMadeUp }
}

/** Whether coming late or leaving early counts: not on days off, and nobody is late on the day on which they join. */
const isJudged = (isIn: boolean, { isDayOff, isExpected }: MemberDay) => !isDayOff && (isExpected || !isIn)

/** How many minutes somebody came late or left early. */
const countMinutesOff = ({ minute, due }: ActualClocking, isIn: boolean) =>
  due === null ? 0 : Math.max(0, isIn ? minute - due : due - minute)

function judge(isIn: boolean, minutesOff: number, isDayOff: boolean) {
  if (isDayOff) return isIn ? '休假上班' : '休假下班'
  return minutesOff ? (isIn ? '迟到' : '早退') : '正常'
}

/** A clock-in or clock-out is missing once its time has passed or, without a fixed time, once the day is over. */
function isMissing(due: number | null, { recDate, now, isDayOff, isExpected }: MemberDay) {
  if (isDayOff || !isExpected) return false
  return recDate < now.day || (recDate === now.day && due !== null && now.minute > due)
}

const isOn = ({ startDate, endDate }: Period, day: string) => startDate <= day && day <= endDate

function covers({ startDate, startPlace, endDate, endPlace }: ApplicationSpan, day: string, place: number) {
  const at = `${day} ${place}`
  return `${startDate} ${startPlace}` <= at && at <= `${endDate} ${endPlace}`
}

/**
 * Ends a "补卡" with the last clock-in or clock-out whose time has come: otherwise, it would also excuse leaving early
 * later that day. Returns undefined if none has come yet.
 */
export function withoutFuture(
  span: ApplicationSpan,
  slots: readonly RequiredClocking[],
  now: Moment,
): ApplicationSpan | undefined {
  if (span.endDate < now.day) return span
  const last = slots
    .filter(({ place }) => covers(span, now.day, place))
    // Without a fixed time, only the first can be meant: after a forgotten clock-in, the clock-out may still follow.
    .findLast(({ due }, index) => (due === null ? index === 0 : due <= now.minute))
  if (last) return { ...span, endDate: now.day, endPlace: last.place }
  if (span.startDate >= now.day) return undefined
  return { ...span, endDate: previousDay(now.day), endPlace: slots.at(-1)!.place }
}

/** Returns the status of a clock-in or clock-out after this application was approved. */
function explain(
  status: string,
  { bukaType, startDate, endDate }: ApprovedApplication,
  { recDate, clocks, applications, isDayOff }: MemberDay,
) {
  switch (bukaType) {
    case '补卡': {
      // From Friday to Monday, only those who worked at the weekend can have forgotten to clock there.
      const hasOvertime = applications.some((other) => other.bukaType === '加班' && isOn(other, recDate))
      const hasWorked = clocks.length > 0 || hasOvertime || [startDate, endDate].includes(recDate)
      return ['缺卡', '迟到', '早退'].includes(status) || (!status && hasWorked) ? '补卡' : status
    }
    case '加班':
      // Overtime excuses neither coming late nor forgetting to clock in or out.
      return ['正常', '补卡', '休假上班', '休假下班'].includes(status) ? '加班' : status
    case '外出':
      return bukaType
    default:
      return isDayOff ? status : bukaType
  }
}

/** Events, such as coming late, that reports count and filter by. The keys are their names on the page. */
export const attendanceEvents = {
  迟到: { count: 'late', matches: ({ status }) => status === '迟到' },
  早退: { count: 'leaveEarly', matches: ({ status }) => status === '早退' },
  请假: { count: 'vacate', matches: ({ status }) => isLeave(status) },
  外出: { count: 'outing', matches: ({ status }) => status === '外出' },
  加班: { count: 'overtime', matches: ({ status }) => status === '加班' },
  缺上班卡: { count: 'inLack', matches: ({ status, isIn }) => isIn && status === '缺卡' },
  缺下班卡: { count: 'outLack', matches: ({ status, isIn }) => !isIn && status === '缺卡' },
  补上班卡: { count: 'inBuka', matches: ({ status, isIn }) => isIn && status === '补卡' },
  补下班卡: { count: 'outBuka', matches: ({ status, isIn }) => !isIn && status === '补卡' },
} as const satisfies Record<string, { count: string; matches: (record: ClockingRecord) => boolean }>
export type AttendanceEvent = keyof typeof attendanceEvents
export const attendanceEventNames = Object.keys(attendanceEvents) as AttendanceEvent[]

const kinds = Object.values(attendanceEvents)

/** Counts, for each kind of event, the members to whom it happened. */
export function countMembersByEvent(records: readonly (readonly ClockingRecord[])[]) {
  const counts = kinds.map(({ count, matches }) => [count, records.filter((slots) => slots.some(matches)).length])
  return Object.fromEntries(counts) as Record<(typeof kinds)[number]['count'], number>
}

/**
 * Sums up several days of a member. Leave, work elsewhere and overtime count in days: half of a day's clock-ins and
 * clock-outs are half a day.
 */
export function attendanceTotals(days: readonly (readonly ClockingRecord[])[]) {
  const counted = Object.fromEntries(attendanceEventNames.map((kind) => [kind, { times: 0, minutes: 0 }])) as Record<
    AttendanceEvent,
    { times: number; minutes: number }
  >
  let bukaCount = 0
  for (const records of days) {
    for (const record of records) {
      // Most members clock in and out on time: skipping these records saves time.
      if (!record.status || record.status === '正常') continue
      if (record.isMadeUp) bukaCount++
      for (const kind of attendanceEventNames) {
        if (!attendanceEvents[kind].matches(record)) continue
        counted[kind].times++
        counted[kind].minutes += record.diff
      }
    }
  }
  const inDays = (kind: AttendanceEvent) => counted[kind].times / (days[0]?.length ?? 1)
  const [inLackCount, outLackCount] = [counted.缺上班卡.times, counted.缺下班卡.times]
  return {
    inLackCount,
    outLackCount,
    lackCount: inLackCount + outLackCount,
    lateCount: counted.迟到.times,
    lateMinute: counted.迟到.minutes,
    leaveEarlyCount: counted.早退.times,
    leaveEarlyMinute: counted.早退.minutes,
    bukaCount,
    vacate: inDays('请假'),
    outing: inDays('外出'),
    overtime: inDays('加班'),
  }
}
