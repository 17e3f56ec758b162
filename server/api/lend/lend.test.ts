/*
 * Checks the lending endpoints by calling them as members of a sample team, with `lin` and `zhao`
 * acting as supervisors and `sun` and `zhou` as ordinary members. The team is opened once, while
 * each test gets its own drills and sandpaper. Most tests create a request with `ask`, move it on
 * with `step`, and compare the stock or the request before and after. Where the day matters, they
 * change dates in the database directly, because the endpoints stamp the current day.
 */
import { eq } from 'drizzle-orm'
import { beforeEach, expect, test } from 'vitest'
import { addDays, today } from '../../../rules/dates'
import { sentMessages } from '../../external/standIns'
import { lend, lendReturn } from '../../tables/lend'
import { openSampleTeam, type Caller } from '../../testing/server'

const { testServer, lin, zhao, sun, zhou, teamId } = await openSampleTeam('lend')
/** Ids of 5 drills and 100 sheets of sandpaper. The sandpaper can't be borrowed, only taken for good. */
let drill: string, paper: string

beforeEach(async () => {
  const add = async (prodName: string, prodType: string, initQty: number) =>
    (await lin('/lend/prod/create', { teamId, prodName, prodType, initQty, unit: '件' })).obj.prodId as string
  ;[drill, paper] = [await add('电钻', 'ALL', 5), await add('砂纸', 'DRAW', 100)]
})

/**
 * `more` is spread last, so it can replace `ifNeedReturn` as well as add fields such as dates or
 * `lendUserId`.
 */
const ask = (caller: Caller, itemList: object[], more = {}) =>
  caller('/lend/lend/create', { teamId, ifNeedReturn: 'Y', itemList, ...more })
/**
 * `asOf` comes beside `obj` in the reply. It is merged in here so that `step` sends it back
 * together with the record.
 */
async function read(lendId: string) {
  const { obj, asOf } = await lin('/lend/lend/getInfo', { lendId })
  return { ...obj, asOf }
}

/**
 * Calls an endpoint as the app does: reads the lending request and sends all of it back, with `qty` merged into each
 * line and `more` into the request itself.
 */
async function step(caller: Caller, path: string, lendId: string, qty?: object, more = {}) {
  // Reads the request anew for each step, so steps taken one after another don't work with an
  // outdated copy. The test of simultaneous steps therefore can't use this helper for its two
  // calls.
  const record = await read(lendId)
  const itemList = record.itemList.map((line: object) => ({ ...line, ...qty }))
  return caller(`/lend/lend/${path}`, { ...record, itemList, ...more })
}
const stockOf = async (prodId: string) => {
  // Asks for 1000 rows so that the goods aren't cut off by the default page size.
  const { list } = (await lin('/lend/prod/getStockList', { teamId, rows: 1000 })).obj
  const { stockQty, noReturnQty } = list.find((row: { prodId: string }) => row.prodId === prodId)
  return [stockQty, noReturnQty]
}

test('goods leave the stock when they are handed out, and what comes back is counted once', async () => {
  const { lendId } = (
    await ask(sun, [{ prodId: drill, lendQty: 4 }], { startDate: '2026-01-01', endDate: '2026-01-02' })
  ).obj
  // The approver grants 3 of the 4 drills. Approval moves nothing, so all 5 are still in stock
  // until `take`.
  await step(zhao, 'approve', lendId, { lendQty: 3 })
  expect(await stockOf(drill)).toEqual(['5', '0'])
  await step(zhao, 'take', lendId)
  // 5 − 3 = 2 drills are left, and 3 are still to come back.
  expect(await stockOf(drill)).toEqual(['2', '3'])
  expect((await read(lendId)).itemList).toMatchObject([{ lendQty: '3', stockQty: '2' }])
  expect((await step(zhao, 'update', lendId, { lendQty: 1 })).msg).toContain('现在是“待归还”')

  // `returnQty` is a running total, so 4 exceeds the 3 drills lent.
  expect((await step(zhao, 'still', lendId, { returnQty: 4 })).msg).toBe('“电钻”只借出了3件')
  expect((await step(zhao, 'still', lendId, { returnQty: 0 })).msg).toBe('请填写归还的数量')
  await step(zhao, 'still', lendId, { returnQty: 1 }, { ifForceFinish: undefined, returnRemark: '两把还在工地' })
  expect(await stockOf(drill)).toEqual(['3', '2'])
  // 1 drill is back already, so a total of 0 would undo an earlier return.
  expect((await step(zhao, 'still', lendId, { returnQty: 0 })).msg).toContain('此前已归还1件')
  const overdue = (await lin('/lend/lend/getOverdueItemList', { teamId, rows: 1000 })).obj.list
  expect(overdue.filter((row: object) => 'lendId' in row && row.lendId === lendId)).toMatchObject([
    { prodName: '电钻', lendQty: '3', returnQty: '1' },
  ])
  expect((await lin('/lend/prod/delete', { prodId: drill })).msg).toBe('已有借用领用记录，不能删除')

  // The total rises from 1 to 2, so one more drill comes back. The next call repeats the total of
  // 2 and closes the request although the third drill is missing.
  await step(zhao, 'still', lendId, { returnQty: 2 }, { returnRemark: '又还一把' })
  await step(zhao, 'still', lendId, { returnQty: 2 }, { ifForceFinish: 'Y', returnRemark: '丢了一把' })
  // The request itself holds the note of the last return. The notes of the two returns before it
  // have moved to `formerReturns`, oldest first.
  expect(await read(lendId)).toMatchObject({
    ...{ lendStatus: '已归还', ifForceFinish: 'Y', returnRemark: '丢了一把' },
    formerReturns: [{ returnDate: expect.any(String), returnRemark: '两把还在工地' }, { returnRemark: '又还一把' }],
  })
  // 5 − 3 + 2 = 4. The lost drill stays out of the stock, but nobody has to return it any more.
  expect(await stockOf(drill)).toEqual(['4', '0'])
  expect((await step(zhao, 'delete', lendId)).state).toBe('noPermit')
  // Deleting the request removes the lending and its returns together, so the stock is back at 5
  // and not at 5 + 2.
  await step(lin, 'delete', lendId)
  expect(await stockOf(drill)).toEqual(['5', '0'])
})

