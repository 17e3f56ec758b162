import { expect, test } from 'vitest'
import { addDays, today } from '../../../rules/dates'
import { sentThings } from '../../outside/standIns'
import { sendDailyReports } from '../../subjects/dailyReports'
import { sendReminders } from '../../subjects/crm/reminders'
import { reminder } from '../../tables/crmDeals'
import { reportReader } from '../../tables/teams'
import { openSampleTeam, type Caller } from '../../testing/server'

/** The administrator, a supervisor, two salespeople, and somebody who is in no team. */
const { testServer, lin, zhao, sun, zhou, outsider, teamId } = await openSampleTeam('crm')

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
    itemList: [
      { ...goods, qty: '1,000.00', price: '1.25', amt: '9' },
      { ...goods, qty: '0.125', price: '100' },
    ],
    formId: 'twice',
  }
  await Promise.all([sun('/crm/bizrecord/create', deal), sun('/crm/bizrecord/create', deal)])
  const { list, total, amt } = (await sun('/crm/bizrecord/getListWithItem', { teamId, cusId })).obj
  expect([total, amt, list[0].amount]).toEqual([1, '1234.50', '1234.50'])
  expect(list[0].itemList).toMatchObject([
    { prodName: goods.prodName, qty: '1000', price: '1.25', amt: '1250.00' },
    { qty: '0.13', price: '100', amt: '13.00' },
  ])

  expect((await lin('/crm/prod/delete', { prodId: goods.prodId })).msg).toContain('不能删除')
  expect((await lin('/crm/cus/delete', { cusId })).msg).toContain('不能删除')
  const { recId } = list[0]
  expect((await zhou('/crm/bizrecord/update', { ...deal, recId, formId: '' })).state).toBe('noPermit')
  expect((await sun('/crm/bizrecord/create', { ...deal, cusId: '', formId: '' })).msg).toBe('请选择客户')
})

test('an opportunity may have neither amount nor date, and is open to those who take part', async () => {
  const cusId = await createCustomer(sun)
  const oppt = { cusId, opptName: '每周茶歇', expectAmt: '', expectDate: '', joinerIds: zhou.userId }
  const { opptId } = (await sun('/crm/oppt/create', oppt)).obj
  const found = await zhou('/crm/oppt/getInfo', { opptId })
  expect(found.obj).toMatchObject({ expectAmt: '', expectDate: '0001/1/1 0:00:00', ownerName: '孙芒种' })
  await sun('/crm/oppt/update', { ...found.obj, expectAmt: '1,200', joinerIds: '' })
  expect((await sun('/crm/oppt/getInfo', { opptId })).obj.expectAmt).toBe('1200.00')
  expect((await zhou('/crm/oppt/getInfo', { opptId })).state).toBe('noPermit')
})

