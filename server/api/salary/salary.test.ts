/*
 * Runs payslips through the real endpoints: upload, sending, reading, recall, reminders and the
 * yearly lists. All tests share one sample team and its database, so each uses payroll names of
 * its own, and those that change a member put the row or the membership back. `lin` and `zhao` act
 * as supervisors, `sun` and `zhou` as employees. Most tests upload a sheet, take item ids from
 * `linesOf` or `own`, and then compare what both sides see.
 */
import dayjs from 'dayjs'
import { afterEach, expect, inject, test, vi } from 'vitest'
import { isThisMember } from '../../domain/members'
import { sentMessages } from '../../external/standIns'
import { teamMember } from '../../tables/teams'
import { openSampleTeam, type Caller } from '../../testing/server'

const { testServer, lin, zhao, sun, zhou, teamId } = await openSampleTeam('salary')
const year = new Date().getFullYear()
// Runs after failed tests too, so a turned clock can't leak into the next one.
afterEach(() => vi.useRealTimers())

/**
 * '10' checks that a heading made of digits works as a key. JavaScript lists such keys first in an
 * object, which `toEqual` ignores.
 */
const titles = ['姓名', '10', '实发']
/** Uploads a pay sheet; without `ticks`, as older versions of the app do. */
const upload = (payName: string, lines: object[], ticks?: Record<string, boolean>) =>
  zhao('/salary/teamSalary/create', {
    ...{ teamId, payName, titles, userNameField: '姓名', payAmtField: '实发' },
    lines,
    ticks,
  })
/**
 * The cells follow the order of `titles`: name, an empty '10', amount. An empty `userId` means
 * that the line isn't matched to a member.
 */
const slip = (userId: string, userName: string, payAmt: string) => ({ userId, cells: [userName, '', payAmt] })
/**
 * Lines come back in the order of the sheet, so tests can pick them by destructuring.
 */
const linesOf = async (payId: string, filter: object = {}) =>
  (await lin('/salary/teamSalary/getItemList', { payId, ...filter })).obj.list
/**
 * The endpoint lists the caller's payslips from all payrolls, hence the filter.
 */
const own = async (who: Caller, payId: string) =>
  (await who('/salary/mySalary/getItemList', { teamId })).obj.list.filter(
    (line: { payId: string }) => line.payId === payId,
  )
/**
 * `more` can carry a `formId`. A second call with the same one counts as a repeat and gets the
 * first reply again.
 */
const read = (who: Caller, itemId: string, more: object = {}) =>
  who('/salary/mySalary/getItemInfo', { itemId, ...more })

test('a payslip opens only for its owner, from sending until recall', async () => {
  const uploaded = await upload('十一月', [slip(sun.userId, '孙芒种', '5,200.5'), slip('', '临时工', '800')])
  const { payId } = uploaded.obj
  const [{ itemId }, { itemId: unmatched }] = await linesOf(payId)
  const { list } = (await lin('/salary/teamSalary/getMainList', { teamId, year })).obj
  // 5200.50 + 800 = 6000.50. `createDate` is null because no other payroll has this name.
  expect(list).toContainEqual({ payId, payName: '十一月', payAmt: '6000.50', createDate: null, ticks: {} })
  expect(await own(sun, payId)).toEqual([])
  expect((await read(sun, itemId)).msg).toBe('您无权查看')

  expect((await lin('/salary/teamSalary/send', { itemId: unmatched })).state).toBe('error')
  // One line goes out and one stays, so the call succeeds and counts the rest. It would be refused
  // only if nothing could be sent.
  expect((await lin('/salary/teamSalary/sendAll', { payId })).msg).toBe('发送成功，有1条未匹配，不能发送')
  expect((await linesOf(payId)).map(({ ifSend }: { ifSend: string }) => ifSend)).toEqual(['Y', 'N'])

  // A supervisor's look doesn't mark the payslip as read.
  expect((await lin('/salary/teamSalary/getItemInfo', { itemId })).obj.payAmt).toBe('5200.50')
  // Being a supervisor doesn't help here: this endpoint compares the payslip's `userId` with the
  // caller.
  expect((await read(lin, itemId)).msg).toBe('您无权查看')
  expect((await read(zhou, itemId)).msg).toBe('您无权查看')
  expect((await zhou('/salary/teamSalary/getItemInfo', { itemId })).state).toBe('noPermit')
  expect(await linesOf(payId, { ifSend: 'Y', ifRead: 'N' })).toHaveLength(1)
  await lin('/salary/teamSalary/noticeAllNoRead', { payId })
  // Polling retries until the message is there, so the test doesn't depend on when it is
  // delivered.
  await expect.poll(() => sentMessages[0]).toMatchObject({ to: '孙芒种', text: expect.stringContaining('十一月') })

  expect((await own(sun, payId))[0]).toMatchObject({ payName: '十一月', payAmt: '5200.50' })
  const { obj } = await read(sun, itemId, { formId: '1-2-3-4' })
  expect(obj).toMatchObject({ userId: sun.userId, userNameField: '姓名' })
  // `data` keeps the cells as they were typed, with the comma; only `payAmt` is parsed to 5200.50.
  expect(JSON.parse(obj.data)).toEqual({ 姓名: '孙芒种', '10': '', 实发: '5,200.5' })
  expect(await linesOf(payId, { ifSend: 'Y', ifRead: 'N' })).toEqual([])
  expect((await lin('/salary/teamSalary/noticeAllNoRead', { payId })).state).toBe('error')

  await lin('/salary/teamSalary/recallSend', { itemId })
  expect(await own(sun, payId)).toEqual([])
  // The `formId` of the successful read is used again on purpose. The stored reply must not come
  // back after the recall, which works because the guard still runs for repeats.
  expect(await read(sun, itemId, { formId: '1-2-3-4' })).toMatchObject({ state: 'error', obj: null })

  // A payslip that is recalled and sent again counts as unread.
  for (const [recall, id] of [
    ['recallSend', { itemId }],
    ['recallSendAll', { payId }],
  ] as const) {
    // In the second round the payslip is still sent from the first, so this call finds nothing to
    // send; its reply isn't checked.
    await lin('/salary/teamSalary/sendAll', { payId })
    await read(sun, itemId)
    await lin(`/salary/teamSalary/${recall}`, id)
    await lin('/salary/teamSalary/send', { itemId })
    // If a recall left `readDate` in place, the line would be missing here. The second argument of
    // `expect` names the recall that failed.
    expect(await linesOf(payId, { ifRead: 'N', ifSend: 'Y' }), recall).toMatchObject([{ userName: '孙芒种' }])
  }
})