test('the home page counts requests by their next step, and lists show goods that are lent out', async () => {
  // A team of its own keeps the requests of other tests out of the counts and document numbers.
  const shop = (await lin('/lend/team/create', { teamName: '小工坊' })).obj.teamId
  const add = async (prodName: string) =>
    (await lin('/lend/prod/create', { teamId: shop, prodName, prodType: 'ALL', initQty: 20 })).obj.prodId as string
  const [saw, glue] = [await add('电锯'), await add('胶水')]
  const day = (offset: number) => addDays(today(), offset)
  /** Creates a lending request, takes it through these steps, and returns its number and status. */
  const request = async (
    ifNeedReturn: 'Y' | 'N',
    prodId: string,
    lendQty: number,
    endDate: string,
    steps: string[],
  ) => {
    const dates = { startDate: day(-9), endDate }
    const sent = { teamId: shop, ifNeedReturn, ...dates, itemList: [{ prodId, lendQty }] }
    const { lendId } = (await lin('/lend/lend/create', sent)).obj
    // The same lines go to each step, but only `still` reads `returnQty`. Checking each reply here
    // shows a failed step at once instead of a wrong status later.
    for (const path of steps) expect((await step(lin, path, lendId, { returnQty: lendQty })).state).toBe('success')
    const { lendNo, lendStatus } = await read(lendId)
    // Cuts the current date out of the number, so that the expected values don't depend on the
    // day: "JY", the date and "001" become "JY 001".
    return `${lendNo.replace(today().replaceAll('-', ''), ' ')} ${lendStatus}`
  }
  const out = ['approve', 'take']
  // The requests are awaited one by one, so their numbers follow the order of this list. Borrowing
  // and taking for good are numbered separately, which is why the third request is "LY 001".
  expect([
    await request('Y', saw, 1, day(3), []),
    await request('Y', saw, 2, day(3), ['approve']),
    await request('N', glue, 1, '', ['approve']),
    await request('Y', saw, 3, day(-1), out),
    await request('Y', saw, 4, day(0), out),
    await request('Y', saw, 5, '', out),
    await request('Y', saw, 6, day(-2), [...out, 'still']),
    await request('N', glue, 7, '', out),
  ]).toEqual([
    'JY 001 待审批',
    'JY 002 待出库',
    'LY 001 待出库',
    'JY 003 待归还',
    'JY 004 待归还',
    'JY 005 待归还',
    'JY 006 已归还',
    'LY 002 已出库',
  ])

  const ask = async (path: string) => (await lin(path, { teamId: shop })).obj
  // One request waits for approval. Two wait to be handed out, one of them for goods to keep.
  // Three wait for return: the closed one and the glue that was handed out don't count.
  expect(await ask('/lend/lend/getStatusReportForTeam')).toEqual({ noApproveQty: 1, noLendOutQty: 2, noReturnQty: 3 })
  // In stock are 20 − 3 − 4 − 5 saws and 20 − 7 pieces of glue.
  expect((await ask('/lend/prod/getStockList')).list).toMatchObject([
    { prodName: '胶水', stockQty: '13', noReturnQty: '0' },
    { prodName: '电锯', stockQty: '8', noReturnQty: '12' },
  ])
  const quantities = ({ list }: { list: { lendQty: string }[] }) => list.map(({ lendQty }) => lendQty)
  // The 6 saws are back and the glue needn't return, which leaves the open requests for 3, 4 and 5
  // saws.
  expect(quantities(await ask('/lend/lend/getNoReturnItemList'))).toEqual(['3', '4', '5'])
  // Goods due today aren't overdue yet.
  expect(quantities(await ask('/lend/lend/getOverdueItemList'))).toEqual(['3'])
})

