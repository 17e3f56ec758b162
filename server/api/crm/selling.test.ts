/*
 * Tests the selling side of the CRM through its endpoints, from follow-ups and deals to reminders,
 * agents and the search by position. One sample team is opened for all tests, so records pile up
 * from test to test; expectations therefore select by customer or compare with a state read
 * beforehand, and changed settings and rights are put back. Each request is sent as a certain
 * person, and the answer is judged by its state, message, field or object. What no request can
 * bring about, such as the passing of time, is written straight into the tables.
 */
import { eq, gt, sql, type SQL } from 'drizzle-orm'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { addDays, dateWithWeekday, today } from '../../../rules/dates'
import { deliverNotices } from '../../external/notices'
import { sentMessages } from '../../external/standIns'
import { settings } from '../../settings'
import { sendReminders } from '../../domain/crm/reminders'
import { reminder } from '../../tables/crmDeals'
import { unsentNotice } from '../../tables/unsentNotices'
import { openSampleTeam, type Caller } from '../../testing/server'

/** The administrator, a supervisor, two salespeople, and somebody who is in no team. */
const { testServer, lin, zhao, sun, zhou, outsider, teamId } = await openSampleTeam('crm')

/**
 * Keeps customer names and numbers distinct across all tests. It is raised before the request is
 * awaited, so customers created at the same time differ too.
 */
let count = 0
const createCustomer = async (caller: Caller) => {
  count++
  return (await caller('/crm/cus/create', { teamId, cusName: `第${count}家`, cusNo: `S${count}` })).obj.cusId as string
}
const followUp = { actDate: today(), detail: '送去样品' }
/**
 * Asks as the administrator, so that the answer does not depend on what a salesperson may see.
 */
const lastOf = async (cusId: string) => (await lin('/crm/cus/getInfo', { cusId })).obj.lastActDetail

test('a follow-up is read by whoever sees its customer, and the customer shows the latest', async () => {
  const cusId = await createCustomer(sun)
  // The type is sent as 其他 but comes back as 其它 below, and filtering by the spelling that was sent
  // still finds it.
  const { obj, msg } = await sun('/crm/act/create', { ...followUp, cusId, actType: '其他' })
  expect(msg).toBe('保存成功')
  const { actId } = obj
  expect((await zhou('/crm/act/create', { ...followUp, cusId })).state).toBe('noPermit')
  expect((await zhou('/crm/act/getInfo', { actId })).state).toBe('noPermit')
  // A list hides what the caller may not see and comes back empty, whereas opening a single
  // follow-up is refused.
  expect((await zhou('/crm/act/getList', { teamId, cusId })).obj).toEqual({ list: [], total: 0 })

  // Entered second but dated first: the customer's latest follow-up goes by its date, not by the
  // order of entry.
  const earlier = { ...followUp, actDate: '2020-01-31', detail: '很久以前', actType: '拜访' }
  await zhao('/crm/act/create', { ...earlier, cusId })
  expect(await lastOf(cusId)).toBe('送去样品')
  const all = (await sun('/crm/act/getList', { teamId, cusId, sort: 'actDate', order: 'asc' })).obj
  expect(all.list.map((act: any) => act.detail)).toEqual(['很久以前', '送去样品'])
  // Today's follow-up is included, so the end date itself belongs to the range.
  expect((await sun('/crm/act/getList', { teamId, cusId, endDate: today() })).obj.total).toBe(2)
  const others = (await sun('/crm/act/getList', { teamId, cusId, actType: '其他' })).obj.list
  expect(others).toMatchObject([{ actId, actType: '其它', editorName: '孙芒种', replyList: [] }])

  // Having written the follow-up is not enough to delete it; the supervisor can. The customer then
  // falls back to the follow-up that remains.
  expect((await sun('/crm/act/delete', { actId })).state).toBe('noPermit')
  await zhao('/crm/act/delete', { actId })
  expect(await lastOf(cusId)).toBe('很久以前')
})

