/*
 * Calls the server as signed-in people and checks its replies, for the life of a team, its
 * settings, phone codes and QR codes. The tests for daily limits skip the endpoints and call
 * createSmsCode and tryCode in transactions. All tests share one server, its database and the
 * mutable settings object. Codes count for a whole day, so the limit tests take phone numbers of
 * their own, and a test that changes settings resets them in a finally block.
 */
import { sql } from 'drizzle-orm'
import { describe, expect, test, vi } from 'vitest'
import { offeredProducts, settingChangesByPath, type SettingChange } from '../../products'
import { sentMessages } from '../external/standIns'
import { createSmsCode, tryCode } from './mobileProof'
import { openTestServer, teamIdOfProduct, type Caller } from '../testing/server'
import { inTransaction } from '../database/inTransaction'
import { settings } from '../settings'

const testServer = await openTestServer()
const lin = await testServer.signIn('lin')
const zhao = await testServer.signIn('zhao')

/**
 * Puts changes to a fixed 'N' after the others, because one switch can need another: in the vip
 * product, setEnableOnlineSo is refused once setUnEnableSo has run. The sort is stable, so the
 * rest keep their order.
 */
const offLast = (entries: [string, SettingChange][]) =>
  entries.sort(([, a], [, b]) => Number('value' in a && a.value === 'N') - Number('value' in b && b.value === 'N'))

test.each(offeredProducts)('a team of $title is created, set up and dissolved', async (product) => {
  const { projectId, title } = product
  const at = (name: string) => `/${projectId}/team/${name}`

  const { obj: groups } = await lin('/center/project/getListByGroup')
  const offered = groups.flatMap((group: { itemList: object[] }) => group.itemList)
  expect(offered).toContainEqual(expect.objectContaining({ projectId, projectName: title, ifValue: 'Y' }))

  const { obj: companies } = await lin('/center/co/getList')
  const form = { teamName: ' 新团队 ', coId: companies[0].coId, formId: '1-2-3-4/0' }
  const created = await lin(at('create'), form)
  // Sending the same formId again must return the first reply, with the same teamId, and not
  // create a second team.
  expect(await lin(at('create'), form)).toEqual(created)
  const { teamId } = created.obj
  const teamInfo = async () => (await lin(at('getInfo'), { teamId })).obj
  expect(await teamInfo()).toMatchObject({ projectId, teamName: '新团队', ifAdmin: 'Y', coId: companies[0].coId })

  expect((await lin(at('updateTeamName'), { teamId, teamName: 'x'.repeat(500) })).state).toBe('error')
  await lin(at('updateTeamName'), { teamId, teamName: '老团队' })
  expect((await teamInfo()).teamName).toBe('老团队')

  for (const [name, change] of offLast(Object.entries(settingChangesByPath(product)))) {
    const { row } = change
    const field = row.kind === 'switch' ? row.flag : row.field
    // A change without a fixed value gets 'Y' for a switch and 7 for other fields, so 7 must be
    // acceptable to each of those. Without sentAs the path alone decides the value, and only
    // teamId is sent.
    const value = 'value' in change ? change.value : row.kind === 'switch' ? 'Y' : 7
    const sent = 'sentAs' in change ? { [change.sentAs]: value } : {}
    expect(await lin(at(name), { teamId, ...sent })).toMatchObject({ state: 'success', obj: { [field]: value } })
    expect(await teamInfo()).toHaveProperty(field, value)
  }

  expect((await zhao(at('setUnValue'), { teamId })).state).toBe('noMember')
  expect((await lin(at('setUnValue'), { teamId })).state).toBe('success')
  // toEqual is exact here: a dissolved team reveals nothing but its id and state, even to its
  // administrator.
  expect(await teamInfo()).toEqual({ teamId, ifValue: 'N' })
  expect((await lin(at('updateTeamName'), { teamId, teamName: '回来' })).state).toBe('noTeam')
})

test('the online shop can’t be switched on without sales orders, and is switched off with them', async () => {
  const teamId = await teamIdOfProduct(lin, 'vip')
  const turn = (name: string) => lin(`/vip/team/${name}`, { teamId })
  // Switches sales orders off first, so that the refusal doesn't depend on how the team was set
  // up.
  await turn('setUnEnableSo')
  expect((await turn('setEnableOnlineSo')).msg).toBe('请先开启销售订单功能')
  for (const name of ['setEnableSo', 'setEnableOnlineSo', 'setEnableOnlineWxPay']) await turn(name)
  await turn('setUnEnableSo')
  const { obj } = await lin('/vip/team/getInfo', { teamId })
  expect(obj).toMatchObject({ ifEnableSo: 'N', ifEnableOnlineSo: 'N', ifEnableOnlineWxPay: 'N' })
})

