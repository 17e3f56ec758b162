/*
 * Tests clocking in and out, the limits of a working day, time zones, places and networks, and the
 * calendar of days off, through calls to the server. The tests share one team and run in order, so
 * settings such as working hours or the way of clocking carry over unless a test sets them again.
 * In the calls, `lin` changes the team's settings and `sun` does the clocking. Tests that depend
 * on the time set a fake clock, which is removed after each of them.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { datesBetween } from '../../../rules/dates'
import { openSampleTeam, type Caller } from '../../testing/server'

const { lin, sun, teamId } = await openSampleTeam('attend')

afterEach(() => vi.useRealTimers())

/** Sets the server's clock. */
const at = (moment: string) => vi.useFakeTimers({ now: new Date(`${moment}+08:00`), toFake: ['Date'] })
/**
 * `clock` sends this position by default. An object passed as `more` replaces it completely, so
 * tests that want it too must spread it.
 */
const here = { gpsJd: '121.4737', gpsWd: '31.2304' }
const clock = (person: Caller, way: 'In' | 'Out', more: object = here) =>
  person(`/attend/rec/attend${way}ByGPS`, { teamId, ...more })

test('the first clock-in and the last clock-out of a day count, by the server’s time', async () => {
  await lin('/attend/team/updateInOutTime', { teamId, inTime: '09:00', outTime: '18:00' })
  await lin('/attend/team/updatePointTypeToNone', { teamId })
  at('2031-03-05 09:07:30')
  // Two simultaneous clock-ins must leave one first time. The times in the first request claim
  // 08:00 and must be ignored.
  await Promise.all([clock(sun, 'In', { ...here, time: '08:00', clockedAt: '08:00' }), clock(sun, 'In')])
  at('2031-03-05 09:30:00')
  // A later clock-in is answered as a success, yet 09:07 stays.
  expect((await clock(sun, 'In')).state).toBe('success')
  // 09:07:30 is shown as 09:07, which is 7 minutes after the start at 09:00.
  const came = { ifAttendIn: 'Y', myInTime: '09:07', inTime: '09:00', inStatus: '迟到', inDiff: 7 }
  expect((await sun('/attend/rec/getTodayIn', { teamId })).obj).toMatchObject(came)

  // 17:00 alone would be too early. The clock-out at 18:20 replaces it, and staying past 18:00
  // gives a difference of 0.
  for (const time of ['17:00', '18:20']) {
    at(`2031-03-05 ${time}:00`)
    await clock(sun, 'Out')
  }
  // Shortly after midnight, "today" still means the working day before.
  at('2031-03-06 00:30:00')
  const left = { ifAttendOut: 'Y', myOutTime: '18:20', outStatus: '正常', outDiff: 0 }
  expect((await sun('/attend/rec/getTodayOut', { teamId })).obj).toMatchObject(left)
})

test('“今日考勤” shows the working day, which may end after midnight', async () => {
  // Joins the team's current day, the date of the listed record and its clock-in time, so one
  // string checks that both endpoints agree. Without `date`, each picks the day itself.
  const clocksToday = async (date?: string) => {
    const { currentDay } = (await lin('/attend/team/getStatByToday', { teamId, date })).obj
    const { list } = (await lin('/attend/rec/getList', { teamId, date })).obj
    const own = list.find(({ userId }: Caller) => userId === sun.userId)
    return [currentDay, own.recDate, own.tempInTime].join(' ')
  }
  await lin('/attend/team/updateInOutTime', { teamId, inTime: '22:00', outTime: '06:00' })
  at('2031-03-11 21:52:00')
  await clock(sun, 'In')
  // The day changes four hours before work starts: with a start at 22:00, 17:59 still belongs to
  // the 11th and 18:00 opens the 12th. The new day has no clock-in yet and shows 00:00.
  for (const [time, shown] of [
    ['11 23:50', '2031-03-11 2031-03-11 21:52'],
    ['12 00:30', '2031-03-11 2031-03-11 21:52'],
    ['12 17:59', '2031-03-11 2031-03-11 21:52'],
    ['12 18:00', '2031-03-12 2031-03-12 00:00'],
  ]) {
    at(`2031-03-${time}:00`)
    expect(await clocksToday(), time).toBe(shown)
  }
  // Asking for an earlier date changes the listed record, but the current day remains the 12th.
  expect(await clocksToday('2031-03-11')).toBe('2031-03-12 2031-03-11 21:52')

  await lin('/attend/team/updateInOutTime', { teamId, inTime: '09:00', outTime: '18:00' })
  // With a start at 09:00 the change comes at 05:00, so half past midnight still belongs to the
  // 12th.
  at('2031-03-13 00:30:00')
  expect(await clocksToday()).toBe('2031-03-12 2031-03-12 00:00')
  at('2031-03-13 05:00:00')
  expect(await clocksToday()).toBe('2031-03-13 2031-03-13 00:00')
})

