/*
 * Tests work reports through the API: who may read, change and delete them, whom they notify, and
 * how their figures and data items add up. The tests share one sample team and its database, and
 * what one of them writes stays there for the next. There can be only one report per person, type
 * and period, so each test writes on days of its own, given as a number of days ago, or in a new
 * team. Tests that change a setting or a member for the shared team set or restore what later
 * steps need.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { addDays, today } from '../../../rules/dates'
import { monthOrYearName, reportPeriod } from '../../../rules/workrept'
import { sentMessages } from '../../external/standIns'
import { workReport } from '../../tables/workrept'
import { openSampleTeam, type Caller } from '../../testing/server'

const { testServer, lin, zhao, sun, zhou, wu, outsider, teamId } = await openSampleTeam('workrept')

/**
 * The name of a day as the API writes it, for both sending and comparing dates.
 */
const dayOf = (daysAgo: number) => reportPeriod('日报', addDays(today(), -daysAgo)).reptDate
/**
 * Lists by period ask for a whole month. The first seven characters of a date such as 2025-03-14
 * are its month, 2025-03.
 */
const listedOf = (daysAgo: number) => monthOrYearName(addDays(today(), -daysAgo).slice(0, 7))

/**
 * `more` is spread last, so it can replace any default, even the team or the date.
 */
const write = async (caller: Caller, daysAgo: number, more: object = {}) =>
  caller('/workrept/rept/create', { teamId, reptType: '日报', reptDate: dayOf(daysAgo), detail: '写完了', ...more })

test('a report is read by its author, its recipients and supervisors alone', async () => {
  const { obj } = await write(wu, 60, { toUserId: sun.userId, detail: '只给芒种的账目' })
  const { recId } = obj
  // Tries five ways to the same report: opening it, listing its month (id and text), searching for
  // its words, and commenting.
  const seenBy = async (caller: Caller) => {
    const asked = { teamId, userId: wu.userId, reptType: '日报', reptDate: listedOf(60) }
    const { recs } = (await caller('/workrept/rept/getListByUserId', asked)).obj
    // The month's list has an entry for the day whether or not the caller may read the report, so
    // it is found by date and not by id.
    const listed = recs.find(({ reptDate }: { reptDate: string }) => reptDate === dayOf(60))
    const found = (await caller('/workrept/rept/getList', { teamId, keyword: '芒种的账目' })).obj.list
    return [
      (await caller('/workrept/rept/getInfo', { recId })).state,
      listed.recId,
      listed.detail,
      found.length,
      (await caller('/workrept/reply/create', { recId, detail: '收到' })).state,
    ]
  }
  // wu wrote the report and sun receives it; zhao and lin can read it without being named in it.
  for (const reader of [wu, sun, zhao, lin])
    expect(await seenBy(reader)).toEqual(['success', recId, '只给芒种的账目', 1, 'success'])
  // zhou still sees that the day has an entry, but without id or text. The search finds nothing
  // either, since a match would reveal words of the report.
  expect(await seenBy(zhou)).toEqual(['noPermit', 0, '无权查看', 0, 'noPermit'])

  const { obj: forAll } = await write(wu, 59, { copyToUserIds: 'all' })
  expect((await zhou('/workrept/rept/getInfo', forAll)).state, 'reading a report for everybody').toBe('success')

  // Empty texts for userId and reptType set no filter. sun may read this report, but gets an empty
  // list, because this search covers only the caller's own.
  const mine = { teamId, page: 1, userId: '', reptType: '', keyword: '芒种的账目' }
  expect((await wu('/workrept/rept/getMyListByKeyword', mine)).obj.list).toMatchObject([{ recId }])
  expect((await sun('/workrept/rept/getMyListByKeyword', mine)).obj.list).toEqual([])

  // Only the author gets the id by which the report can be forwarded.
  const { guid } = (await wu('/workrept/rept/getInfo', { recId })).obj
  expect((await sun('/workrept/rept/getInfo', { recId })).obj.guid).toBe('')
  // The link works for somebody outside the team, and the reply contains the guid again although
  // the reader isn't the author.
  const forwarded = (await outsider('/workrept/rept/getInfoByGuid', { guid })).obj
  expect(forwarded).toMatchObject({ detail: '只给芒种的账目', ifMember: 'N', ifReader: 'N', guid })
  // Belonging to the team and being allowed to comment are separate: zhou opens the report by its
  // link, but still can't react to it.
  expect((await zhou('/workrept/rept/getInfoByGuid', { guid })).obj).toMatchObject({ ifMember: 'Y', ifReader: 'N' })
})

test('there is only one report for a period, and invalid dates are refused', async () => {
  // Both calls run at the same time and either may win, so the states are sorted before they are
  // compared.
  const twice = await Promise.all([write(wu, 61), write(wu, 61)])
  expect(twice.map(({ state }) => state).sort()).toEqual(['error', 'success'])
  expect((await write(wu, 0, { reptDate: '2025年2月30日' })).msg).toBe('报告日期不正确')
  expect((await write(wu, 62, { detail: '' })).msg).toBe('报告内容不能为空')
})

