/*
 * Books two months through the endpoints of a test server and compares the reports with figures
 * worked out by hand. The first test enters opening balances and vouchers, closes, reopens and
 * corrects the first month, then closes the second. The second test reads the books that the first
 * has left behind, so it can't run alone or before it. The last two tests leave the server aside
 * and hand single standard accounts straight to the statement functions. Dates are relative to
 * today, with the current month as the first one.
 */
import { expect, test } from 'vitest'
import { monthEnd, monthStart } from '../../../rules/dates'
import { periodOf } from '../../domain/acct/books'
import { standardAccounts } from '../../domain/acct/chartOfAccounts'
import { balanceSheet, profitStatement, type TreeNode } from '../../domain/acct/statements'
import { openTestServer } from '../../testing/server'

/* The books of a small trader for two months. All expected figures were worked out by hand from the vouchers. */
const [first, second] = [periodOf(monthStart()), periodOf(monthStart(1))]

/**
 * Set up once when the module loads. The server, the signed-in user and the team are shared by the
 * tests below.
 */
const testServer = await openTestServer()
const lin = await testServer.signIn('lin')
const teamId = (await lin('/acct/team/create', { teamName: '两个月' })).obj.teamId

/** Calls an endpoint for the trader's team. Throws the message if the server refuses. */
async function ask(path: string, body: object = {}) {
  // A refusal becomes an exception with the server's message, so tests can match a part of it with
  // `toThrow`.
  const { state, msg, obj } = await lin(`/acct/${path}`, { teamId, ...body })
  if (state !== 'success') throw new Error(msg)
  return obj
}

/** Amounts by account number: debit is positive, credit negative. */
type Lines = Record<string, number>
/**
 * `{ 1002: -5000 }` becomes a line on account 1002 with an empty debit and a credit of "5000"; an
 * amount of 0 leaves both columns empty. JavaScript lists such whole-number keys in ascending
 * order, so lines are sorted by account number however they are written. `more` is added to each
 * line.
 */
const linesOf = (lines: Lines, more = {}) =>
  Object.entries(lines).map(([acId, amount]) => ({
    acId,
    debit: amount > 0 ? String(amount) : '',
    credit: amount < 0 ? String(-amount) : '',
    ...more,
  }))
async function book(vDate: string, lines: Lines, more = {}) {
  // Numbers follow the order of the calls. That is why the rent, booked sixth, is later updated
  // with number 6.
  const vNo = await ask('voucher/getNewNo', { vDate })
  return (await ask('voucher/create', { vDate, vNo, itemList: linesOf(lines, more) })).vId as string
}

async function approveAll(period: string) {
  const { list } = await ask('voucher/getList', { startPeriod: period, endPeriod: period, ifApprove: 'N', rows: 1000 })
  // The list has a row for each voucher line. The set leaves one call per voucher, as approving
  // the same voucher a second time would be refused.
  for (const vId of new Set(list.map((line: { vId: string }) => line.vId))) await ask('voucher/approve', { vId })
}
/**
 * The order matters: carrying the profit forward creates a voucher that needs approval, and
 * `settle` refuses while one is waiting.
 */
async function close(period: string) {
  await ask('settle/settleProfitLoss')
  await approveAll(period)
  await ask('settle/settle')
}

/** The balance sheet as an object: the amount of each line by the line's name, without empty lines. */
async function sheet(period: string) {
  const rows: Record<string, string>[] = await ask('report/getBalancesheet', { period })
  const lines = rows.flatMap((row) => [
    [row.name1, row.amt1_2],
    [row.name2, row.amt2_2],
  ])
  // Zero amounts arrive as "" and are dropped. A comparison with `toEqual` therefore also proves
  // that no other line has an amount.
  return Object.fromEntries(lines.filter(([, amount]) => amount))
}
async function profits(period: string) {
  const rows: { name: string; amt2: string }[] = await ask('report/getProfitloss', { period })
  return Object.fromEntries(rows.filter(({ amt2 }) => amt2).map(({ name, amt2 }) => [name, amt2]))
}

/**
 * 50000 - 28000 - 4000 - 14000 - 25.50 = 3974.50, and less 198.73 of tax 3775.77. The 14000 are
 * 8000 + 5000 + 1000 on the accounts below 5602.
 */
