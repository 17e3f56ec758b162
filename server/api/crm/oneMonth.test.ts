/*
 * Checks the CRM's lists, reports, reminders and daily messages through the server's own calls,
 * against a small set of records placed around the edges of March 2025 and of today. `beforeAll`
 * enters the records through the API and then moves their entry dates directly in the database.
 * The tests share this one team and run in order: some change a status, an owner or a birthday,
 * and later ones start from what is left. New records or changes in one test can therefore alter
 * the figures of the tests after it.
 */
import { eq } from 'drizzle-orm'
import { beforeAll, expect, test, vi } from 'vitest'
import { addDays, today } from '../../../rules/dates'
import { sentMessages } from '../../external/standIns'
import { sendDailyReports } from '../../domain/dailyReports'
import { addMembers } from '../../domain/members'
import { crmRecord } from '../../tables/crm'
import { crmAct, crmDeal } from '../../tables/crmDeals'
import { reportReader, team as teams } from '../../tables/teams'
import { openTestServer, type Caller } from '../../testing/server'

/*
 * Records of two salespeople from March 2025, from the days just before and after it, and a few from today. All
 * expected figures were added up by hand.
 */
const testServer = await openTestServer()
const { db, signIn } = testServer
const [lin, sun, zhou] = [await signIn('lin'), await signIn('sun'), await signIn('zhou')]
/**
 * Lin creates the team and so is its administrator; the other two are added as members in
 * `beforeAll`.
 */
const { teamId } = (await lin('/crm/team/create', { teamName: '三月' })).obj
const march = { startDate: '2025-03-01', endDate: '2025-03-31' }

/**
 * Calls the API for the test team and returns only the answer's content. A refusal throws with
 * path and message, so that a failed setup step shows at once rather than as a wrong figure later.
 */
async function ask(caller: Caller, path: string, body: object = {}) {
  const { state, msg, obj } = await caller(`/crm/${path}`, { teamId, ...body })
  if (state !== 'success') throw new Error(`${path}: ${msg}`)
  return obj
}

/**
 * IDs by customer name. Names must stay unique here, because a second customer with the same name
 * would replace the first one's ID.
 */
const cusIds: Record<string, string> = {}
async function enter(caller: Caller, kind: 'cus' | 'lead', cusName: string, createDate?: string) {
  // For a lead this is `false`, and spreading `false` adds no property, so leads are sent without
  // a number.
  const number = kind === 'cus' && { cusNo: cusName }
  const { cusId } = await ask(caller, `${kind}/create`, { cusName, ...number, cusStatus: '初步接触' })
  if (createDate) await db.update(crmRecord).set({ createDate }).where(eq(crmRecord.cusId, cusId))
  cusIds[cusName] = cusId
}
/**
 * `recDate` is the day of the deal and `createDate` the day of its entry. They are equal unless a
 * caller passes both, which is how the tests tell apart the figures that go by one or the other.
 */
async function sell(caller: Caller, cusName: string, recDate: string, amount: string, createDate = recDate) {
  const deal = { cusId: cusIds[cusName], salesId: caller.userId, recDate, amount }
  const { recId } = await ask(caller, 'bizrecord/create', deal)
  await db.update(crmDeal).set({ createDate }).where(eq(crmDeal.recId, recId))
}
async function follow(caller: Caller, cusName: string, actDate: string, actType: string, createDate = actDate) {
  const { actId } = await ask(caller, 'act/create', { cusId: cusIds[cusName], actDate, actType, detail: '聊聊' })
  await db.update(crmAct).set({ createDate }).where(eq(crmAct.actId, actId))
}

