import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestServer, teamOf, type Caller } from '../../testing'

let testServer: Awaited<ReturnType<typeof openTestServer>>
/** The administrator, a supervisor, two salespeople, and somebody who is in no team. */
let lin: Caller, zhao: Caller, sun: Caller, zhou: Caller, outsider: Caller
let teamId: string
beforeAll(async () => {
  testServer = await openTestServer()
  lin = await testServer.signIn('lin')
  zhao = await testServer.signIn('zhao')
  sun = await testServer.signIn('sun')
  zhou = await testServer.signIn('zhou')
  outsider = await testServer.signIn('new')
  teamId = await teamOf(lin, 'crm')
})
afterAll(() => testServer.close())

let count = 0
const create = async (caller: Caller, kind: 'cus' | 'lead', values: object = {}) => {
  const { obj, msg } = await caller(`/crm/${kind}/create`, {
    teamId,
    cusName: `第${++count}家`,
    ...(kind === 'cus' && { cusNo: `T${count}` }),
    ...values,
  })
  expect(msg).toBe('保存成功')
  return obj.cusId as string
}
const infoOf = async (cusId: string) => (await lin('/crm/cus/getInfo', { cusId })).obj

test('a record that was given away while its form was open is no longer changed by who had it', async () => {
  const cusId = await create(sun, 'cus', { remark: '原来的' })
  expect((await zhou('/crm/cus/getInfo', { cusId })).state).toBe('noPermit')
  await zhao('/crm/cus/updateSales', { teamId, cusIds: cusId, salesId: zhou.userId })
  expect((await sun('/crm/cus/update', { cusId, remark: '晚了', salesId: sun.userId })).state).toBe('noPermit')
  expect(await infoOf(cusId)).toMatchObject({ remark: '原来的', salesName: '周白露' })
  expect((await zhou('/crm/cus/update', { cusId, remark: '我的' })).state).toBe('success')
})

test('whoever guesses a name learns neither number nor contact, and saves anyway when they want to', async () => {
  const known = { cusName: '保密公司', mobile: '13711112222', manName: '王总' }
  await create(sun, 'lead', known)
  const guess = { teamId, cusName: '保密公司', mobile: '13700000000', manName: '李总' }
  const { msg, obj } = await outsider('/crm/lead/checkRepeat', guess)
  expect([msg, obj]).toEqual(['线索信息重复', { cusName: '保密公司' }])
  expect((await outsider('/crm/lead/checkRepeat', { teamId, manName: '王总' })).msg).toBe('')

  const form = { ...known, teamId, salesId: sun.userId }
  expect((await outsider('/crm/lead/createFromExternal', form)).obj).toEqual(known)
  expect((await outsider('/crm/lead/createFromExternal', { ...form, ifCheckRepeat: 'N' })).msg).toBe('提交成功')
  const stranger = { ...form, cusName: '别家', ifCheckRepeat: 'N', salesId: outsider.userId }
  expect((await outsider('/crm/lead/createFromExternal', stranger)).msg).toBe('该用户已不是团队成员')
})