const firstProfits = {
  '一、营业收入': '50000.00',
  '减：营业成本': '28000.00',
  销售费用: '4000.00',
  管理费用: '14000.00',
  财务费用: '25.50',
  '二、营业利润': '3974.50',
  '三、利润总额': '3974.50',
  '减：所得税费用': '198.73',
  '四、净利润': '3775.77',
}
/**
 * Bank: 100000 - 12000 - 5000 + 40000 - 25.50 - 18000 = 104974.50. Taxes owed: 6500 - 3900 +
 * 198.73 = 2798.73. The month's profit already counts as equity here, before it is carried
 * forward.
 */
const firstSheet = {
  货币资金: '104974.50',
  应收账款: '16500.00',
  存货: '22000.00',
  流动资产合计: '143474.50',
  固定资产原价: '60000.00',
  '减：累计折旧': '13000.00',
  固定资产账面价值: '47000.00',
  非流动资产合计: '47000.00',
  资产总计: '190474.50',
  应付账款: '33900.00',
  应交税费: '2798.73',
  流动负债合计: '36698.73',
  负债合计: '36698.73',
  实收资本: '150000.00',
  未分配利润: '3775.77',
  所有者权益合计: '153775.77',
  负债和所有者权益合计: '190474.50',
}

test('statements are right to the cent while two months are booked, closed, reopened and corrected', async () => {
  // The current month is still empty and hasn't ended, so it can't be closed yet.
  await expect(ask('settle/settle')).rejects.toThrow('还没有凭证')
  const { entryId: shop } = await ask('assit/create', { entryType: '部门', entryName: '门店' })
  // The signed amounts add up to zero, 180000 on either side; otherwise the server would refuse
  // them.
  const opening = { 1002: 100000, 1405: 20000, 1601: 60000, 1602: -12000, 2202: -18000, 3001: -150000 }
  await ask('acinit/update', { list: linesOf(opening) })

  await book(monthStart(), { 1405: 30000, 222101: 3900, 2202: -33900 })
  // The shop is assigned to this voucher, the next one and the rent. The report by department
  // further down relies on that.
  await book(monthStart(), { 1122: 56500, 5001: -50000, 222101: -6500 }, { deptId: shop })
  await book(monthStart(), { 5401: 28000, 1405: -28000 }, { deptId: shop })
  await book(monthStart(), { 560201: 8000, 560101: 4000, 2211: -12000 })
  // Clears the 12000 owed on 2211 since the voucher before, so the first balance sheet has no such
  // line.
  await book(monthStart(), { 2211: 12000, 1002: -12000 })
  const rent = await book(monthStart(), { 560203: 5000, 1002: -5000 }, { deptId: shop })
  await book(monthEnd(), { 560207: 1000, 1602: -1000 })
  await book(monthEnd(), { 1002: 40000, 1122: -40000 })
  await book(monthEnd(), { 560302: 25.5, 1002: -25.5 })
  await book(monthEnd(), { 2202: 18000, 1002: -18000 })
  await book(monthEnd(), { 5801: 198.73, 222103: -198.73 })

  expect(await profits(first)).toEqual(firstProfits)
  expect(await sheet(first)).toEqual(firstSheet)
  expect(await ask('settle/getInfo')).toEqual({
    startPeriod: first,
    nowPeriod: first,
    totalQty: 11,
    unApproveQty: 11,
    noSettleProfitLossAmt: '3775.77',
  })
  // Both steps are still missing here, the carrying forward and the approval. After `approveAll`,
  // the message below has to name the profit that is left.
  await expect(ask('settle/settle')).rejects.toThrow('待审批')
  await approveAll(first)
  await expect(ask('settle/settle')).rejects.toThrow('未结转损益3,775.77')
  await close(first)
  // The second month is open now. It is empty and not over, so a repeated call can't close it as
  // well.
  await expect(ask('settle/settle')).rejects.toThrow('还没有凭证')
  // Carrying the profit forward changes neither the profit statement nor the balance sheet.
  expect(await profits(first)).toEqual(firstProfits)
  expect(await sheet(first)).toEqual(firstSheet)
  // The first month now lies before the open one, which blocks new vouchers, withdrawn approvals
  // and changed opening balances alike.
  await expect(book(monthEnd(), { 1001: 1, 1002: -1 })).rejects.toThrow('已结账')
  await expect(ask('voucher/unApprove', { vId: rent })).rejects.toThrow('已结账')
  await expect(ask('acinit/update', { list: [] })).rejects.toThrow('期初')

  // The rent turns out to be 5,500: the month is opened again and corrected.
  await ask('settle/settleBack')
  // The books begin a month earlier, and then at their former beginning again, because that month has no vouchers.
  await ask('settle/settleBack')
  expect(await ask('settle/getInfo')).toMatchObject({ nowPeriod: periodOf(monthStart(-1)), totalQty: 0 })
  // Without vouchers, the sheet consists of the opening balances: 100000 + 20000 + (60000 - 12000)
  // = 168000.
  expect(await sheet(periodOf(monthStart(-1)))).toMatchObject({ 货币资金: '100000.00', 资产总计: '168000.00' })
  await ask('acinit/update', { list: linesOf({ ...opening, 1002: 100800, 5001: -800 }) })
  // Passes although 5001 opens with 800: an empty starting month just moves the beginning of the
  // books, and `settle` doesn't ask for its profit to be carried forward.
  await ask('settle/settle')
  // 5001 must be listed with 0. Left out, it would keep its 800, and debit and credit would no
  // longer agree.
  await ask('acinit/update', { list: linesOf({ ...opening, 5001: 0 }) })
  const corrected = { vNo: 6, vDate: monthStart(), itemList: linesOf({ 560203: 5500, 1002: -5500 }, { deptId: shop }) }
  // Opening the month again doesn't withdraw approvals, so the rent is still locked.
  await expect(ask('voucher/update', { vId: rent, ...corrected })).rejects.toThrow('已审批')
  await ask('voucher/unApprove', { vId: rent })
  await ask('voucher/update', { vId: rent, ...corrected })
  // The voucher from the first closing has already carried 3775.77 forward. With the higher rent
  // the profit is 3275.77, which leaves -500.00 to carry.
  expect((await ask('settle/getInfo')).noSettleProfitLossAmt).toBe('-500.00')
  await close(first)
  expect(await profits(first)).toMatchObject({ 管理费用: '14500.00', '四、净利润': '3275.77' })

  await book(monthStart(1), { 1002: 22600, 5001: -20000, 222101: -2600 })
  await book(monthStart(1), { 5401: 11000, 1405: -11000 })
  await book(monthStart(1), { 1002: 2000, 2203: -2000 })
  await book(monthStart(1), { 1002: 17000, 1122: -17000 })
  await book(monthStart(1), { 560201: 8000, 560101: 4000, 2211: -12000 })
  await book(monthEnd(1), { 560207: 1000, 1602: -1000 })
  await book(monthEnd(1), { 560203: 5000, 1002: -5000 })
  await book(monthEnd(1), { 222101: 2600, 222103: 198.73, 1002: -2798.73 })
  await close(second)

  // 20000 - 11000 - 4000 - 14000 = -9000. Undistributed profit on the sheet below is therefore
  // 3275.77 - 9000 = -5724.23.
  expect(await profits(second)).toEqual({
    '一、营业收入': '20000.00',
    '减：营业成本': '11000.00',
    销售费用: '4000.00',
    管理费用: '14000.00',
    '二、营业利润': '-9000.00',
    '三、利润总额': '-9000.00',
    '四、净利润': '-9000.00',
  })
  // A customer has paid 500 more than was owed. This counts as an advance (预收账款), not as a negative receivable.
  expect(await sheet(second)).toEqual({
    货币资金: '138275.77',
    存货: '11000.00',
    流动资产合计: '149275.77',
    固定资产原价: '60000.00',
    '减：累计折旧': '14000.00',
    固定资产账面价值: '46000.00',
    非流动资产合计: '46000.00',
    资产总计: '195275.77',
    应付账款: '33900.00',
    预收账款: '2500.00',
    应付职工薪酬: '12000.00',
    应交税费: '2600.00',
    流动负债合计: '51000.00',
    负债合计: '51000.00',
    实收资本: '150000.00',
    未分配利润: '-5724.23',
    所有者权益合计: '144275.77',
    负债和所有者权益合计: '195275.77',
  })
})

