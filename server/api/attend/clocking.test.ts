import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { openTestServer, teamOf, type Caller } from '../../testing'

let testServer: Awaited<ReturnType<typeof openTestServer>>
let lin: Caller, sun: Caller
let teamId: string

beforeAll(async () => {
  testServer = await openTestServer()
  ;[lin, sun] = [await testServer.signIn('lin'), await testServer.signIn('sun')]
  teamId = await teamOf(lin, 'attend')
})
afterAll(() => testServer.close())
afterEach(() => vi.useRealTimers())

/** Turns the server's clock. */
const at = (moment: string) => vi.useFakeTimers({ now: new Date(`${moment}+08:00`), toFake: ['Date'] })
const here = { gpsJd: '121.4737', gpsWd: '31.2304' }
const clock = (person: Caller, way: 'In' | 'Out', more: object = here) =>
  person(`/attend/rec/attend${way}ByGPS`, { teamId, ...more })

test('coming counts once and leaving counts last, by the server’s clock alone', async () => {
  await lin('/attend/team/updateInOutTime', { teamId, inTime: '09:00', outTime: '18:00' })
  await lin('/attend/team/updatePointTypeToNone', { teamId })
  at('2031-03-05 09:07:30')
  await Promise.all([clock(sun, 'In', { ...here, time: '08:00', clockedAt: '08:00' }), clock(sun, 'In')])
  at('2031-03-05 09:30:00')
  expect((await clock(sun, 'In')).state).toBe('success')
  const came = { ifAttendIn: 'Y', myInTime: '09:07', inTime: '09:00', inStatus: '迟到', inDiff: 7 }
  expect((await sun('/attend/rec/getTodayIn', { teamId })).obj).toMatchObject(came)

  for (const time of ['17:00', '18:20']) {
    at(`2031-03-05 ${time}:00`)
    await clock(sun, 'Out')
  }
  // Half an hour after midnight it is still yesterday's work.
  at('2031-03-06 00:30:00')
  const left = { ifAttendOut: 'Y', myOutTime: '18:20', outStatus: '正常', outDiff: 0 }
  expect((await sun('/attend/rec/getTodayOut', { teamId })).obj).toMatchObject(left)
})

test('the day turns where the team is', async () => {
  await lin('/attend/team/updateTimeZone', { teamId, timeZone: -11 })
  at('2031-01-01 04:00:00')
  await clock(sun, 'In')
  await lin('/attend/team/updateTimeZone', { teamId, timeZone: '8' })
  const { obj } = await sun('/attend/rec/getMyList', { teamId, ym: '2030-12' })
  expect(obj.at(-1)).toMatchObject({ recDate: '2030-12-31', inStatus: '正常', tempInTime: '09:00' })
})
