/*
 * Tests the attendance rules with working hours, clock times and applications written as short
 * strings. Helpers turn these into the structures that the rules take, and the results are written
 * back as strings, so that a case reads as one line. The largest table covers the status of each
 * clock-in and clock-out; the others cover the working day a time belongs to, cutting off the
 * future part of “补卡”, the order of times, slot codes and totals.
 */
import { expect, test } from 'vitest'
import {
  slotCodeAt,
  toClockingRecords,
  isInOrder,
  minuteOfDay,
  slotPlaceOf,
  slotCodes,
  requiredClockings,
  attendanceTotals,
  momentInWorkingDay,
  withoutFuture,
  type ApprovedApplication,
  type AttendanceApplicationType,
} from './attend'

/** Parses "09:00 18:00", or the four times of a day with a break. */
function timesOf(written: string) {
  // With two times, the second one is `outTime` and the other two are empty. The empty `inTime2`
  // is what tells `requiredClockings` that the team clocks twice a day.
  const [inTime, first, inTime2 = '', last = ''] = written.split(' ') as [string, string, string?, string?]
  return { inTime, outTime: first, inTime2, outTime2: last }
}
const slots = (written: string) => requiredClockings(timesOf(written))
/**
 * The tested day is 2024-03-05 unless a case sets `recDate`, so it is already over at this moment.
 * For cases on 2024-03-06, 10:00 is the boundary: a clock-in due at 10:00 isn't missing yet, one
 * due at 09:59 is.
 */
const now = { day: '2024-03-06', minute: minuteOfDay('10:00') }

/** Parses an application such as "事假 2024-03-05 am ~ 2024-03-06 pm". */
function applied(written: string, hasOnlyTwoSlots: boolean, index: number): ApprovedApplication {
  // There are six parts; the gap in the pattern skips the "~".
  const [bukaType, startDate, start, , endDate, end] = written.split(' ') as [AttendanceApplicationType, ...string[]]
  // In a team that clocks twice, "am" is place 0 as a start and 1 as an end, "pm" 2 and 3. A
  // morning thus spans 0 to 1 and covers the clock-in at 0, but not the clock-out at 3.
  const [startPlace, endPlace] = [
    slotPlaceOf(start as 'am', 'start', hasOnlyTwoSlots),
    slotPlaceOf(end as 'pm', 'end', hasOnlyTwoSlots),
  ]
  // Ids count from 1 in the order in which a case lists its applications, so "#2" in `reads` is
  // the second one listed, even though “补卡” is applied first.
  return { bukaId: `${index + 1}`, bukaType, startDate: startDate!, startPlace, endDate: endDate!, endPlace }
}

interface Case {
  it: string
  /** The team's current working hours. `then` has those of the tested day, if they were different. */
  times?: string
  then?: string
  /** Times at which the member clocked in and out, in order; "-" if they forgot to. */
  clocks: string
  applications?: string[]
  recDate?: string
  isDayOff?: true
  isNewcomer?: true
  /**
   * Expected records, separated by single spaces: the status, the minutes late or early, then "#"
   * and the id of the application. A record with nothing to report is an empty string, so " "
   * stands for two empty records and a space at the end for an empty last one.
   */
  reads: string
}

const wholeDay = '2024-03-05 am ~ 2024-03-05 pm'
const afternoon = '2024-03-05 pm ~ 2024-03-05 pm'
const morning = '2024-03-05 am ~ 2024-03-05 am'