test('a deal sent twice is saved once, and the server computes the amounts of its lines', async () => {
  const cusId = await createCustomer(sun)
  const [goods] = (await lin('/crm/prod/getList', { teamId })).obj.list
  // The first line claims an amount of 9, which must give way to 1000 × 1.25 = 1250.00. The second
  // quantity is rounded before it is multiplied: 0.125 becomes 0.13, which makes 13.00 and not
  // 12.50.
  const deal = {
    cusId,
    salesId: sun.userId,
    recDate: today(),
    amount: '1,234.50',
    itemList: [
      { ...goods, qty: '1,000.00', price: '1.25', amt: '9' },
      { ...goods, qty: '0.125', price: '100' },
    ],
    formId: '1-2-3-4/0',
  }
  // Both requests carry the same `formId` and run at once, so neither can count on finding the
  // other already saved.
  await Promise.all([sun('/crm/bizrecord/create', deal), sun('/crm/bizrecord/create', deal)])
  const { list, total, amt } = (await sun('/crm/bizrecord/getListWithItem', { teamId, cusId })).obj
  // The deal keeps the amount that was entered, without its comma. It is not replaced by the sum
  // of the lines, which would be 1263.00.
  expect([total, amt, list[0].amount]).toEqual([1, '1234.50', '1234.50'])
  expect(list[0].itemList).toMatchObject([
    { prodName: goods.prodName, qty: '1000', price: '1.25', amt: '1250.00' },
    { qty: '0.13', price: '100', amt: '13.00' },
  ])

  // The product and the customer are both in use by the deal, which blocks deleting either, even
  // for the administrator.
  expect((await lin('/crm/prod/delete', { prodId: goods.prodId })).msg).toContain('不能删除')
  expect((await lin('/crm/cus/delete', { cusId })).msg).toContain('不能删除')
  const { recId } = list[0]
  expect((await zhou('/crm/bizrecord/update', { ...deal, recId, formId: '' })).state).toBe('noPermit')
  expect((await sun('/crm/bizrecord/create', { ...deal, cusId: '', formId: '' })).msg).toBe('请选择客户')
})

test('an opportunity needs neither amount nor date, and its participants can open it', async () => {
  const cusId = await createCustomer(sun)
  // Zhou is made a participant, which is the only thing that lets him open this opportunity.
  const oppt = { cusId, opptName: '每周茶歇', expectAmt: '', expectDate: '', joinerIds: zhou.userId }
  const { opptId } = (await sun('/crm/oppt/create', oppt)).obj
  const found = await zhou('/crm/oppt/getInfo', { opptId })
  // A missing amount is read back as empty text, but a missing date as the first day of year 1.
  expect(found.obj).toMatchObject({ expectAmt: '', expectDate: '0001/1/1 0:00:00', ownerName: '孙芒种' })
  // Sends back what was just read, as a form does, so the placeholder date must be accepted as
  // input too. The same request removes the participant, and zhou is refused afterwards.
  await sun('/crm/oppt/update', { ...found.obj, expectAmt: '1,200', joinerIds: '' })
  expect((await sun('/crm/oppt/getInfo', { opptId })).obj.expectAmt).toBe('1200.00')
  expect((await zhou('/crm/oppt/getInfo', { opptId })).state).toBe('noPermit')
})