test('a report can be changed and deleted by its author, within the days that the team allows', async () => {
  // With three days allowed, the report of four days ago is just too old and the one of three days
  // ago is just in time.
  await lin('/workrept/team/updateAllowDelayDay', { teamId, day: 3 })
  const [late, recent] = [(await write(wu, 4)).obj.recId, (await write(wu, 3)).obj.recId]
  const change = (caller: Caller, recId: string) => caller('/workrept/rept/update', { recId, detail: '改过' })
  expect((await change(wu, late)).msg).toBe('当前报告已到期，无法编辑修改')
  expect((await wu('/workrept/rept/delete', { recId: late })).msg).toBe('当前报告已到期，无法编辑修改')
  // lin administers the team and may read the report, but only its author may change it.
  expect((await change(lin, recent)).state).toBe('noPermit')
  expect((await change(wu, recent)).state).toBe('success')
  // -1 removes the limit, so the report that was refused above can now be deleted.
  await lin('/workrept/team/updateAllowDelayDay', { teamId, day: -1 })
  expect((await wu('/workrept/rept/delete', { recId: late })).state).toBe('success')
  expect((await wu('/workrept/rept/getInfo', { recId: late })).state).toBe('error')
})

// No number of days is set here: the test relies on the one that a new team starts with.
test('in a new team, yesterday’s report can still be corrected', async () => {
  const { obj: started } = await lin('/workrept/team/create', { teamName: '新店' })
  // The new team's id is in `started`, and takes the place of the sample team's in `write`.
  const { recId } = (await write(lin, 1, started)).obj
  expect((await lin('/workrept/rept/update', { recId, detail: '改过' })).state).toBe('success')
})

test('the next report starts with the last one’s recipients who are still in the team', async () => {
  const ids = [sun.userId, zhao.userId].join()
  // sun is both the main recipient and in copy, so leaving the team must remove this person from
  // both places.
  await write(wu, 90, { toUserId: sun.userId, copyToUserIds: ids, push: 'TO' })
  await lin('/workrept/user/setUnValue', { teamId, userId: sun.userId })
  const { obj } = await wu('/workrept/rept/getLastInfo', { teamId, reptType: '日报' })
  // Brings sun back before anything is checked, so that a failed check doesn't leave later tests
  // without this member.
  await lin('/workrept/user/setValue', { teamId, userId: sun.userId })
  expect(obj).toMatchObject({ push: 'TO', copyToUserIds: zhao.userId, copyToUserList: [{ userId: zhao.userId }] })
  // The reply is JSON, which leaves out undefined values.
  expect(obj.toUser).toBeUndefined()
})

test('a report notifies the recipients whom its author chooses, each once, and never the author', async () => {
  // `splice(0)` empties the shared list, so each call returns only what was sent since the last
  // one. The names in a message are sorted, because their order doesn't matter.
  const told = () =>
    sentMessages
      .splice(0)
      .filter(({ text }) => text.includes('提交了日报'))
      .map(({ to }) => to.split('、').sort().join())
  // The author, wu, is in the copy list on purpose, and must not appear in any result below.
  const people = { toUserId: sun.userId, copyToUserIds: [wu, zhao].map(({ userId }) => userId).join() }
  // Discards messages that earlier tests have caused.
  told()
  await write(wu, 100, { ...people, push: 'NONE' })
  expect(told()).toEqual([])
  const { obj } = await write(wu, 101, { ...people, push: 'TO' })
  expect(told()).toEqual(['孙芒种'])
  // The report is 101 days old and could not be changed under a limit.
  await lin('/workrept/team/updateAllowDelayDay', { teamId, day: -1 })
  const change = (more: object) => wu('/workrept/rept/update', { recId: obj.recId, detail: '补充', ...people, ...more })
  // sun was already told when the report was written, so only the person in copy is new.
  await change({ push: 'TO_COPYTO' })
  expect(told()).toEqual(['赵立春'])
  // Of the whole team, sun and zhao have had their notice and wu is the author, which leaves three
  // members in one message.
  await change({ push: 'TO_COPYTO', copyToUserIds: 'all' })
  expect(told()).toEqual(['周白露,林小满,阿依古丽·买买提热依木'])
})

test('today’s figures count the reports written today and the members whose report is missing', async () => {
  const { obj: team } = await lin('/workrept/team/create', { teamName: '新团队' })
  const day = async () => (await lin('/workrept/rept/getTodayInfo', team)).obj
  // The new team has one member, lin, whose report for today is missing.
  expect(await day()).toEqual({ writtenQty: 0, missingQty: 1 })
  // A report for yesterday that is written today counts as written, but today's own report is
  // still missing.
  const { obj } = await write(lin, 1, team)
  expect(await day()).toEqual({ writtenQty: 1, missingQty: 1 })
  await write(lin, 0, team)
  expect(await day()).toEqual({ writtenQty: 2, missingQty: 0 })
  // Moves the writing of yesterday's report to the last second of yesterday: it no longer counts
  // as written today, while `missingQty`, which depends on the period, stays 0.
  const createDate = `${addDays(today(), -1)} 23:59:59`
  await testServer.db.update(workReport).set({ createDate }).where(eq(workReport.recId, obj.recId))
  expect(await day()).toEqual({ writtenQty: 1, missingQty: 0 })
})