test('each report comes to what the lists behind it show, for managers and salespeople alike', async () => {
  const year = Number(today().slice(0, 4))
  const days = { startDate: `${year}-01-01`, endDate: `${year}-12-31` }
  const totals: Record<string, number>[] = []
  for (const caller of [zhao, sun]) {
    const ask = async (path: string, body = {}) => (await caller(`/crm/${path}`, { teamId, ...body })).obj
    const sumOf = async (report: string, column: string, body = {}) => {
      const reply = await ask(`report/${report}`, body)
      return (reply.list ?? reply).reduce((sum: number, row: any) => sum + Number(row[column]), 0)
    }
    const claimed = { ifPublic: 'claim' }
    const [customers, leads] = [(await ask('cus/getList', claimed)).total, (await ask('lead/getList', claimed)).total]
    expect(await sumOf('getSalesCusQtyList', 'qty')).toBe(customers)
    expect(await sumOf('getLeadQtyList', 'qty')).toBe(leads)
    const inYear = { teamId, ...days, rows: 1000 }
    const entered = [await zhao('/crm/cus/getList', inYear), await zhao('/crm/lead/getList', inYear)]
      .flatMap(({ obj }) => obj.list)
      .filter(({ creatorName }) => caller === zhao || creatorName === '孙芒种').length
    expect(await sumOf('getCusQtyList', 'qty', days)).toBe(entered)
    expect(await sumOf('getCusQtyListByYear', 'total', { year })).toBe(entered)

    const deals = Number((await ask('bizrecord/getListWithItem', days)).amt)
    expect(await sumOf('getAmtList', 'amt', days)).toBeCloseTo(deals)
    expect(await sumOf('getCusAmtList', 'amt', days)).toBeCloseTo(deals)
    for (const ranking of ['getAmtList', 'getCusAmtList']) {
      const all = await ask(`report/${ranking}`, days)
      expect(await ask(`report/${ranking}`, { ...days, page: 2, rows: 1 })).toEqual(all.slice(1, 2))
    }
    expect(await sumOf('getAmtListByYear', 'total', { year: String(year) })).toBeCloseTo(deals)

    const month = today().slice(0, 7)
    const acts = (await ask('act/getList', { rows: 1000 })).list.filter((act: any) =>
      act.actDate.startsWith(month),
    ).length
    const { columnList, list } = await ask('report/getActList', { actDate: month })
    expect(list.reduce((sum: number, row: any) => sum + row.合计, 0)).toBe(acts)
    for (const row of list) {
      const types = columnList.slice(2).map((type: string) => row[type])
      expect(types.reduce((sum: number, count: number) => sum + count)).toBe(row.合计)
    }

    const todays = { startDate: today(), endDate: today() }
    const { recAmt, actQty } = await ask('report/getSummary')
    expect(recAmt).toBe((await ask('bizrecord/getListWithItem', todays)).amt)
    expect(actQty).toBe((await ask('act/getList', todays)).total)
    const { cusList } = await ask('report/getList')
    for (const { status: cusStatus, qty } of cusList.filter(({ status }: any) => status)) {
      expect((await ask('cus/getList', { cusStatus })).total).toBe(qty)
    }
    totals.push({ customers, deals, acts })
  }
  for (const name of Object.keys(totals[0]!)) expect(totals[0]![name]).toBeGreaterThan(totals[1]![name]!)
})

test('a report stays as it was, whoever gets the customers and whatever becomes of them', async () => {
  const year = { teamId, year: today().slice(0, 4) }
  const entered = async () =>
    Object.fromEntries(
      (await lin('/crm/report/getCusQtyListByYear', year)).obj.map((row: any) => [row.userName, Number(row.total)]),
    )
  const before = await entered()
  const { cusId } = (await sun('/crm/lead/create', { teamId, cusName: '转来转去' })).obj
  await outsider('/crm/lead/createFromExternal', { teamId, cusName: '扫码来的', salesId: sun.userId })
  const withLeads = { ...before, 孙芒种: before.孙芒种 + 2 }
  expect(await entered()).toEqual(withLeads)
  await zhao('/crm/cus/updateSales', { teamId, cusIds: cusId, salesId: zhou.userId })
  await zhou('/crm/lead/sendBack', { cusId })
  expect(await entered()).toEqual(withLeads)
  await zhou('/crm/lead/claim', { teamId, cusIds: cusId })
  await zhou('/crm/lead/changeToCus', { cusId, cusName: '转来转去', cusNo: 'ZZ1' })
  expect(await entered()).toEqual({ ...withLeads, 周白露: before.周白露 + 1 })

  await zhou('/crm/act/create', { cusId, actDate: '2020-01-31', detail: '补记' })
  const { list } = (await zhou('/crm/report/getActList', { teamId, actDate: '2020-01' })).obj
  expect(list).toMatchObject([{ 业务员: '周白露', 合计: 1 }])
})

test('a reminder reaches its owner once, at its time, and none is set for the past', async () => {
  const cusId = await createCustomer(sun)
  const remind = { teamId, docType: 'cus', docId: cusId, subject: '试吃', detail: '带样品' }
  const past = `${addDays(today(), -1)} 09:00`
  expect((await sun('/crm/remind/create', { ...remind, remindDate: past })).msg).toContain('已经过了')
  const tomorrow = `${addDays(today(), 1)} 09:00`
  expect((await zhou('/crm/remind/create', { ...remind, remindDate: tomorrow })).state).toBe('noPermit')
  const { remindId } = (await sun('/crm/remind/create', { ...remind, remindDate: tomorrow })).obj
  const listed = (await zhao('/crm/remind/getUnExpiredList', { teamId, userId: sun.userId })).obj.list
  expect(listed.map((each: any) => each.remindId)).toContain(remindId)
  expect((await zhou('/crm/remind/getUnExpiredList', { teamId, userId: sun.userId })).state).toBe('noPermit')

  const notices = () => sentThings.filter(({ text }) => text.includes('试吃，带样品'))
  await sendReminders(testServer.db)
  expect(notices()).toHaveLength(0)
  await testServer.db.update(reminder).set({ remindDate: past })
  await Promise.all([sendReminders(testServer.db), sendReminders(testServer.db)])
  expect(notices()).toMatchObject([{ to: '孙芒种' }])
  expect((await zhao('/crm/remind/delete', { remindId })).state).toBe('noPermit')
})