test.each([
  { way: 'approved and refused', before: [], steps: ['approve', 'reject'] },
  { way: 'handed out', before: ['approve'], steps: ['take', 'take'] },
  { way: 'taken back', before: ['approve', 'take'], steps: ['still', 'still'] },
  { way: 'edited and approved', before: [], steps: ['update', 'approve'] },
  { way: 'deleted and approved', before: [], steps: ['delete', 'approve'] },
])('if two people act at once, one is refused and learns why: $way', async ({ before, steps }) => {
  const { lendId } = (await ask(sun, [{ prodId: drill, lendQty: 2 }])).obj
  // Brings the request to the status from which both steps could be taken.
  for (const path of before) await step(zhao, path, lendId)
  // Both callers get this one copy, read before either of them acts, as if both had the same page
  // open.
  const record = await read(lendId)
  // Carries both quantities, so the same lines suit approving, editing and taking back.
  const itemList = [{ prodId: drill, lendQty: 2, returnQty: 1 }]
  const replies = await Promise.all(
    steps.map((path, index) => (index ? zhao : lin)(`/lend/lend/${path}`, { ...record, itemList })),
  )
  // Either caller may win, so the states are sorted before they are compared.
  expect(replies.map(({ state }) => state).sort()).toEqual(['error', 'success'])
  expect(replies.find(({ state }) => state === 'error')!.msg).toMatch(/已被更新，现在是“..+”|刚刚被修改过|已被删除/)
})

test('changing a refused request submits it again, and borrowers can’t change an approved one', async () => {
  const { lendId } = (await ask(sun, [{ prodId: drill, lendQty: 2 }])).obj
  await step(zhao, 'reject', lendId, {}, { approveRemark: '太多' })
  expect(await read(lendId)).toMatchObject({ lendStatus: '已拒绝', approveRemark: '太多' })
  expect((await step(sun, 'approve', lendId)).state).toBe('noPermit')
  // The borrower may edit the request again because it was refused. The edit puts it back to
  // waiting and clears the date of the refusal.
  await step(sun, 'update', lendId, { lendQty: 1 })
  expect(await read(lendId)).toMatchObject({ lendStatus: '待审批', approveDate: null, itemList: [{ lendQty: '1' }] })
  await step(zhao, 'approve', lendId)
  // Each notice ends with the link to its request, which picks out the messages about this one.
  const told = sentMessages.filter(({ text }) => text.endsWith(`\n/lend/lend/info?lendId=${lendId}&teamId=${teamId}`))
  // The newest message comes first in `sentMessages`, so the list is reversed into the order of
  // events. `filter` has made a copy, so the shared list keeps its order. Receivers are sorted
  // because their order doesn't matter.
  expect(told.reverse().map(({ to, text }) => [to.split('、').sort().join(), text.split('\n')[0]])).toEqual([
    ['林小满,赵立春', '孙芒种的借用申请等待您审批：电钻2件'],
    ['孙芒种', '您的借用申请已拒绝：电钻2件，理由：太多'],
    ['林小满,赵立春', '孙芒种的借用申请等待您审批：电钻1件'],
    ['孙芒种', '您的借用申请已通过：电钻1件'],
  ])
  expect((await sun('/lend/lend/delete', { lendId })).state).toBe('noPermit')
  expect([(await step(sun, 'update', lendId)).state, (await step(sun, 'delete', lendId)).state]).toEqual([
    'noPermit',
    'noPermit',
  ])
  // The same deletion that the borrower was refused is open to a supervisor, even after approval.
  expect((await zhao('/lend/lend/delete', { lendId })).state).toBe('success')
})