test('data items are added up by person, from reports that the caller may read', async () => {
  const { list: before } = (await lin('/workrept/dataTemplate/getList', { teamId })).obj
  // Saving replaces the whole template: the entry without an id becomes a new item, `before[0]`
  // keeps its id, and `before[1]` is removed by being left out.
  await lin('/workrept/dataTemplate/save', { teamId, fieldList: [{ fieldName: '电话' }, before[0]] })
  const { list: items } = (await lin('/workrept/dataTemplate/getList', { teamId })).obj
  expect(items).toEqual([{ fieldId: expect.any(String), fieldName: '电话' }, before[0]])

  // The second item was removed from the template, but a report may still contain it.
  const entered = [
    { fieldId: items[0].fieldId, value: '1,000.5' },
    { fieldId: before[1].fieldId, value: '7' },
    { fieldId: items[1].fieldId },
  ]
  // No other test writes reports in this month: they would change the totals below.
  const { obj } = await write(wu, 200, { dataList: entered })
  const whole = (await wu('/workrept/rept/getInfo', { recId: obj.recId })).obj
  expect(whole.toUser).toEqual({})
  // Items come back in the order in which they were entered. The number has lost its comma, and an
  // item without a value has an empty text.
  expect(whole.dataList).toEqual([
    { fieldId: items[0].fieldId, fieldName: '电话', value: '1000.5' },
    { ...before[1], value: '7' },
    { ...before[0], value: '' },
  ])
  // The refusal comes before anything is stored, so this call can't change the month's totals,
  // even if day 201 is in the same month.
  expect((await write(wu, 201, { dataList: [{ fieldId: '1', value: '1' }] })).msg).toBe('数据项目不存在')

  const asked = { teamId, reptType: '日报', reptDate: listedOf(200) }
  const rowsFor = async (caller: Caller) => {
    const { list } = (await caller('/workrept/report/getListForUser2', asked)).obj
    return list.filter((row: Record<string, string>) => row['姓名'] === '吴霜降' && row['项目'] === '电话')
  }
  expect(await rowsFor(zhao)).toMatchObject([{ 合计: '1000.5' }])
  expect(await rowsFor(zhou)).toEqual([])
  // How many reports somebody has written is open to zhou, who can't see the numbers in them.
  const { list } = (await zhou('/workrept/report/getList', asked)).obj
  expect(list[0]).toMatchObject({ 姓名: '吴霜降', 合计: 1 })
})

test('a data item that is removed and added again shows its past numbers again', async () => {
  const { obj: team } = await lin('/workrept/team/create', { teamName: '统计团队' })
  const items = async (): Promise<{ fieldId: string; fieldName: string }[]> =>
    (await lin('/workrept/dataTemplate/getList', team)).obj.list
  // Saves exactly the given items as the template, so a call without arguments removes them all.
  const save = async (...fieldList: { fieldId?: string; fieldName: string }[]) => {
    expect((await lin('/workrept/dataTemplate/save', { ...team, fieldList })).state).toBe('success')
    return items()
  }
  const totals = async () => {
    const asked = { ...team, reptType: '日报', reptDate: listedOf(200) }
    const { list } = (await lin('/workrept/report/getListForUser2', asked)).obj
    return list.map((row: Record<string, string>) => [row['项目'], row['合计']])
  }
  const calls = { fieldName: '电话' }

  // Two new items may have the same name, but each gets its own id, by which reports refer to
  // them.
  const [used, twin] = await save(calls, calls)
  expect(twin!.fieldId).not.toBe(used!.fieldId)
  const dataList = [
    { fieldId: used!.fieldId, value: '12' },
    { fieldId: twin!.fieldId, value: '' },
  ]
  // Only the first of the two gets a number, so that it can be told below which one returns.
  await write(lin, 200, { ...team, dataList })
  await save()
  // The report still holds the number, but totals have rows only for items in the template.
  expect(await totals()).toEqual([])

  // If two removed items have this name, the one with numbers returns first.
  expect(await save({ fieldName: '电话(个)' }, calls)).toMatchObject([{ fieldName: '电话(个)' }, used!])
  expect(await totals()).toEqual([
    ['电话(个)', '0'],
    ['电话', '12'],
  ])
  // `used` is claimed by its id, so the first nameless-id entry takes the removed twin. Nothing is
  // left for the third, which gets a new id.
  expect(await save(calls, used!, calls)).toEqual([twin, used, { ...calls, fieldId: expect.any(String) }])

  // A renamed item keeps its numbers, even if a new item takes its former name.
  await save(used!)
  // The item is recognized by its id, so the 12 moves to the new name, and whichever item now has
  // the old name starts at 0.
  await save(calls, { ...used, fieldName: '通话' })
  expect(await totals()).toEqual([
    ['电话', '0'],
    ['通话', '12'],
  ])
})
