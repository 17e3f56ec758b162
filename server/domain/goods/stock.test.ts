/*
 * Runs the inventory calls for goods, notes, reports, categories and warnings against one test
 * server and compares the replies with figures worked out by hand. Most tests share one team, so
 * goods and notes pile up, and later tests pick out their own by id or keyword. The first test
 * expects a report of exactly three goods and must therefore run before others add any. Tests that
 * allow negative stock forbid it again at once, because later refusals depend on that setting.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { goodsCategory } from '../../tables/goods'
import { lastNumber } from '../../tables/numbering'
import { openTestServer, teamIdOfProduct, type Caller } from '../../testing/server'

const testServer = await openTestServer()
const [lin, zhao, sun] = await Promise.all([
  testServer.signIn('lin'),
  testServer.signIn('zhao'),
  testServer.signIn('sun'),
])
/**
 * This call can stand above the function because function declarations are hoisted, but `lin` must
 * be signed in first.
 */
const teamId = await newTeam('stock')

/** Creates a team without records, so that all its figures come from the test. */
async function newTeam(projectId: string) {
  const created = await lin(`/${projectId}/team/create`, { teamName: '新仓库' })
  return created.obj.teamId as string
}
/**
 * Returns just the id of the new goods. `more` adds fields to the call, and the last parameter
 * puts the goods into another team.
 */
const add = async (prodName: string, more = {}, prefix = '/stock', team = teamId) =>
  (await lin(`${prefix}/prod/create`, { teamId: team, prodName, ...more })).obj.prodId as string
/**
 * `direction` forms both the path and the name of the date field: 'in' sends `inDate` to
 * `/stock/stockin/create`. Returns the whole reply, because many tests look at the message of a
 * refusal.
 */
const note = (caller: Caller, direction: 'in' | 'out', date: string, ...itemList: [string, unknown, unknown?][]) =>
  caller(`/stock/stock${direction}/create`, {
    teamId,
    [`${direction}Date`]: date,
    itemList: itemList.map(([prodId, qty, price = '']) => ({ prodId, qty, price })),
  })
/**
 * Asks for 1000 rows so that goods from earlier tests don't push the wanted ones off the page. The
 * result is text without trailing zeros, such as '1004.5'.
 */
const stockOf = async (prodId: string) =>
  (await lin('/stock/prod/getStockListTemp', { teamId, rows: 1000 })).obj.list.find(
    (row: { prodId: string }) => row.prodId === prodId,
  ).stockQty

