import { afterAll, beforeAll, expect, test } from 'vitest'
import { today } from '../../../rules/dates'
import { openTestServer, teamOf, type Caller } from '../../testing'

let testServer: Awaited<ReturnType<typeof openTestServer>>
/** The administrator, a supervisor, and two salespeople. */
let lin: Caller, zhao: Caller, sun: Caller, zhou: Caller
let teamId: string
beforeAll(async () => {
  testServer = await openTestServer()
  lin = await testServer.signIn('lin')
  zhao = await testServer.signIn('zhao')
  sun = await testServer.signIn('sun')
  zhou = await testServer.signIn('zhou')
  teamId = await teamOf(lin, 'crm')
})
afterAll(() => testServer.close())

let count = 0
const createCustomer = async (caller: Caller) => {
  count++
  return (await caller('/crm/cus/create', { teamId, cusName: `第${count}家`, cusNo: `S${count}` })).obj.cusId as string
}
const followUp = { actDate: today(), detail: '送去样品' }
const lastOf = async (cusId: string) => (await lin('/crm/cus/getInfo', { cusId })).obj.lastActDetail

test('a follow-up is read by whoever sees its customer, and the customer shows the latest', async () => {
  const cusId = await createCustomer(sun)
  const { obj, msg } = await sun('/crm/act/create', { ...followUp, cusId, actType: '其他' })
  expect(msg).toBe('保存成功')
  const { actId } = obj
  expect((await zhou('/crm/act/create', { ...followUp, cusId })).state).toBe('noPermit')
  expect((await zhou('/crm/act/getInfo', { actId })).state).toBe('noPermit')
  expect((await zhou('/crm/act/getList', { teamId, cusId })).obj).toEqual({ list: [], total: 0 })

  const earlier = { ...followUp, actDate: '2020-01-31', detail: '很久以前', actType: '拜访' }
  await zhao('/crm/act/create', { ...earlier, cusId })
  expect(await lastOf(cusId)).toBe('送去样品')
  const all = (await sun('/crm/act/getList', { teamId, cusId, sort: 'actDate', order: 'asc' })).obj
  expect(all.list.map((act: any) => act.detail)).toEqual(['很久以前', '送去样品'])
  const others = (await sun('/crm/act/getList', { teamId, cusId, actType: '其他' })).obj.list
  expect(others).toMatchObject([{ actId, actType: '其它', editorName: '孙芒种', replyList: [] }])

  expect((await sun('/crm/act/delete', { actId })).state).toBe('noPermit')
  await zhao('/crm/act/delete', { actId })
  expect(await lastOf(cusId)).toBe('很久以前')
})

test('a deal sent twice is made once, whatever the lines say of their amounts', async () => {
  const cusId = await createCustomer(sun)
  const [goods] = (await lin('/crm/prod/getList', { teamId })).obj.list
  const deal = {
    cusId,
    salesId: sun.userId,
    recDate: today(),
    amount: '1,234.50',
    itemList: [{ ...goods, qty: '1,000.00', price: '1.25', amt: '9' }],
    formId: 'twice',
  }
  await Promise.all([sun('/crm/bizrecord/create', deal), sun('/crm/bizrecord/create', deal)])
  const { list, total, amt } = (await sun('/crm/bizrecord/getListWithItem', { teamId, cusId })).obj
  expect([total, amt, list[0].amount]).toEqual([1, '1234.50', '1234.50'])
  expect(list[0].itemList).toMatchObject([{ prodName: goods.prodName, qty: '1000', price: '1.25', amt: '1250.00' }])

  expect((await lin('/crm/prod/delete', { prodId: goods.prodId })).msg).toContain('不能删除')
  expect((await lin('/crm/cus/delete', { cusId })).msg).toContain('不能删除')
  const { recId } = list[0]
  expect((await zhou('/crm/bizrecord/update', { ...deal, recId, formId: '' })).state).toBe('noPermit')
  expect((await sun('/crm/bizrecord/create', { ...deal, cusId: '', formId: '' })).msg).toBe('请选择客户')
})
