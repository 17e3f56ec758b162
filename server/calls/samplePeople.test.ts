/*
 * Calls a test server as different people to check that accounts which any visitor can sign in as
 * stay out of teams run by somebody else. The setup turns zhao into a real person and hands two
 * teams over to him; the tests then compare what he and the sample people can reach. They share
 * one database and the same settings, so their order matters: some hand over further teams, and
 * one removes sun from the cash team, which tests above it need sun to belong to.
 */
import { eq } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { settings } from '../settings'
import { changeSettings } from '../domain/teamRecord'
import { accountLogin } from '../tables/people'
import { openSampleTeam, teamIdOfProduct } from '../testing/server'
import { demoAccountRefusal } from './samplePeople'

const { testServer, lin, zhao, sun, outsider, teamId } = await openSampleTeam('cash')
const formTeamId = await teamIdOfProduct(lin, 'form')
/**
 * Read before the handover below: lin, a sample person, couldn't open the form team afterwards.
 */
const [form] = (await lin('/form/form/getList', { teamId: formTeamId })).obj.list
// From now on 赵立春 is a real person, and has two teams in which sample people were members before.
await testServer.db.delete(accountLogin).where(eq(accountLogin.userId, zhao.userId))
// Without his login row, isSamplePerson is false for zhao. As the administrator decides in
// isWithinDemoLimits, this handover shuts lin and sun out although they remain members.
await lin('/cash/team/changeAdmin', { teamId, adminId: zhao.userId })
await lin('/form/team/changeAdmin', { teamId: formTeamId, adminId: zhao.userId })

test('visitors of a public demo can dissolve their own teams, but neither dissolve nor hand over those of others', async () => {
  const stock = await teamIdOfProduct(lin, 'stock')
  const msg = '演示团队供大家试用，不能解散或转让'
  settings.publicUrl = 'https://dizi.example.com'
  try {
    // Sun is a sample person too, so what forbids this handover is the public demo, not the rule
    // about real people's teams.
    expect(await lin('/stock/team/changeAdmin', { teamId: stock, adminId: sun.userId })).toMatchObject({ msg })
    expect(await lin('/stock/team/setUnValue', { teamId: stock })).toMatchObject({ msg })
    // Nor after removing the others.
    const { obj: members } = await lin('/stock/user/getList', { teamId: stock })
    const others = members.filter(({ userId }: { userId: string }) => userId !== lin.userId)
    for (const { userId } of others) {
      expect((await lin('/stock/user/setUnValue', { teamId: stock, userId })).state).toBe('success')
    }
    expect(await lin('/stock/team/setUnValue', { teamId: stock })).toMatchObject({ msg })
    // Later tests use the same database, so the removed members are put back.
    for (const { userId } of others) await lin('/stock/user/setValue', { teamId: stock, userId })

    const { obj: own } = await lin('/stock/team/create', { teamName: '试试' })
    expect((await lin('/stock/team/setUnValue', { teamId: own.teamId })).state).toBe('success')
  } finally {
    // Also needed when an expectation fails: a later test hands this stock team over, which is
    // refused while publicUrl is set.
    settings.publicUrl = ''
  }
})

// In the last row, teamId names a team that sample people may still use; the refusal comes from
// fromTeamId, the team that zhao has taken over.
test.each([
  ['who open an invitation', outsider, '/cash/team/getInfoForApply', { teamId }],
  ['who apply to join', outsider, '/cash/user/apply', { teamId, userName: '郑新来' }],
  ['who open the link to a form', outsider, '/form/form/getInfo', { formId: form.formId }],
  ['who were its administrator', lin, '/cash/team/getInfo', { teamId }],
  ['who are members and list its records', sun, '/cash/rec/getList', { teamId }],
  ['who are members and upload a file', sun, '/ossUpload/getSignature', { teamId, fileName: 'a.jpg', fileSize: 1 }],
  [
    'who list its members',
    lin,
    '/crm/user/getUserList',
    { teamId: await teamIdOfProduct(lin, 'crm'), fromTeamId: teamId },
  ],
])('a real person’s team refuses sample people %s', async (_name, caller, path, body) => {
  expect(await caller(path, body)).toMatchObject({ state: 'error', msg: demoAccountRefusal, isNotForDemo: true })
})

