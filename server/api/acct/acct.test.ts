/*
 * Drives vouchers, accounts, opening balances, settlement and the profit statement through the
 * server's calls and checks the replies. The tests share one server and one signed-in user, but
 * each creates its own books, so their numbers and balances don't mix. Vouchers are written as
 * short tuples, which linesOf turns into the objects that the server takes and book sends.
 */
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { monthEnd, monthStart } from '../../../rules/dates'
import { openTestServer } from '../../testing/server'

const testServer = await openTestServer()
const lin = await testServer.signIn('lin')

/**
 * New books already contain accounts such as 1002 and 5001, so a test can book at once.
 */
const newBooks = async (): Promise<string> => (await lin('/acct/team/create', { teamName: '新账套' })).obj.teamId

/** [account, debit, credit] */
type Line = [acId: string, debit: string, credit: string, more?: object]
/**
 * The fourth element is spread last, so it can replace the empty detail.
 */
const linesOf = (lines: readonly Line[]) =>
  lines.map(([acId, debit, credit, more]) => ({ acId, debit, credit, detail: '', ...more }))
/**
 * Fields in `more` override the defaults. Calls that all keep number 1 still succeed, because the
 * server picks a free number unless ifTypedNo is 'Y'.
 */
const book = (teamId: string, vDate: string, lines: readonly Line[], more: object = {}) =>
  lin('/acct/voucher/create', { teamId, vDate, vNo: 1, itemList: linesOf(lines), ...more })

/**
 * Balances, as 1,130.00 = 1000 + 130. The amounts also cover two accepted spellings, with a
 * thousands separator and without decimals.
 */
const sale: readonly Line[] = [
  ['1002', '1,130.00', ''],
  ['5001', '', '1000'],
  ['222101', '', '130'],
]

test('vouchers that don’t balance, use wrong accounts or belong to a closed month are refused', async () => {
  const [teamId, foreign] = [await newBooks(), await newBooks()]
  const [inMonth, before] = [monthStart(), monthStart(-1)]
  // Account 100201 now exists in the other books only. Using it below shows that accounts are
  // looked up within the team.
  const { acId: foreignAccount } = (
    await lin('/acct/ac/create', { teamId: foreign, pId: '1002', selfId: '01', selfName: '工商银行' })
  ).obj
  // Each case holds a text expected in the refusal, the lines and, if needed, a date. The first
  // misses the balance by 0.01; 5602 is refused because it has subaccounts such as 560201.
  const wrong: [string, Line[], string?][] = [
    [
      '借贷不平',
      [
        ['1001', '100', ''],
        ['1002', '', '99.99'],
      ],
    ],
    [
      '非明细科目',
      [
        ['5602', '100', ''],
        ['1002', '', '100'],
      ],
    ],
    [
      '不存在',
      [
        [foreignAccount, '100', ''],
        ['1002', '', '100'],
      ],
    ],
    [
      '没有金额',
      [
        ['1001', '', ''],
        ['1002', '', ''],
      ],
    ],
    [
      '金额不正确',
      [
        ['1001', 'abc', ''],
        ['1002', '', '100'],
      ],
    ],
    ['同时', [['1001', '100', '100']]],
    ['添加分录', []],
    ['反结账', [...sale], before],
  ]
  for (const [reason, lines, date = inMonth] of wrong) {
    expect((await book(teamId, date, lines)).msg, reason).toContain(reason)
  }
  // The database, too, refuses a voucher whose debit and credit differ.
  const { vId } = (await book(teamId, inMonth, sale)).obj
  // Bypasses the server's own checks: the debit of the first line drops from 1130 to 1, while the
  // credits still add up to 1130.
  const spoil = testServer.db.execute(sql`update acct_line set debit = 1 where v_id = ${vId} and position = 0`)
  // Drizzle wraps the database's error, so the original message is in `cause`.
  await expect(spoil).rejects.toMatchObject({ cause: { message: 'debit and credit of a voucher differ' } })
  expect((await lin('/acct/voucher/update', { vId, vNo: 1, vDate: monthStart(1), itemList: linesOf(sale) })).msg).toBe(
    '不可更改月份',
  )
})