// Without a space, "N95" and "2件" would run together as "N952件". The cases cover plain and
// full-width digits and an accented letter written as one character or as two. After a bracket, no
// space is needed.
test.each([
  ['防尘口罩N95', '防尘口罩N95 2件'],
  ['防尘口罩Ｎ９５', '防尘口罩Ｎ９５ 2件'],
  ['防尘口罩(N95)', '防尘口罩(N95)2件'],
  ['保温杯Café', '保温杯Café 2件'],
  ['保温杯Cafe\u0301', '保温杯Cafe\u0301 2件'],
])('a notice keeps the name %s apart from the quantity', async (prodName, told) => {
  const { prodId } = (await lin('/lend/prod/create', { teamId, prodName, prodType: 'ALL', initQty: 5, unit: '件' })).obj
  await ask(sun, [{ prodId, lendQty: 2 }])
  expect(sentMessages[0]!.text.split('\n')[0]).toBe(`孙芒种的借用申请等待您审批：${told}`)
})

test('a request can still be changed if some of its goods were approved with quantity 0', async () => {
  const lines = [drill, paper].map((prodId) => ({ prodId, lendQty: 2 }))
  const { lendId } = (await ask(sun, lines, { ifNeedReturn: 'N' })).obj
  // The approver grants the drills and sets the sandpaper to 0.
  const itemList = [lines[0]!, { ...lines[1]!, lendQty: 0 }]
  await zhao('/lend/lend/approve', { lendId, itemList })
  const change = (itemList: object[]) => zhao('/lend/lend/update', { lendId, itemList })
  // The sandpaper was approved with 0 and may stay so, as long as another line has a quantity.
  expect((await change(itemList)).state).toBe('success')
  // The drills weren't approved with 0, so an edit can't set them to 0.
  expect((await change([{ ...lines[0]!, lendQty: 0 }, lines[1]!])).msg).toBe('“电钻”的数量必须大于0')
  // Here the allowed 0 is the only line, and a request for nothing at all is refused.
  expect((await change([itemList[1]!])).msg).toBe('“砂纸”的数量必须大于0')
})

test('the team decides whether more goods may be requested than are in stock', async () => {
  const five = [{ prodId: drill, lendQty: 5 }]
  expect((await ask(sun, [{ prodId: drill, lendQty: 6 }])).msg).toBe('“电钻”库存数量不足，现有5件')
  // Asking reserves nothing: both requests for all 5 drills are accepted and approved. Only
  // handing out decides, and after the first 5 nothing is left for the second.
  const [first, second] = [(await ask(sun, five)).obj.lendId, (await ask(zhou, five)).obj.lendId]
  for (const lendId of [first, second]) await step(zhao, 'approve', lendId)
  const taken = await Promise.all([first, second].map((lendId) => step(zhao, 'take', lendId)))
  expect(taken.map(({ state }) => state).sort()).toEqual(['error', 'success'])

  await lin('/lend/team/updateIfEnableNegativeStockApply', { teamId, ifEnableNegativeStockApply: 'Y' })
  // No drills are left by now, so this request for 5 passes only because of the setting.
  expect((await ask(sun, five)).state).toBe('success')
  const { prodId } = (await lin('/lend/prod/create', { teamId, prodName: '梯子', prodType: 'ALL' })).obj
  const { lendId } = (await ask(sun, [{ prodId, lendQty: 1 }])).obj
  // The ladder was created without a quantity and must show a stock of 0, not an empty value.
  expect((await read(lendId)).itemList, 'goods that were never in stock').toMatchObject([{ stockQty: '0' }])
  // The setting belongs to the team that the other tests share, so it is switched off again.
  await lin('/lend/team/updateIfEnableNegativeStockApply', { teamId, ifEnableNegativeStockApply: 'N' })
})

test('goods that arrive on a later day can’t be handed out today', async () => {
  const arrival = { teamId, inDate: addDays(today(), 9), itemList: [{ prodId: drill, qty: 10, price: 1 }] }
  expect((await lin('/lend/stockin/create', arrival)).state).toBe('success')
  // Asking for 6 is accepted, because the 10 drills that arrive in 9 days count here: 5 + 10 = 15.
  const { lendId } = (await ask(sun, [{ prodId: drill, lendQty: 6 }])).obj
  await step(zhao, 'approve', lendId)
  // Handing out counts only what is there today, which is 5.
  expect((await step(zhao, 'take', lendId)).msg).toContain('“电钻”')
  // A supervisor may lower the quantity after approval, and the request stays approved, so it can
  // be handed out without another approval.
  await step(zhao, 'update', lendId, { lendQty: 5 })
  expect((await step(zhao, 'take', lendId)).state).toBe('success')
})