beforeAll(async () => {
  const [team] = await db.select().from(teams).where(eq(teams.teamId, teamId))
  // The two must belong to the team before they enter anything, because the calls below are made
  // in its name.
  await addMembers(db, team!, [
    { userId: sun.userId, userName: '孙芒种' },
    { userId: zhou.userId, userName: '周白露' },
  ])
  // The times lie on both sides of each edge: the last second of February, the first of March, the
  // last of March and the first of April. Only 乙店, 丙店, 丁店 and the lead 己店 belong to March.
  await enter(sun, 'cus', '甲店', '2025-02-28 23:59:59')
  await enter(sun, 'cus', '乙店', '2025-03-01 00:00:00')
  await enter(sun, 'cus', '丙店', '2025-03-31 23:59:59')
  await enter(zhou, 'cus', '丁店', '2025-03-15 10:00:00')
  await enter(zhou, 'cus', '戊店', '2025-04-01 00:00:00')
  await enter(zhou, 'lead', '己店', '2025-03-31 18:00:00')

  // The amounts differ so much that a deal counted by mistake shows in the sum: March comes to
  // 1000.10 + 2000.25 + 500 = 3500.35, and with the deal of 28 February it would be 3600.35.
  await sell(sun, '甲店', '2025-02-28', '100')
  await sell(sun, '甲店', '2025-03-01', '1000.10')
  await sell(sun, '乙店', '2025-03-31', '2000.25')
  await sell(zhou, '丁店', '2025-03-15', '500')
  await sell(zhou, '丁店', '2025-04-01', '9000.05')
  await sell(zhou, '丁店', '2025-12-31', '7')
  await sell(zhou, '丁店', '2026-01-01', '70')

  await follow(sun, '甲店', '2025-02-28', '拜访')
  await follow(sun, '甲店', '2025-03-01', '拜访')
  await follow(sun, '乙店', '2025-03-31', '拜访')
  // Contacted on the last day of March but entered in April: lists that go by entry leave it out,
  // reports that go by contact count it.
  await follow(sun, '乙店', '2025-03-31', '打电话', '2025-04-01')
  await follow(zhou, '丁店', '2025-03-15', '')
  await follow(zhou, '丁店', '2025-04-01', '拜访')

  // Work dated yesterday but entered today separates the figures by day of entry from those by day
  // of work. 庚店 itself keeps its real entry time.
  const [yesterday, now] = [addDays(today(), -1), today()]
  await enter(zhou, 'cus', '庚店')
  await sell(zhou, '庚店', now, '20')
  await sell(zhou, '庚店', yesterday, '3', now)
  await follow(zhou, '庚店', yesterday, '拜访', now)
  await follow(sun, '甲店', now, '拜访')
})

/**
 * Turns each row into one text of the named columns, such as `孙芒种 2`, so that a whole table can be
 * compared at once. A missing value becomes an empty text.
 */
const said = (rows: any[], ...names: string[]) => rows.map((row) => names.map((name) => row[name]).join(' '))

test('lists and reports of a month include its first and its last day', async () => {
  // The lists go by day of entry, latest first. The call to 乙店 that was entered on 1 April is
  // therefore absent, and 乙店 appears once.
  const found = async (path: string) => (await ask(lin, path, march)).list
  expect(said(await found('cus/getList'), 'cusName')).toEqual(['丙店', '丁店', '乙店'])
  expect(said(await found('lead/getList'), 'cusName')).toEqual(['己店'])
  expect(said(await found('act/getList'), 'cusName')).toEqual(['乙店', '丁店', '甲店'])
  const deals = await ask(lin, 'bizrecord/getListWithItem', march)
  expect([deals.total, deals.amt]).toEqual([3, '3500.35'])
  expect(said(deals.list, 'amount')).toEqual(['2000.25', '500.00', '1000.10'])

  const report = (name: string) => ask(lin, `report/${name}`, march)
  // Zhou's 2 are the customer 丁店 and the lead 己店, as this report counts both. Members without
  // records still get a row with 0.
  expect(said(await report('getCusQtyList'), 'userName', 'qty')).toEqual(['孙芒种 2', '周白露 2', '林小满 0'])
  expect(said(await report('getAmtList'), 'name', 'amt')).toEqual(['孙芒种 3000.35', '周白露 500', '林小满 0'])
  expect(said(await report('getCusAmtList'), 'name', 'amt')).toEqual(['乙店 2000.25', '甲店 1000.1', '丁店 500'])
  // With one row a page, page 2 holds the second of the three customers above.
  const second = { ...march, page: 2, rows: 1 }
  expect(said(await ask(lin, 'report/getCusAmtList', second), 'name', 'amt')).toEqual(['甲店 1000.1'])
  // A follow-up counts on the day when the customer was contacted, not on the day when it was entered.
  const { list } = await ask(lin, 'report/getActList', { actDate: '2025-03' })
  expect(said(list, '业务员', '合计', '拜访', '打电话', '未填类型')).toEqual([
    '孙芒种 3 2 1 0',
    '周白露 1 0 0 1',
    '林小满 0 0 0 0',
  ])
})