// Times after midnight go on past 24:00. In the night shift, 06:00 is due at minute 1800 and 29:30
// is minute 1770, hence 30 minutes early. An id without a status, such as "#1", means that an
// application covers the slot but changed nothing there.
test.each<Case>([
  { it: 'on time to the minute', clocks: '09:00 18:00', reads: '正常 正常' },
  { it: 'late and early by a minute', clocks: '09:01 17:59', reads: '迟到1 早退1' },
  { it: 'neither came nor left', clocks: '- -', reads: '缺卡 缺卡' },
  { it: 'free clocking', times: '无 无', clocks: '11:30 -', reads: '正常 缺卡' },
  { it: 'only the end is free', times: '09:00 无', clocks: '09:05 12:00', reads: '迟到5 正常' },
  {
    it: 'four clocks a day',
    times: '08:30 12:00 13:30 18:00',
    clocks: '08:31 12:00 - 17:00',
    reads: '迟到1 正常 缺卡 早退60',
  },
  { it: 'a night shift', times: '22:00 06:00', clocks: '22:10 29:30', reads: '迟到10 早退30' },
  { it: 'leaving after midnight', clocks: '09:00 24:20', reads: '正常 正常' },

  { it: 'coming in on a day off', isDayOff: true, clocks: '11:00 -', reads: '休假上班 ' },
  {
    it: 'no clock-in is missing on the day on which somebody joined',
    isNewcomer: true,
    clocks: '- 17:00',
    reads: ' 早退60',
  },
  { it: 'nobody is late on the day on which they join', isNewcomer: true, clocks: '11:05 18:00', reads: '正常 正常' },
  { it: 'today, before work ends', recDate: '2024-03-06', clocks: '- -', reads: '缺卡 ' },
  { it: 'the minute at which work begins', times: '10:00 18:00', recDate: '2024-03-06', clocks: '- -', reads: ' ' },
  { it: 'a minute after work began', times: '09:59 18:00', recDate: '2024-03-06', clocks: '- -', reads: '缺卡 ' },
  { it: 'today, with free clocking', times: '无 无', recDate: '2024-03-06', clocks: '- -', reads: ' ' },
  { it: 'tomorrow', recDate: '2024-03-07', clocks: '- -', reads: ' ' },

  { it: 'a day’s leave', clocks: '- -', applications: [`事假 ${wholeDay}`], reads: '事假#1 事假#1' },
  { it: 'leave in the morning', clocks: '13:00 18:00', applications: [`病假 ${morning}`], reads: '病假#1 正常' },
  { it: 'leave in the afternoon', clocks: '09:02 12:00', applications: [`年假 ${afternoon}`], reads: '迟到2 年假#1' },
  {
    it: 'leave over the year’s end',
    recDate: '2024-01-01',
    clocks: '- -',
    applications: ['年假 2023-12-29 pm ~ 2024-01-01 am'],
    reads: '年假#1 缺卡',
  },
  {
    it: 'leave over a day off, which isn’t counted',
    isDayOff: true,
    clocks: '- -',
    applications: ['年假 2024-03-01 am ~ 2024-03-09 pm'],
    reads: '#1 #1',
  },
  {
    it: '“补卡” excuses a missing clock-in and an early clock-out',
    clocks: '- 17:00',
    applications: [`补卡 ${wholeDay}`],
    reads: '补卡#1 补卡#1',
  },
  {
    it: '“补卡” doesn’t change the status of a clock-in that was on time',
    clocks: '09:00 -',
    applications: [`补卡 ${wholeDay}`],
    reads: '正常#1 补卡#1',
  },
  {
    it: '“补卡” from Friday to Monday doesn’t count the weekend',
    isDayOff: true,
    clocks: '- -',
    applications: ['补卡 2024-03-04 pm ~ 2024-03-06 am'],
    reads: '#1 #1',
  },
  {
    it: '“补卡” for a day off on which the member worked, but never clocked',
    isDayOff: true,
    clocks: '- -',
    applications: [`补卡 ${wholeDay}`],
    reads: '补卡#1 补卡#1',
  },
  {
    it: 'overtime at a weekend on which the member never clocked, with “补卡” from Friday to Monday',
    isDayOff: true,
    clocks: '- -',
    applications: ['补卡 2024-03-04 pm ~ 2024-03-06 am', `加班 ${wholeDay}`],
    reads: '加班+补卡#2 加班+补卡#2',
  },
  {
    it: 'leave between two days on which the member forgot to clock',
    clocks: '- -',
    applications: ['补卡 2024-03-04 pm ~ 2024-03-06 am', `事假 ${wholeDay}`],
    reads: '事假#2 事假#2',
  },
  {
    it: 'a trip on a day off',
    isDayOff: true,
    clocks: '- -',
    applications: [`外出 ${wholeDay}`],
    reads: '外出#1 外出#1',
  },
  {
    it: 'overtime excuses nothing',
    clocks: '09:12 21:00',
    applications: [`加班 ${wholeDay}`],
    reads: '迟到12#1 加班#1',
  },
  {
    it: 'overtime on a day off counts only where the member clocked in or out',
    isDayOff: true,
    clocks: '10:00 -',
    applications: [`加班 ${wholeDay}`],
    reads: '加班#1 #1',
  },
  {
    it: 'overtime on a day off also counts for a clock-out added by “补卡”',
    isDayOff: true,
    clocks: '10:00 -',
    applications: [`加班 ${wholeDay}`, `补卡 ${afternoon}`],
    reads: '加班#1 加班+补卡#1',
  },
  {
    it: 'two applications for one day',
    clocks: '- -',
    applications: [`外出 ${wholeDay}`, `事假 ${afternoon}`],
    reads: '外出#1 事假#2',
  },

  {
    it: 'new working hours make nobody late in hindsight',
    times: '08:00 18:00',
    then: '09:00 18:00',
    clocks: '08:55 18:00',
    reads: '正常 正常',
  },
  {
    it: 'working hours changed from two times a day to four',
    times: '09:00 12:00 13:00 18:00',
    then: '09:00 18:00',
    clocks: '09:00 17:50',
    applications: [`事假 ${morning}`],
    reads: '事假#1 事假#1 缺卡 早退10',
  },
  {
    it: 'working hours changed from four times a day to two',
    times: '09:00 18:00',
    then: '09:00 12:00 13:00 18:00',
    clocks: '09:03 12:00 13:00 -',
    applications: ['外出 2024-03-05 am2 ~ 2024-03-05 pm2'],
    reads: '迟到3 外出#1',
  },
])('$it', ({ times = '09:00 18:00', then = times, clocks, recDate = '2024-03-05', isDayOff, isNewcomer, ...rest }) => {
  // Clock times and applications take their places from the hours of the tested day, the records
  // from the current ones. After a change from two to four times a day, the old clock-out keeps
  // place 3, and place 2 reads “缺卡” because nobody clocked there.
  const formerSlots = slots(then)
  const record = toClockingRecords({
    recDate,
    slots: slots(times),
    clocks: clocks.split(' ').flatMap((time, index) => {
      const { place, due } = formerSlots[index]!
      // A forgotten time gives no entry at all, which is how `slotRecord` sees that it is missing.
      // `due` comes from the former hours: 08:55 is on time against 09:00, although work now
      // begins at 08:00.
      return time === '-' ? [] : { place, due, minute: minuteOfDay(time) }
    }),
    applications: (rest.applications ?? []).map((each, index) => applied(each, formerSlots.length === 2, index)),
    isDayOff: !!isDayOff,
    isExpected: !isNewcomer,
    now,
  })
  // “+补卡” is added only where the status hides it, which happens when overtime was approved as
  // well. Zero minutes and empty ids are dropped.
  const reads = record.map(({ status, diff, bukaId, isMadeUp }) =>
    [status, isMadeUp && status !== '补卡' && '+补卡', diff || '', bukaId && `#${bukaId}`].filter(Boolean).join(''),
  )
  expect(reads.join(' ')).toBe(rest.reads)
})