test('vouchers saved at the same moment get different numbers; a typed number is kept or refused', async () => {
  const teamId = await newBooks()
  const proposed = (await lin('/acct/voucher/getNewNo', { teamId, vDate: monthEnd() })).obj
  // All five requests carry the same proposed number and run at once. The replies are sorted
  // because it's open which one gets which number.
  const replies = await Promise.all(Array.from({ length: 5 }, () => book(teamId, monthEnd(), sale, { vNo: proposed })))
  expect(replies.map(({ obj }) => obj.vNo).sort()).toEqual([1, 2, 3, 4, 5])
  // A typed number is binding: 3 is taken and refused, while 9 is free and kept, although it
  // leaves a gap after 5.
  expect((await book(teamId, monthEnd(), sale, { vNo: 3, ifTypedNo: 'Y' })).msg).toBe('该凭证号已被使用')
  expect((await book(teamId, monthEnd(), sale, { vNo: 9, ifTypedNo: 'Y' })).obj.vNo).toBe(9)
  // Numbering starts again each month, so 3 is free in the next month though taken in this one.
  expect((await lin('/acct/voucher/getNewNo', { teamId, vDate: monthStart(1) })).obj).toBe(1)
  expect((await book(teamId, monthStart(1), sale, { vNo: 3, ifTypedNo: 'Y' })).obj.vNo).toBe(3)
})

test('the first subaccount takes over the opening balance, the last returns it; an account with vouchers can’t get subaccounts', async () => {
  const teamId = await newBooks()
  const list = [
    { acId: '1002', debit: '5,000.00', credit: '' },
    { acId: '3001', debit: '', credit: '5000' },
  ]
  // Without its first entry the list has a credit of 5000 and no debit.
  expect((await lin('/acct/acinit/update', { teamId, list: list.slice(1) })).msg).toContain('借贷不平')
  await lin('/acct/acinit/update', { teamId, list })
  const { selfId, ifCanAdd } = (await lin('/acct/ac/getNewAc', { teamId, pId: '1002' })).obj
  expect([selfId, ifCanAdd]).toEqual(['01', 'Y'])
  await lin('/acct/ac/create', { teamId, pId: '1002', selfId, selfName: '工商银行' })
  const openings = (await lin('/acct/acinit/getList', { teamId })).obj as { acId: string; debit: string }[]
  // Exactly one debit may be left, on the subaccount; 1002 itself must have none.
  expect(openings.filter(({ debit }) => debit)).toMatchObject([{ acId: '100201', debit: '5000.00' }])

  // The last subaccount gives the balance back. While there are others, the server can't know which one should have it.
  const remove = async (acId: string) => (await lin('/acct/ac/delete', { teamId, acId })).msg
  await lin('/acct/ac/create', { teamId, pId: '1002', selfId: '02', selfName: '农业银行' })
  expect(await remove('100201')).toBe('该会计科目有期初余额，不能删除')
  // The order matters: 100202 holds nothing and can go, which makes 100201 the last one, so that
  // its 5000 returns to 1002.
  expect([await remove('100202'), await remove('100201')]).toEqual(['删除成功', '删除成功'])
  expect((await lin('/acct/acinit/getList', { teamId })).obj).toContainEqual(
    expect.objectContaining({ acId: '1002', debit: '5000.00' }),
  )
  // Takes the balance over once more and gives the next voucher an account without subaccounts to
  // book on.
  await lin('/acct/ac/create', { teamId, pId: '1002', selfId, selfName: '工商银行' })

  // From here on 1001 is used in a voucher, so both the proposal and the attempt to add a
  // subaccount must say no.
  await book(teamId, monthStart(), [
    ['100201', '1', ''],
    ['1001', '', '1'],
  ])
  expect((await lin('/acct/ac/getNewAc', { teamId, pId: '1001' })).obj.ifCanAdd).toBe('N')
  expect((await lin('/acct/ac/create', { teamId, pId: '1001', selfId: '01', selfName: '门店' })).msg).toContain(
    '已在记账凭证中使用',
  )
  await lin('/acct/ac/updateAcName', { teamId, acId: '100201', selfName: '建设银行' })
  const { list: found } = (await lin('/acct/ac/getList', { teamId, keyword: '建设银行' })).obj
  expect(found).toMatchObject([{ acId: '100201', acName: '银行存款-建设银行', path: '0-1002-100201' }])
})