test('stock reports have the figures that were computed by hand', async () => {
  const flour = await add('面粉', { unit: '袋', initQty: '10', inPrice: '20' })
  const sugar = await add('糖', { unit: '千克' })
  await add('盐')
  // Sugar costs 0.075 × 3 = 0.225, which the report must show as 0.23.
  const { obj: first } = await note(lin, 'in', '2026-03-02', [flour, '20', '23'], [sugar, '0.075', 3])
  // The selling price of 30 must not affect the value that leaves: 6 bags at their average cost of
  // 22 make 132.00.
  await note(lin, 'out', '2026-03-03', [flour, '6', '30'])
  // This note is dated after the end of the report, so it must change neither the March figures
  // nor the average of 22. Its quantity has a thousands separator and counts as 1000.5.
  await note(lin, 'in', '2026-04-01', [flour, '1,000.50', '22'])

  const { list, ...totals } = (
    await lin('/stock/report/getStockReport', { teamId, startDate: '2026-03-01', endDate: '2026-03-31' })
  ).obj
  // 10 × 20 + 20 × 23 = 660 for 30 bags: 22 each, and 24 are left.
  expect(list).toMatchObject([
    { prodName: '盐', openQty: '0', inQty: '0', outQty: '0', closeQty: '0', closeAmt: '0.00' },
    {
      prodName: '糖',
      openQty: '0',
      inQty: '0.075',
      inAmt: '0.23',
      outAmt: '0.00',
      closeQty: '0.075',
      closeAmt: '0.23',
    },
    {
      prodName: '面粉',
      ...{ openQty: '10', openAmt: '200.00', inQty: '20', inAmt: '460.00' },
      ...{ outQty: '6', outAmt: '132.00', closeQty: '24', closeAmt: '528.00' },
    },
  ])
  // Sugar adds its 0.23 to both sums: 460.00 becomes 460.23, and 528.00 becomes 528.23.
  expect(totals).toMatchObject({ openAmt: '200.00', inAmt: '460.23', outAmt: '132.00', closeAmt: '528.23' })
  const moves = { teamId, prodId: flour, startDate: '2026-03-01', endDate: '2026-03-03' }
  // The newest move comes first. The opening stock is no move of this period, so the list has just
  // two entries.
  expect((await lin('/stock/report/getStockRecList', moves)).obj).toMatchObject({
    ...{ inQty: '20', inAmt: '460.00', outQty: '6', outAmt: '132.00' },
    list: [{ recType: 'out', recDate: '2026-03-03', qty: '6' }, { recType: 'in' }],
  })
  // Without dates, the list goes back to the opening stock. That has an entry of its own but
  // doesn't count as incoming: 20 + 1000.5 = 1030.5, not 1040.5.
  expect((await lin('/stock/report/getStockRecListByProd', { prodId: flour })).obj).toMatchObject({
    inQty: '1030.5',
    outQty: '6',
    list: [{ recType: 'in', qty: '1000.5' }, { recType: 'out' }, { recType: 'in' }, { recType: 'init', qty: '10' }],
  })

  // The stock changes when a stock-in note is corrected, and again when it is deleted.
  const { inId } = first
  // The new lines replace the old ones. Flour loses the 20 bags of this note, which leaves 10 +
  // 1000.5 − 6 = 1004.5, and sugar goes from 0.075 to 2.
  await lin('/stock/stockin/update', { inId, inDate: '2026-03-02', itemList: [{ prodId: sugar, qty: 2, price: 1 }] })
  expect([await stockOf(flour), await stockOf(sugar)]).toEqual(['1004.5', '2'])
  // Flour is no longer on the note, so the deletion takes back just the sugar.
  await lin('/stock/stockin/delete', { inId })
  expect([await stockOf(flour), await stockOf(sugar)]).toEqual(['1004.5', '0'])
})

test('goods have the same value in every list, also after the price of their opening stock was corrected', async () => {
  const wire = await add('铁丝', { initQty: 3 })
  const update = (more: object) => lin('/stock/prod/update', { prodId: wire, prodName: '铁丝', ...more })
  await update({ initQty: 3, inPrice: 200 })
  await update({ initQty: 3, inPrice: 2 })
  // The purchase price rises, but the opening stock keeps its value.
  await update({ initQty: 3, inPrice: 5, initPrice: 2 })
  // Without `initPrice`, the opening stock must stay at 3 × 2 = 6. If it followed the new purchase
  // price, it would be worth 18.
  await update({ initQty: 3, inPrice: 6 })
  await note(lin, 'in', '', [wire, 3, '1.3367'])
  await note(lin, 'out', '', [wire, 3])
  // All lists must round 5.005 to 5.01: six pieces cost 6 + 4.01 = 10.01, and three of them are left.
  const wanted = { teamId, keyword: '铁丝' }
  // The average is 10.01 / 6 = 1.66833…, shown with four decimals. The value can't be computed
  // from the price as shown: 3 × 1.6683 = 5.0049 would become 5.00.
  expect((await lin('/stock/prod/getStockListTemp', wanted)).obj).toMatchObject({
    amt: '5.01',
    list: [{ stockAmt: '5.01', stockPrice: '1.6683' }],
  })
  expect((await lin('/stock/report/getStockReport', wanted)).obj.closeAmt).toBe('5.01')
})

test('if two people correct the same note, the second is told that it has changed', async () => {
  const paint = await add('油漆')
  const { obj } = await note(lin, 'in', '', [paint, 5])
  const { asOf } = await lin('/stock/stockin/getInfo', obj)
  // Both corrections send the `asOf` that was read before the first one, so it is out of date when
  // the second arrives.
  const correct = (qty: number) => lin('/stock/stockin/update', { ...obj, asOf, itemList: [{ prodId: paint, qty }] })
  expect((await correct(6)).state).toBe('success')
  expect((await correct(7)).msg).toContain('刚刚被修改过')
  // The refused correction must leave no trace: the stock is 6, not 7.
  expect(await stockOf(paint)).toBe('6')
})