// For 09:00 to 18:00, a new working day begins at 05:00, so 02:00 still belongs to the day before.
// For 10:00 to 08:00, four hours earlier would be 06:00, but halfway between the shifts is 09:00.
// The later one counts, so 08:50 becomes 32:50 of the day before.
test.each([
  { times: '09:00 18:00', day: '2024-01-01', at: '00:20', is: '2023-12-31 24:20' },
  { times: '09:00 18:00', day: '2024-01-01', at: '02:00', is: '2023-12-31 26:00' },
  { times: '09:00 18:00', day: '2024-01-01', at: '05:00', is: '2024-01-01 05:00' },
  { times: '09:00 无', day: '2024-01-01', at: '02:00', is: '2023-12-31 26:00' },
  { times: '10:00 08:00', day: '2024-01-01', at: '08:50', is: '2023-12-31 32:50' },
  { times: '03:00 12:00', day: '2024-01-01', at: '00:00', is: '2024-01-01 00:00' },
  { times: '22:00 06:00', day: '2024-03-01', at: '07:15', is: '2024-02-29 31:15' },
  { times: '22:00 06:00', day: '2024-03-01', at: '21:50', is: '2024-03-01 21:50' },
  { times: '无 无', day: '2024-01-01', at: '00:20', is: '2024-01-01 00:20' },
])('with $times, $day $at belongs to $is', ({ times, day, at, is }) => {
  const [isDay, isAt] = is.split(' ') as [string, string]
  const moment = momentInWorkingDay(slots(times), `${day} ${at}`)
  // `minuteOfDay` accepts hours above 23: "24:20" is 1460.
  expect(moment).toEqual({ day: isDay, minute: minuteOfDay(isAt) })
})