test('a day begins and ends in the team’s time zone', async () => {
  await lin('/attend/team/updateTimeZone', { teamId, timeZone: -11 })
  // 04:00 at UTC+8 is 20:00 UTC on the day before, and 09:00 on 31 December at UTC−11: just in
  // time for the start at 09:00.
  at('2031-01-01 04:00:00')
  await clock(sun, 'In')
  await lin('/attend/team/updateTimeZone', { teamId, timeZone: '8' })
  // The zone is back at +8 here, but the record must keep the date and time it was given under the
  // old one.
  const { obj } = await sun('/attend/rec/getMyList', { teamId, ym: '2030-12' })
  expect(obj.at(-1)).toMatchObject({ recDate: '2030-12-31', inStatus: '正常', tempInTime: '09:00' })
})

test('clocking is refused far from the team’s places and on other WIFI networks', async () => {
  const office = { location: '工坊', jd: '121.4737', wd: '31.2304' }
  // The first place is far away, so the accepted clock-out below shows that being near one of the
  // places is enough.
  await lin('/attend/team/updateMultiGPS', { teamId, gpsList: [{ ...office, jd: '100' }, office] })
  const answers = async (more: object) => (await clock(sun, 'Out', more)).msg
  // 0.0044 degrees of latitude are about 490 metres, within the limit of 500. The 0.005 degrees of
  // the next line are about 557.
  expect(await answers({ ...here, gpsWd: '31.2348' })).toBe('打卡成功')
  expect(await answers({ ...here, gpsWd: '31.2354' })).toBe('您离打卡点还有557米，请到500米以内打卡')
  // No position, an empty longitude and a latitude above 90 are each refused as incorrect before
  // any distance matters.
  for (const wrong of [{}, { ...here, gpsJd: '' }, { ...here, gpsWd: '91' }])
    expect(await answers(wrong)).toContain('不正确')

  await lin('/attend/team/updateWifi', { teamId, wifiSSID: 'Office-5G,Home' })
  // The position is still right, but the team now clocks by WIFI, so the GPS call is refused.
  expect(await answers(here)).toBe('打卡方式已更改，请返回后重新打卡')
  const byWifi = async (wifiSSID: string) =>
    (
      await sun('/attend/rec/attendOutByWifi', {
        teamId,
        wifiSSID,
        wifiBSSID: 'a0:b1',
        gpsJd: '',
        gpsWd: '',
        location: '',
      })
    ).msg
  // Names must match as a whole: "Office" is only the beginning of the listed "Office-5G".
  expect(await byWifi('Office')).toBe('当前WIFI(Office)不是打卡点')
  expect(await byWifi('Home')).toBe('打卡成功')
})

