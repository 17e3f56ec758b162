/*
 * Checks the cash book through its endpoints: who may change which records, how amounts are read,
 * and whether lists, balances and totals by category agree with sums worked out separately. Most
 * tests share the sample team, where they add records dated today. The tests of totals keep clear
 * of those, one with a team of its own, the other with a separate account and dates in 2019.
 */
import { sql } from 'drizzle-orm'
import { describe, expect, test } from 'vitest'
import { previousDay, today } from '../../../rules/dates'
import { openSampleTeam, type Caller } from '../../testing/server'

/**
 * The tests call people by what they may do, as permissions are the point here.
 */
const {
  testServer,
  lin: administrator,
  zhao: operator,
  sun: viewer,
  outsider: stranger,
  teamId,
} = await openSampleTeam('cash')

const account = async (acName: string) => (await administrator('/cash/ac/create', { teamId, acName })).obj.acId
const category = async (inOut: string, typeName: string) =>
  (await administrator('/cash/type/create', { teamId, inOut, typeName })).obj.typeId
/**
 * Fields in `record` replace the defaults. The whole reply is returned, not just `obj`, because
 * several tests expect a refusal.
 */
const add = (caller: Caller, record: object) =>
  caller('/cash/rec/create', { teamId, inOut: 'in', amount: '1', recDate: today(), ...record })

test('operators change their own recent records, administrators all, and others none', async () => {
  const yesterday = previousDay(today())
  expect((await add(viewer, {})).state).toBe('noPermit')
  expect((await add(stranger, {})).state).toBe('noMember')
  const own = (await add(operator, {})).obj.recId
  const ofYesterday = (await add(operator, { recDate: yesterday })).obj.recId
  // Dated two days ago but created just now, like the others. The refusal below thus shows that
  // `recDate` decides what is recent, not the time of creation.
  const old = (await add(operator, { recDate: previousDay(yesterday) })).obj.recId
  const others = (await add(administrator, {})).obj.recId

  // A successful change also moves the record to today. The administrator must therefore change
  // `old` after the operator has tried, or the operator would find a recent record.
  const change = (caller: Caller, recId: string) =>
    caller('/cash/rec/update', { recId, inOut: 'in', amount: '2', recDate: today() }).then(({ state }) => state)
  expect(await change(operator, own)).toBe('success')
  expect(await change(operator, ofYesterday)).toBe('success')
  expect(await change(operator, old)).toBe('noPermit')
  expect(await change(operator, others)).toBe('noPermit')
  expect(await change(viewer, own)).toBe('noPermit')
  expect(await change(administrator, old)).toBe('success')
  expect((await operator('/cash/rec/delete', { recId: others })).state).toBe('noPermit')
  // The request has no `teamId`, so the server must find the team through the record to know that
  // the caller isn't a member.
  expect((await stranger('/cash/rec/getInfo', { recId: own })).state).toBe('noMember')
  expect((await administrator('/cash/rec/delete', { recId: own })).state).toBe('success')
  expect((await administrator('/cash/rec/getInfo', { recId: own })).state).toBe('error')
})

