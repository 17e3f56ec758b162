import { eq } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { addDays, today } from '../../rules/dates'
import { settings } from '../settings'
import { usedAllowance } from '../tables/limits'
import { projectTask } from '../tables/proj'
import { openSampleTeam, teamIdOfProduct } from '../testing/server'
import { sessionCookieName } from './sessionCookie'

const { testServer, lin, zhao, teamId } = await openSampleTeam('proj')

async function callFrom(remoteAddress: string, path: string, body: object, { session } = lin) {
  const headers = {
    'content-type': 'application/json',
    host: 'localhost',
    cookie: `${sessionCookieName}=${session}`,
  }
  const init = { method: 'POST', headers, body: JSON.stringify(body) }
  const response = await testServer.server.request(path, init, { incoming: { socket: { remoteAddress } } })
  return (await response.json()) as { state: string; msg: string; obj: any }
}

const here = '198.51.100.7'
const elsewhere = '198.51.100.8'
const farAway = '203.0.113.9'

test('all visitors of a public demo at the same IP address share one small allowance for what they save', async () => {
  const { projectId } = (await lin('/proj/project/create', { teamId, projectName: '大项目' })).obj
  await lin('/proj/division/create', { projectId, divisionName: '准备' })
  const [{ divisionId }] = (await lin('/proj/project/getFullInfo', { projectId })).obj.divisionList
  const task = { teamId, projectId, divisionId, taskName: '任务', creatorId: lin.userId, ownerUserId: lin.userId }
  await testServer.db.insert(projectTask).values(Array(1050).fill({ ...task, detail: '长'.repeat(250) }))
  const ofNotices = { teamId: await teamIdOfProduct(lin, 'notice'), subject: '停电', detail: '周五' }
  const { noticeId } = (await lin('/notice/notice/create', ofNotices)).obj
  // Each copy of the project counts 2 MB, half of it for the number of tasks: ten use up a visitor's allowance.
  const copy = (address: string) =>
    callFrom(address, '/proj/project/copy', { projectId, projectName: '复制', ifCopyTask: 'Y' })

  const publicUrl = 'https://dizi.example.com'
  Object.assign(settings, { publicUrl })
  const sentAtOnce = await Promise.all(Array.from({ length: 12 }, () => copy(here)))
  expect(sentAtOnce.filter(({ state }) => state === 'success')).toHaveLength(10)
  expect(await copy(here)).toMatchObject({ state: 'error', msg: '今天保存的内容太多了，请明天再试' })
  expect((await callFrom(here, '/proj/project/getInfo', { projectId })).state).toBe('success')
  // Notices can still be opened when the allowance is used up, although this saves that they were read.
  expect((await callFrom(here, '/notice/notice/getInfo', { noticeId })).state).toBe('success')
  expect((await copy(elsewhere)).state).toBe('success')

  // Refused work counts, too: the database has stored it before it was undone.
  const invented = [{ fileId: 'a'.repeat(32), fileName: '图纸.pdf' }]
  const refused = { ...ofNotices, detail: '长'.repeat(100_000), fileList: invented }
  const replies = []
  for (let call = 0; call < 70; call++) replies.push((await callFrom(farAway, '/notice/notice/create', refused)).msg)
  expect(new Set(replies)).toEqual(new Set(['附件不存在或未上传完成，请重新上传', '今天保存的内容太多了，请明天再试']))

  // However many addresses visitors use, all together may save as much as fifty of them.
  await testServer.db.update(usedAllowance).set({ used: 1e9 }).where(eq(usedAllowance.who, 'all visitors'))
  expect((await copy(elsewhere)).state).toBe('success')
  expect((await copy('203.0.113.10')).state).toBe('error')

  const upload = (address: string) =>
    callFrom(address, '/ossUpload/getSignature', { teamId, fileName: '影片.mp4', fileSize: 150_000_000 })
  expect((await upload(elsewhere)).state).toBe('success')
  expect(await upload(elsewhere)).toMatchObject({ state: 'error', msg: '今天上传的文件太多了，请明天再试' })

  settings.publicUrl = ''
  expect((await copy(here)).state).toBe('success')
  expect((await upload(here)).state).toBe('success')
  expect((await upload(here)).state).toBe('success')

  // With PUBLIC_URL, the daily limits apply again. Signing in works even if they are used up; it ends zhao's session.
  settings.publicUrl = publicUrl
  expect((await callFrom(here, '/center/login/loginByDemo', {}, zhao)).state).toBe('success')

  // A new day begins with nothing used, also for the tests that run in this process afterwards.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${addDays(today(), 1)} 00:00:01`) })
  expect((await copy(here)).state).toBe('success')
  vi.useRealTimers()
})