test('disabled goods can’t be added to a note, but stay on notes that have them', async () => {
  const glue = await add('胶水')
  const { obj } = await note(lin, 'in', '', [glue, 5])
  // The goods are disabled after the note was created, as happens when a form has been open for a
  // while.
  await lin('/stock/prod/updateIfValue', { teamId, prodIds: glue, ifValue: 'N' })
  expect((await note(lin, 'in', '', [glue, 1])).msg).toBe('“胶水”已禁用，请先从单据中删除')
  // The quantity of disabled goods can still be changed on a note that already has them.
  expect((await lin('/stock/stockin/update', { ...obj, itemList: [{ prodId: glue, qty: 4 }] })).state).toBe('success')
  expect(await stockOf(glue)).toBe('4')
})

test('stock can’t fall below zero unless the team allows it, even if several people take goods at once', async () => {
  const butter = await add('黄油', { initQty: 5, unit: '块' })
  // Five pieces are enough for one of the three notes. `lockGoods` makes the calls wait for each
  // other, so each check sees what the call before it has taken.
  const taken = await Promise.all([3, 3, 3].map((qty) => note(lin, 'out', '', [butter, qty])))
  // Which call wins is left open, so the states are sorted before they are compared.
  expect(taken.map(({ state }) => state).sort()).toEqual(['error', 'error', 'success'])
  // The message gives the stock without the refused note: the check finds 2 − 3 = −1, and
  // subtracting the change of −3 gives 2.
  expect(taken.find(({ state }) => state === 'error')!.msg).toBe('“黄油”库存不足，现有2块')
  // Lowering the opening stock counts as a change too: 1 − 3 would be −2.
  expect((await lin('/stock/prod/update', { prodId: butter, prodName: '黄油', initQty: 1 })).state).toBe('error')
  await lin('/stock/team/setEnableNegativeStock', { teamId })
  // The stock falls from 2 to −1, and the setting is withdrawn while it is below zero.
  expect((await note(lin, 'out', '', [butter, 3])).state).toBe('success')
  await lin('/stock/team/setUnEnableNegativeStock', { teamId })
  // Stock below zero may still rise.
  expect((await note(lin, 'in', '', [butter, 0.5])).state).toBe('success')
  expect(await stockOf(butter)).toBe('-0.5')
})

test('if two people record the same stock count, the second is asked before it is saved', async () => {
  const yeast = await add('酵母', { initQty: 10, unit: '袋' })
  const noteLoss = (formId: string, bookQty?: string) =>
    lin('/stock/stockout/create', { teamId, formId, itemList: [{ prodId: yeast, qty: 3, bookQty }] })
  // Two different form ids stand for two people, not for one form that was sent twice.
  const forms = ['1-2-3-4/0', '5-6-7-8/0']
  const replies = await Promise.all(forms.map((formId) => noteLoss(formId, '10')))
  // Either call may be the first to be saved, so the one that got the question is looked up by its
  // reply.
  const index = replies.findIndex(({ obj }) => obj.stockNow)
  expect(replies[index]).toMatchObject({ obj: { stockNow: { [yeast]: '7' } } })
  expect(replies[index]!.msg).toContain('“酵母”由10袋变为7袋')
  expect(await stockOf(yeast)).toBe('7')

  // The same form is sent again with the stock that the question named. Having been asked must not
  // use up the form id.
  expect((await noteLoss(forms[index]!, '7')).obj.outId).toBeTruthy()
  // A note that doesn't come from a stock count is saved without a question.
  expect((await noteLoss('9-9-9-9/0')).obj.outId).toBeTruthy()
  // Three losses were saved, 10 − 3 − 3 − 3 = 1, so the question itself took nothing.
  expect(await stockOf(yeast)).toBe('1')
})