test('a month’s totals of a small shop agree with a calculation by hand', async () => {
  const book = (await administrator('/cash/team/create', { teamName: '小店' })).obj.teamId
  const ask = async (path: string, body: object = {}) => (await administrator(path, { teamId: book, ...body })).obj
  const { acId: till } = await ask('/cash/ac/create', { acName: '收银台' })
  const { acId: bank } = await ask('/cash/ac/create', { acName: '对公账户' })
  const { typeId: sales } = await ask('/cash/type/create', { inOut: 'in', typeName: '零售' })
  const { typeId: rent } = await ask('/cash/type/create', { inOut: 'out', typeName: '店租' })
  const addOn = (recDate: string, inOut: string, amount: string, acId: string, typeId = '') =>
    ask('/cash/rec/create', { recDate, inOut, amount, acId, typeId })
  // February 28 and April 1 lie just outside the month, March 1 and 31 on its edges. A range that
  // is off by a day at either end would change the totals.
  await addOn('2026-02-28', 'in', '500', till, sales)
  await addOn('2026-03-01', 'in', '12,300.50', bank, sales)
  await addOn('2026-03-10', 'out', '4000', bank, rent)
  await addOn('2026-03-15', 'in', '860', till)
  const { recId } = await addOn('2026-03-31', 'out', '199.99', till)
  await addOn('2026-04-01', 'out', '300', till, rent)

  const balances = async (date = '') => {
    const accounts: Record<'acId' | 'balance', string>[] = await ask('/cash/rec/getBalanceList', { date })
    return [till, bank].map((acId) => accounts.find((account) => account.acId === acId)!.balance)
  }
  // `getList` reads `startDate` and `getAmountByType` reads `beginDate`, so one object with both
  // serves the two.
  const march = { startDate: '2026-03-01', beginDate: '2026-03-01', endDate: '2026-03-31' }
  // Income is 12300.50 + 860 = 13160.50 and expenses are 4000 + 199.99 = 4199.99, which leaves
  // 8960.51. The 500 from February isn't carried over. Newest records come first.
  expect(await ask('/cash/rec/getList', march)).toMatchObject({
    ...{ income: '13160.50', expend: '4199.99', balance: '8960.51' },
    list: [{ amount: '199.99' }, { amount: '860.00' }, { amount: '4000.00' }, { amount: '12300.50' }],
  })
  // The page holds just the fourth record, but the income is still that of the whole month.
  expect(await ask('/cash/rec/getList', { ...march, page: 2, rows: 3 })).toMatchObject({
    income: '13160.50',
    list: [{ amount: '12300.50' }],
  })
  expect(await ask('/cash/rec/getAmountByType', march)).toEqual({
    inInfo: {
      inAmount: '13160.50',
      types: [
        { typeName: '零售', amount: '12300.50' },
        { typeName: '未分类', amount: '860.00' },
      ],
    },
    outInfo: {
      outAmount: '4199.99',
      types: [
        { typeName: '店租', amount: '4000.00' },
        { typeName: '未分类', amount: '199.99' },
      ],
    },
  })
  // Balances count from the first record on, unlike the month's totals. The till has 500 + 860 −
  // 199.99 = 1160.01 at the end of March, and 300 less once April 1 is included. The bank has
  // 12300.50 − 4000 = 8300.50 both times.
  expect([await balances('2026-03-31'), await balances()]).toEqual([
    ['1160.01', '8300.50'],
    ['860.01', '8300.50'],
  ])

  // An expense stays an expense, whatever `inOut` says.
  const correct = (typeId: string) =>
    administrator('/cash/rec/update', {
      recId,
      inOut: 'in',
      amount: '99.99',
      acId: till,
      typeId,
      recDate: '2026-03-31',
    })
  // `sales` exists, but as a category for income. The record remains an expense, so the category
  // isn't found for it.
  expect((await correct(sales)).msg).toContain('所选分类不存在')
  expect((await correct(rent)).state).toBe('success')
  // The expense fell from 199.99 to 99.99, so the till gains 100. Had the record become income,
  // the till would show 1159.99.
  expect(await balances()).toEqual(['960.01', '8300.50'])

  await addOn('2026-04-02', 'in', '70', '')
  await addOn('2026-04-03', 'out', '90.50', '')
  const last = async (date = '') => (await ask('/cash/rec/getBalanceList', { date })).at(-1)
  // The row for records without an account comes last, and is missing until there is such a
  // record: on April 1 the list still ends with the bank. Then come 70.00 and 70 − 90.50 = −20.50.
  expect([await last('2026-04-01'), await last('2026-04-02'), await last()]).toMatchObject([
    { acName: '对公账户' },
    { acName: '未选账户', balance: '70.00' },
    { acName: '未选账户', balance: '-20.50' },
  ])
})

test('amounts are read as people type them, or refused', async () => {
  // What is typed, with the amount as stored, or null if the server must refuse it. Zero and
  // negative amounts are refused because `inOut` gives the direction.
  const amounts = {
    '1,234.50': '1234.50',
    '12.5': '12.50',
    '-5': null,
    abc: null,
    '': null,
    '0': null,
    '12345678901234567890': null,
  }
  for (const [typed, kept] of Object.entries(amounts)) {
    const { obj, state } = await add(administrator, { amount: typed })
    // The second argument names the typed amount if the check fails, which the loop would
    // otherwise hide.
    expect(state, typed).toBe(kept ? 'success' : 'error')
    if (kept) expect((await administrator('/cash/rec/getInfo', { recId: obj.recId })).obj.amount).toBe(kept)
  }
})

test('a record can’t use an account of another team, or an expense category for income', async () => {
  const expense = await category('out', '场租')
  // `add` makes income unless told otherwise, so a category for expenses doesn't fit.
  expect((await add(administrator, { typeId: expense })).state).toBe('error')
  const { obj: other } = await administrator('/cash/team/create', { teamName: '另一本账' })
  // A new team has an account from the start, so there is one to borrow.
  const { obj: foreign } = await administrator('/cash/ac/getList', { teamId: other.teamId })
  expect((await add(administrator, { acId: foreign[0].acId })).msg).toContain('所选账户不存在')
})

