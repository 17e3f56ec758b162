/*
 * Tests the inspection calls from outside, through the paths that the app uses, against one sample
 * team that all tests share. Inspection points and inspections therefore pile up from test to
 * test, and the checks look for their own names, ids or dates. Where time or a finished upload
 * matters, a test changes the rows in the database directly, because no call can do that.
 */
import { and, eq, sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { sentMessages } from '../../external/standIns'
import { productWork } from '../../products'
import { storedFile } from '../../tables/files'
import { team as teams } from '../../tables/teams'
import { checkRecord } from '../../tables/check'
import { openSampleTeam, type Caller } from '../../testing/server'

/**
 * In the checks below, lin and zhao act as supervisors, sun and zhou as ordinary members, and
 * outsider belongs to another team or none.
 */
const { testServer, lin, zhao, sun, zhou, outsider, teamId } = await openSampleTeam('check')

/**
 * Entries in `point` replace the defaults, as they are spread last.
 */
const addPoint = async (caller: Caller, point: object) => {
  const { obj } = await caller('/check/point/create', { teamId, pointName: '锅炉房', ...point })
  return obj.pointId as string
}
/**
 * Sends a good result unless `found` says otherwise.
 */
const inspect = (caller: Caller, pointId: string, found: object = {}) =>
  caller('/check/check/create', { pointId, checkResult: 'Y', ...found })

/** Registers a file as uploaded. */
async function upload(caller: Caller, fileName: string) {
  // Asking for a signature registers the file but doesn't mark it as stored. The update below does
  // that in place of a real upload.
  const { obj } = await caller('/ossUpload/getSignature', { teamId, fileName, fileSize: 3 })
  const { fileId } = obj
  await testServer.db
    .update(storedFile)
    .set({ storedAt: sql`localtimestamp` })
    .where(eq(storedFile.fileId, fileId))
  return { fileId, fileName }
}

test('a scanned code finds its inspection point, but none of another team', async () => {
  const pointId = await addPoint(sun, { pointNo: 'G-1' })
  // The spaces around the number are deliberate: a scanned code must match the stored "G-1"
  // without them.
  const scan = (caller: Caller, team = teamId) => caller('/check/point/getInfoByNo', { teamId: team, pointNo: ' G-1 ' })
  expect((await scan(zhou)).obj.pointId).toBe(pointId)
  expect((await scan(outsider)).state).toBe('noMember')

  // Letter case is ignored if only one number matches: phone keyboards capitalize the first letter.
  const type = async (pointNo: string) => (await zhou('/check/point/getInfoByNo', { teamId, pointNo })).obj?.pointId
  expect(await type('g-1')).toBe(pointId)
  // With both "G-1" and "g-1" in the team, the exact spelling decides, so each input must find its
  // own point.
  const otherId = await addPoint(sun, { pointNo: 'g-1' })
  expect([await type('G-1'), await type('g-1')]).toEqual([pointId, otherId])
  await sun('/check/point/delete', { pointId: otherId })

  // Since lin belongs to the new team as well, the refusal concerns the code and not the
  // membership.
  const { obj: other } = await lin('/check/team/create', { teamName: '别处' })
  expect((await scan(lin, other.teamId)).msg).toBe('这个码不是本团队的巡检点')

  // Creating a second point with a number in use fails, but a point may keep its own number when
  // it is renamed.
  const copy = { teamId, pointNo: 'G-1', pointName: '新锅炉房' }
  expect(await sun('/check/point/create', copy)).toMatchObject({ state: 'error', msg: '编号已用于巡检点“锅炉房”' })
  expect((await zhou('/check/point/update', { ...copy, pointId })).state).toBe('noPermit')
  expect((await sun('/check/point/update', { ...copy, pointId })).state).toBe('success')

  // Deleting a point frees its number and keeps its inspections.
  const { obj: made } = await inspect(zhou, pointId)
  // The inspection made before must outlive its point and still show the point's name, which is
  // why the last check reads it again after the number has gone to another point.
  await zhao('/check/point/delete', { pointId })
  await addPoint(sun, { pointNo: 'G-1' })
  // A form that was open when its point was deleted can still be sent.
  expect((await inspect(zhou, pointId)).state).toBe('success')
  expect((await lin('/check/check/getInfo', { checkId: made.checkId })).obj.pointName).toBe('新锅炉房')
})

test('an inspection needs everything that its point requires; a photo is enough for both photo and video', async () => {
  // Flag 2 makes an entry compulsory; flag 1, used at the end of this test, leaves it optional.
  const pointId = await addPoint(lin, { remarkFlag: 2, imgFlag: 2, videoFlag: 2 })
  const photo = await upload(sun, 'a.jpg')
  // This upload is never marked as stored, so an inspection that names it must be refused.
  const { obj: running } = await sun('/ossUpload/getSignature', { teamId, fileName: 'b.jpg', fileSize: 3 })
  // The order matters: the remark is asked for before the photo, and the last case passes with a
  // photo alone although the point also demands a video.
  const cases: [found: object, answer: string][] = [
    [{ fileList: [photo] }, '请填写巡检情况说明'],
    [{ remark: '好' }, '请上传图片'],
    [{ remark: '好', fileList: [{ ...running, fileName: 'b.jpg' }] }, '附件不存在或未上传完成，请重新上传'],
    [{ remark: '好', fileList: [photo] }, '巡检成功'],
  ]
  for (const [found, answer] of cases) expect((await inspect(sun, pointId, found)).msg).toBe(answer)
  // Four attempts, one inspection: the three refused ones have left no record.
  const { list } = (await sun('/check/check/getList', { teamId, pointId })).obj
  expect(list).toHaveLength(1)
  expect((await inspect(sun, await addPoint(lin, { videoFlag: 2 }))).msg).toBe('请上传视频')
  expect((await inspect(sun, await addPoint(lin, { remarkFlag: 1, imgFlag: 1, videoFlag: 1 }))).msg).toBe('巡检成功')
})

test('members can delete their own inspection within six minutes, and supervisors any inspection at any time', async () => {
  const pointId = await addPoint(lin, {})
  // Makes an inspection of the given age by the database's clock. Cutting off the fraction of the
  // second can only make it older, so 360 seconds is at least the full six minutes.
  const made = async (secondsAgo: number) => {
    const { checkId } = (await inspect(sun, pointId)).obj
    await testServer.db
      .update(checkRecord)
      .set({ checkDate: sql`date_trunc('second', localtimestamp) - ${secondsAgo} * interval '1 second'` })
      .where(eq(checkRecord.checkId, checkId))
    return { checkId }
  }
  // 300 seconds leaves nearly a minute for the test to run before the limit, while 360 is the
  // first age that is too old.
  const [fresh, old] = [await made(300), await made(360)]
  // Asks getInfo before deleting, since a deleted inspection can't be read any more. Both answers
  // must agree, or the app would offer a deletion that is then refused.
  const answersTo = async (caller: Caller, check: object) => [
    (await caller('/check/check/getInfo', check)).obj.ifCanDel,
    (await caller('/check/check/delete', check)).state,
  ]
  // The refused attempts come first, because the successful ones remove the inspections.
  expect(await answersTo(zhou, fresh)).toEqual(['N', 'noPermit'])
  expect(await answersTo(sun, old)).toEqual(['N', 'noPermit'])
  expect(await answersTo(sun, fresh)).toEqual(['Y', 'success'])
  expect(await answersTo(zhao, old)).toEqual(['Y', 'success'])
})

test('groups are found by their members, and refuse people and points of other teams', async () => {
  const pointIds = [await addPoint(lin, { pointName: '乙' }), await addPoint(lin, { pointName: '甲' })]
  // Lists of ids travel as text joined by commas, which is what `join()` gives.
  const group = { teamId, groupName: '夜班', pointIds: pointIds.join(), userIds: zhou.userId }
  expect((await sun('/check/group/create', group)).state).toBe('success')
  expect((await sun('/check/group/create', { ...group, userIds: outsider.userId })).msg).toBe('该用户不是团队成员')
  expect((await sun('/check/group/create', { ...group, pointIds: '1' })).msg).toBe('巡检点不存在')

  const groupsOf = async ({ userId }: Caller, keyword = '') =>
    (await lin('/check/group/getFullList', { teamId, userId, keyword })).obj.list
  // The keyword fits the group's name, so the empty answer is due to sun not being in the group.
  expect(await groupsOf(sun, '夜班')).toEqual([])
  await lin('/check/point/delete', { pointId: pointIds[0] })
  // "甲" occurs in no group name: the group is found through its remaining point, and the deleted
  // point has gone from its ids.
  expect(await groupsOf(zhou, '甲')).toMatchObject([{ groupName: '夜班', pointIds: pointIds[1] }])
})

test('a month’s reports of inspections agree with a count by hand', async () => {
  const [pump, gate, unused] = [
    await addPoint(lin, { pointName: '水泵' }),
    await addPoint(lin, { pointName: '闸门' }),
    await addPoint(lin, { pointName: '没去过' }),
  ]
  // 2024 is a leap year, so February ends on the 29th. The first and last rounds lie one second
  // before the month and at the first moment after it; the four between them count.
  const rounds: [who: Caller, pointId: string, checkResult: string, checkDate: string][] = [
    [sun, pump, 'Y', '2024-01-31 23:59:59'],
    [sun, pump, 'Y', '2024-02-01 00:00:00'],
    [sun, gate, 'Y', '2024-02-01 08:00:00'],
    [zhou, pump, 'N', '2024-02-29 23:59:59'],
    [sun, pump, 'Y', '2024-02-29 07:00:00'],
    [sun, pump, 'Y', '2024-03-01 00:00:00'],
  ]
  // An inspection is dated when it is made, so its date is moved afterwards.
  for (const [who, pointId, checkResult, checkDate] of rounds) {
    const { checkId } = (await inspect(who, pointId, { checkResult })).obj
    await testServer.db.update(checkRecord).set({ checkDate }).where(eq(checkRecord.checkId, checkId))
  }
  // Both points are deleted, but the gate was inspected in February and must stay in that month's
  // report, unlike the unused one.
  for (const pointId of [gate, unused]) await lin('/check/point/delete', { pointId })

  const report = async (name: string, checkDate = '2024-02') =>
    (await sun(`/check/report/${name}`, { teamId, checkDate })).obj
  const { columnList, list: points } = await report('getPointList')
  // Two columns for name and total come first, then one for each day of the month.
  expect([columnList.slice(0, 3), columnList.at(-1)]).toEqual([['巡检点', '合计', '1'], '29'])
  // The pump has one inspection on the 1st and two on the 29th, by zhou and sun. Days without any
  // are empty, not "0".
  expect(points.slice(0, 2)).toMatchObject([
    { 巡检点: '水泵', 合计: '3', 1: '1', 2: '', 29: '2' },
    { 巡检点: '闸门', 合计: '1', 1: '1', 29: '' },
  ])
  expect(points.map((row: Record<string, string>) => row.巡检点)).not.toContain('没去过')
  // Sun's total of 3 spans both points: pump and gate on the 1st, pump on the 29th. Members
  // without inspections are listed too, with "0".
  expect((await report('getUserList')).list.slice(0, 3)).toMatchObject([
    { 姓名: '孙芒种', 合计: '3', 1: '2', 29: '1' },
    { 姓名: '周白露', 合计: '1', 29: '1' },
    { 合计: '0' },
  ])
  // A point that still exists appears even in a month without inspections.
  const withoutInspections = (await report('getPointList', '2023-02')).list
  expect(withoutInspections).toContainEqual(expect.objectContaining({ 巡检点: '水泵', 合计: '0', 1: '', 28: '' }))

  const found = async (more: object) => {
    const february = { teamId, startDate: '2024-02-01', endDate: '2024-02-29' }
    return (await lin('/check/check/getList', { ...february, ...more })).obj.list.length
  }
  // The end date counts in full: zhou's problem at 23:59:59 on the 29th is among the four, and is
  // the only one with "N".
  expect([await found({}), await found({ pointId: pump }), await found({ checkResult: 'N' })]).toEqual([4, 3, 1])
  expect(await found({ startDate: '2024-02-02', endDate: '2024-02-28' })).toBe(0)
  const [team] = await testServer.db.select().from(teams).where(eq(teams.teamId, teamId))
  // Here `until` is the first day no longer included, unlike endDate above. The round at midnight
  // on March 1 stays out.
  const entered = { since: '2024-02-01', until: '2024-03-01' }
  const dailyReport = (period: typeof entered) => productWork.check!.dailyReport!(testServer.db, team!, period)
  expect(await dailyReport(entered)).toBe('巡检4次，其中异常1次')
  expect(await dailyReport({ since: '2024-02-02', until: '2024-02-03' })).toBe('没有人巡检')
})

test('supervisors are notified at once of problems and, if the team wants that, of good results', async () => {
  const pointId = await addPoint(lin, { pointName: '电梯' })
  // Filters by the point's name, because other tests may have sent messages as well. The newest
  // message comes first.
  const told = () =>
    sentMessages.filter(({ text }) => text.includes('电梯')).map(({ to, text }) => `${to}：${text.split('\n')[0]}`)
  await inspect(zhao, pointId)
  await inspect(zhao, pointId, { checkResult: 'N' })
  // The good result before it has sent nothing, and zhao, though a supervisor, isn't told about an
  // inspection of his own.
  await expect.poll(told).toEqual(['林小满：赵立春巡检电梯：异常'])
  await lin('/check/team/setPushAllResult', { teamId })
  await inspect(zhao, pointId)
  await expect.poll(told).toEqual(['林小满：赵立春巡检电梯：正常', '林小满：赵立春巡检电梯：异常'])

  // Only items with "N" belong in the message, so "刚拖过" must not appear. An item without detail is
  // named without parentheses.
  const items = [
    { name: '通道无堆物', value: 'N', detail: '堆了十几箱布草' },
    { name: '轿厢干净', value: 'Y', detail: '刚拖过' },
    { name: '照明正常', value: 'N', detail: '' },
  ]
  const problems: [found: object, text: string][] = [
    [{ billResultList: items.slice(0, 2) }, '通道无堆物（堆了十几箱布草）'],
    [{ billResultList: items, remark: '已叫电工' }, '通道无堆物（堆了十几箱布草）；照明正常；已叫电工'],
    [{ remark: '响'.repeat(201) }, `${'响'.repeat(200)}…`],
  ]
  for (const [found, text] of problems) {
    // Waits for this message before the next inspection, so that the first entry belongs to the
    // case at hand.
    await inspect(zhao, pointId, { checkResult: 'N', ...found })
    await expect.poll(() => told()[0]).toBe(`林小满：赵立春巡检电梯：异常，${text}`)
  }

  const count = async () => (await lin('/check/check/getCount', { teamId, userId: zhao.userId })).obj
  // Three inspections at the start and three from the loop make six. Moving the four problems to
  // the last second of yesterday leaves the two good ones.
  expect(await count()).toBe(6)
  await testServer.db
    .update(checkRecord)
    .set({ checkDate: sql`current_date - interval '1 second'` })
    .where(and(eq(checkRecord.pointId, pointId), eq(checkRecord.checkResult, 'N')))
  expect(await count()).toBe(2)
})