const later = '2100-01-01'
// Columns: title, change to the member's row, names on the sheet, and whether the payslip finds
// its owner. `leftAndBack` holds the dates of leaving and returning: from 2020 to 2100 means
// absent at the upload, while twice 2100 means still present then. The first case also shows that
// a space in the name doesn't prevent a match.
test.each([
  ['has joined since', { joinedAt: later }, ['孙 芒种'], true],
  ['has come back since', { leftAndBack: ['2020-01-01', later] }, ['孙芒种'], true],
  ['was in the team already', { leftAndBack: [] }, ['孙芒种'], false],
  ['was in the team already, left and came back', { leftAndBack: [later, later] }, ['孙芒种'], false],
  ['has joined since, but stands twice on the sheet', { joinedAt: later }, ['孙芒种', '孙芒种'], false],
  ['has joined since, but shares a colleague’s name', { joinedAt: later, userName: '周白露' }, ['周白露'], false],
])('sending an unmatched payslip to somebody who %s', async (_, changed, names, isFound) => {
  const row = isThisMember(teamId, sun.userId)
  const [before] = await testServer.db.select().from(teamMember).where(row)
  for (const command of ['send', 'sendAll']) {
    const unmatched = names.map((name) => slip('', name, '5000'))
    const { obj } = await upload('新人', unmatched)
    // The row changes only after the upload, so the sheet arrives while the member still has the
    // old name and dates.
    await testServer.db.update(teamMember).set(changed).where(row)
    const [{ itemId }] = await linesOf(obj.payId)
    const { state } = await lin(`/salary/teamSalary/${command}`, command === 'send' ? { itemId } : obj)
    // Restored before the assertion, so that a failure doesn't spoil the cases that follow.
    await testServer.db.update(teamMember).set(before!).where(row)
    expect([state, (await own(sun, obj.payId)).length], command).toEqual(isFound ? ['success', 1] : ['error', 0])
    // The next round uploads '新人' again, which is refused while a payslip of that name is still
    // sent.
    await lin('/salary/teamSalary/recallSendAll', obj)
  }
})