test('days off are the usual ones until the team changes them', async () => {
  const daysOff = async (year: number) => (await sun('/attend/leaveday/getInfo', { teamId, year })).obj.day.split(',')
  // Saturday, 11 October, is a working day: it makes up for a day of the October holidays.
  expect(await daysOff(2025)).toEqual(expect.arrayContaining(['10-08', '10-12']))
  expect(await daysOff(2025)).not.toContain('10-11')
  // 2031 gets the same days so that later steps can show which resets reach it.
  for (const year of [2025, 2031]) await lin('/attend/leaveday/update', { teamId, year, day: '10-11,02-03' })
  expect(await daysOff(2025)).toEqual(['10-11', '02-03'])
  const hasOwnDays = async () => (await sun('/attend/leaveday/getInfo', { teamId, year: 2025 })).obj.hasOwnDays
  expect(await hasOwnDays()).toBe(true)
  // The days are checked against their year, and 2025 has no 29 February.
  expect((await lin('/attend/leaveday/update', { teamId, year: 2025, day: '02-29' })).msg).toBe('节假日不正确')
  // Taken before the reset, so that the late save below carries an outdated stamp.
  const { asOf } = await lin('/attend/leaveday/getInfo', { teamId, year: 2025 })
  await lin('/attend/leaveday/setDefault', { teamId, year: 2025 })
  expect(await daysOff(2025)).toContain('10-08')
  expect(await hasOwnDays()).toBe(false)
  expect(await daysOff(2031), 'another year').toEqual(['10-11', '02-03'])
  // Saving a page that was loaded before this reset can't bring back the team's own days off.
  const late = await lin('/attend/leaveday/update', { teamId, year: 2025, day: '10-11,02-03', asOf })
  expect(late).toMatchObject({ isOutdated: true })
  // Restoring the usual days off doesn't change past years.
  await lin('/attend/leaveday/update', { teamId, year: 2025, day: '02-03' })
  // Without a year, the reset starts at the current one. No fake clock is set here, so the real
  // date counts: 2025 must be past and 2031 must not be.
  await lin('/attend/leaveday/setDefault', { teamId })
  expect(await daysOff(2025)).toEqual(['02-03'])
  // The holidays of 2031 haven't been announced, so they are calculated. Chinese New Year is on 23 January.
  expect(await daysOff(2031)).toEqual(expect.arrayContaining(['01-22', '01-23', '01-25', '04-05', '10-03']))
})

/**
 * A bare date is parsed as midnight UTC, so the weekday must be read in UTC too; `getDay` could
 * give the day before in zones west of it.
 */
const weekday = (date: string) => new Date(date).getUTCDay()
const isSaturday = (date: string) => weekday(date) === 6
// Each case gives a rule for the days off in 2026 and those of the five checked dates expected to
// be off in 2027. A steady change of weekdays carries over, as with Saturdays or Mondays; one that
// starts late in the year, alternates or concerns single dates doesn't. 1 May 2027 is a Saturday
// but stays off as a public holiday, even for a team that works on Saturdays.
test.each<[does: string, isOff: (date: string, isUsuallyOff: boolean) => boolean, daysOff: string]>([
  ['works on Saturdays', (date, isOff) => isOff && !isSaturday(date), '03-07 05-01 05-02'],
  ['closes on Mondays instead of weekends', (date) => weekday(date) === 1, '03-08 05-01 05-02'],
  [
    'works on Saturdays since the middle of November',
    (date, isOff) => isOff && !(isSaturday(date) && date > '2026-11-15'),
    '03-07 05-01 05-02',
  ],
  [
    'works every other Sunday',
    (date, isOff) => isOff && !(weekday(date) === 0 && Number(date.slice(8)) % 2),
    '03-06 03-07 05-01 05-02',
  ],
  ['closed on some other days', (date, isOff) => isOff || date.endsWith('-18'), '03-06 03-07 05-01 05-02'],
  ['closes for the winter', (date, isOff) => isOff || date > '2026-11-22', '03-06 03-07 05-01 05-02'],
])('a team that %s keeps these weekdays in the next year', async (_, isOff, expected) => {
  // A new team for each case, so that no days off from other cases or tests affect the result.
  const { teamId } = (await lin('/attend/team/create', { teamName: '新店' })).obj
  const daysOff = async (year: number) => (await lin('/attend/leaveday/getInfo', { teamId, year })).obj.day.split(',')
  // An ordinary weekend and Monday, and a public holiday on a weekend.
  const checked = ['03-06', '03-07', '03-08', '05-01', '05-02']
  const daysOff2027 = async () => (await daysOff(2027)).filter((day: string) => checked.includes(day)).join(' ')

  const usual = await daysOff(2026)
  // Applies the rule to each date of 2026. For the first case, Saturday 2026-01-03 is usually off
  // and gets dropped, while Sunday 2026-01-04 stays.
  const own = datesBetween('2026-01-01', '2026-12-31').filter((date) => isOff(date, usual.includes(date.slice(5))))
  await lin('/attend/leaveday/update', { teamId, year: 2026, day: own.map((date) => date.slice(5)).join() })
  expect(await daysOff2027()).toBe(expected)
  // The reset year must stop following the weekdays of 2026, and must also keep them from reaching
  // 2028.
  await lin('/attend/leaveday/setDefault', { teamId, year: 2027 })
  expect(await daysOff2027()).toBe('03-06 03-07 05-01 05-02')
  // The year after keeps the usual days, too.
  expect(await daysOff(2028)).toEqual(expect.arrayContaining(['03-04', '03-05']))
})