test('renaming an account also changes the names of its subaccounts', async () => {
  const teamId = await newBooks()
  // "𠮷" is a single character for the database, but two for JavaScript's `length`.
  await lin('/acct/ac/create', { teamId, pId: '1122', selfId: '01', selfName: '𠮷野家' })
  // A second level shows that only the middle part of a longer name changes.
  await lin('/acct/ac/create', { teamId, pId: '112201', selfId: '01', selfName: '杭州店' })
  // The old name 应收账款-𠮷野家 has 8 characters for the database but 9 by JavaScript's count. Cutting
  // off 9 would swallow the hyphen before 杭州店.
  await lin('/acct/ac/updateAcName', { teamId, acId: '112201', selfName: '吉野家' })
  const { list } = (await lin('/acct/ac/getList', { teamId, keyword: '吉野家' })).obj
  expect(list).toMatchObject([{ acName: '应收账款-吉野家' }, { acName: '应收账款-吉野家-杭州店' }])
})

test('carrying profit and loss forward by hand doesn’t change the profit statement', async () => {
  const teamId = await newBooks()
  const month = monthStart()
  await book(teamId, month, sale)
  await book(teamId, month, [
    ['560101', '300', ''],
    ['1002', '', '300'],
  ])
  // Empties both accounts: 1000 of revenue less 300 of expenses leaves 700 for 3103.
  const closing: Line[] = [
    ['5001', '1000', ''],
    ['560101', '', '300'],
    ['3103', '', '700'],
  ]
  // Carries only the revenue at first, so that the update below has something to correct. It is
  // the month's third voucher, hence number 3 there.
  const { vId } = (await book(teamId, month, closing.slice(0, 1).concat([['3103', '', '1000']]))).obj
  // A closing voucher that somebody wrote by hand can be corrected like any other.
  const itemList = linesOf(closing)
  expect((await lin('/acct/voucher/update', { vId, vNo: 3, vDate: month, itemList })).msg).toBe('保存成功')
  const period = month.replaceAll('-', '').slice(0, 6)
  const { obj } = await lin('/acct/report/getProfitloss', { teamId, period })
  const amounts = Object.fromEntries(obj.map(({ name, amt2 }: Record<string, string>) => [name, amt2]))
  // The statement must still show 1000 - 300 = 700, although the closing voucher has brought both
  // accounts to zero.
  expect(amounts).toMatchObject({ '一、营业收入': '1000.00', 销售费用: '300.00', '四、净利润': '700.00' })
  // Reads the profit or loss that is still to be carried forward.
  const left = async () => (await lin('/acct/settle/getInfo', { teamId })).obj.noSettleProfitLossAmt
  expect(await left()).toBe('0.00')

  // The next two vouchers don't count as carrying profit forward. The first moves an expense to another account. The
  // second pays an expense together with a dividend.
  await book(teamId, month, [
    ['560201', '120', ''],
    ['560101', '', '120'],
  ])
  await book(teamId, month, [
    ['560201', '50', ''],
    ['310401', '400', ''],
    ['1002', '', '450'],
  ])
  // Both vouchers count in the statement: 300 - 120 = 180 for the first expense, 120 + 50 = 170
  // for the second.
  const corrected = (await lin('/acct/report/getProfitloss', { teamId, period })).obj
  expect(corrected.find(({ name }: { name: string }) => name === '销售费用').amt2).toBe('180.00')
  expect(corrected.find(({ name }: { name: string }) => name === '管理费用').amt2).toBe('170.00')
  // Moving 120 between two expenses cancels out, and the 400 on 310401 is no expense, so only the
  // 50 remains.
  expect(await left()).toBe('-50.00')
})