test('an address that a sample person has signed opens nothing of a real person’s team', async () => {
  const stock = await teamIdOfProduct(lin, 'stock')
  const [note] = (await lin('/stock/stockin/getListWithItem', { teamId: stock, page: 1, rows: 1 })).obj.list
  const { obj: address } = await lin('/common/signLink', { address: `/stock/stockin/printNote?inId=${note.inId}` })
  // Sends no session cookie, so the reader is known only from the signed address.
  const open = async () => (await testServer.server.request(address)).text()
  expect(await open()).not.toContain(demoAccountRefusal)
  await lin('/stock/team/changeAdmin', { teamId: stock, adminId: zhao.userId })
  // The address and its signature are the same as before the handover, so access has to be checked
  // when it is opened, not just when it is signed.
  expect(await open()).toContain(demoAccountRefusal)
  const shopCode = `/center/wxapp/getWxaCode?teamId=${stock}&type=vipBuyer`
  const { obj: signedCode } = await lin('/common/signLink', { address: shopCode })
  expect(await (await testServer.server.request(signedCode)).text()).toContain(demoAccountRefusal)
})

test('a sample company’s CRM reads nothing of an inventory team that a real person has taken over', async () => {
  const [crm, jxcTeamId] = [await teamIdOfProduct(lin, 'crm'), await teamIdOfProduct(lin, 'jxc')]
  await changeSettings(testServer.db, { teamId: crm }, { jxcTeamId })
  const read = async () => (await lin('/crm/cus/getJxcCusList', { teamId: crm })).state
  expect(await read()).toBe('success')
  // Only the inventory team changes hands. The CRM team and its link to that team stay as they
  // were, so the different result comes from the new administrator.
  await lin('/jxc/team/changeAdmin', { teamId: jxcTeamId, adminId: zhao.userId })
  expect(await read()).toBe('error')
})

test('the home page of sample people leaves out the teams of real people', async () => {
  const joined = async (caller: typeof lin) =>
    (await caller('/center/userTeam/getJoinedTeamList')).obj.map((team: { teamId: string }) => team.teamId)
  expect(await joined(sun)).not.toContain(teamId)
  expect(await joined(sun)).toContain(await teamIdOfProduct(lin, 'crm'))
  expect(await joined(zhao)).toContain(teamId)
  expect((await sun('/form/team/getList')).obj).toEqual([])
})

test('a real administrator can remove a sample person, but neither add one nor hand the team over to one', async () => {
  const { userId } = sun
  const refused = { state: 'error', msg: '演示帐号只能用于示例公司，不能加入这个团队' }
  // Tried while sun is still a member, so that missing membership can't be the reason for the
  // refusal.
  expect(await zhao('/cash/team/changeAdmin', { teamId, adminId: userId })).toMatchObject(refused)
  expect((await zhao('/cash/user/setUnValue', { teamId, userId })).state).toBe('success')
  expect(await zhao('/cash/user/setValue', { teamId, userId })).toMatchObject(refused)
  const imported = { teamId, userId, userName: '孙芒种' }
  expect(await zhao('/cash/user/importFromOtherTeam', imported)).toMatchObject(refused)
})

test('one address can sign in to a public demo at most 60 times a minute', async () => {
  settings.publicUrl = 'https://dizi.example'
  // Fakes only Date; real timers keep running, so that asynchronous work in the server can still
  // finish.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-01-05 09:00:30') })
  try {
    const signIn = async () => (await testServer.stranger('/center/login/loginByDemo')).state
    // Sent together, so the count must also hold for simultaneous calls: of 61, exactly one is
    // refused.
    const states = await Promise.all(Array.from({ length: 61 }, signIn))
    expect(states.filter((state) => state === 'success')).toHaveLength(60)
    // Only 30 seconds after the first calls, but in the next minute of the clock: the count starts
    // anew at 09:01:00, not 60 seconds after a sign-in.
    vi.setSystemTime(new Date('2026-01-05 09:01:00'))
    expect(await signIn()).toBe('success')
  } finally {
    vi.useRealTimers()
    settings.publicUrl = ''
  }
})