test('goods that come back in parts count from the days on which they came back', async () => {
  const day = (offset: number) => addDays(today(), offset)
  /** Lends drills as if it were another day. */
  const take = async (lendQty: number, lendDate: string) => {
    const { lendId } = (await ask(sun, [{ prodId: drill, lendQty }])).obj
    for (const path of ['approve', 'take']) await step(zhao, path, lendId)
    // `take` stamps the present, so the date is moved back afterwards.
    await testServer.db.update(lend).set({ lendDate }).where(eq(lend.lendId, lendId))
    return lendId as string
  }
  /** Takes drills back as if it were another day. */
  const takeBack = async (lendId: string, returnQty: number, returnDay: string) => {
    await step(zhao, 'still', lendId, { returnQty })
    // Finds the return just written by its day. Earlier returns of this request have already been
    // moved to other days.
    await testServer.db.update(lendReturn).set({ returnDay }).where(eq(lendReturn.returnDay, today()))
  }
  const { obj: arrival } = await lin('/lend/stockin/create', {
    ...{ teamId, inDate: day(-9) },
    itemList: [{ prodId: drill, qty: 3 }],
  })
  const lendId = await take(6, day(-8))
  // The totals are 3, then 4 and at last 6, so 3, 1 and 2 drills come back. The last 2 arrive
  // today and can't help on the earlier days.
  await takeBack(lendId, 3, day(-6))
  await takeBack(lendId, 4, day(-4))
  await take(5, day(-3))
  await step(zhao, 'still', lendId, { returnQty: 6 })

  const correct = async (qty: number) =>
    (await lin('/lend/stockin/update', { ...arrival, inDate: day(-9), itemList: [{ prodId: drill, qty }] })).msg
  // On that day, there were 5 + 3 − 6 + 4 − 5 drills.
  expect(await correct(1)).toBe(`“电钻”在${day(-3)}库存不足，当天只有1件`)
  // With 1 drill delivered, 5 + 1 − 6 + 4 − 5 = −1 on that day, so the correction is refused. With
  // 2, the result is exactly 0, which is enough. Today's stock alone wouldn't show this, since it
  // includes the 2 drills returned last.
  expect(await correct(2)).toBe('保存成功')
})

test('invalid requests are refused', async () => {
  const line = { prodId: drill, lendQty: 1 }
  // Each row breaks one rule and names the message expected for it. An empty quantity counts as 0.
  for (const [itemList, more, message] of [
    [[], {}, '请选择物品'],
    [[{ ...line, lendQty: 0 }], {}, '“电钻”的数量必须大于0'],
    [[{ ...line, lendQty: '' }], {}, '“电钻”的数量必须大于0'],
    [[line, line], {}, '同一物品不能重复添加，请合并成一行'],
    [[{ prodId: paper, lendQty: 1 }], {}, '“砂纸”仅限领用'],
    [[line], { startDate: '2026-02-02', endDate: '2026-02-01' }, '借用结束日期不能早于开始日期'],
  ] as const) {
    expect((await ask(sun, [...itemList], more)).msg).toBe(message)
  }
})

test('the list for borrowing has no consumables, and the list for taking nothing that must be returned', async () => {
  await lin('/lend/prod/create', { teamId, prodName: '样机', prodType: 'LEND' })
  const offered = async (prodType: string) => {
    const { list } = (await sun('/lend/prod/getList', { teamId, prodType, rows: 3 })).obj
    return list.map(({ prodName }: { prodName: string }) => prodName)
  }
  // The newest goods come first. The sample can only be lent and the sandpaper only be taken,
  // while the drills allow both and so appear in both lists.
  expect((await offered('FORLEND')).slice(0, 2)).toEqual(['样机', '电钻'])
  expect((await offered('FORDRAW')).slice(0, 2)).toEqual(['砂纸', '电钻'])
})

test('ordinary members see only their own requests, and can’t request for others', async () => {
  // The wish to request for somebody else isn't refused but ignored: the request is filed under
  // the caller.
  const { lendId } = (await ask(sun, [{ prodId: drill, lendQty: 1 }], { lendUserId: zhou.userId })).obj
  expect(await read(lendId)).toMatchObject({ lendUserId: sun.userId })
  expect((await zhou('/lend/lend/getInfo', { lendId })).state).toBe('noPermit')
  const { list } = (await zhou('/lend/lend/getList', { teamId, lendUserId: sun.userId })).obj
  // Filtering by another member gives an empty list, not an error.
  expect(list).toEqual([])
  // A supervisor may request for others, and the member named then owns the request and can open
  // it.
  const forZhou = (await ask(zhao, [{ prodId: drill, lendQty: 1 }], { lendUserId: zhou.userId })).obj
  expect((await zhou('/lend/lend/getInfo', forZhou)).obj.lendUserName).toBe('周白露')
})
