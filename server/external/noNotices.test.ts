/*
 * Checks how the server treats requests for notices when no gateway is set up. `setNotices` makes
 * notices possible or impossible through the public address alone, and `call` sends each request
 * as lin, with the team added. The first tests switch settings on and off, which can be refused;
 * the last saves records that ask for a notice, which must succeed anyway.
 */
import { expect, test } from 'vitest'
import { noNoticesMessage } from '../../rules/notices'
import { settings } from '../settings'
import { openTestServer, teamIdOfProduct } from '../testing/server'

const { signIn } = await openTestServer()
const lin = await signIn('lin')

/** Without a gateway, only a server without a public address can notify people, by simulating it. */
const setNotices = (areSent: boolean) => (settings.publicUrl = areSent ? '' : 'https://dizi.example')

/** Calls an endpoint for the sample company's team of the product that its path names. */
const call = async (path: string, body: object = {}) =>
  lin(path, { teamId: await teamIdOfProduct(lin, path.split('/')[1]!), ...body })

const root = { rootName: '图纸', rootType: 'share' }
/**
 * Created before the tests, because the case of uploads changes an existing root.
 */
const { rootId } = (await call('/filing/root/create', root)).obj
type Turn = (isOn: boolean) => ReturnType<typeof call>

test.for<[string, Turn]>([
  [
    'the daily report',
    (isOn) => call('/cash/team/updateIfEnablePushDailyReport', { ifEnablePushDailyReport: isOn ? 'Y' : 'N' }),
  ],
  ['all inspections', (isOn) => call(`/check/team/${isOn ? 'setPushAllResult' : 'setUnPushAllResult'}`)],
  ['uploads', (isOn) => call('/filing/root/updatePermit', { ...root, rootId, noticeAfterUpload: isOn ? 'all' : '' })],
])('without a gateway, notices of %s can’t be turned on, but may stay on or be turned off', async ([, turn]) => {
  // The setting must be on before notices become impossible. Sending "on" again then passes, as
  // does switching off; the step from off to on is what gets refused.
  setNotices(true)
  expect((await turn(true)).state).toBe('success')
  setNotices(false)
  expect((await turn(true)).state).toBe('success')
  expect((await turn(false)).state).toBe('success')
  expect(await turn(true)).toMatchObject({ state: 'error', msg: noNoticesMessage })
})

test('records that ask for a notice are saved without a gateway, and the next report asks for none', async () => {
  setNotices(false)
  const lead = { cusName: '转角面馆', salesId: lin.userId, ifNoticeSalesAfterCreate: 'Y' }
  expect((await call('/crm/lead/create', lead)).state).toBe('success')
  const report = { reptType: '日报', reptDate: '2024年1月5日', detail: '卖完了', toUserId: lin.userId, push: 'TO' }
  expect((await call('/workrept/rept/create', report)).state).toBe('success')
  // The report asked for "TO", but the choice offered for the next one must not ask for what can't
  // be sent.
  expect((await call('/workrept/rept/getLastInfo', report)).obj.push).toBe('NONE')
})
