/*
 * These tests run a shop's whole day through the API of a test server with a real database:
 * purchases, top-ups, sales, deliveries and the reports made from them. One server and one
 * signed-in user serve the whole file, while the shared variable teamId says which shop the
 * requests concern. A test therefore begins with newShop, which sets teamId and enters the goods
 * and the customer. Expected figures are worked out by hand, so a change in rounding, costing or
 * date handling shows up as a different amount.
 */
import { setTimeout } from 'node:timers/promises'
import { eq, gte, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { expect, test } from 'vitest'
import { addDays, today } from '../../../rules/dates'
import { moneyReportText } from '../../domain/vip/reports'
import { team as teams } from '../../tables/teams'
import { charge, payment, sale } from '../../tables/vip'
import { openTestServer } from '../../testing/server'

const testServer = await openTestServer()
const lin = await testServer.signIn('lin')
/**
 * The helpers read this at the moment of a call, so requests go to the newest shop. Tests that ran
 * side by side in this file would overwrite each other's value.
 */
let teamId: string

/**
 * Sends a request that has to succeed and returns its data. A refusal throws with the path and the
 * message, so a failed preparation step stops the test there instead of appearing later as a wrong
 * figure. Expected refusals go through msg or a direct call of lin.
 */
const obj = async (path: string, body: object = {}) => {
  const reply = await lin(path, { teamId, ...body })
  if (reply.state !== 'success') throw new Error(`${path}: ${reply.msg}`)
  return reply.obj
}
/**
 * The daily report covers the one day from its start to the start of the next. The result is
 * undefined if there is nothing to report, which one of the tests below relies on.
 */
const takingsOn = async (day: string) => {
  const [team] = await testServer.db.select().from(teams).where(eq(teams.teamId, teamId))
  return moneyReportText(testServer.db, team!, { since: day, until: addDays(day, 1) })
}
const msg = async (path: string, body: object = {}) => (await lin(path, { teamId, ...body })).msg
const stockOf = async (prodNo: string) => (await obj('/vip/prod/getInfoByProdNo', { prodNo })).stockQty

/** A shop of its own for each test, so that its figures are those of the test alone. */
async function newShop() {
  // Calls lin directly, because obj would send along the teamId of the previous test's shop. The
  // requests below already need the new id.
  teamId = (await lin('/vip/team/create', { teamName: '新店' })).obj.teamId
  return {
    tea: (await obj('/vip/prod/create', { prodName: '茶', prodNo: 'tea', stdPrice: '58' })).prodId,
    cup: (await obj('/vip/prod/create', { prodName: '杯', prodNo: 'cup', stdPrice: '15' })).prodId,
    massage: (await obj('/vip/prod/create', { prodName: '推拿', prodNo: 'massage', ifGoods: 'N', stdPrice: '90' }))
      .prodId,
    wang: (await obj('/vip/cus/create', { cusName: '王芳', cusNo: '8001', salesId: lin.userId })).cusId,
  }
}

test('a day’s figures agree with a calculation by hand', async () => {
  const { tea, cup, massage, wang } = await newShop()
  // The purchase comes to 10 × 30 + 10 × 40 = 700.00 for tea and 7 × 5.555 = 38.885, rounded to
  // 38.89, for cups: 738.89 together.
  const buy = [
    { prodId: tea, qty: 10, price: '30' },
    { prodId: tea, qty: 10, price: '40' },
    { prodId: cup, qty: 7, price: '5.555' },
  ]
  await obj('/vip/stockin/create', { inType: '采购入库', itemList: buy })
  // The card is credited with 500 though only 450 is paid. The daily report counts the money
  // received, 450 + 10 × 80 = 1,250.00, whereas the charge reports further down count 500 + 800 =
  // 1300.00.
  await obj('/vip/charge/create', { cusId: wang, chargeType: 'amt', chargeAmt: '500', recAmt: '450' })
  const itemList = [{ prodId: massage, qty: 10, price: '80' }]
  await obj('/vip/charge/create', { cusId: wang, chargeType: 'times', itemList })
  // Uses one of the ten prepaid treatments. This adds nothing to the sales amount, which stays at
  // 160.00 + 90.00 = 250.00 below.
  await obj('/vip/sale/create', { cusId: wang, bizType: 'times', itemList: [{ prodId: massage, qty: 1 }] })

  // 2 × 58 + 3 × 15 = 161.00, less a discount of 1.00. Of these 160.00, the customer pays 20.00 later.
  const lines = [
    { prodId: tea, qty: 2, stdPrice: '58' },
    { prodId: cup, qty: 3, stdPrice: '15' },
  ]
  const paid = { disAmt: '1', lessChargeAmt: '100', recAmt: '40' }
  const { saleId } = await obj('/vip/sale/create', { cusId: wang, bizType: 'amt', itemList: lines, ...paid })
  const walkIn = [{ prodId: massage, qty: 1, stdPrice: '90' }]
  // A sale without a customer, listed as 散客 in the reports. It leaves 10.00 unpaid and is the
  // second of the two debts expected next.
  await obj('/vip/sale/create', { bizType: 'amt', itemList: walkIn, recAmt: '80' })

  expect(await obj('/vip/report/getTodayInfo')).toEqual({ saleAmt: '250.00', chargeQty: 2, debtQty: 2, waitSdQty: 0 })
  await obj('/vip/sale/addRecAmt', { saleId, recAmt: '20' })
  // Received are 40 + 20 from the customer and 80 from the walk-in, 140.00 in all. The 100.00
  // taken from the card isn't counted again, since that money came in with the top-up.
  expect(await takingsOn(today())).toBe('销售250.00元，收款140.00元，充值1,250.00元，进货738.89元')

  const address = `/vip/sale/printNote?saleId=${saleId}&teamId=${teamId}&docType=saleamt&type=pdf&platform=web`
  const paper = await testServer.server.request((await obj('/common/signLink', { address })) as string)
  // Tags and white space are removed first, so that the pattern depends on the order of the
  // printed texts but not on the layout. Cash is 60.00 because the later payment of 20.00 is added
  // to the first 40.00.
  expect((await paper.text()).replace(/<[^>]+>|\s/g, '')).toMatch(
    /销售单.*王芳.*58\.00.*116\.00.*储值卡：￥100\.00现金支付：￥60\.00/,
  )

  const notes = async (inType: string) => (await obj('/vip/stockin/getListWithItem', { inType })).amt
  expect([await notes('采购入库'), await notes('其他入库')]).toEqual(['738.89', '0.00'])

  const period = { startDate: today(), endDate: today() }
  const report = async (name: string, more = {}) => obj(`/vip/report/${name}`, { ...period, ...more })
  expect(await obj('/vip/sale/getListWithItem', period)).toMatchObject({ saleAmt: '250.00' })
  // The discount of 1.00 on a sale is split between its two lines: 116 − 0.72 and 45 − 0.28.
  expect(await report('getProdSaleAmt')).toMatchObject({
    amt: '250.00',
    list: [
      { prodName: '茶', saleAmt: '115.28', saleQty: '2' },
      { prodName: '推拿', saleAmt: '90.00' },
      { prodName: '杯', saleAmt: '44.72', saleQty: '3' },
    ],
  })
  expect(await report('getCusSaleAmt')).toMatchObject({
    amt: '250.00',
    list: [
      { cusName: '王芳', cusNo: '8001', saleAmt: '160.00' },
      { cusName: '散客', saleAmt: '90.00' },
    ],
  })
  // The filter on goods also applies to the total: only the cups' share of the sale remains, after
  // its part of the discount.
  expect(await report('getSalesSaleAmt', { prodId: cup })).toMatchObject({ amt: '44.72', list: [{ saleAmt: '44.72' }] })
  // A page past the end is empty, but the total still covers the whole period and not just the
  // page.
  expect(await report('getSalesSaleAmt', { page: 2 })).toEqual({ amt: '250.00', list: [] })
  // Tea costs 35 each on average, cups 38.89 ÷ 7 = 5.5557.
  expect(await report('getProdMarginAmt')).toMatchObject({
    amt: '163.33',
    list: [{ prodName: '推拿', marginAmt: '90.00' }, { marginAmt: '45.28' }, { marginAmt: '28.05' }],
  })
  expect(await report('getCusMarginAmt')).toMatchObject({ amt: '163.33' })
  // The customer was created with a salesperson, who gets the margin of her sale: 45.28 + 28.05 =
  // 73.33. The walk-in sale has none and forms a group of its own.
  expect(await report('getSalesMarginAmt')).toMatchObject({
    amt: '163.33',
    list: [
      { userName: '无业务员', marginAmt: '90.00' },
      { userName: '林小满', marginAmt: '73.33' },
    ],
  })
  expect(await report('getCusChargeAmt')).toMatchObject({ amt: '800.00', list: [{ cusName: '王芳' }] })
  expect(await report('getSalesChargeAmt')).toMatchObject({ amt: '1300.00', list: [{ userName: '林小满' }] })
  expect(await obj('/vip/charge/getListWithItem', period)).toMatchObject({ chargeAmt: '1300.00' })
})

test('yesterday’s sales and charges don’t count today, except for unpaid sales', async () => {
  const { massage, wang } = await newShop()
  const yesterday = addDays(today(), -1)
  const itemList = [{ prodId: massage, qty: 2, stdPrice: '90' }]
  const sold = { cusId: wang, bizType: 'amt', saleDate: yesterday, itemList }
  const { saleId } = await obj('/vip/sale/create', { ...sold, recAmt: '80' })
  const { chargeId } = await obj('/vip/charge/create', { cusId: wang, chargeType: 'amt', chargeAmt: '500' })
  // The date is changed in the database because the request above gives none and the charge is
  // saved as today's.
  await testServer.db.update(charge).set({ chargeDate: yesterday }).where(eq(charge.chargeId, chargeId))

  // The sale of 180.00 has only 80 paid, so it still counts as a debt although it was made
  // yesterday. The sales and charges of today itself are zero.
  expect(await obj('/vip/report/getTodayInfo')).toEqual({ saleAmt: '0.00', chargeQty: 0, debtQty: 1, waitSdQty: 0 })
  const soldOn = async (day: string) =>
    (await obj('/vip/report/getCusSaleAmt', { startDate: day, endDate: day })).amt as string
  expect([await soldOn(yesterday), await soldOn(today())]).toEqual(['180.00', '0.00'])
  // Pays 200 for a sale of 180.00. The balance is then negative, which must not count as a debt.
  await obj('/vip/sale/update', { saleId, ...sold, recAmt: '200' })
  expect((await obj('/vip/report/getTodayInfo')).debtQty, 'sales that were paid too much').toBe(0)
})

test('the daily report tells what was received and paid back on its day, also for older documents', async () => {
  const { massage, wang } = await newShop()
  const sold = { cusId: wang, bizType: 'amt', itemList: [{ prodId: massage, qty: 2, stdPrice: '100' }] }
  const card = { cusId: wang, chargeType: 'amt', chargeAmt: '500' }
  // Each entry is one day: the requests made on it, by path, with the bodies to send in turn, and
  // the report expected afterwards. Amounts are differences from the day before: raising the
  // received amount from 50 to 80 reports 30.00, and lowering the top-up from 450 to 400 reports
  // -50.00. On the fourth day 300 and then 200 are entered where 200 had been received, which
  // cancels out, so no report is expected.
  const days: [calls: Record<string, object[]>, reported?: string][] = [
    [
      { 'sale/create': [{ ...sold, recAmt: '50' }], 'charge/create': [{ ...card, recAmt: '450' }] },
      '销售200.00元，收款50.00元，充值450.00元',
    ],
    [
      { 'sale/update': [{ ...sold, recAmt: '80' }], 'charge/update': [{ ...card, recAmt: '400' }] },
      '收款30.00元，充值-50.00元',
    ],
    [{ 'sale/addRecAmt': [{ recAmt: '50' }, { recAmt: '70' }] }, '收款120.00元'],
    [{ 'sale/update': ['300', '200'].map((recAmt) => ({ ...sold, recAmt })) }],
    [{ 'sale/delete': [{}], 'charge/delete': [{}] }, '收款-200.00元，充值-400.00元'],
  ]
  // Collects the saleId and chargeId that the first day's requests return. They are added to later
  // bodies, so that updates and deletions reach the same two documents.
  const ids = {}
  for (const [index, [calls, reported]] of days.entries()) {
    for (const [path, bodies] of Object.entries(calls)) {
      for (const body of bodies) Object.assign(ids, await obj(`/vip/${path}`, { ...body, ...ids }))
    }
    expect(await takingsOn(today()), Object.keys(calls).join()).toBe(reported)
    // Moves what was entered to a day of its own in the past.
    const daysAgo = (time: PgColumn) => sql`${time} - make_interval(days => ${days.length - index})`
    // Only payments entered in this round are moved; earlier ones already lie in the past. With
    // five entries, the first round's payments go back five days and the last round's one day, so
    // no two rounds share a day and today is empty again.
    const isNew = gte(payment.paidAt, today())
    await testServer.db
      .update(payment)
      .set({ paidAt: daysAgo(payment.paidAt) })
      .where(isNew)
    // The sale has to leave today as well: the reports expected after the first day no longer
    // mention its 200.00.
    await testServer.db
      .update(sale)
      .set({ createDate: daysAgo(sale.createDate) })
      .where(gte(sale.createDate, today()))
  }
})

test('both stock reports value outgoing goods at cost, whatever they were sold for', async () => {
  const { tea, cup } = await newShop()
  const buy = (prodId: string, qty: number, price: string, inDate = '') =>
    obj('/vip/stockin/create', { inDate, itemList: [{ prodId, qty, price }] })
  // Lies before the 30 days asked for, so it is missing from the incoming figures. It still counts
  // for the cost: (5 × 30 + 5 × 40) ÷ 10 = 35.
  await buy(tea, 5, '30', addDays(today(), -40))
  await buy(tea, 5, '40')
  await buy(cup, 1, '5')
  await obj('/vip/sale/create', { bizType: 'amt', itemList: [{ prodId: tea, qty: 2, stdPrice: '58' }] })
  await obj('/vip/stockout/create', { itemList: [{ prodId: cup, qty: 1, price: '99' }] })
  const wanted = { startDate: addDays(today(), -30), endDate: today() }
  // In: tea for 200 and a cup for 5. Out: two of tea at their average cost of 35, and the cup.
  const figures = { inQty: '6', inAmt: '205.00', outQty: '3', outAmt: '75.00' }
  expect(await obj('/vip/report/getStockReport', wanted)).toMatchObject(figures)
  expect(await obj('/vip/stock/getStockRecList', wanted)).toMatchObject(figures)
  // Limited to cups, the outgoing value is the purchase price of 5.00 and not the 99 entered on
  // the stock-out.
  expect(await obj('/vip/stock/getStockRecList', { ...wanted, prodId: cup })).toMatchObject({ outAmt: '5.00' })
})

/**
 * Movements are entered in the order of the list, which may differ from the order of their days.
 * The price defaults to 20, which matters for sales; an outgoing movement is valued at cost.
 */
type Movement = [day: string, kind: 'in' | 'out' | 'sold', qty: number, price?: string]
/**
 * Within a month, openAmt + inAmt − outAmt = closeAmt, and April opens with what March closed
 * with. The profit is that of sales only: goods that merely go out lower the stock but not the
 * profit.
 */
type Month = [openAmt: string, inAmt: string, outAmt: string, closeAmt: string, profit: string]

// In the second case, 6 pieces at 5 and 6 at 15 average 10, so the 7 leaving in April cost 70.00.
// When 12 are sold out of 10, the two missing ones are first valued at 5. They turn out to cost 15
// each, so April's outgoing amount has 2 × 10 = 20.00 without any goods leaving. If only 4 of 10
// missing pieces arrive, the correction is 4 × 10 = 40.00 and the other 6 stay at −30.00.
test.each<[name: string, movements: Movement[], march: Month, april: Month]>([
  [
    'a sold-out purchase doesn’t affect the next one',
    [
      ['03-05', 'in', 10, '5'],
      ['03-09', 'sold', 10],
      ['04-05', 'in', 10, '15'],
    ],
    ['0.00', '50.00', '50.00', '0.00', '150.00'],
    ['0.00', '150.00', '0.00', '150.00', '0.00'],
  ],
  [
    'stock that is left is averaged with what comes in',
    [
      ['03-05', 'in', 10, '5'],
      ['03-09', 'sold', 4],
      ['04-05', 'in', 6, '15'],
      ['04-09', 'out', 2],
      ['04-10', 'sold', 5],
    ],
    ['0.00', '50.00', '20.00', '30.00', '60.00'],
    ['30.00', '90.00', '70.00', '50.00', '50.00'],
  ],
  [
    'what comes in on a day, or is entered late, counts for what leaves afterwards',
    [
      ['03-05', 'in', 10, '5'],
      ['04-09', 'sold', 5],
      ['04-09', 'in', 5, '4'],
      ['03-20', 'in', 10, '8'],
    ],
    ['0.00', '130.00', '0.00', '130.00', '0.00'],
    ['130.00', '20.00', '30.00', '120.00', '70.00'],
  ],
  [
    'nothing remains of a price that can’t be divided',
    [
      ['03-05', 'in', 3, '3.3333'],
      ['03-09', 'sold', 1, '5'],
      ['04-09', 'sold', 2, '5'],
    ],
    ['0.00', '10.00', '3.33', '6.67', '1.67'],
    ['6.67', '0.00', '6.67', '0.00', '3.33'],
  ],
  [
    'half a cent is rounded up, also on later days',
    [
      ['03-05', 'in', 6, '1.6683'],
      ['03-09', 'sold', 3],
      ['04-09', 'out', 1],
    ],
    ['0.00', '10.01', '5.00', '5.01', '54.99'],
    ['5.01', '0.00', '1.67', '3.34', '0.00'],
  ],
  [
    'goods sold before they came in keep the last price, and the difference is a cost of the day they come in',
    [
      ['03-05', 'in', 10, '5'],
      ['03-09', 'sold', 12],
      ['04-05', 'in', 10, '15'],
    ],
    ['0.00', '50.00', '60.00', '-10.00', '180.00'],
    ['-10.00', '150.00', '20.00', '120.00', '0.00'],
  ],
  [
    'goods sold before any had come in take the price of the first ones',
    [
      ['03-09', 'sold', 1],
      ['04-05', 'in', 10, '5'],
    ],
    ['0.00', '0.00', '0.00', '0.00', '15.00'],
    ['0.00', '50.00', '5.00', '45.00', '0.00'],
  ],
  [
    'later purchases don’t change the price that was first',
    [
      ['03-09', 'sold', 1],
      ['04-05', 'in', 10, '5'],
      ['04-06', 'in', 10, '15'],
    ],
    ['0.00', '0.00', '0.00', '0.00', '15.00'],
    ['0.00', '200.00', '5.00', '195.00', '0.00'],
  ],
  [
    'goods that are still missing after a purchase keep the price at which they were sold',
    [
      ['03-05', 'in', 10, '5'],
      ['03-09', 'sold', 20],
      ['04-05', 'in', 4, '15'],
    ],
    ['0.00', '50.00', '100.00', '-50.00', '300.00'],
    ['-50.00', '60.00', '40.00', '-30.00', '0.00'],
  ],
])('goods cost the moving average price: %s', async (_name, movements, march, april) => {
  const { tea } = await newShop()
  // Several cases sell more than there is in stock, which would otherwise be refused.
  await obj('/vip/team/updateIfEnableNegativeStock', { ifEnable: 'Y' })
  for (const [day, kind, qty, price = '20'] of movements) {
    const date = `2026-${day}`
    // Purchases and stock-outs read price and sales read stdPrice, so one line with both serves
    // all three kinds.
    const itemList = [{ prodId: tea, qty, price, stdPrice: price }]
    if (kind === 'sold') await obj('/vip/sale/create', { bizType: 'amt', saleDate: date, itemList })
    else await obj(`/vip/stock${kind}/create`, { [`${kind}Date`]: date, itemList })
  }
  const figuresOf = async (startDate: string, endDate: string) => {
    const { openAmt, inAmt, outAmt, closeAmt } = await obj('/vip/report/getStockReport', { startDate, endDate })
    const profit = await obj('/vip/report/getProdMarginAmt', { startDate, endDate })
    return [openAmt, inAmt, outAmt, closeAmt, profit.amt]
  }
  // Both months are read after all movements have been entered. March must therefore include a
  // purchase of 03-20 that was entered after the April ones.
  expect([await figuresOf('2026-03-01', '2026-03-31'), await figuresOf('2026-04-01', '2026-04-30')]).toEqual([
    march,
    april,
  ])
  // The current stock must agree with the report's closing amount. Tea is the only goods that
  // moved, so its value is also the total.
  const { amt, list } = await obj('/vip/stock/getStockList')
  expect([amt, list.find(({ prodId }: { prodId: string }) => prodId === tea).stockAmt]).toEqual([april[3], april[3]])
})

test('goods leave the stock when their order is shipped, each line only once', async () => {
  const { tea, cup, massage, wang } = await newShop()
  await obj('/vip/stockin/create', { itemList: [{ prodId: tea, qty: 5, price: '30' }] })
  const line = (prodId: string, qty: number) => ({ prodId, qty, stdPrice: '10' })
  const order = { cusId: wang, bizType: 'amt', ifSo: 'Y', recManName: '王芳', recAddress: '河坊街1号' }
  const { saleId } = await obj('/vip/sale/create', {
    ...order,
    itemList: [line(tea, 2), line(cup, 1), line(massage, 1)],
  })
  // The order alone takes nothing out of the stock; it only waits for shipping. Its 2 teas are
  // reserved, which leaves 5 − 2 = 3 available.
  expect([await stockOf('tea'), (await obj('/vip/report/getTodayInfo')).waitSdQty]).toEqual(['5', 1])

  const available = () => obj('/vip/stock/getAvailable', { prodId: tea })
  expect(await available()).toEqual({ stockQty: '5', unshippedQty: '2', availableQty: '3' })

  const ship = (...prodIds: string[]) => ({
    saleId,
    expressNo: 'SF123',
    itemList: prodIds.map((prodId) => ({ prodId })),
  })
  expect(await msg('/vip/sd/create', ship())).toBe('请选择商品')
  // One line that is short refuses the whole delivery. The tea in it stays unshipped too, as the
  // next request can still ship it.
  expect(await msg('/vip/sd/create', ship(tea, cup))).toBe('“杯”库存不足，现有0')
  const { sdId } = await obj('/vip/sd/create', ship(tea, massage))
  expect(await msg('/vip/sd/create', ship(tea))).toContain('已发货')
  // Shipping moves the 2 teas from reserved to gone, so the available quantity remains 3.
  expect(await available()).toEqual({ stockQty: '3', unshippedQty: '0', availableQty: '3' })
  expect(await obj('/vip/sale/getInfo', { saleId })).toMatchObject({
    ifSd: 'N',
    itemList: [{ sdQty: '2' }, { sdQty: 0 }, { sdQty: '1' }],
  })
  const moves = (await obj('/vip/stock/getStockRecList', { prodId: tea })).list
  expect(moves).toMatchObject([{ recType: 'out', refName: '王芳', qty: '2' }, { recType: 'in' }])

  // Shipped goods can't be changed any more; the rest of the order can.
  const change = (...itemList: object[]) => msg('/vip/sale/update', { saleId, itemList })
  expect(await change(line(tea, 3), line(massage, 1))).toBe('“茶”已发货，不能删除或修改数量')
  expect(await change(line(tea, 2))).toBe('“推拿”已发货，不能删除或修改数量')
  // Leaves out the cup, the only line not shipped yet, and changes the order of the others. The
  // order thereby becomes fully shipped, and the recipient, which isn't sent, is kept.
  expect(await change(line(massage, 1), line(tea, 2))).toBe('保存成功')
  expect(await obj('/vip/sale/getInfo', { saleId })).toMatchObject({ ifSd: 'Y', recManName: '王芳', saleAmt: '30.00' })
  expect(await msg('/vip/sale/delete', { saleId })).toContain('请先删除发货单')

  expect(await obj('/vip/sd/getList', { cusId: wang, expressNo: '123' })).toMatchObject({ list: [{ sdId }] })
  const sent = await obj('/vip/sd/getInfo', { sdId })
  expect(sent.itemList.map((each: object) => 'sdQty' in each)).toEqual([false, false])
  await obj('/vip/sd/delete', { sdId })
  // Deleting the delivery puts the 2 teas back and makes the order unshipped again; only then can
  // the order itself be deleted.
  expect([await stockOf('tea'), (await obj('/vip/sale/getListWithItem', { ifSd: 'N' })).list.length]).toEqual(['5', 1])
  await obj('/vip/sale/delete', { saleId })
})

test('if two counters sell the last piece, or use the same card, at the same moment, only one succeeds', async () => {
  const { tea, massage, wang } = await newShop()
  await obj('/vip/stockin/create', { itemList: [{ prodId: tea, qty: 1, price: '30' }] })
  await obj('/vip/charge/create', { cusId: wang, chargeType: 'amt', chargeAmt: '100' })
  await obj('/vip/charge/create', { cusId: wang, chargeType: 'times', itemList: [{ prodId: massage, qty: 1 }] })
  const other = await testServer.signIn('lin')
  // Sends the same sale from two sessions at once. The states are sorted because either session
  // may win.
  const both = async (body: object) => {
    const sold = await Promise.all([lin, other].map((counter) => counter('/vip/sale/create', { teamId, ...body })))
    return sold.map(({ state }) => state).sort()
  }
  const one = ['error', 'success']
  expect(await both({ bizType: 'amt', itemList: [{ prodId: tea, qty: 1, stdPrice: '58' }] })).toEqual(one)
  const byCard = { cusId: wang, bizType: 'amt', itemList: [{ prodId: massage, qty: 1, stdPrice: '90' }] }
  // The card holds 100, enough for one payment of 90 but not for two. This leaves the 10.00
  // checked below.
  expect(await both({ ...byCard, lessChargeAmt: '90' })).toEqual(one)
  expect(await both({ cusId: wang, bizType: 'times', itemList: [{ prodId: massage, qty: 1 }] })).toEqual(one)
  expect(await obj('/vip/cus/getInfo', { cusId: wang })).toMatchObject({ balAmt: '10.00', balTimes: '0' })

  // After a lost reply, the same form is sent again: only one sale is saved.
  const form = { formId: '1-2-3-4/0', cusId: wang, bizType: 'amt', itemList: byCard.itemList, lessChargeAmt: '5' }
  expect(await obj('/vip/sale/create', form)).toEqual(await obj('/vip/sale/create', form))
  expect((await obj('/vip/cus/getInfo', { cusId: wang })).balAmt).toBe('5.00')

  // Each round starts with 5.00 on the card and adds 90. If the sale comes first, the top-up is
  // spent and can't be deleted; if the deletion comes first, 5.00 can't pay for the sale. Either
  // way 5.00 remains for the next round. The delay runs from 0 to 9 milliseconds, so that the two
  // requests meet at different points.
  for (let round = 1; round <= 30; round++) {
    const { chargeId } = await obj('/vip/charge/create', { cusId: wang, chargeType: 'amt', chargeAmt: '90' })
    const replies = await Promise.all([
      lin('/vip/sale/create', { teamId, ...byCard, lessChargeAmt: '90' }),
      // Deleting takes less time than selling: begin it sooner or later during the sale.
      setTimeout(round % 10).then(() => other('/vip/charge/delete', { teamId, chargeId })),
    ])
    const states = replies.map(({ state }) => state).sort()
    expect(states, `a top-up is both spent and deleted in round ${round}`).toEqual(one)
  }
})

test('settings of the shop front are saved, and invalid slides refused', async () => {
  await newShop()
  await obj('/vip/team/updateStdFreight', { stdFreight: '12.5' })
  await obj('/vip/team/updateNotice', { notice: '周一休息' })
  await obj('/vip/team/updateProdListShow', { prodListShow: '{"column":"2"}' })
  await obj('/vip/team/updateCarousel', { carousel: '[]' })
  expect(await obj('/vip/team/getInfo')).toMatchObject({
    ...{ stdFreight: '12.5', notice: '周一休息', carouselObj: [], prodListShowObj: { column: '2' } },
  })
  expect(await msg('/vip/team/updateStdFreight', { stdFreight: '包邮' })).toContain('运费不正确')
  // In turn: text that isn't JSON, JSON that isn't a list, a slide with made-up ids, and null,
  // which is valid JSON but no list either.
  for (const carousel of ['[', '{}', '[{"imgFileId":"x","prodId":"1"}]', 'null']) {
    expect((await lin('/vip/team/updateCarousel', { teamId, carousel })).state, carousel).toBe('error')
  }
})