test('no agent comes to stand below itself, and none with others below it is deleted', async () => {
  const add = async (agentName: string, pAgentId = '') =>
    (await zhao('/crm/agent/create', { teamId, agentName, pAgentId })).obj.agentId as string
  const [upper, other] = [await add('甲'), await add('乙')]
  const lower = await add('丙', upper)
  const below = (agentId: string, pAgentId: string) =>
    zhao('/crm/agent/update', { agentId, agentName: '改', pAgentId }).then(({ msg }) => msg)
  expect(await below(upper, upper)).toContain('自己')
  expect(await below(upper, lower)).toContain('自己')
  const crossing = await Promise.all([below(upper, other), below(other, lower)])
  expect(crossing.filter((msg) => msg === '保存成功')).toHaveLength(1)
  expect((await zhao('/crm/agent/delete', { agentId: upper })).msg).toContain('下级')
})

test('an activity’s customers are changed by whoever entered them and by supervisors', async () => {
  const activity = { teamId, actName: '品鉴会', startDate: today(), endDate: today() }
  expect((await sun('/crm/marketAct/create', { ...activity, endDate: '2020-01-01' })).msg).toContain('不能早于')
  const { actId } = (await sun('/crm/marketAct/create', activity)).obj
  const cusId = await createCustomer(sun)
  const entry = { teamId, actId, cusId }
  expect((await zhou('/crm/marketActCus/create', entry)).state).toBe('noPermit')
  expect((await sun('/crm/marketActCus/create', entry)).msg).toBe('加入成功')
  expect((await sun('/crm/marketActCus/create', entry)).msg).toContain('已加入')
  const { list } = (await sun('/crm/marketActCus/getCusList', { teamId, actId, keyword: '第' })).obj
  expect(list.filter((row: any) => row.ifActCus === 'Y')).toMatchObject([{ cusId }])
  expect((await zhou('/crm/marketActCus/delete', entry)).state).toBe('noPermit')
  expect((await zhao('/crm/marketActCus/update', { ...entry, remark: '常客' })).msg).toBe('保存成功')
  expect((await zhou('/crm/marketActCus/getList', { actId })).obj.list).toMatchObject([{ cusId, remark: '常客' }])
})

test('whoever has subscribed is told in the evening what those did whose work they see', async () => {
  const reports = () => sentThings.filter(({ text }) => text.includes('以来新增'))
  for (const caller of [sun, zhou]) await caller('/crm/user/setSubscribe', { teamId })
  await zhou('/crm/user/setUnSubscribe', { teamId })
  await testServer.db.update(reportReader).set({ reportedUntil: today() })
  const { todayAct, todayCus } = (await sun('/crm/report/getInfo', { teamId })).obj
  await sendDailyReports(testServer.db, `${addDays(today(), 1)} 20:10:00`)
  expect(reports()).toMatchObject([{ to: '孙芒种' }])
  expect(reports()[0]!.text).toMatch(new RegExp(`新增客户${todayCus}个，.*，跟进${todayAct}次，签单\\d+笔`))
})

test('the nearest customer is found within a walk', async () => {
  const near = async (gpsJd: number, gpsWd: number) =>
    (await lin('/crm/act/getCusList', { teamId, gpsJd, gpsWd })).obj.map((customer: any) => customer.cusName)
  expect(await near(120.1485, 30.2595)).toEqual(['云栖咖啡'])
  expect(await near(120.1438, 30.2625)).toEqual(['湖畔书房', '云栖咖啡'])
  expect(await near(121, 31)).toEqual([])
  const around = { gpsJd: 120.1485, gpsWd: 30.2595, metres: 500 }
  const { list } = (await lin('/crm/cus/getList', { teamId, around })).obj
  expect(list.map((customer: any) => customer.cusName)).toEqual(['云栖咖啡'])
})