test.each([
  ['a quota below zero', 'star', 'updateMonthStarQty', { qty: '-1' }, '限额不能小于0'],
  ['a quota in letters', 'star', 'updateMonthStarQty', { qty: 'abc' }, '限额必须是整数'],
  ['a limit that is not offered', 'workrept', 'updateAllowDelayDay', { day: 5 }, '请选择报告时限'],
  ['neither yes nor no', 'lend', 'updateIfEnableShowStock', { ifEnableShowStock: 'x' }, '请选择是或否'],
])('%s changes nothing', async (_, projectId, name, sent, msg) => {
  const teamId = await teamIdOfProduct(lin, projectId)
  const { obj: before } = await lin(`/${projectId}/team/getInfo`, { teamId })
  expect(await lin(`/${projectId}/team/${name}`, { teamId, ...sent })).toMatchObject({ state: 'error', msg })
  expect((await lin(`/${projectId}/team/getInfo`, { teamId })).obj).toEqual(before)
})

test('each on/off setting has its own rule for who may change it, and exists only in its own product', async () => {
  const teamId = await teamIdOfProduct(lin, 'stock')
  expect((await zhao('/stock/team/setEnablePrice', { teamId })).state).toBe('noPermit')
  expect((await zhao('/stock/team/updateIfEnablePushDailyReport', { teamId, ifEnable: 'Y' })).state).toBe('success')
  // A path that the product lacks gives a 404, while a path that it has gives noTeam, because this
  // team belongs to another product.
  expect((await lin('/cash/team/setEnablePrice', { teamId })).state).toBe('HTTP 404')
  expect((await lin('/cash/team/updateTeamName', { teamId, teamName: '借道' })).state).toBe('noTeam')
})

