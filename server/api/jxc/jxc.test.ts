/*
 * Tries out the inventory endpoints on one sample team, both as the company's program, through
 * `bring`, and as signed-in people with different rights. The tests share this team and its data,
 * so they use their own quotation numbers or months, or compare a sum before and after.
 * `settings.inventoryKey` is shared as well: it is set before the tests, and the last one changes
 * it and puts it back.
 */
import { execSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { subtract } from '../../../rules/decimals'
import { sentMessages } from '../../external/standIns'
import { settings } from '../../settings'
import { openSampleTeam, teamIdOfProduct, type Caller } from '../../testing/server'

const key = 'a long random key'
const { testServer, lin, zhao, sun, teamId } = await openSampleTeam('jxc')
settings.inventoryKey = key
/**
 * `sent` comes last so that a test can replace the key or the team.
 */
const bring = (call: string, sent: object) => testServer.stranger(`/jxc/exchange/${call}`, { key, teamId, ...sent })

/**
 * The fifth decimal matters. The price is first rounded to 113.005, and 3 × 113.005 = 339.015
 * gives 339.02; the unrounded price would give 339.01488 and thus 339.01.
 */
const cake = { prodName: '蛋糕', qty: '3', taxPrice: '113.00496', unit: '个' }
const quote = { quoNo: 'Q1', quoDate: '2026-03-01', cusNo: '100001', vatRate: '13', itemList: [cake] }
const findQuote = async (keyword: string) => (await sun('/jxc/quo/getList', { teamId, keyword })).obj

test('a customer copied from the CRM gets a quotation, which two people read, discuss and print', async () => {
  const crm = await teamIdOfProduct(lin, 'crm')
  const mobile = '13800000000'
  await lin('/crm/bindJxc/sendSmsForBind', { jxcTeamId: teamId, mobile })
  // The code exists only in the text message, which `sentMessages` has kept. Without such a
  // message, the `!` lets the test fail here.
  const code = /验证码是(\d+)/.exec(sentMessages.find(({ text }) => text.includes('进销存'))!.text)![1]
  await lin('/crm/bindJxc/updateJxc', { teamId: crm, jxcTeamId: teamId, mobile, code })
  const { obj: created } = await sun('/crm/cus/create', { teamId: crm, cusName: '新开的店', cusNo: 'T1' })
  const { obj: levels } = await sun('/crm/cus/getJxcLevelList', { teamId: crm })
  // The copy gets another number than the CRM's `T1`, so finding `N1` below proves that the number
  // chosen for the copy is used.
  const copy = { cusNo: 'N1', cusName: '新开的店', salesId: sun.userId, levelId: levels[0].levelId }
  await sun('/crm/cus/copyToJxc', { cusId: created.cusId, ...copy })

  const known = { cusNo: 'N1', cusName: '新开的店', levelName: '批发', salesName: '孙芒种' }
  expect((await bring('getCustomerList', {})).obj.list).toContainEqual(expect.objectContaining(known))
  const [picked] = (await zhao('/jxc/cus/getList', { teamId, keyword: '新开' })).obj.list
  expect(picked).toMatchObject(known)

  const sumOfAll = async () => (await zhao('/jxc/quo/getList', { teamId })).obj.quoTaxAmt
  // The team may have quotations already, so the test checks by how much the sum grows.
  const before = await sumOfAll()
  expect((await bring('saveQuotationList', { list: [{ ...quote, quoNo: 'N-1', cusNo: 'N1' }] })).state).toBe('success')
  expect(subtract(await sumOfAll(), before)).toBe('339.02')
  const { list, quoTaxAmt } = (await zhao('/jxc/quo/getList', { teamId, cusId: picked.cusId })).obj
  expect({ count: list.length, quoTaxAmt }).toEqual({ count: 1, quoTaxAmt: '339.02' })
  const { quoId } = list[0]
  // The quotation was sent without a salesperson; the name comes from the customer. The price
  // without tax is 113.005 / 1.13 = 100.0044. The amount without tax is taken from the rounded
  // total, 339.02 / 1.13 = 300.02, since 3 × 100.0044 would give only 300.01.
  expect((await sun('/jxc/quo/getInfo', { quoId })).obj).toMatchObject({
    ...{ cusName: '新开的店', salesName: '孙芒种', vatRate: '13', quoTaxAmt: '339.02', quoAmt: '300.02' },
    itemList: [{ prodName: '蛋糕', price: '100.0044', taxAmt: '339.02' }],
  })

  const about = { teamId, docType: 'quo', docId: quoId }
  await sun('/jxc/reply/create', { ...about, detail: '能便宜吗' })
  await zhao('/jxc/reply/create', { ...about, detail: ' @孙芒种 可以' })
  const { obj: talk } = await sun('/jxc/reply/getInfoList', about)
  expect(talk.map(({ replyUserName }: { replyUserName: string }) => replyUserName)).toEqual(['孙芒种', '赵立春'])

  for (const reader of [sun, zhao]) {
    const address = `/jxc/quo/printNote?quoId=${quoId}&teamId=${teamId}&type=pdf`
    const { obj: signed } = await reader('/common/signLink', { address })
    // This request carries no session, so the signature alone opens the PDF. The same address
    // without it ends in `sessionTimeout`.
    const note = await testServer.server.request(signed)
    expect(note.headers.get('content-type')).toBe('application/pdf')
    expect(await (await testServer.server.request(address)).json()).toMatchObject({ state: 'sessionTimeout' })
  }
})

test('a quotation sent again updates the existing one, which needs approval again if it has changed', async () => {
  await bring('saveQuotationList', { list: [quote] })
  // The number was sent as `Q1`: the search ignores case.
  const [{ quoId }] = (await findQuote('q1')).list
  // Returns a list rather than one value, so that a deleted quotation shows as an empty list at
  // the end.
  const approval = async () => (await findQuote('q1')).list.map((row: { ifApprove: string }) => row.ifApprove)
  expect((await sun('/jxc/quo/approve', { teamId, quoIds: quoId })).state).toBe('noPermit')
  await zhao('/jxc/quo/approve', { teamId, quoIds: quoId })
  expect((await zhao('/jxc/quo/delete', { quoId })).msg).toBe('该报价单已审批，请先取消审批')
  // The same content again leaves the approval alone. Below, a new remark resets it to `N`, and
  // sending `ifApprove` as `Y` sets it without anybody approving in the app.
  await bring('saveQuotationList', { list: [quote] })
  expect(await approval()).toEqual(['Y'])
  await bring('saveQuotationList', { list: [{ ...quote, remark: '改了' }] })
  expect(await approval()).toEqual(['N'])
  await bring('saveQuotationList', { list: [{ ...quote, remark: '改了', ifApprove: 'Y' }] })
  expect(await approval()).toEqual(['Y'])
  // The quotation is approved at this point. The program may delete it all the same, while the
  // person above was refused.
  await bring('delete', { quotations: ['Q1'] })
  expect(await approval()).toEqual([])
})

test('a month’s quotations add up to the same total as by hand', async () => {
  const line = (qty: string, taxPrice: string) => ({ prodName: '蛋糕', qty, taxPrice })
  // M1 and M4 lie one day outside March on either side, and M2 and M3 on its first and last day,
  // so a shifted limit would change the result.
  const list = [
    { quoNo: 'M1', quoDate: '2024-02-29', itemList: [line('1', '10')] },
    { quoNo: 'M2', quoDate: '2024-03-01', itemList: [line('2', '100.25'), line('3', '0.5')] },
    { quoNo: 'M3', quoDate: '2024-03-31', itemList: [line('3', '10.1')], ifApprove: 'Y' },
    { quoNo: 'M4', quoDate: '2024-04-01', itemList: [line('1', '1000')] },
  ]
  await bring('saveQuotationList', { list: list.map((each) => ({ ...quote, ...each })) })
  const march = async (more = {}) => {
    const asked = { teamId, startDate: '2024-03-01', endDate: '2024-03-31', ...more }
    const { list, quoTaxAmt } = (await sun('/jxc/quo/getList', asked)).obj
    // Puts the total after the numbers, so that one comparison covers the rows, their order and
    // the sum.
    return [...list.map(({ quoNo }: { quoNo: string }) => quoNo), quoTaxAmt]
  }
  // The latest date comes first. M2 is 2 × 100.25 + 3 × 0.5 = 202.00 and M3 is 3 × 10.1 = 30.30,
  // together 232.30.
  expect(await march()).toEqual(['M3', 'M2', '232.30'])
  expect(await march({ ifApprove: 'N' })).toEqual(['M2', '202.00'])
  // Only M3 is approved, so page 2 has no rows, yet the total still covers everything that matches
  // the filter.
  expect(await march({ ifApprove: 'Y', rows: 1, page: 2 })).toEqual(['30.30'])
})

test('a quotation’s link opens for the customer while the quotation is approved', async () => {
  const customer = await testServer.signIn('new')
  await bring('saveQuotationList', { list: [{ ...quote, quoNo: 'S1' }] })
  const [{ quoId }] = (await findQuote('S1')).list
  const { guid } = (await sun('/jxc/quo/getInfo', { quoId })).obj
  // A function, because the same link is read before and after the approval.
  const read = () => customer('/jxc/quo/getInfoByGuid', { teamId, guid })
  expect((await read()).msg).toBe('报价单不存在或已撤回')
  await zhao('/jxc/quo/approve', { teamId, quoIds: quoId })
  // The customer learns neither the salesperson and the editors nor any id.
  expect((await read()).obj).toEqual({
    ...{ guid, quoNo: 'S1', quoDate: '2026-03-01', cusName: '云栖咖啡', remark: '', quoTaxAmt: '339.02' },
    itemList: [{ ...cake, taxPrice: '113.005', taxAmt: '339.02', prodSpec: '', remark: '', img: '' }],
  })
  // Reading by `guid` doesn't open the members' endpoint, which goes by `quoId`.
  expect((await customer('/jxc/quo/getInfo', { quoId })).state).toBe('noMember')
})

test('a team that is sent twice is created once, and only in a company of its administrator', async () => {
  expect((await lin('/jxc/team/create', { teamName: '仓库' })).state).toBe('error')
  const member = { userId: sun.userId, permitActs: ['quo_approve'] }
  // The undefined `teamId` replaces the one from `bring` and disappears in JSON, as the team
  // doesn't exist yet.
  const team = { teamId: undefined, teamName: '二号仓', adminId: lin.userId, ifEnableVat: 'Y', memberList: [member] }
  // This refusal must come before the team is created. The next call names a company of the
  // administrator and succeeds.
  expect((await bring('saveTeam', { ...team, coName: '别家' })).msg).toBe('管理员不在公司“别家”')
  const { obj } = await bring('saveTeam', { ...team, coName: '小满烘焙坊' })
  // Leaves out the company and still gets the same `teamId`, because name and administrator are
  // enough to find the team.
  expect((await bring('saveTeam', team)).obj).toEqual(obj)
  const seen = await sun('/jxc/team/getInfo', obj)
  expect(seen.obj).toMatchObject({ permitActs: ['quo_approve'], ifEnableVat: 'Y' })
  // The key travels in the same request as the settings, so this makes sure that it isn't saved
  // among them.
  expect(JSON.stringify(seen)).not.toContain(key)

  // If the team's quotations need no approval, even an approved one can be deleted.
  await bring('saveQuotationList', { ...obj, list: [{ ...quote, cusNo: '1', cusName: '老王', ifApprove: 'Y' }] })
  const [{ quoId }] = (await lin('/jxc/quo/getList', obj)).obj.list
  expect((await lin('/jxc/quo/delete', { quoId })).state).toBe('success')

  const sale = { docNo: 'D1', docDate: '2026-03-01', cusNo: '1', cusName: '老王', taxAmt: '9.5' }
  // Both entries have the same document and customer number. The one without a name must not add a
  // second customer, as the count at the end shows.
  await bring('saveDeliveryList', { ...obj, list: [sale, { ...sale, cusName: '' }] })
  await bring('saveLevels', { ...obj, levelNames: ['一级', '二级'] })
  await bring('saveLevels', { ...obj, levelNames: ['二级'] })
  const { list } = (await bring('getCustomerList', obj)).obj
  expect(list).toHaveLength(1)
})

test('a key made for one administrator, as exchange.md says, opens only that person’s teams', async () => {
  // Takes the command from the instructions themselves, without the sample id at its end, so that
  // the test fails if the documented command stops working.
  const [, command] = /^(node .*) 100123$/m.exec(readFileSync('server/api/jxc/exchange.md', 'utf8'))!
  const keyOf = ({ userId }: Caller) =>
    execSync(`${command} ${userId}`, { env: { ...process.env, INVENTORY_KEY: key }, encoding: 'utf8' }).trim()
  const [own, other] = [keyOf(lin), keyOf(zhao)]
  const stranger = await testServer.signIn('new')
  const team = { teamName: '三号仓', adminId: lin.userId }
  const withMember = (userId: string) => ({ ...team, memberList: [{ userId, permitActs: [] }] })
  // Works because this member already shares a team with the administrator.
  expect((await bring('saveTeam', { ...withMember(sun.userId), key: own })).state).toBe('success')
  expect((await bring('getCustomerList', { key: own })).state).toBe('success')

  expect((await bring('saveTeam', { ...team, key: other })).state).toBe('noPermit')
  // Foreign teams and people are refused like missing ones: another message would reveal that they exist.
  for (const id of [teamId, '600600600600']) {
    expect(await bring('getCustomerList', { key: other, teamId: id })).toMatchObject({ msg: '没有这个进销存团队' })
  }
  // The first id belongs to a real account, the second to none, and both get the same message.
  for (const id of [stranger.userId, '999999']) {
    const msg = `管理员的团队中没有用户ID为${id}的成员，请先在App中邀请`
    expect(await bring('saveTeam', { ...withMember(id), key: own })).toMatchObject({ msg })
  }
  // A key starts with the user id, followed by a hyphen. Putting another id in front of the rest
  // makes it invalid, so a key can't be turned into somebody else's.
  expect((await bring('getCustomerList', { key: `${zhao.userId}${own.slice(own.indexOf('-'))}` })).state).toBe(
    'noPermit',
  )
})

// Each row holds the title, the call, what replaces the usual key, team or content, and the
// expected message and state.
test.each([
  ['another key', 'saveLevels', { key: 'x', levelNames: [] }, '', 'noPermit'],
  ['a team of another product', 'saveLevels', { teamId: '1', levelNames: [] }, '没有这个进销存团队', 'error'],
  ['a question about no team', 'getCustomerList', { teamId: '1' }, '没有这个进销存团队', 'error'],
  ['a quotation without goods', 'saveQuotationList', { list: [{ ...quote, itemList: [] }] }, '请传入商品', 'error'],
  [
    'an unknown customer',
    'saveQuotationList',
    { list: [{ ...quote, cusNo: '?' }] },
    '没有编号为“?”的客户，请同时传入客户名称',
    'error',
  ],
  [
    'a foreign salesperson',
    'saveQuotationList',
    { list: [{ ...quote, salesId: '7' }] },
    '报价单“Q1”的业务员不在团队中',
    'error',
  ],
])('%s is refused', async (_, call, sent, msg, state) => {
  expect(await bring(call, sent)).toMatchObject({ state, msg })
})

test('without a key in the settings, all calls of inventory programs are refused', async () => {
  settings.inventoryKey = ''
  expect((await bring('getCustomerList', { key: '' })).state).toBe('noPermit')
  // The settings outlive the test, so any test added below would be refused without this line.
  settings.inventoryKey = key
})
