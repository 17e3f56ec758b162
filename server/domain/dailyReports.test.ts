/*
 * Runs the daily report job at chosen moments of March 2031 against one sample team and compares
 * the first line of each message sent. The tests share that team and its database and depend on
 * their order: the first switches reports on for the cash team, and the second continues from the
 * time up to which the first has reported. Times passed to the job are server times, from which it
 * subtracts five minutes to get the end of the report.
 */
import { eq, sql } from 'drizzle-orm'
import { afterEach, expect, test, vi } from 'vitest'
import { deliverNotices } from '../external/notices'
import { sentMessages } from '../external/standIns'
import { settings } from '../settings'
import { cashRecord } from '../tables/cash'
import { reportReader } from '../tables/teams'
import { unsentNotice } from '../tables/unsentNotices'
import { openSampleTeam, teamIdOfProduct } from '../testing/server'
import { sendDailyReports } from './dailyReports'

const { testServer, lin, sun, teamId } = await openSampleTeam('cash')
const { db } = testServer

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Sends the reports that are due at these times, all at once, and returns the first line of each. */
async function reportsAt(...times: string[]) {
  // Sent messages accumulate over all tests, so only those absent from this copy count as new.
  const before = [...sentMessages]
  await Promise.all(times.map((time) => sendDailyReports(db, `2031-03-${time}:00`)))
  await deliverNotices(db)
  return sentMessages.filter((sent) => !before.includes(sent)).map(({ text }) => text.split('\n')[0])
}

const write = (amount: string, createDate: string, recDate = createDate.slice(0, 10)) =>
  db.insert(cashRecord).values({ teamId, isInOut: 'in', amount, recDate, createDate, creatorId: lin.userId })
const switchOn = () => sun('/cash/team/updateIfEnablePushDailyReport', { teamId, ifEnablePushDailyReport: 'Y' })

test('a record is reported once, on the evening after it was entered, whatever its date', async () => {
  await write('5', '2024-03-03 12:00:00')
  expect(await reportsAt('03 20:10')).toEqual([])
  await switchOn()
  expect(await reportsAt('04 20:10')).toEqual([])

  // Entered after the previous report's end at 20:05 on 4 March, this belongs to the next one,
  // which adds it to the 10: 17.00.
  await write('7', '2031-03-04 20:30:00')
  await write('10', '2031-03-05 12:00:00', '2031-02-01')
  await switchOn()
  // At 20:04 the report would end at 19:59, before the evening begins at 20:00, so nothing is sent
  // yet.
  expect(await reportsAt('05 20:04')).toEqual([])
  expect(await reportsAt('05 20:10', '05 20:10', '05 20:11')).toEqual([
    '小满记账：3月4日20:05以来收入17.00元，支出0.00元',
  ])
  expect(await reportsAt('05 20:20', '06 20:10')).toEqual([])

  // The server was off for two evenings.
  await write('3', '2031-03-07 12:00:00')
  await write('4', '2031-03-08 20:30:00')
  expect(await reportsAt('09 08:50')).toEqual(['小满记账：3月6日20:05以来收入7.00元，支出0.00元'])
  // 08:47 is later than the 08:45 at which the morning's report ended, so this amount must appear
  // in the evening's.
  await write('1', '2031-03-09 08:47:00')
  expect(await reportsAt('09 20:10')).toEqual(['小满记账：3月9日08:45以来收入1.00元，支出0.00元'])
})

test('a report that could not be sent is sent later', async () => {
  await write('20', '2031-03-10 12:00:00')
  const { notices } = settings
  settings.notices = { address: 'http://gateway.example', secret: 'secret' }
  vi.spyOn(console, 'error').mockReturnValue()
  const gateway = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response())
  gateway.mockRejectedValueOnce(new TypeError('fetch failed'))
  await reportsAt('10 20:10')
  await expect.poll(() => gateway).toHaveBeenCalledOnce()
  // Makes the stored notice due at once. The second run creates no new report, since that
  // evening's is already recorded as done, but delivers the stored one.
  await db.update(unsentNotice).set({ nextTryAt: sql`now()` })
  await reportsAt('10 20:20')
  await expect.poll(() => db.$count(unsentNotice)).toBe(0)
  settings.notices = notices
  const texts = gateway.mock.calls.map(([, request]) => JSON.parse(String(request!.body)).text)
  expect(texts).toEqual([expect.stringContaining('收入20.00元'), texts[0]])
})

test('attendance teams get their reports in the evening of their own time zone; later clockings are in the next one', async () => {
  const ofAttendance = await teamIdOfProduct(lin, 'attend')
  const call = (name: string, body: object) => lin(`/attend/${name}`, { teamId: ofAttendance, ...body })
  await call('team/updateInOutTime', { inTime: '09:00', outTime: '22:00' })
  await call('team/updatePointTypeToNone', {})
  await call('team/updateTimeZone', { timeZone: '-5' })
  await call('team/updateIfEnablePushDailyReport', { ifEnable: 'Y' })
  // 09:05 on the server is 20:05 of the previous day in the team's zone, so the first report
  // starts on the evening of 10 March.
  await db
    .update(reportReader)
    .set({ reportedUntil: '2031-03-11 09:05:00' })
    .where(eq(reportReader.teamId, ofAttendance))
  const clock = async (way: string, moment: string) => {
    // Only Date is faked, so real timers keep running for the database and requests.
    vi.useFakeTimers({ now: new Date(`${moment}-05:00`), toFake: ['Date'] })
    await call(`rec/attend${way}ByGPS`, { gpsJd: 121, gpsWd: 31 })
  }
  await clock('In', '2031-03-11T09:10')
  vi.setSystemTime(new Date('2031-03-11T20:10-05:00'))
  expect(await reportsAt('12 09:04')).toEqual([])
  expect(await reportsAt('12 09:10')).toEqual([
    expect.stringMatching(/：3月10日20:05以来打卡1人，迟到1人，缺上班卡5人，缺下班卡6人$/),
  ])
  await clock('Out', '2031-03-11T21:30')
  vi.setSystemTime(new Date('2031-03-12T20:10-05:00'))
  expect(await reportsAt('13 09:10')).toEqual([
    expect.stringMatching(/：3月11日20:05以来打卡1人，早退1人，缺上班卡6人，缺下班卡5人$/),
  ])
})