test('goods can leave only if there were enough on that day and since; incoming goods can be recorded late', async () => {
  const salt = await add('盐', { unit: '袋' })
  await note(lin, 'in', '2026-03-05', [salt, '10'])
  // Leaves 0.0045 bags on March 7, the lowest point until 5 more arrive on March 9.
  await note(lin, 'out', '2026-03-07', [salt, '9.9955'])
  await note(lin, 'in', '2026-03-09', [salt, '5'])
  const out = async (date: string, qty: string) => (await note(lin, 'out', date, [salt, qty])).msg
  // The message names a day if the goods have later moves. If the shortage is on their last day,
  // it speaks of the present stock, as two lines below.
  expect(await out('2026-03-04', '1')).toBe('“盐”在2026-03-04库存不足，当天只有0袋')
  // March 5 itself has enough, 10 − 1 = 9, but March 7 would end at −0.9955.
  expect(await out('2026-03-05', '1')).toBe('“盐”在2026-03-07库存不足，当天只有0.0045袋')
  expect(await out('2026-03-09', '6')).toBe('“盐”库存不足，现有5.0045袋')
  // This takes exactly what March 7 can spare. A stock of zero is allowed.
  expect(await out('2026-03-05', '0.0045')).toBe('保存成功')

  // The late bag raises each day from March 2 on, so March 7 has 1 again and the next note can
  // take it on March 8.
  expect((await note(lin, 'in', '2026-03-02', [salt, '1'])).state).toBe('success')
  const { obj: taken } = await note(lin, 'out', '2026-03-08', [salt, '1'])
  const correct = (outDate: string, qty: string) =>
    lin('/stock/stockout/update', { ...taken, outDate, itemList: [{ prodId: salt, qty }] })
  // On March 1 nothing had arrived yet.
  expect((await correct('2026-03-01', '1')).msg).toContain('在2026-03-01库存不足')
  await lin('/stock/team/setEnableNegativeStock', { teamId })
  // March 8 falls to −2. With the 5 bags of March 9 and the next note, the stock is 3 and then −2
  // again.
  await note(lin, 'out', '2026-03-08', [salt, '2'])
  await note(lin, 'out', '2026-03-10', [salt, '5'])
  await lin('/stock/team/setUnEnableNegativeStock', { teamId })
  // Taking 0.1 more would lower March 8 from −2 to −2.1, so even a small step down is refused.
  expect((await correct('2026-03-08', '1.1')).msg).toBe('“盐”在2026-03-08库存不足，当天只有-2袋')
  // Taking less raises March 8 to −1.5, which is accepted although it is still below zero.
  expect((await correct('2026-03-08', '0.5')).state).toBe('success')

  const { obj: late } = await note(lin, 'in', '2026-03-12', [salt, '5'])
  const earlier = { ...late, inDate: '2026-03-11', itemList: [{ prodId: salt, qty: '1' }] }
  // Without the correction, March 12 has −1.5 + 5 = 3.5. One bag on March 11 instead of five on
  // March 12 makes both days −0.5: March 11 rises and passes, but March 12 loses 4 and is refused.
  expect((await lin('/stock/stockin/update', earlier)).msg).toBe('“盐”库存不足，现有3.5袋')
})

test('incoming goods can’t be removed or dated later if a day in between needs them', async () => {
  const [rice, beans] = [await add('大米', { unit: '袋', initQty: '1' }), await add('豆子')]
  const { obj: came } = await note(lin, 'in', '2026-03-02', [rice, '10'])
  await note(lin, 'out', '2026-03-05', [rice, '8'])
  await note(lin, 'in', '2026-03-09', [rice, '20'])
  const correct = async (inDate: string, qty: string, prodId = rice) =>
    (await lin('/stock/stockin/update', { ...came, inDate, itemList: [{ prodId, qty }] })).msg
  // March 5 has 1 + 10 − 8 = 3 bags. The four attempts below fail on that day, although the 20
  // bags of March 9 would cover them later.
  const refusal = '“大米”在2026-03-05库存不足，当天只有3袋'
  expect((await lin('/stock/stockin/delete', came)).msg).toBe(refusal)
  expect(await correct('2026-03-02', '6')).toBe(refusal)
  expect(await correct('2026-03-06', '10')).toBe(refusal)
  // Goods that vanish from a note lose stock as well, so the check must cover the old lines and
  // not just the new ones.
  expect(await correct('2026-03-02', '10', beans), 'other goods instead').toBe(refusal)
  // Goods that arrive on the day they are needed count for that day: 1 + 7 − 8 = 0.
  expect(await correct('2026-03-05', '7')).toBe('保存成功')
  // March 5 now stands at zero, so the opening bag can't be taken away either.
  expect((await lin('/stock/prod/update', { prodId: rice, prodName: '大米', initQty: '0' })).msg).toBe(
    '“大米”在2026-03-05库存不足，当天只有0袋',
  )
  expect(await stockOf(rice)).toBe('20')
})