test('closing a month or carrying its profit is refused if vouchers have been added or deleted since the page was loaded', async () => {
  const teamId = await newBooks()
  // Fetches the mark for the state of the books that a page sends back, by which the server
  // notices later changes.
  const look = async () => (await lin('/acct/settle/getInfo', { teamId })).asOf
  const sell = async () =>
    (
      await book(teamId, monthStart(), [
        ['1001', '5', ''],
        ['5001', '', '5'],
      ])
    ).obj
  const before = await look()
  const { vId } = await sell()
  await sell()
  // Taken after both additions but before the deletion, so it is outdated by the deletion alone.
  // The voucher deleted is the older one, so the newest voucher stays the same.
  const between = await look()
  await lin('/acct/voucher/delete', { vId })
  for (const asOf of [before, between]) {
    for (const step of ['settleProfitLoss', 'settle']) {
      expect(await lin(`/acct/settle/${step}`, { teamId, asOf }), step).toMatchObject({ isOutdated: true })
    }
  }
  expect((await lin('/acct/settle/settleProfitLoss', { teamId, asOf: await look() })).state).toBe('success')
  const [carrying] = (await lin('/acct/voucher/getList', { teamId, detail: '结转' })).obj.list
  expect(carrying.vDate).toBe(monthEnd())
  // Sends the generated voucher back with other lines. Unlike the handwritten closing voucher in
  // the test above, it must not be changed.
  const { msg } = await lin('/acct/voucher/update', { ...carrying, itemList: linesOf(sale) })
  expect(msg).toBe('结转凭证不能修改，请删除后重新生成')
})

test('a page loaded earlier can’t restore an opening balance that was emptied', async () => {
  const teamId = await newBooks()
  // Puts the same sum on both sides, so that only an outdated asOf can be the reason for a
  // refusal.
  const write = (sum: string, asOf?: string) => {
    const list = [
      { acId: '1001', debit: sum, credit: '' },
      { acId: '3001', debit: '', credit: sum },
    ]
    return lin('/acct/acinit/update', { teamId, asOf, list })
  }
  await write('700')
  const { asOf } = await lin('/acct/acinit/getList', { teamId })
  await write('')
  expect(await write('700', asOf)).toMatchObject({ isOutdated: true })
  // Shows that the refused write left nothing behind, since an opening balance on 1001 would
  // prevent its deletion.
  expect((await lin('/acct/ac/delete', { teamId, acId: '1001' })).msg).toBe('删除成功')
})

test('a search reads long vouchers once, not again for each of their lines', async () => {
  const teamId = await newBooks()
  const pair: Line[] = [
    ['1001', '1', '', { detail: '摘'.repeat(500) }],
    ['1002', '', '1'],
  ]
  // 250 pairs make 500 lines per voucher, half of them with a detail of 500 characters, so reading
  // a voucher again for each line would take noticeably long.
  const lines = Array.from({ length: 250 }, () => pair).flat()
  const begun = performance.now()
  for (let vNo = 1; vNo <= 20; vNo++) await book(teamId, monthStart(), lines, { vNo })
  const written = performance.now()

  const search = async (more: object) => (await lin('/acct/voucher/getList', { teamId, rows: 1000, ...more })).obj.list
  expect(await search({ detail: '查无' })).toEqual([])
  // Measures the search against the time taken to write the same vouchers, which adapts the limit
  // to the speed of the machine.
  expect(performance.now() - written).toBeLessThan(written - begun)
  const numbers = (await search({ acId: '1002', page: 2 })).map(({ vNo }: { vNo: number }) => vNo)
  // A match lists the whole voucher, so all 500 lines appear although only 250 use 1002. With 1000
  // rows a page and the highest numbers first, page 1 holds vouchers 20 and 19, page 2 holds 18
  // and 17.
  expect(numbers).toEqual([...Array(500).fill(18), ...Array(500).fill(17)])
})