test('ledgers, expense reports and the tree of ratios agree with the vouchers', async () => {
  const range = { startPeriod: second, endPeriod: second }
  const bank = await ask('leger/getAcDetail', { ...range, acId: '1002' })
  // Debit: 22600 + 2000 + 17000. Credit: 5000 + 2798.73. The six rows are five lines and the
  // opening balance, which is 500 lower than on the first sheet because of the corrected rent.
  expect([bank.debit, bank.credit, bank.list.length]).toEqual(['41600.00', '7798.73', 6])
  expect(bank.list[0]).toMatchObject({ vDate: '0001-01-01', debit: '104474.50', credit: '' })
  // The opening row takes a place on the first page, so page 2 has to begin with the fourth
  // voucher line.
  const nextPage = await ask('leger/getAcDetail', { ...range, acId: '1002', page: 2, rows: 4 })
  expect(nextPage.list).toEqual(bank.list.slice(4))
  const { list: moves } = await ask('leger/getAcMoveList', { ...range, pId: '2221' })
  expect(moves[0]).toMatchObject({ acId: '222101', openCredit: '2600.00', debit: '2600.00', balCredit: '2600.00' })
  expect(moves).toContainEqual(expect.objectContaining({ acId: '222103', debit: '198.73', credit: '' }))

  const vouchersFrom = async (startPeriod: string) => {
    const { list } = await ask('voucher/getList', { startPeriod, rows: 1000 })
    return new Set(list.map(({ vId }: { vId: string }) => vId)).size
  }
  // The first month has 11 booked vouchers and 2 that carry profit forward, one for each closing.
  // The second has 8 and 1.
  expect([await vouchersFrom(first), await vouchersFrom(second)]).toEqual([22, 9])

  // In December, the second month falls into the next year. The checks below hold anyway: they
  // look at the first month's column or at the shop, which has no amounts in the second month.
  const year = first.slice(0, 4)
  const month = `m${first.slice(4)}`
  const costs = await ask('report/getExpense', { year })
  expect(costs.find(({ acId }: { acId: string }) => acId === '5602')).toMatchObject({ [month]: '14500.00' })
  const [shop] = await ask('report/getAssitExpense', { year, entryType: '部门' })
  // 50000 - 28000 - 5500 = 16500.
  expect(shop).toMatchObject({ acName: '门店', total: '16500.00', [month]: '16500.00' })
  const ofShop = await ask('report/getExpense', { year, entryType: '部门', entryId: shop.acId })
  expect(ofShop.map(({ acId, total }: Record<string, string>) => [acId, total])).toEqual([
    ['5001', '50000.00'],
    ['5401', '28000.00'],
    ['5602', '5500.00'],
  ])
  const below = await ask('report/getExpense', { year, entryType: '部门', entryId: shop.acId, pId: '5602' })
  expect(below.map(({ acId, total }: Record<string, string>) => [acId, total])).toEqual([['560203', '5500.00']])

  const levels: TreeNode[][] = [[await ask('report/dupont', { period: first })]]
  // Collects the tree level by level until a level has no nodes, hence the 0 at the end of the
  // expected counts.
  while (levels.at(-1)!.length) levels.push(levels.at(-1)!.flatMap(({ children }) => children ?? []))
  expect(levels.map((level) => level.length)).toEqual([1, 2, 4, 7, 7, 4, 0])
  expect(levels.slice(0, 3).flatMap((level) => level.map(({ value }) => value))).toEqual([
    '2.14%', // Return on equity: 3275.77/153275.77
    '1.72%', // Return on assets: 3275.77/189974.50
    '1.24', // Assets / equity: 189974.50/153275.77
    '6.55%', // Profit / sales: 3275.77/50000
    '0.26', // Sales / assets: 50000/189974.50
    '1', // The row "常数": assets / equity = 1 / (1 − debts / assets)
    '19.32%', // Debts / assets: 36698.73/189974.50
  ])
})

test('every account of the first level counts on the balance sheet, once', () => {
  for (const { acId, type } of standardAccounts) {
    // Both signs are tried because a balance can change sides on the sheet, as an overpaid
    // receivable does.
    for (const closing of ['100.00', '-100.00']) {
      // The account stands alone, so the sheet must be off by exactly its balance. A forgotten
      // account would give 0, one counted twice 200.
      const { assets, debts, owned } = balanceSheet([{ acId, type, closing, profit: '0' }])
      expect(Number(assets) - Number(debts) - Number(owned), acId).toBe(Number(closing))
    }
  }
})

test('every account of profit and loss counts in the profit statement, once', () => {
  for (const { acId, type } of standardAccounts.filter(({ type }) => type === '损益')) {
    // A forgotten account would leave the net profit without its 100.00, and one counted twice
    // would double it.
    const statement = profitStatement([{ acId, type, closing: '0', profit: '100.00' }])
    expect(statement.at(-1), acId).toMatchObject({ name: '四、净利润', amt2: '100.00' })
  }
})