test('notes that are created at the same time get numbers without duplicates or gaps', async () => {
  const milk = await add('牛奶')
  await Promise.all(Array.from({ length: 8 }, () => note(lin, 'in', '', [milk, 1])))
  const { list } = (await lin('/stock/stockin/getListWithItem', { teamId, q: '牛奶' })).obj
  // The first ten characters are the prefix and the date, as in 'RK20260501001', and the rest is
  // the counter. It is sorted as a number, since text would put 1000 before 999.
  const numbers = list.map(({ inNo }: { inNo: string }) => Number(inNo.slice(10))).sort((a: number, b: number) => a - b)
  expect(numbers).toEqual(numbers.map((_: number, index: number) => numbers[0] + index))
  // The comparison above would also hold for an empty list.
  expect(numbers).toHaveLength(8)
})

test('notes are numbered by their day and direction, also beyond 999', async () => {
  const corn = await add('玉米', { initQty: 9 })
  const numberOf = async (direction: 'in' | 'out', date: string) => {
    const { obj } = await note(lin, direction, date, [corn, 1])
    return (await lin(`/stock/stock${direction}/getInfo`, obj)).obj[`${direction}No`]
  }
  expect(await numberOf('in', '2026-05-01')).toBe('RK20260501001')
  // Sets the counter directly instead of creating 999 notes. `start` is the number without its
  // counter.
  await testServer.db.update(lastNumber).set({ counter: 999 }).where(eq(lastNumber.start, 'RK20260501'))
  // The calls run one after the other, so the expected order is certain. The counter grows to four
  // digits, while the other direction and the other day each begin at 001.
  expect([
    await numberOf('in', '2026-05-01'),
    await numberOf('in', '2026-05-01'),
    await numberOf('out', '2026-05-01'),
    await numberOf('in', '2026-05-02'),
  ]).toEqual(['RK202605011000', 'RK202605011001', 'CK20260501001', 'RK20260502001'])
})

test('the number of a deleted note isn’t given to another one', async () => {
  const rye = await add('黑麦')
  const create = async (inDate: string) => {
    const { obj } = await note(lin, 'in', inDate, [rye, 1])
    return (await lin('/stock/stockin/getInfo', obj)).obj as { inId: string; inNo: string }
  }
  const [first, second] = [await create('2026-06-01'), await create('2026-06-01')]
  const { inNo: onOtherDay } = await create('2026-06-02')
  // Both notes of June 1 are deleted. A number derived from the notes that remain would start at
  // 001 again, but the next one must be 003.
  for (const { inId } of [first, second]) await lin('/stock/stockin/delete', { inId })
  const { inNo } = await create('2026-06-01')
  expect([second.inNo, onOtherDay, inNo]).toEqual(['RK20260601002', 'RK20260602001', 'RK20260601003'])
})