test('accounts in use can’t be deleted, and categories’ endpoints don’t delete accounts', async () => {
  const acId = await account('收银台')
  // The account isn't in use yet, so the error can't come from that rule: the endpoint for
  // categories must not recognise the id.
  expect((await administrator('/cash/type/delete', { typeId: acId })).state).toBe('error')
  // From here on a record refers to the account, which is what blocks the deletion.
  await add(administrator, { acId })
  expect((await administrator('/cash/ac/delete', { acId })).msg).toContain('不能删除')
  expect((await viewer('/cash/ac/updateAcName', { acId, acName: '我的' })).state).toBe('noPermit')
})

test('account and category names are unique, but income and expenses may share a category name', async () => {
  await account('小金库')
  const { acId } = (await administrator('/cash/ac/create', { teamId, acName: '大金库' })).obj
  const rename = (acName: string) => administrator('/cash/ac/updateAcName', { acId, acName })
  expect((await rename('小金库')).msg).toBe('已有名称相同的账户')
  // Saving a name unchanged must work, so the check for duplicates may not count the account
  // itself.
  expect((await rename('大金库')).state).toBe('success')
  await category('in', '杂项')
  await category('out', '杂项')
  // Names of categories need to be unique within income or within expenses, and this repeats one
  // within expenses.
  const again = { teamId, inOut: 'out', typeName: '杂项' }
  expect((await administrator('/cash/type/create', again)).msg).toBe('已有名称相同的分类')
})

test('a form sent again after a lost reply makes one record', async () => {
  const form = { formId: '1-2-3-4/0', detail: '只记一次' }
  // Both requests run at once, so neither can count on finding the other's record already stored.
  // They must return the same `recId`.
  const [first, second] = await Promise.all([add(operator, form), add(operator, form)])
  expect(second.obj).toEqual(first.obj)
  // A person may change the form before sending it again. The server then refuses it: they would otherwise think that
  // the changes were saved. `earlier` contains the reply that was lost.
  expect(await add(operator, { ...form, amount: '99' })).toMatchObject({
    state: 'error',
    earlier: { meaning: 'creation', reply: { obj: first.obj } },
  })
  // Neither the repeated form nor the changed one added a second record.
  expect((await operator('/cash/rec/getList', { teamId, detail: '只记一次' })).obj.list).toHaveLength(1)
})

describe('100,000 records', () => {
  test('totals agree to the cent with totals added up here', async () => {
    const acId = await account('大账户')
    const typeId = await category('in', '大类')
    // Writes straight to the table, as 100,000 requests would take too long. The remainder spreads
    // the amounts between 0.01 and 10,000.02: n = 1 gives 79.19. Every third record is an expense
    // without a category. Adding `n % 365` days keeps the dates within 2019.
    await testServer.db.execute(sql`
      insert into cash_record (team_id, is_in_out, amount, ac_id, type_id, rec_date, creator_id)
      select ${teamId}, case when n % 3 = 0 then 'out' else 'in' end, (n * 7919 % 1000003)::numeric / 100, ${acId},
        case when n % 3 = 0 then null else ${typeId}::bigint end, date '2019-01-01' + n % 365, ${administrator.userId}
      from generate_series(1, 100000) n`)
    // Added up in whole fen: floating-point numbers would lose cents.
    const fen = { in: 0, out: 0 }
    // Must follow the same formula as the SQL above. The sums stay below 10^11 or so, where whole
    // numbers are still exact.
    for (let n = 1; n <= 100_000; n++) fen[n % 3 ? 'in' : 'out'] += (n * 7919) % 1_000_003
    // Pads the fen to two digits, so that 105 becomes "1.05". It suits amounts from 0 up, which is
    // enough as income here is about twice the expenses.
    const money = (amount: number) => `${Math.trunc(amount / 100)}.${String(amount % 100).padStart(2, '0')}`

    const year = { startDate: '2019-01-01', endDate: '2019-12-31' }
    const { obj } = await administrator('/cash/rec/getList', { teamId, ...year, acId })
    expect(obj).toMatchObject({ income: money(fen.in), expend: money(fen.out), balance: money(fen.in - fen.out) })
    // The date keeps later records out of the balances.
    const { obj: balances } = await administrator('/cash/rec/getBalanceList', { teamId, date: '2019-12-31' })
    expect(balances.find((each: { acId: string }) => each.acId === acId).balance).toBe(money(fen.in - fen.out))
    // Totals by category aren't limited to the account, so no other test may add records dated
    // 2019 to this team.
    const { obj: byType } = await administrator('/cash/rec/getAmountByType', {
      teamId,
      beginDate: year.startDate,
      endDate: year.endDate,
    })
    expect(byType.inInfo).toEqual({ inAmount: money(fen.in), types: [{ typeName: '大类', amount: money(fen.in) }] })
    expect(byType.outInfo.types).toEqual([{ typeName: '未分类', amount: money(fen.out) }])
  })
})