test('new leads count for the member who got them first, even after they are transferred or converted', async () => {
  const year = { teamId, year: today().slice(0, 4) }
  // Maps each member's name to the year's total, converted to a number so that the expectations
  // can add to it.
  const entered = async () =>
    Object.fromEntries(
      (await lin('/crm/report/getCusQtyListByYear', year)).obj.map((row: any) => [row.userName, Number(row.total)]),
    )
  const before = await entered()
  const { cusId } = (await sun('/crm/lead/create', { teamId, cusName: '转来转去' })).obj
  // A lead can also come from somebody outside the team; it counts for the salesperson it names.
  // With the lead sun entered himself, that makes two more for him.
  await outsider('/crm/lead/createFromExternal', { teamId, cusName: '扫码来的', salesId: sun.userId })
  const withLeads = { ...before, 孙芒种: before.孙芒种 + 2 }
  expect(await entered()).toEqual(withLeads)
  // Neither the transfer nor the return to the pool may change the totals.
  await zhao('/crm/cus/updateSales', { teamId, cusIds: cusId, salesId: zhou.userId })
  await zhou('/crm/lead/sendBack', { cusId })
  expect(await entered()).toEqual(withLeads)
  await zhou('/crm/lead/claim', { teamId, cusIds: cusId })
  await zhou('/crm/lead/changeToCus', { cusId, cusName: '转来转去', cusNo: 'ZZ1' })
  // Converting the claimed lead adds one to zhou's total, while sun keeps the two he had.
  expect(await entered()).toEqual({ ...withLeads, 周白露: before.周白露 + 1 })

  await zhou('/crm/act/create', { cusId, actDate: '2020-01-31', detail: '补记' })
  const { list } = (await zhou('/crm/report/getActList', { teamId, actDate: '2020-01' })).obj
  // Matching an array also compares its length. Zhao's follow-up from the first test falls in the
  // same month, so this shows too that zhou gets no row but his own.
  expect(list).toMatchObject([{ 业务员: '周白露', 合计: 1 }])
})

test('a reminder needs a text and a future time, and only its owner and supervisors see it', async () => {
  const cusId = await createCustomer(sun)
  const remind = { teamId, docType: 'cus', docId: cusId, subject: '试吃', detail: '带样品' }
  const past = `${addDays(today(), -1)} 09:00`
  expect((await sun('/crm/remind/create', { ...remind, remindDate: past })).msg).toContain('已经过了')
  const remindDate = `${addDays(today(), 1)} 09:00`
  expect((await zhou('/crm/remind/create', { ...remind, remindDate })).state).toBe('noPermit')
  // A subject of spaces counts as no text. Either of the two fields is enough, as the next request
  // shows, and if both are empty the error points to `detail`.
  expect((await sun('/crm/remind/create', { ...remind, remindDate, subject: ' ', detail: '' })).field).toBe('detail')
  const { remindId } = (await sun('/crm/remind/create', { ...remind, remindDate, subject: '' })).obj
  expect((await sun('/crm/remind/update', { remindId, remindDate, subject: '', detail: '' })).field).toBe('detail')
  // A supervisor may list a salesperson's reminders, yet is refused below when he tries to delete
  // one.
  const listed = (await zhao('/crm/remind/getUnExpiredList', { teamId, userId: sun.userId })).obj.list
  expect(listed.map((each: any) => each.remindId)).toContain(remindId)
  expect((await zhou('/crm/remind/getUnExpiredList', { teamId, userId: sun.userId })).state).toBe('noPermit')
  expect((await zhao('/crm/remind/delete', { remindId })).state).toBe('noPermit')
})