test('stock warnings list only active goods whose stock is beyond their own limits', async () => {
  // Warnings cover a whole team, so goods from the other tests would get into the lists.
  const warehouse = await newTeam('stock')
  const limits = { lowQty: 5, highQty: 10 }
  // The limits themselves are still fine: 5 and 10 give no warning, but 0, 4 and 11 do.
  for (const initQty of [0, 4, 5, 10, 11]) await add(`${initQty}箱`, { initQty, ...limits }, '/stock', warehouse)
  await add('不限', {}, '/stock', warehouse)
  // With a stock of 1, these goods would be in the low list if they were not disabled.
  const unused = await add('停用', { initQty: 1, ...limits }, '/stock', warehouse)
  await lin('/stock/prod/updateIfValue', { teamId: warehouse, prodIds: unused, ifValue: 'N' })
  const ask = async (path: string, more = {}) =>
    (await lin(`/stock/report/${path}`, { teamId: warehouse, ...more })).obj
  const named = async (warnType: string) =>
    (await ask('getStockWarnList', { warnType })).list.map(({ prodName }: { prodName: string }) => prodName)
  expect([await named('lowWarn'), await named('highWarn')]).toEqual([['4箱', '0箱'], ['11箱']])
  // The lists above are answered before this setting is switched on; the counts are read after it.
  await lin('/stock/team/setEnableStockWarn', { teamId: warehouse })
  expect(await ask('getStockWarnCount')).toEqual({ highWarn: 1, lowWarn: 2 })
})

test('a note with an invalid line is not saved at all', async () => {
  const [eggs, other] = [await add('鸡蛋'), await newTeam('stock')]
  const foreign = await add('别人的', {}, '/stock', other)
  // Each note starts with a valid line of 2 eggs, so the final stock of 0 shows that no part of it
  // was saved.
  for (const qty of ['0', '-1', '1e30', 1e30, 'abc', '', null]) {
    expect((await note(lin, 'in', '', [eggs, 2], [eggs, qty])).state, String(qty)).toBe('error')
  }
  // `lockGoods` finds fewer goods of this team than the note names and refuses it.
  expect((await note(lin, 'in', '', [eggs, 2], [foreign, 1])).msg).toContain('不存在')
  // Quantity and price are each below the limit of 1,000,000,000,000, but their product of 8.1e23
  // is not.
  expect((await note(lin, 'in', '', [eggs, 9e11, 9e11])).msg).toContain('金额太大')
  expect((await lin('/stock/stockin/create', { teamId, itemList: [] })).msg).toBe('请选择商品')
  expect(await stockOf(eggs)).toBe('0')
})

test('a partner can open a note by its link, but sees neither prices nor who changed it', async () => {
  const bread = await add('面包', { initQty: 9 })
  const { obj } = await note(lin, 'out', '', [bread, 2, '7.5'])
  // The update makes Lin the editor, and the check of `editorName` proves that there is a name to
  // hide.
  await lin('/stock/stockout/update', { ...obj, itemList: [{ prodId: bread, qty: 2, price: '7.5' }] })
  const { guid, editorName } = (await lin('/stock/stockout/getInfo', obj)).obj
  expect(editorName).toBe('林小满')
  const stranger = await testServer.signIn('new')
  const sent = await stranger('/stock/stockout/getInfoByGuid', { teamId, guid })
  expect(sent.obj.itemList).toMatchObject([{ prodName: '面包', qty: '2' }])
  // Searches the whole reply, so the price, the amount of 2 × 7.5 = 15.00 and the name can't turn
  // up in some other field.
  expect(JSON.stringify(sent)).not.toMatch(/7\.5|15\.00|林小满/)
  expect((await stranger('/stock/stockout/getInfo', obj)).state).toBe('noMember')
  // The id belongs to a stock-out note and must not open anything as a stock-in note.
  expect((await stranger('/stock/stockin/getInfo', { inId: obj.outId })).state).toBe('error')
})

test('supervisors can create goods, ordinary members can’t', async () => {
  // The sample teams of three products are used, because the rule has to hold under each path.
  const [vip, lend, crm] = await Promise.all(['vip', 'lend', 'crm'].map((projectId) => teamIdOfProduct(lin, projectId)))
  const create = (caller: Caller, prefix: string, team: string) =>
    caller(`${prefix}/prod/create`, { teamId: team, prodName: '投影仪', price: '' }).then(({ state }) => state)
  // Zhao is a supervisor ("主管"), Sun an ordinary member.
  expect([await create(zhao, '/lend', lend), await create(sun, '/lend', lend)]).toEqual(['success', 'noPermit'])
  expect([await create(zhao, '/vip', vip), await create(sun, '/vip', vip)]).toEqual(['success', 'noPermit'])
  expect([await create(zhao, '/crm', crm), await create(sun, '/crm', crm)]).toEqual(['success', 'noPermit'])
})

