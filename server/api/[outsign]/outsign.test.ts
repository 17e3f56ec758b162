/*
 * Tests the check-in endpoints through calls of sample members, all in one team that is opened
 * once. The helpers fill in a valid position and today's dates, so that a test only states what
 * differs. Since the tests share the team, they compare lists of particular signers or days.
 */
import { expect, test } from 'vitest'
import { today } from '../../../rules/dates'
import { outsign } from '../../tables/outsign'
import { openSampleTeam, type Caller } from '../../testing/server'

const { testServer, lin, zhao, sun, zhou, teamId } = await openSampleTeam('attend')

/**
 * One coordinate is a number and the other a string: both forms are accepted, and the list returns
 * both as strings.
 */
const here = { location: '茶馆(湖滨路3号)', gpsJD: 120.15, gpsWD: '30.25' }
const signIn = (who: Caller, more: object = {}) => who('/attend/outsign/create', { teamId, ...here, ...more })
/**
 * Returns the remarks in list order or, if the call was refused, its state, so that one comparison
 * covers both outcomes.
 */
const remarks = async (who: Caller, filter: object = {}) => {
  const { state, obj } = await who('/attend/outsign/getlist', {
    teamId,
    startDate: today(),
    endDate: today(),
    ...filter,
  })
  return obj ? obj.list.map(({ detail }: { detail: string }) => detail) : state
}

test('supervisors see all check-ins, others only their own; nobody can change somebody else’s', async () => {
  await signIn(sun, { detail: '拜访客户 & 送样品' })
  await signIn(zhou, { detail: '巡店' })
  expect(await remarks(lin)).toEqual(['巡店', '拜访客户 & 送样品'])
  expect(await remarks(zhao, { signerId: zhou.userId })).toEqual(['巡店'])
  expect(await remarks(sun)).toEqual(['拜访客户 & 送样品'])
  expect(await remarks(sun, { signerId: zhou.userId })).toBe('noPermit')
  expect(await remarks(lin, { startDate: '2020-01-01', endDate: '2020-01-31' })).toEqual([])

  const { obj } = await sun('/attend/outsign/getlist', { teamId })
  const [{ signId, gpsJD, gpsWD, signDate }] = obj.list
  expect({ gpsJD, gpsWD, signDate }).toEqual({ gpsJD: '120.15', gpsWD: '30.25', signDate: today() })
  // lin sees this check-in in the list, but may neither change nor delete it.
  for (const call of ['update', 'delete']) {
    expect((await lin(`/attend/outsign/${call}`, { signId, detail: '' })).state).toBe('noPermit')
  }
  await sun('/attend/outsign/update', { signId, detail: '已送达' })
  expect(await remarks(sun)).toEqual(['已送达'])
  await sun('/attend/outsign/delete', { signId })
  expect(await remarks(sun)).toEqual([])
})

test('a check-in without a position is refused', async () => {
  // These override the valid position one value at a time: empty, missing, and beyond the limit of
  // 180 degrees.
  for (const place of [{ gpsJD: '' }, { gpsWD: undefined }, { gpsJD: '181' }]) {
    expect((await signIn(sun, place)).state).toBe('error')
  }
})

test('long remarks are shortened in a list of a thousand check-ins, but not in one of ordinary length', async () => {
  const detail = '长'.repeat(10_000)
  const signIns = Array.from({ length: 100 }, () => ({
    teamId,
    signerId: sun.userId,
    location: '',
    gpsJD: '',
    gpsWD: '',
    detail,
  }))
  // Ten batches of 100 make the thousand rows. They go straight into the table, as the endpoint
  // would refuse their empty positions.
  for (let hundred = 0; hundred < 10; hundred++) await testServer.db.insert(outsign).values(signIns)
  const longest = async (rows?: number) => (await remarks(sun, { rows })).map(({ length }: string) => length)
  // Without `rows`, a page has 20 entries with all 10,000 characters; with 1000 rows, each remark
  // is cut to 1000.
  expect([await longest(), await longest(1000)]).toEqual([Array(20).fill(10_000), Array(1000).fill(1000)])
})