test('coming reminders go to the customer’s new salesperson, unless their owner can still open what they are about', async () => {
  const cusId = await createCustomer(sun)
  // Replaces the list of people whose records the caller may see in addition to his own; an empty
  // text takes the right away again.
  const letSee = (caller: Caller, permitUserIds: string) =>
    lin('/crm/user/updatePermitUserIds', { teamId, userId: caller.userId, permitUserIds })
  // Gives sun access to what lin owns, which decides the case of the opportunity owned by lin
  // below.
  await letSee(sun, lin.userId)
  // Created by zhao, so that sun gets access only through the people passed in.
  const addOppt = async (people: object) =>
    (await zhao('/crm/oppt/create', { cusId, opptName: '茶歇', ...people })).obj.opptId as string
  const add = async (caller: Caller, detail: string, docType = 'cus', docId = cusId) => {
    const remindDate = `${addDays(today(), 3)} 09:00`
    return (await caller('/crm/remind/create', { teamId, docType, docId, detail, remindDate })).obj.remindId as string
  }
  // The text of each reminder names its case: about the customer itself, about another customer,
  // about opportunities that sun owns, joins, may see through lin or cannot open, and one that
  // belongs to the supervisor.
  await add(sun, '回访')
  await add(sun, '别家的', 'cus', await createCustomer(sun))
  await add(sun, '自己的商机', 'oppt', await addOppt({ ownerId: sun.userId }))
  await add(sun, '参与的商机', 'oppt', await addOppt({ joinerIds: sun.userId }))
  await add(sun, '老板的商机', 'oppt', await addOppt({ ownerId: lin.userId }))
  await add(sun, '别人的商机', 'oppt', await addOppt({ ownerId: zhao.userId }))
  await add(zhao, '主管的')
  // Finished reminders and those already sent are not coming any more, so neither may move with
  // the customer.
  await sun('/crm/remind/setFinish', { remindId: await add(sun, '做完了') })
  const sent = await add(sun, '提醒过')
  await testServer.db.update(reminder).set({ ifNoticed: 'Y' }).where(eq(reminder.remindId, sent))
  // Reads the table itself, because the lists of the endpoints depend on who asks and on the state
  // of a reminder. Sorting makes the comparison independent of row order.
  const whose = async () => {
    const found = await testServer.db.select().from(reminder).where(eq(reminder.teamId, teamId))
    const of = ({ userId }: Caller) => found.flatMap((each) => (each.userId === userId ? each.detail : [])).sort()
    return { sun: of(sun), zhou: of(zhou), zhao: of(zhao) }
  }
  const before = await whose()

  await lin('/crm/cus/updateSales', { teamId, cusIds: cusId, salesId: zhou.userId })
  // Sun loses the customer, and with it the opportunity owned by zhao. He can still open the other
  // three as their owner, as a participant or through his right to see lin's records.
  const moved = ['回访', '别人的商机']
  const handedOver = {
    sun: before.sun.filter((detail) => !moved.includes(detail)),
    zhou: [...before.zhou, ...moved].sort(),
    zhao: before.zhao,
  }
  expect(await whose()).toEqual(handedOver)

  // Everybody can open what is in the public pool.
  await zhou('/crm/cus/sendBack', { teamId, cusIds: cusId })
  expect(await whose()).toEqual(handedOver)
  // With this right zhou can still open the customer after sun claims it, so his reminders have no
  // reason to move.
  await letSee(zhou, sun.userId)
  await sun('/crm/cus/claim', { teamId, cusIds: cusId })
  expect(await whose(), 'zhou may see sun’s customers').toEqual(handedOver)
  await letSee(zhou, '')
  // The customer has to return to the pool before it can be claimed a second time, now without
  // zhou's right. This time the two reminders go back to sun, which restores the first state
  // exactly.
  await sun('/crm/cus/sendBack', { teamId, cusIds: cusId })
  await sun('/crm/cus/claim', { teamId, cusIds: cusId })
  expect(await whose()).toEqual(before)
  // Withdraws the right given at the start, so that later tests find sun with his usual access.
  await letSee(sun, '')
})