test('people who have left the team get neither payslips nor reminders', async () => {
  const { obj } = await upload('离职', [slip(sun.userId, '孙芒种', '5000'), slip(zhou.userId, '周白露', '4000')])
  await lin('/salary/teamSalary/sendAll', obj)
  const remind = async () => (await zhao('/salary/teamSalary/noticeAllNoRead', obj)).msg
  // The poll below compares the whole list, so messages of earlier tests have to go.
  sentMessages.length = 0
  await lin('/salary/user/setUnValue', { teamId, userId: sun.userId })
  expect(await remind()).toBe('发送成功')
  await expect.poll(() => sentMessages.map(({ to }) => to)).toEqual(['周白露'])
  await lin('/salary/teamSalary/recallSendAll', obj)
  const [{ itemId }] = await linesOf(obj.payId)
  // The first line is `sun`'s. It still has its `userId`, so the refusal is about membership and
  // not about a missing match.
  expect((await lin('/salary/teamSalary/send', { itemId })).msg).toBe('该用户已不是团队成员')
  // `zhou`'s payslip goes out again and `sun`'s is the one left behind. The next step removes
  // `zhou` too, so nobody is left to remind.
  expect((await lin('/salary/teamSalary/sendAll', obj)).msg).toBe('发送成功，有1人已不在团队，不能发送')
  await lin('/salary/user/setUnValue', { teamId, userId: zhou.userId })
  expect(await remind()).toBe('未查看的人都已不在团队')
  await lin('/salary/user/setValue', { teamId, userId: sun.userId })

  // Somebody else of the same name has joined since.
  const { obj: final } = await upload('最后工资', [slip('', '周白露', '3000')])
  // `zhou` has left and `sun` takes over that name with a later joining date. The payslip must
  // stay unmatched, or it would reach a namesake.
  const row = isThisMember(teamId, sun.userId)
  await testServer.db.update(teamMember).set({ joinedAt: later, userName: '周白露' }).where(row)
  expect((await lin('/salary/teamSalary/sendAll', final)).msg).toContain('1条未匹配')
  // The early date keeps `sun` from counting as a newcomer in later tests. `zhou` must return as
  // well, because the test of '一月' uploads a payslip for that member.
  await testServer.db.update(teamMember).set({ joinedAt: '2020-01-01', userName: '孙芒种' }).where(row)
  await lin('/salary/user/setValue', { teamId, userId: zhou.userId })
})

test('if payslips are destroyed after reading, only a repeated call gets one again', async () => {
  const { obj } = await upload('十二月', [slip(sun.userId, '孙芒种', '5000')])
  await lin('/salary/teamSalary/sendAll', obj)
  // The setting stays on for the tests below, so from here on employees' lists leave out payslips
  // that have been read.
  await lin('/salary/team/updateIfEnableDestroyAfterRead', { teamId, ifEnableDestroyAfterRead: 'Y' })
  const [{ itemId }] = await own(sun, obj.payId)
  const first = await read(sun, itemId, { formId: '5-6-7-8' })
  expect(first.obj.payAmt).toBe('5000.00')
  // The payslip already counts as read, yet the same `formId` gets the first reply. A new `formId`
  // reaches the handler and is refused.
  expect(await read(sun, itemId, { formId: '5-6-7-8' })).toEqual(first)
  expect((await read(sun, itemId, { formId: '9-9-9-9' })).state).toBe('error')
  expect(await own(sun, obj.payId)).toEqual([])
})

test('a pay sheet replaces one of the same name until a payslip has been sent, but adds to its ticks', async () => {
  const sheet = [slip(zhou.userId, '周白露', '4000')]
  await upload('一月', [slip(zhou.userId, '周白露', '40000')], { '12月绩效': false, 餐补: true })
  await upload('一月', sheet)
  // The third upload of the name. '12月绩效' from the first is kept as '绩效', without its month; '餐补'
  // turns from true to false because the newest sheet wins; '个税' is added. The second upload sends
  // no ticks and loses none.
  const { obj } = await upload('一月', sheet, { 餐补: false, 个税: true })
  const { list } = (await lin('/salary/teamSalary/getMainList', { teamId, year })).obj
  // A single entry with 4000.00 proves that the sheets replaced each other, including the first
  // with 40000.
  expect(list.filter(({ payName }: { payName: string }) => payName === '一月')).toEqual([
    {
      ...{ payId: obj.payId, payName: '一月', payAmt: '4000.00', createDate: null },
      ticks: { 餐补: false, 个税: true, 绩效: false },
    },
  ])
  // Older versions of the app also send the names of the people.
  const asked = { teamId, payName: '一月', userNames: ['周白露'] }
  const replaced = async (who: Caller) => (await who('/salary/teamSalary/getColleaguesSheet', asked)).obj
  for (const who of [lin, zhao]) expect(await replaced(who)).toMatchObject({ creatorName: '赵立春' })
  await lin('/salary/teamSalary/sendAll', obj)
  expect(await replaced(zhao)).toBeNull()
  // `field` tells the page which input to mark. After the recall below, the sheet can be replaced
  // again.
  expect(await upload('一月', sheet)).toMatchObject({ state: 'error', field: 'payName' })
  await lin('/salary/teamSalary/recallSendAll', obj)
  expect(await replaced(zhao)).toMatchObject({ creatorName: '赵立春' })
})