test('a year’s reports have a total for each month, without the days before and after the year', async () => {
  const months = async (report: string) =>
    said(await ask(lin, `report/${report}`, { year: 2025 }), 'userName', 'total', 'm1', 'm2', 'm3', 'm4', 'm12')
  // Zhou's year is 500 + 9000.05 + 7 = 9507.05, as the 70 of 1 January 2026 falls outside it.
  // Sun's is 100 + 3000.35 = 3100.35.
  expect(await months('getAmtListByYear')).toEqual([
    '周白露 9507.05 0 0 500 9000.05 7',
    '孙芒种 3100.35 0 100 3000.35 0 0',
    '林小满 0 0 0 0 0 0',
  ])
  expect(await months('getCusQtyListByYear')).toEqual([
    '孙芒种 3 0 1 2 0 0',
    '周白露 3 0 0 2 1 0',
    '林小满 0 0 0 0 0 0',
  ])
})

test('salespeople read their own figures, and the administrator those of all', async () => {
  expect(said(await ask(sun, 'report/getAmtList', march), 'name', 'amt')).toEqual(['孙芒种 3000.35'])
  expect(said(await ask(sun, 'report/getCusQtyList', march), 'userName', 'qty')).toEqual(['孙芒种 2'])
  // Without dates the sum covers all of Sun's deals: 100 + 1000.10 + 2000.25.
  expect((await ask(sun, 'bizrecord/getListWithItem')).amt).toBe('3100.35')

  const now = async (report: string) => said(await ask(lin, `report/${report}`), 'userName', 'qty')
  // These counts have no period. Zhou's 3 customers are 丁店, 戊店 and 庚店; the lead 己店 is counted in
  // the next report instead.
  expect(await now('getSalesCusQtyList')).toEqual(['孙芒种 3', '周白露 3', '林小满 0'])
  expect(await now('getLeadQtyList')).toEqual(['周白露 1', '林小满 0', '孙芒种 0'])
  // Moves one of the six customers to another status, which leaves five in the first. The change
  // stays for the tests below.
  await ask(zhou, 'cus/updateCusStatus', { cusIds: cusIds.丁店, cusStatus: '已成交' })
  const { cusList, leadList } = await ask(lin, 'report/getList')
  expect([said(cusList, 'status', 'qty'), said(leadList, 'status', 'qty')]).toEqual([
    ['初步接触 5', '已成交 1'],
    ['初步接触 1'],
  ])
})

test('today’s figures count entries made today, the work report counts work done today', async () => {
  const day = async (caller: Caller) => [
    await ask(caller, 'report/getSummary'),
    (await ask(caller, 'report/getInfo')).todayAct,
    await ask(caller, 'report/getInfoByReptType', { reptType: '日报' }),
  ]
  const nothing = { cusQty: 0, leadQty: 0, recAmt: '0.00', actQty: 1 }
  expect(await day(sun)).toEqual([nothing, 1, '新增客户：0个\n新增线索：0个\n跟进：1次\n签单金额：0.00元'])
  const own = '新增客户：1个\n新增线索：0个\n跟进：0次\n签单金额：20.00元'
  // Zhou entered one follow-up today but dated it yesterday, so the summary says 1 while
  // `todayAct` and the work report say 0. The deal of 3 is dated yesterday too, and both amounts
  // leave it out.
  expect(await day(zhou)).toEqual([{ cusQty: 1, leadQty: 0, recAmt: '20.00', actQty: 1 }, 0, own])
  expect((await ask(lin, 'report/getSummary')).actQty).toBe(2)
  const left = async (noActDay: number) => (await ask(zhou, 'cus/getList', { keyword: '庚店', noActDay })).total
  // The last contact with 庚店 was yesterday, one day ago, which is enough for 1 day without contact
  // but not for 2.
  expect([await left(1), await left(2)]).toEqual([1, 0])
})

test('subscribers get an evening report on the members whose work they may see', async () => {
  for (const caller of [lin, sun, zhou]) await ask(caller, 'user/setSubscribe')
  await ask(zhou, 'user/setUnSubscribe', { teamId })
  // Sets where the last report ended, so that the next one covers what was entered since today
  // began.
  await db.update(reportReader).set({ reportedUntil: today() }).where(eq(reportReader.teamId, teamId))
  // Empties the shared array in place, dropping messages from earlier steps.
  sentMessages.length = 0
  await sendDailyReports(db, `${addDays(today(), 1)} 20:10:00`)
  const reports = sentMessages.filter(({ text }) => text.startsWith('三月')).map(({ to, text }) => `${to} ${text}`)
  // Zhou has unsubscribed and gets nothing. Lin's report adds up the team: one follow-up each by
  // Sun and Zhou, and both deals of 庚店, since the one dated yesterday was entered today.
  expect(reports.sort()).toEqual([
    expect.stringMatching(/^孙芒种 .*以来新增客户0个，新增线索0个，跟进1次，签单0笔\n/),
    expect.stringMatching(/^林小满 .*以来新增客户1个，新增线索0个，跟进2次，签单2笔\n/),
  ])
})