test('sorting some categories leaves the others where they are; a category that is in use can’t be deleted', async () => {
  const make = async (catName: string, pId = '') => (await lin('/stock/cat/create', { teamId, catName, pId })).obj.catId
  // The categories are created one after the other, which fixes their order before sorting.
  const [dry, cold, tools] = [await make('干货'), await make('冷藏'), await make('工具')]
  const cheese = await make('奶酪', cold)
  // Categories have two levels: `cheese` already lies below `cold` and can't be a parent.
  expect((await lin('/stock/cat/create', { teamId, catName: '第三级', pId: cheese })).state).toBe('error')
  await lin('/stock/cat/updateSort', { teamId, sortList: [{ catId: tools }, { catId: dry }] })
  const names = async (catName = '') =>
    (await lin('/stock/cat/getTreeList', { teamId, catName })).obj.map((each: { catName: string }) => each.catName)
  // The two sorted categories swap the first and third place, and the one that wasn't sent stays
  // in the middle.
  expect(await names()).toEqual(['工具', '冷藏', '干货'])
  // The space in the search text is ignored.
  expect(await names('冷 藏')).toEqual(['冷藏'])

  const filed = await add('马苏里拉', { catId: cheese })
  // Searching by the upper category also finds goods that are filed in the one below it.
  const found = (await lin('/stock/prod/getList', { teamId, catId: cold })).obj.list
  expect(found.map((each: { prodId: string }) => each.prodId)).toEqual([filed])
  // `cold` has a category below it, and `cheese` has goods.
  expect((await lin('/stock/cat/delete', { catId: cold })).state).toBe('error')
  expect((await lin('/stock/cat/delete', { catId: cheese })).state).toBe('error')

  // Together with the four categories from above, this makes exactly 1000, so the next one is too
  // many.
  await testServer.db.insert(goodsCategory).values(Array(996).fill({ teamId, catName: '很多' }))
  const oneMore = await lin('/stock/cat/create', { teamId, catName: '太多' })
  expect(oneMore).toMatchObject({ state: 'error', msg: '分类不能超过1000个' })
})

test('two goods can’t have the same code, and pinned goods come first', async () => {
  const pepper = await add('胡椒', { barcode: '690001' })
  const copy = await lin('/stock/prod/create', { teamId, prodName: '花椒', barcode: '690001' })
  // `field` names the input that caused the refusal.
  expect(copy).toMatchObject({ state: 'error', msg: '编码“690001”已用于“胡椒”', field: 'barcode' })
  await add('花椒', { barcode: '690002' })
  await lin('/stock/prod/updateIfTop', { prodId: pepper, ifTop: 'Y' })
  const { list } = (await lin('/stock/prod/getList', { teamId, keyword: '椒' })).obj
  expect(list).toMatchObject([{ prodName: '胡椒' }, { prodName: '花椒' }])
})

test('scanned codes find goods despite a leading 0 or other capitals, but never others with a similar code', async () => {
  for (const barcode of ['036000291452', '712345678904', '0712345678904', 'WH-0042', 'ab-1', 'AB-1'])
    await add(`编码${barcode}`, { barcode })
  // `obj` is empty if no goods match, hence the optional access.
  const found = async (barcode: string) => (await lin('/stock/prod/getInfoByBarcode', { teamId, barcode })).obj?.barcode
  // An exact match wins: both 712345678904 and the same code with a leading 0 exist, and each
  // finds itself. 'Ab-1' could mean two goods and finds none, and a 0 before a code with letters
  // is not dropped.
  for (const [scanned, expected] of [
    ['0036000291452', '036000291452'],
    ['0712345678904', '0712345678904'],
    ['712345678904', '712345678904'],
    ['wh-0042', 'WH-0042'],
    ['AB-1', 'AB-1'],
    ['Ab-1', undefined],
    ['0WH-0042', undefined],
  ] as const)
    expect(await found(scanned), scanned).toBe(expected)
})