// The embedded database follows the clock that this test turns, but payrolls must keep the date of their upload.
const hasOwnClock = !!inject('samples').postgres
test.runIf(hasOwnClock)('a payroll stays listed for twelve months, and next year’s doesn’t replace it', async () => {
  const sheet = [slip(sun.userId, '孙芒种', '5000')]
  const { obj } = await upload('年底', sheet)
  await lin('/salary/teamSalary/sendAll', obj)
  const listed = async (of: number) =>
    (await lin('/salary/teamSalary/getMainList', { teamId, year: of })).obj.list.map(({ payId }: typeof obj) => payId)
  // Only `Date` is faked. Real timers keep running, so requests and waiting still work.
  const turnClock = (now: dayjs.Dayjs) => vi.useFakeTimers({ now: now.toDate(), toFake: ['Date'] })
  const uploadedOn = dayjs()

  // A phone whose clock is already in the next year gets this year's payrolls, too.
  expect(await listed(year + 1)).toContain(obj.payId)
  // The end of the year plus one day falls on 1 January. The new year's list then reaches back
  // twelve months, and the old year's list still starts at its own January.
  turnClock(uploadedOn.endOf('year').add(1, 'day'))
  expect(await listed(year + 1)).toContain(obj.payId)
  expect(await listed(year)).toContain(obj.payId)

  // After one month the name still clashes, since names are compared over eleven months. The
  // refusal gives the upload date; once recalled, the old payroll is replaced and leaves the list.
  turnClock(uploadedOn.add(1, 'month'))
  const refusal = expect.stringContaining(uploadedOn.format('YYYY年M月D日上传'))
  expect(await upload('年底', sheet)).toMatchObject({ state: 'error', field: 'payName', msg: refusal })
  await lin('/salary/teamSalary/recallSendAll', obj)
  const { obj: anew } = await upload('年底', sheet)
  expect(await listed(year)).not.toContain(obj.payId)

  // Uploaded on 10 March, the clock now shows 5 March of the next year, and the eleven months
  // start on 5 April. The earlier payroll lies before that, so both stay.
  turnClock(uploadedOn.add(1, 'year').subtract(5, 'day'))
  const { obj: nextYears } = await upload('年底', sheet, { 提成: false })
  expect(await listed(year)).toContain(anew.payId)

  // Now there are two payrolls "年底". Lists show their dates to tell them apart, even if a page has only one of them.
  for (const { payId } of [anew, nextYears]) await lin('/salary/teamSalary/sendAll', { payId })
  const dates = async (who: Caller, path: string) =>
    (await who(path, { teamId, year, rows: 1 })).obj.list.map(({ createDate }: { createDate: string }) => createDate)
  // The database keeps the real date, so both payrolls carry this year although the second was
  // uploaded under a turned clock.
  const uploaded = [expect.stringContaining(String(year))]
  expect(await dates(lin, '/salary/teamSalary/getMainList')).toEqual(uploaded)
  expect(await dates(sun, '/salary/mySalary/getItemList')).toEqual(uploaded)
  turnClock(uploadedOn.add(2, 'year'))
  expect(await listed(year + 2)).toEqual([])
  // Columns stay hidden, even if the team uploads only a yearly bonus.
  const { obj: newest } = await lin('/salary/teamSalary/getNewestColumns', { teamId })
  expect(newest).toMatchObject({ userNameField: '姓名', ticks: { 提成: false } })
  expect((await lin('/salary/teamSalary/getTicks', { teamId })).obj).toEqual(newest.ticks)
})

// The lines are functions, so each sheet is built only when its case runs. Each case has a single
// kind of mistake, such as two cells for three titles.
test.each([
  ['a member twice', () => [slip(sun.userId, '孙芒种', '1'), slip(sun.userId, '孙芒种', '2')]],
  ['somebody outside the team', () => [slip('999', '孙芒种', '1')]],
  ['a formula', () => [slip(sun.userId, '孙芒种', '=1+1')]],
  ['no name', () => [slip('', '', '1')]],
  ['a cell too few', () => [{ userId: '', cells: ['孙芒种', ''] }]],
  ['ten thousand people', () => Array.from({ length: 10_000 }, () => slip('', '孙芒种', '1'))],
])('a pay sheet with %s is refused', async (_, lines) => {
  expect((await upload('坏', lines())).state).toBe('error')
  const { list } = (await lin('/salary/teamSalary/getMainList', { teamId, year })).obj
  // A refused upload must leave nothing behind, not even a payroll without payslips.
  expect(list.map(({ payName }: { payName: string }) => payName)).not.toContain('坏')
})