describe('reminders that are due', () => {
  const { db } = testServer
  const later = `${addDays(today(), 1)} 09:00`
  // Evaluated by the database when the query runs, and cut down to the whole second, so it never
  // lies ahead of the database's clock.
  const justNow = sql`date_trunc('second', localtimestamp)`
  // A reminder in the past would be refused, so each one is created for tomorrow and then made due
  // by `timePasses`.
  const create = async (detail: string, caller = sun) =>
    (await caller('/crm/remind/create', { teamId, detail, remindDate: later })).obj.remindId as string
  const timePasses = (remindId: string, remindDate: SQL | string = justNow) =>
    db.update(reminder).set({ remindDate }).where(eq(reminder.remindId, remindId))
  /** Sends due reminders from two servers at once, and returns the notices. */
  async function sendDue() {
    // A copy, because `sentMessages` itself grows while notices are sent. Comparing with it leaves
    // just the messages of this run.
    const before = [...sentMessages]
    // If both runs picked up the same reminder, its notice would appear twice in the result.
    await Promise.all([sendReminders(db), sendReminders(db)])
    await deliverNotices(db)
    const sent = sentMessages.filter((each) => !before.includes(each))
    // Drops the leading time, which differs from run to run, and keeps the first line of the text.
    // The result is sorted because the order of delivery does not matter here.
    return sent.map(({ to, text }) => `${to}: ${text.replace(/^\d\d:\d\d/, '').split('\n')[0]}`).sort()
  }
  // Reminders of earlier tests would otherwise become due or be counted here. The query is
  // returned because Drizzle runs it only once it is awaited.
  beforeEach(() => db.delete(reminder))

  test('reach their owner once, and again when they are rescheduled', async () => {
    const remindId = await create('带样品')
    expect(await sendDue()).toEqual([])
    await timePasses(remindId)
    expect(await sendDue()).toEqual(['孙芒种: 提醒：带样品'])
    expect(await sendDue()).toEqual([])
    // Rescheduling has to undo the mark that the notice was sent, or the reminder would stay
    // silent at its new time.
    await sun('/crm/remind/update', { remindId, detail: '带新样品', remindDate: later })
    expect(await sendDue()).toEqual([])
    await timePasses(remindId)
    expect(await sendDue()).toEqual(['孙芒种: 提醒：带新样品'])

    const left = async () => (await sun('/crm/remind/getTodayQty', { teamId })).obj
    // A reminder that has been sent still counts for today until it is finished.
    expect(await left()).toBe(1)
    await sun('/crm/remind/setFinish', { remindId })
    expect(await left()).toBe(0)
  })

  test('come later if the notice gateway fails, unless they are finished, rescheduled or deleted meanwhile', async () => {
    const names = ['试吃', '完成了', '改期了', '删掉了']
    const [, finished, moved, deleted] = await Promise.all(names.map((name) => create(name)))
    // Needs no condition, since the table holds just the four reminders created above.
    await db.update(reminder).set({ remindDate: justNow })
    const { notices } = settings
    const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
    // Nothing is expected to answer at this address, so each delivery fails and the notice stays
    // in the table of unsent ones.
    settings.notices = { address: 'http://127.0.0.1:1', secret: 'secret' }
    expect(await sendDue()).toEqual([])
    // A next attempt in the future shows that delivery was tried and put off.
    const wasTried = gt(unsentNotice.nextTryAt, sql`now()`)
    // Polls because the failed attempts may be recorded after `sendDue` has returned. The gateway
    // must not be restored before all four have failed.
    await expect.poll(() => db.$count(unsentNotice, wasTried)).toBe(names.length)
    settings.notices = notices
    await sun('/crm/remind/setFinish', { remindId: finished })
    await sun('/crm/remind/update', { remindId: moved, detail: '改期了', remindDate: later })
    await sun('/crm/remind/delete', { remindId: deleted })
    // Brings the next attempt forward instead of waiting for it. Of the four notices, just the one
    // whose reminder is unchanged may still go out.
    await db.update(unsentNotice).set({ nextTryAt: sql`now()` })
    expect(await sendDue()).toEqual(['孙芒种: 提醒：试吃'])
    // The rescheduled reminder was not lost with its old notice: it arrives once its new time has
    // come.
    await timePasses(moved!)
    expect(await sendDue()).toEqual(['孙芒种: 提醒：改期了'])
    complaint.mockRestore()
  })

  test('keep nobody waiting, however many there are', async () => {
    const { notices } = settings
    const complaint = vi.spyOn(console, 'error').mockImplementation(() => {})
    settings.notices = { address: 'http://127.0.0.1:1', secret: 'secret' }
    const due = { teamId, userId: sun.userId, subject: '', detail: '收款', remindDate: justNow }
    // Inserted directly, already due, which spares a hundred requests.
    await db.insert(reminder).values(Array(100).fill(due))
    let chancesForOthers = 0
    // The timer can fire only when `sendReminders` gives up the thread, so its count shows how
    // often other work had a chance to run meanwhile.
    const timer = setInterval(() => chancesForOthers++, 1)
    await sendReminders(db)
    clearInterval(timer)
    expect(chancesForOthers).toBeGreaterThan(50)
    settings.notices = notices
    // Removes the hundred notices that could not be delivered; with the gateway restored, the next
    // test would otherwise receive them.
    await db.delete(unsentNotice)
    complaint.mockRestore()
  })

  test('go to the customer’s salesperson once their owner has left, whether it is handed over before or after', async () => {
    const addAbout = async (docType: string, docId: string, detail: string) =>
      (await sun('/crm/remind/create', { teamId, docType, docId, detail, remindDate: later })).obj.remindId as string
    // Named after when each customer is handed over: before or after sun leaves the team.
    const [before, after] = [await createCustomer(sun), await createCustomer(sun)]
    const handOver = (cusIds: string) => zhao('/crm/cus/updateSales', { teamId, cusIds, salesId: zhou.userId })
    const { opptId } = (await sun('/crm/oppt/create', { cusId: before, opptName: '茶歇' })).obj
    await addAbout('oppt', opptId, '报价')
    const old = await addAbout('oppt', opptId, '很久以前')
    // Eight days old and marked as sent, this reminder is over and must not follow the customer to
    // zhou.
    await timePasses(old, `${addDays(today(), -8)} 09:00:00`)
    await db.update(reminder).set({ ifNoticed: 'Y' }).where(eq(reminder.remindId, old))
    const sample = await addAbout('cus', after, '送样品')
    // Runs the sending first, so that the list shows the owners as they are after a round of
    // reminders.
    const ofZhou = async () => {
      await sendReminders(db)
      const { list } = (await zhou('/crm/remind/getUnExpiredList', { teamId })).obj
      return list.map((each: any) => each.detail)
    }
    await handOver(before)
    // Sun is still in the team and owns the opportunity, so the handover alone does not move his
    // reminder.
    expect(await ofZhou()).toEqual([])
    await lin('/crm/user/setUnValue', { teamId, userId: sun.userId })
    await timePasses(sample)
    // Only the reminder about the customer already handed over has reached zhou. The one about the
    // sample is due, but its customer still belongs to sun.
    expect(await ofZhou()).toEqual(['报价'])
    await handOver(after)
    expect(await sendDue()).toEqual(['周白露: 提醒：送样品'])
    expect((await zhou('/crm/remind/getExpiredList', { teamId })).obj.list).toEqual([])
    // Brings sun back into the team, because the following tests act as him again.
    await lin('/crm/user/setValue', { teamId, userId: sun.userId })
  })

  test('come as one notice for each person when they were missed on earlier days', async () => {
    const days = [-9, -8, -7, -6, -5, -2].map((count) => addDays(today(), count))
    // Six texts of more than 3000 characters each, to show that the joint notice does not grow
    // with them.
    for (const day of days) await timePasses(await create(`${day}的${'长'.repeat(3000)}`), `${day} 15:00:00`)
    await timePasses(await create('周露的', zhou), `${days[0]} 09:30:00`)
    await timePasses(await create('今天的'))
    // The order comes from the sorting in `sendDue`: zhou's name sorts before sun's, and sun's
    // notice of missed reminders before the one for today.
    const [ofZhou, ofSun, ofToday, ...others] = await sendDue()
    expect(others).toEqual([])
    expect(ofToday).toBe('孙芒种: 提醒：今天的')
    expect(ofZhou).toBe(`周白露: 您错过了1条提醒：${dateWithWeekday(days[0]!)} 09:30 周露的`)
    // The notice counts all six but begins with the most recent, two days ago, and shortens its
    // long text with an ellipsis.
    expect(ofSun).toMatch(new RegExp(`您错过了6条提醒：${dateWithWeekday(days[5]!)} 15:00 ${days[5]}的长+…；`))
    expect(ofSun!.length).toBeLessThan(300)
  })
})

