import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestServer, type Caller } from '../../testing'

let testServer: Awaited<ReturnType<typeof openTestServer>>
let lin: Caller, sun: Caller
let teamId: string

beforeAll(async () => {
  testServer = await openTestServer()
  ;[lin, sun] = await Promise.all([testServer.signIn('lin'), testServer.signIn('sun')])
  teamId = (await lin('/vip/team/create', { teamName: '新店' })).obj.teamId
})
afterAll(() => testServer.close())

const obj = async (path: string, body: object = {}) => {
  const reply = await lin(path, { teamId, ...body })
  if (reply.state !== 'success') throw new Error(`${path}: ${reply.msg}`)
  return reply.obj
}
const msg = async (path: string, body: object = {}) => (await lin(path, { teamId, ...body })).msg
const addGoods = async (prodName: string, more = {}) => (await obj('/vip/prod/create', { prodName, ...more })).prodId
const addMember = async (cusName: string, more = {}) => (await obj('/vip/cus/create', { cusName, ...more })).cusId
const chargeCard = async (cusId: string, chargeAmt: string) =>
  (await obj('/vip/charge/create', { cusId, chargeType: 'amt', chargeAmt, recAmt: chargeAmt })).chargeId
const chargeTimes = async (cusId: string, ...lines: [prodId: string, qty: unknown, price?: string][]) =>
  (
    await obj('/vip/charge/create', {
      cusId,
      chargeType: 'times',
      chargeAmt: '0.01',
      itemList: lines.map(([prodId, qty, price]) => ({ prodId, qty, price })),
    })
  ).chargeId

test('members have numbers, levels and phones of their own, and “散客” stands for all others', async () => {
  const { levelId } = await obj('/vip/cuslevel/create', { sortId: 1, levelName: '金卡', disRate: '0.9' })
  expect(await msg('/vip/cuslevel/create', { sortId: 2, levelName: '错', disRate: '1.5' })).toBe('折扣率不能大于1')
  expect(await msg('/vip/cuslevel/create', { sortId: 2, levelName: '空', disRate: '' })).toBe('请输入折扣率')

  const cusNo = await obj('/vip/cus/getNewNo')
  const cusId = await addMember('王芳', { cusNo, mobile: '13800000011', levelId, salesId: lin.userId, birthday: '' })
  expect(await obj('/vip/cus/getNewNo')).toBe(String(Number(cusNo) + 1))
  expect(await msg('/vip/cus/create', { cusName: '李雷', cusNo })).toContain('王芳')
  expect(await msg('/vip/cus/create', { cusName: '李雷', mobile: '13800000011' })).toContain('王芳')

  const { list, total } = await obj('/vip/cus/getlist')
  expect([list, total]).toMatchObject([
    [
      { cusName: '散客', ifSanke: 'Y', balAmt: '0.00' },
      { cusName: '王芳', levelName: '金卡', salesName: '林小满', birthday: '', balAmt: '0.00', balTimes: '0' },
    ],
    2,
  ])
  expect(await msg('/vip/cus/delete', { cusId: list[0].cusId })).toContain('散客')
  expect(await msg('/vip/cuslevel/delete', { levelId })).toContain('不能删除')

  await chargeCard(cusId, '5')
  expect(await msg('/vip/cus/delete', { cusId })).toContain('不能删除')
  expect((await sun('/vip/cus/getList', { teamId })).state).toBe('noMember')
})

test('cards hold what was charged, and the server reckons what uses of services cost', async () => {
  const cusId = await addMember('韩梅梅')
  const haircut = await addGoods('理发', { ifGoods: 'N', stdPrice: '30' })
  const chargeId = await chargeCard(cusId, '1,200.50')
  const timesId = await chargeTimes(cusId, [haircut, 10, '25.5'], [haircut, '2', ''])
  expect(await obj('/vip/cus/getInfo', { cusId })).toMatchObject({ balAmt: '1200.50', balTimes: '12' })
  expect(await obj('/vip/charge/getInfo', { chargeId: timesId })).toMatchObject({
    chargeAmt: '255.00',
    cusName: '韩梅梅',
    itemList: [{ prodName: '理发', qty: '10', price: '25.5', amt: '255.00' }, { amt: '0.00' }],
  })
  expect(await obj('/vip/cus/getNoUseTimes', { cusId })).toMatchObject({
    list: [{ prodName: '理发', chargeTimes: '12', noUseTimes: '12' }],
  })
  expect(await obj('/vip/charge/getListWithItem', { cusId })).toMatchObject({ chargeAmt: '1455.50' })
  expect(await obj('/vip/charge/getListWithItem', { prodId: haircut })).toMatchObject({ chargeAmt: '255.00' })
  expect(await msg('/vip/prod/delete', { prodId: haircut })).toBe('该商品已有充值记录，不能删除')

  for (const chargeAmt of ['', '0', '-5', 'abc', '1e9']) {
    expect(await msg('/vip/charge/create', { cusId, chargeType: 'amt', chargeAmt }), chargeAmt).not.toBe('充值成功')
  }
  await obj('/vip/charge/update', { chargeId, chargeAmt: '100', recAmt: '80' })
  await obj('/vip/charge/delete', { chargeId: timesId })
  expect(await obj('/vip/cus/getInfo', { cusId })).toMatchObject({ balAmt: '100.00', balTimes: '0' })
})