test('alerts count the days since the last progress, not since the form was saved unchanged', async () => {
  const { cusStatusList } = await ask(lin, 'team/getSalesProcessInfo')
  const rule = { ifEnableSaleProcess: 'Y', alertDay: 14, setPublicDay: 14 }
  await ask(lin, 'team/updateIfEnablePublicCus', { ifEnablePublicCus: 'Y' })
  await ask(lin, 'team/updateSaleProcess', {
    ...{ ifEnableSaleProcess: 'Y', advanceNoticeDay: 1 },
    cusStatusList: cusStatusList.map(({ statusId }: { statusId: string }) => ({ statusId, ...rule })),
  })
  // Moves back both the start of the present status and the start of ownership, the two dates from
  // which the two lists below count.
  const age = async (cusName: string, days: number) => {
    const since = addDays(today(), -days)
    const isIt = eq(crmRecord.cusId, cusIds[cusName]!)
    await db.update(crmRecord).set({ statusSince: since, ownedSince: since }).where(isIt)
  }
  const due = async () =>
    Promise.all(
      ['getAlertList', 'getSetPublicList'].map(async (list) =>
        said((await ask(lin, `salesProcess/${list}`)).list, 'cusName', 'remindReason').join(),
      ),
    )
  // With a limit of 14 days and one day's notice, a customer is listed from day 13. 丙店 at 13 days
  // is due, 戊店 at 12 is not yet.
  const [stuck, idle] = ['丙店 已在“初步接触”13天，规定14天内推进', '丙店 已13天没有进展，满14天应丢入公海']
  await age('丙店', 13)
  await age('戊店', 12)
  expect(await due()).toEqual([stuck, idle])

  const cusId = cusIds.丙店
  // Saving the same owner and status, by either call, must not restart the count, or a customer
  // could be kept off the lists without any progress.
  await ask(sun, 'cus/update', { cusId, salesId: sun.userId, cusStatus: '初步接触', remark: '看过了' })
  await ask(sun, 'cus/updateCusStatus', { cusIds: cusId, cusStatus: '初步接触' })
  expect(await due()).toEqual([stuck, idle])
  // A new owner restarts the count without progress, but not the time spent in the status.
  await ask(sun, 'cus/update', { cusId, salesId: zhou.userId })
  expect(await due()).toEqual([stuck, ''])
  await age('丙店', 13)
  expect(await due()).toEqual([stuck, idle])
  // A follow-up also ends the idle time only; the customer leaves the first list when the status
  // really changes, as the last step shows.
  await follow(zhou, '丙店', today(), '打电话')
  expect(await due()).toEqual([stuck, ''])
  await ask(zhou, 'cus/update', { cusId, cusStatus: '需求确认' })
  expect(await due()).toEqual(['', ''])
})

test('birthdays of the coming week are found around New Year, and those of a leap day each year', async () => {
  const born = { 甲店: '1988-12-31', 乙店: '1990-01-07', 丙店: '1990-01-08', 戊店: '1992-02-29' }
  for (const [cusName, birthDate] of Object.entries(born)) {
    await ask(lin, 'cus/update', { cusId: cusIds[cusName], birthDate })
  }
  const on = async (day: string, list: string) => {
    // Replaces only `Date` and leaves the timers real, so that waiting for the server and database
    // still works. The real clock returns even if the call fails.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${day} 09:00`) })
    const found = await ask(lin, `cus/${list}`).finally(() => vi.useRealTimers())
    return said(found.list, 'cusName')
  }
  expect(await on('2024-12-31', 'getTodayList')).toEqual(['甲店'])
  expect(await on('2024-12-30', 'getDaysList')).toEqual(['甲店'])
  // The coming week runs from tomorrow to the seventh day: from 31 December, 7 January is in and 8
  // January is out, and today's own birthday is left to the other list.
  expect(await on('2024-12-31', 'getDaysList')).toEqual(['乙店'])
  // Someone born on 29 February is listed on the 28th in 2023, but not in 2024, which has a 29th.
  expect([await on('2023-02-28', 'getTodayList'), await on('2024-02-28', 'getTodayList')]).toEqual([['戊店'], []])
})