test('no agent can be put below itself, or deleted while others are below it', async () => {
  const add = async (agentName: string, pAgentId = '') =>
    (await zhao('/crm/agent/create', { teamId, agentName, pAgentId })).obj.agentId as string
  const [upper, other] = [await add('甲'), await add('乙')]
  const lower = await add('丙', upper)
  const below = (agentId: string, pAgentId: string) =>
    zhao('/crm/agent/update', { agentId, agentName: '改', pAgentId }).then(({ msg }) => msg)
  expect(await below(upper, upper)).toContain('自己')
  expect(await below(upper, lower)).toContain('自己')
  // Each move is allowed by itself, but together they would close a ring: 甲 below 乙, 乙 below 丙,
  // and 丙 already below 甲. Sent at once, exactly one may succeed, so the check must not rely on a
  // state the other request is changing.
  const crossing = await Promise.all([below(upper, other), below(other, lower)])
  expect(crossing.filter((msg) => msg === '保存成功')).toHaveLength(1)
  // Whichever move succeeded, 丙 is still below 甲, so deleting 甲 must fail.
  expect((await zhao('/crm/agent/delete', { agentId: upper })).msg).toContain('下级')
})

test('a customer’s entry in a marketing activity can be changed by supervisors, but not by uninvolved members', async () => {
  const activity = { teamId, actName: '品鉴会', startDate: today(), endDate: today() }
  expect((await sun('/crm/marketAct/create', { ...activity, endDate: '2020-01-01' })).msg).toContain('不能早于')
  const { actId } = (await sun('/crm/marketAct/create', activity)).obj
  const cusId = await createCustomer(sun)
  const entry = { teamId, actId, cusId }
  expect((await zhou('/crm/marketActCus/create', entry)).state).toBe('noPermit')
  expect((await sun('/crm/marketActCus/create', entry)).msg).toBe('加入成功')
  expect((await sun('/crm/marketActCus/create', entry)).msg).toContain('已加入')
  // The keyword matches the names given by `createCustomer`. The list may also hold customers
  // outside the activity, so `ifActCus` picks out those that have joined.
  const { list } = (await sun('/crm/marketActCus/getCusList', { teamId, actId, keyword: '第' })).obj
  expect(list.filter((row: any) => row.ifActCus === 'Y')).toMatchObject([{ cusId }])
  expect((await zhou('/crm/marketActCus/delete', entry)).state).toBe('noPermit')
  expect((await zhao('/crm/marketActCus/update', { ...entry, remark: '常客' })).msg).toBe('保存成功')
  // Zhou may read the entries of the activity, including the changed remark, although he can
  // neither add nor delete this one.
  expect((await zhou('/crm/marketActCus/getList', { actId })).obj.list).toMatchObject([{ cusId, remark: '常客' }])
})