describe('a phone number', () => {
  const send = (caller: Caller, mobile: string) => caller('/center/co/sendSmsForCreate', { mobile })
  const check = (caller: Caller, mobile: string, code: string) => caller('/center/my/checkCode', { mobile, code })
  // Relies on sentMessages holding the newest message first.
  const newestCode = () => /\d{6}/.exec(sentMessages[0]!.text)![0]
  const mobileOf = async (caller: Caller) => (await caller('/center/my/getInfo')).obj.mobile
  const create = (caller: Caller) => caller('/cash/team/create', { teamName: '小店' })

  test('is needed to create or join a team only if the server can send codes', async () => {
    const newcomer = await testServer.signIn('new')
    const teamId = await teamIdOfProduct(lin, 'cash')
    const join = () => newcomer('/cash/user/apply', { teamId, userName: '郑新来' })
    const attempts = async () => [
      (await newcomer('/center/my/getInfo')).obj.ifSendSms,
      (await create(newcomer)).state,
      (await join()).state,
    ]
    settings.publicUrl = 'https://dizi.example.com'
    settings.textMessages.address = 'https://texts.example.com'
    try {
      expect(await attempts()).toEqual(['Y', 'error', 'error'])
      settings.textMessages.address = ''
      expect(await attempts()).toEqual(['N', 'success', 'success'])
    } finally {
      settings.publicUrl = settings.textMessages.address = ''
    }
    // The need for a number is judged anew at each call: the newcomer who has just created a team
    // is refused again.
    expect(await attempts()).toEqual(['Y', 'error', 'error'])
  })

  test('is needed to create a team, and is bound only by its own code and for the person who requested it', async () => {
    const newcomer = await testServer.signIn('new')
    expect(await create(newcomer)).toMatchObject({ state: 'error', msg: '请绑定手机号' })
    await send(newcomer, '13900000001')
    const code = newestCode()
    // tryCode looks for rows of the same user and number, so a try with another number or by
    // another person finds none, and uses up none of the five tries.
    expect((await check(newcomer, '13900000002', code)).state).toBe('error')
    expect((await check(zhao, '13900000001', code)).state).toBe('error')
    expect((await newcomer('/center/my/updateMobile', { mobile: '13900000001' })).state).toBe('error')
    expect(await mobileOf(newcomer)).toBe('')
    expect((await check(newcomer, '13900000001', code)).msg).toBe('验证成功')
    // The correct code has bound the number by itself, without another call to updateMobile.
    expect(await mobileOf(newcomer)).toBe('13900000001')
    expect((await create(newcomer)).state).toBe('success')
    const { obj: companies } = await lin('/center/co/getList')
    const foreign = { teamName: '混入', coId: companies[0].coId }
    expect((await newcomer('/cash/team/create', foreign)).msg).toBe('请选择您所在的公司')
  })

  test('allows five guesses at a code, and one new code every ten seconds', async () => {
    // The ten-second pause applies to the number, whoever asks. The advisory lock makes the second
    // request wait for the first transaction, so it then finds that row and is refused. Either
    // caller may win.
    const replies = await Promise.all([send(zhao, '13900000003'), send(lin, '13900000003')])
    expect(replies.map(({ state }) => state).sort()).toEqual(['error', 'success'])
    expect(replies.find(({ state }) => state === 'error')!.msg).toBe('请10秒后再试')
    const asked = replies[0]!.state === 'success' ? zhao : lin
    const code = newestCode()
    // Each wrong guess raises tries, from 0 to 5. tryCode then skips the row, since it needs fewer
    // than 5, and even the right code fails.
    for (let guess = 0; guess < 5; guess++) await check(asked, '13900000003', 'x')
    expect((await check(asked, '13900000003', code)).state).toBe('error')
  })

  // After a 503, sendSmsCode blanks the stored hash, so the code can't match and the eleventh
  // request succeeds. After a 504 the hash must stay: the code works, and ten such codes reach the
  // daily maximum for the number.
  test.each([
    ['refused by the gateway are invalid and don’t count', 503, '短信发送失败，请稍后再试', 'error', '短信已发出'],
    [
      'that may have arrived are valid and count',
      504,
      '短信可能已发出，请稍等',
      'success',
      '这个号码今天收到的验证码太多了，请明天再试',
    ],
  ])('codes %s for the day’s limits', async (_, failure, msg, checked, eleventh) => {
    const mobile = `13900000${failure}`
    // The stub reads status at each call, so the later change to 200 makes the gateway accept the
    // eleventh message.
    let [status, text] = [failure, '']
    vi.stubGlobal('fetch', async (_address: string, { body }: { body: string }) => {
      text = JSON.parse(body).text
      return new Response(null, { status })
    })
    settings.textMessages.address = 'https://texts.example.com'
    try {
      for (let count = 0; count < 10; count++) {
        expect((await send(zhao, mobile)).msg).toBe(msg)
        // The pause also counts codes that the gateway refused, so this holds in both cases.
        expect((await send(zhao, mobile)).msg).toBe('请10秒后再试')
        // Ages the rows instead of waiting. Ten seconds is just enough, because only codes sent
        // less than ten seconds ago count.
        await testServer.db.execute(sql`update sms_code set sent_at = sent_at - interval '10 seconds'`)
      }
      expect((await check(zhao, mobile, /\d{6}/.exec(text)![0])).state).toBe(checked)
      status = 200
      expect((await send(zhao, mobile)).msg).toBe(eleventh)
    } finally {
      settings.textMessages.address = ''
      vi.unstubAllGlobals()
    }
  })

  test.each([
    ['one person', 20, () => ({ userId: '7', address: '' })],
    ['one address', 100, (n: number) => ({ userId: String(1000 + n), address: '198.51.100.7' })],
  ])('%s gets codes for %i numbers a day', async (_name, most, asking) => {
    // Each request has its own number, so neither the pause nor the limit for a number interferes.
    // Adding most keeps the two cases apart: one starts at 15010000020, the other at 15010000100.
    const ask = (n: number) =>
      inTransaction(testServer.db, (open) => createSmsCode(open, asking(n), `150${10_000_000 + most + n}`))
    // All requests start together, to show that the lock holds the limit exactly: of 25 requests
    // 20 succeed, and of 105 requests 100.
    const codes = await Promise.allSettled(Array.from({ length: most + 5 }, (_, n) => ask(n)))
    expect(codes.filter(({ status }) => status === 'fulfilled')).toHaveLength(most)
  })

  // 120 exceeds the 100 codes for an address, but proven codes don't count there. Each is proven
  // in the transaction that creates it, so the next request finds none that count.
  test('a company of 120 people behind one address can verify their numbers on one day', async () => {
    const verify = (n: number) =>
      inTransaction(testServer.db, async (open) => {
        const [userId, mobile] = [String(2000 + n), `151${10_000_000 + n}`]
        const { code } = await createSmsCode(open, { userId, address: '198.51.100.8' }, mobile)
        return tryCode(open, userId, mobile, code)
      })
    for (let n = 0; n < 120; n++) expect(await verify(n)).toBe(true)
  })
})

test('anybody can open an active team’s QR code, but not that of its shop', async () => {
  const { teamId } = (await lin('/cash/team/create', { teamName: '新店' })).obj
  // Asks the server directly, without signing in.
  const look = (type: string) => testServer.server.request(`/center/wxapp/getWxaCode?teamId=${teamId}&type=${type}`)
  expect((await look('.jpg')).headers.get('content-type')).toBe('image/jpeg')
  expect(await (await look('vipBuyer')).json()).toMatchObject({ state: 'sessionTimeout' })
  // Drawing a long address would keep everybody else waiting, and one of 4000 characters fits no code.
  for (const length of [500, 4000]) {
    expect(await (await look(`url&page=cash/${'a'.repeat(length)}`)).json()).toMatchObject({ msg: '地址太长' })
  }
  await lin('/cash/team/setUnValue', { teamId })
  expect(await (await look('.jpg')).json()).toMatchObject({ state: 'noTeam' })
})