// The present is always on 2024-03-05 here. At 09:40 only the clock-in due at 09:00 has come, so a
// whole day shrinks to its morning; at 18:00 sharp the clock-out counts too. If today has nothing
// to offer yet, a span that began earlier ends with the last slot of the day before.
test.each([
  { times: '09:00 18:00', at: '09:40', asked: wholeDay, is: morning },
  { times: '09:00 18:00', at: '18:00', asked: wholeDay, is: wholeDay },
  { times: '09:00 18:00', at: '17:59', asked: afternoon, is: undefined },
  { times: '09:00 18:00', at: '08:59', asked: wholeDay, is: undefined },
  { times: '09:00 18:00', at: '08:59', asked: '2024-03-04 pm ~ 2024-03-06 pm', is: '2024-03-04 pm ~ 2024-03-04 pm' },
  { times: '09:00 18:00', at: '09:40', asked: '2024-03-01 am ~ 2024-03-04 am', is: '2024-03-01 am ~ 2024-03-04 am' },
  {
    times: '09:00 12:00 13:00 18:00',
    at: '13:10',
    asked: '2024-03-05 am ~ 2024-03-05 pm2',
    is: '2024-03-05 am ~ 2024-03-05 am2',
  },
  { times: '22:00 06:00', at: '30:10', asked: wholeDay, is: wholeDay },
  { times: '22:00 06:00', at: '30:10', asked: '2024-03-06 am ~ 2024-03-06 pm', is: undefined },
  { times: '无 无', at: '09:40', asked: wholeDay, is: morning },
  { times: '无 无', at: '20:00', asked: afternoon, is: afternoon },
  { times: '09:00 无', at: '08:59', asked: wholeDay, is: undefined },
])('with $times, “补卡” for $asked at $at is stored as $is', ({ times, at, asked, is }) => {
  const isTwice = slots(times).length === 2
  const { bukaId, ...span } = applied(`补卡 ${asked}`, isTwice, 0)
  const found = withoutFuture(span, slots(times), { day: '2024-03-05', minute: minuteOfDay(at) })
  // The fallback only lets the destructuring work when nothing was found; the comparison below
  // then sees `undefined`.
  const { startDate, startPlace, endDate, endPlace } = found ?? span
  const codes = [startPlace, endPlace].map((place) => slotCodeAt(place, isTwice))
  expect(found && `${startDate} ${codes[0]} ~ ${endDate} ${codes[1]}`).toBe(is)
})

// A time earlier than the one before is taken to be on the next day. 11:00 after 12:00 therefore
// becomes minute 2100, and the case fails because its last time, 2520, is more than 1440 minutes
// after the first. Without any fixed time there is nothing to compare, so the order is fine.
test.each([
  ['09:00 18:00', true],
  ['22:00 06:00', true],
  ['20:00 23:30 00:30 04:00', true],
  ['无 18:00', true],
  ['无 无 无 无', true],
  ['09:00 09:00', false],
  ['09:00 12:00 11:00 18:00', false],
  ['09:00 12:00 12:00 18:00', false],
  ['22:00 02:00 03:00 22:00', false],
])('times %s are in order: %s', (times, yes) => expect(isInOrder(timesOf(times))).toBe(yes))

test('a span is converted back into the codes that were chosen', () => {
  for (const edge of ['start', 'end'] as const) {
    expect(slotCodes.map((code) => slotCodeAt(slotPlaceOf(code, edge, false), false))).toEqual(slotCodes)
    // Places 2 and 3 must both turn back into "pm", whichever edge they came from.
    expect((['am', 'pm'] as const).map((code) => slotCodeAt(slotPlaceOf(code, edge, true), true))).toEqual(['am', 'pm'])
  }
})

test('absences count in days, and a clock-out with both “补卡” and overtime counts as both', () => {
  // Even indexes are clock-ins, so “缺卡” at index 3 is a missing clock-out.
  const records = ['事假', '事假', '迟到', '缺卡', '加班', '加班'].map((status, index) => ({
    ...{ status, place: index, isIn: index % 2 === 0, time: '', settledAt: 0, bukaId: '', isMadeUp: index === 5 },
    diff: status === '迟到' ? 7 : 0,
  }))
  // The first four records form a day with four slots, the last two a day with two. They are
  // summed up separately, because the totals divide by the length of the first day.
  const [day, off] = [records.slice(0, 4), records.slice(4)]
  // Two of four slots are leave, half a day, so the same day twice makes 1. The 7 minutes late add
  // up to 14.
  expect(attendanceTotals([day, day])).toMatchObject({ vacate: 1, lateMinute: 14, outLackCount: 2 })
  expect(attendanceTotals([off])).toMatchObject({ overtime: 1, bukaCount: 1 })
})