test('customers near a position are found, the nearest first', async () => {
  // Longitude comes first, then latitude.
  const near = async (gpsJd: number, gpsWd: number) =>
    (await lin('/crm/act/getCusList', { teamId, gpsJd, gpsWd })).obj.map((customer: any) => customer.cusName)
  expect(await near(120.1485, 30.2595)).toEqual(['云栖咖啡'])
  // From this point both customers are within reach, which makes the order visible; from the one
  // before, just one is.
  expect(await near(120.1438, 30.2625)).toEqual(['湖畔书房', '云栖咖啡'])
  expect(await near(121, 31)).toEqual([])
  // The ordinary customer list takes the same position as a filter, with the radius given by the
  // caller.
  const around = { gpsJd: 120.1485, gpsWd: 30.2595, metres: 500 }
  const { list } = (await lin('/crm/cus/getList', { teamId, around })).obj
  expect(list.map((customer: any) => customer.cusName)).toEqual(['云栖咖啡'])

  // Phones send coordinates with more decimals than the database stores: the server must round, not refuse them.
  const shop = { teamId, cusNo: 'S900', cusName: '路口小店', gpsJd: '121.00000049', gpsWd: 31.00000049 }
  // One coordinate is sent as text and the other as a number, and both must be accepted. The
  // position searched without result above now finds the shop.
  expect((await lin('/crm/cus/create', shop)).msg).toBe('保存成功')
  expect(await near(121, 31)).toEqual(['路口小店'])
})
