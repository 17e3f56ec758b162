/*
 * Runs comments and likes through the calls of a test server, and calls `withComments` and
 * `withLikes` directly where the size of a result or the shape of its rows matters. One server,
 * its callers and one notice serve the whole file, so comments on that notice pile up from test to
 * test. Tests therefore look at the end of its list, use documents of their own, or put back what
 * they changed.
 */
import { eq } from 'drizzle-orm'
import { beforeEach, expect, test } from 'vitest'
import { withComments, withLikes } from './comments'
import { sentMessages } from '../external/standIns'
import { productWork } from '../products'
import { documentKind, type ProductWork } from '../products/types'
import { apprApply } from '../tables/appr'
import { attendBuka } from '../tables/attend'
import { cashRecord } from '../tables/cash'
import { comment } from '../tables/comments'
import { crmAct } from '../tables/crmDeals'
import { formRecord } from '../tables/form'
import { notice as noticeTable } from '../tables/notice'
import { projectTask } from '../tables/proj'
import { workReport } from '../tables/workrept'
import { openTestServer, teamIdOfProduct, type Caller } from '../testing/server'

const server = await openTestServer()
const [lin, sun, zhou, stranger] = await Promise.all([
  server.signIn('lin'),
  server.signIn('sun'),
  server.signIn('zhou'),
  server.signIn('new'),
])
const teamId = await teamIdOfProduct(lin, 'notice')
/**
 * The `onclick` is there to be dropped: the first test expects to read back `<p>周五</p>`.
 */
const { obj } = await lin('/notice/notice/create', { teamId, subject: '盘点', detail: '<p onclick="x()">周五</p>' })
const notice = { teamId, docType: 'notice', docId: obj.noticeId }
// Emptied in place, because an imported binding can't be assigned a new array.
beforeEach(() => void (sentMessages.length = 0))

/**
 * `more` is spread last, so that a test can add a `formId` or replace the `docId` of the shared
 * notice.
 */
const write = (caller: Caller, detail: string, more = {}) =>
  caller('/notice/reply/create', { ...notice, detail, ...more })
const read = async (caller: Caller) => (await caller('/notice/notice/getInfo', { noticeId: notice.docId })).obj

test('a comment with a mention reaches the colleague, who reads it under the notice', async () => {
  expect(await write(lin, ' @孙芒种 你来吗？', { formId: '1-2-3-4/0' })).toMatchObject({
    state: 'success',
    msg: '评论成功',
  })
  // Repeats the call with the same `formId`. The one message and the one comment expected below
  // show that the repetition has no effect.
  await write(lin, ' @孙芒种 你来吗？', { formId: '1-2-3-4/0' })
  expect(sentMessages).toMatchObject([{ kind: '通知', to: '孙芒种', text: expect.stringContaining('你来吗？') }])
  const { replyList, detail } = await read(sun)
  expect(detail).toBe('<p>周五</p>')
  expect(replyList).toMatchObject([{ replyerName: '林小满', detail: ' @孙芒种 你来吗？' }])
})

test('"@所有未读人员 " notifies everybody who has not read the notice, but never the author', async () => {
  // 孙芒种 has now read the notice, so his name must be missing from the recipients below.
  await read(sun)
  await write(lin, '@所有未读人员 ')
  // One message goes to the whole group, with the recipients joined by "、" in `to`. Their order
  // doesn't matter, hence the sorting on both sides.
  expect(sentMessages).toHaveLength(1)
  expect(sentMessages[0]!.to.split('、').sort()).toEqual(['吴霜降', '周白露', '赵立春', '阿依古丽·买买提热依木'].sort())
})

test('a mention notifies the person with the longest fitting name, whatever follows it', async () => {
  const call = (person: Caller, userName: string) =>
    lin('/notice/user/updateUserName', { teamId, userId: person.userId, userName })
  // Empties the messages itself, because `beforeEach` runs once per test, not once per comment.
  // The result is '' if nobody was notified.
  const notifiedBy = async (detail: string) => {
    sentMessages.length = 0
    await write(lin, detail)
    return sentMessages.map(({ to }) => to).join()
  }
  await call(sun, 'Ann Lee')
  await call(zhou, 'Ann')
  for (const [detail, notified] of [
    ['@Ann Lee 看一下', '孙芒种'],
    ['请@Ann', '周白露'],
    ['@Ann Lees', '周白露'],
    ['@Ann看一下', '周白露'],
    ['@Ann3点来一下', '周白露'],
    ['@Annette 看一下，或写信到info@Ann.com', ''],
  ]) {
    expect(await notifiedBy(detail!), detail).toBe(notified)
  }
  await call(sun, '张伟')
  await call(zhou, '张伟明')
  await call(lin, '张伟丽')
  for (const [detail, notified] of [
    ['@张伟，请看一下', '孙芒种'],
    ['@张伟3点去河坊街', '孙芒种'],
    ['@张伟明：请看一下', '周白露'],
    ['@张伟明明天先去河坊街', '周白露'],
    ['@张伟丽自己去', ''],
  ]) {
    expect(await notifiedBy(detail!), detail).toBe(notified)
  }
  expect((await notifiedBy('@张伟明、@张伟!')).split('、').sort()).toEqual(['周白露', '孙芒种'])
  // Later tests expect the original names again.
  await call(sun, '孙芒种')
  await call(zhou, '周白露')
  await call(lin, '林小满')
})

test('strangers can neither write nor read comments; only the author and the administrator can delete one', async () => {
  expect((await write(stranger, '你好')).state).toBe('noMember')
  expect((await stranger('/notice/reply/getInfoList', notice)).state).toBe('noMember')
  expect((await write(sun, '  ')).msg).toBe('请输入评论内容')
  expect((await write(sun, '', { docId: '999999' })).state).toBe('error')
  expect((await lin('/crm/reply/create', { ...notice, detail: '走错门' })).state).toBe('error')

  await write(lin, '老板写的')
  await write(sun, '员工写的')
  // Earlier tests left comments on this notice. The list runs from oldest to newest, so its last
  // two are those just written.
  const [ofLin, ofSun] = (await read(sun)).replyList.slice(-2)
  expect((await sun('/notice/reply/delete', { replyId: ofLin.replyId })).state).toBe('noPermit')
  expect((await lin('/notice/reply/delete', { replyId: ofSun.replyId })).state).toBe('success')
  expect((await read(sun)).replyList.at(-1).detail).toBe('老板写的')
})

test('a list of documents gets no more comment text than a single document, but at least the newest comment on each', async () => {
  const docIds = Array.from({ length: 150 }, (_, index) => String(7000 + index))
  const documents = docIds.map((docId) => ({ docId }))
  // "长" takes three bytes in UTF-8, so each text counts as 15,994 to 15,998 bytes, including the
  // 1000 for other fields. A hundred of them just fit into the limit of 1,600,000.
  const long = Array.from({ length: 101 }, (_, index) => String(index).padEnd(5000, '长'))
  const writeOn = (docId: string, details: string[]) =>
    server.db
      .insert(comment)
      .values(details.map((detail) => ({ teamId, docType: 'notice', userId: lin.userId, docId, detail })))
  const lengths = async (count: number) =>
    (await withComments(server.db, documents.slice(0, count), 'docId')).map(({ replyList }) => replyList.length)

  for (const docId of docIds.slice(1)) await writeOn(docId, long.slice(0, 1))
  // Written last, so the first document has the highest comment ids, and its newest comment is the
  // first to be counted against the limit.
  await writeOn(docIds[0]!, long)
  const [alone] = await withComments(server.db, documents.slice(0, 1), 'docId')
  expect(alone!.replyList.map(({ detail }) => detail)).toEqual(long.slice(1))
  // The newest comment on each of the three documents comes first and takes 47,990 bytes. The rest
  // has room for 97 more, all from the first document: 1 + 97 = 98.
  expect(await lengths(3)).toEqual([98, 1, 1])

  const all = (await withComments(server.db, documents, 'docId')).map(({ replyList }) => replyList)
  // The newest comments alone need about 2.4 million bytes here, so no document gets a second one.
  // The first document's is counted early and stays whole; the second document's has the lowest
  // id, is counted last and gets cut to 200 characters.
  expect(all.map(({ length }) => length)).toEqual(docIds.map(() => 1))
  expect(all[0]).toMatchObject([{ detail: long.at(-1), hasOlder: true }])
  expect(all[1]).toMatchObject([{ detail: `${long[0]!.slice(0, 200)}…`, hasOlder: false }])
})

test.each([
  ['/appr/apply/getInfo', apprApply, 'applyId', 'applyId'],
  ['/attend/buka/getInfo', attendBuka, 'bukaId', 'bukaId'],
  ['/crm/reply/getInfoList', crmAct, 'actId', 'docId'],
  ['/form/rec/getInfo', formRecord, 'recId', 'recId'],
  ['/notice/notice/getInfo', noticeTable, 'noticeId', 'noticeId'],
  ['/proj/task/getFullInfo', projectTask, 'taskId', 'taskId'],
  ['/workrept/rept/getInfoByGuid', workReport, 'recId', 'guid'],
])(
  '%s returns the newest comments on a document, or those before a given comment',
  async (path, table, key, sentAs) => {
    const ofTeam = eq(table.teamId, await teamIdOfProduct(lin, path.split('/')[1]!))
    const [document] = (await server.db.select().from(table).where(ofTeam).limit(1)) as Record<string, any>[]
    const docId = document![key]
    // Clears comments that the document may already have, so that exactly 102 exist.
    await server.db.delete(comment).where(eq(comment.docId, docId))
    // The empty `docType` does no harm, because comments are looked up by `docId` alone.
    const written = Array.from({ length: 102 }, (_, index) => ({ docType: '', detail: `第${index + 1}条` }))
    await server.db
      .insert(comment)
      .values(written.map((each) => ({ ...each, docId, teamId: document!.teamId, userId: lin.userId })))

    const read = async (more = {}) => {
      const { obj } = await lin(path, { docType: 'act', [sentAs]: document![sentAs] ?? docId, ...more })
      // Endpoints return the comments as a plain list, in `replyList`, or in the `replyList` of a
      // nested `task` or `buka`.
      return Array.isArray(obj) ? obj : (obj.replyList ?? (obj.task ?? obj.buka).replyList)
    }
    const newest = await read()
    // Of 102 comments, the first call returns numbers 3 to 102, so asking for those before its
    // first entry leaves numbers 1 and 2. `hasOlder` belongs to the single comment: true for
    // number 2, false for number 1.
    const older = await read({ beforeReplyId: newest[0].replyId })
    expect([newest.length, newest[0].detail, newest[0].hasOlder]).toEqual([100, '第3条', true])
    expect(older).toMatchObject([
      { detail: '第1条', hasOlder: false },
      { detail: '第2条', hasOlder: true },
    ])
  },
)

test('documents whose requests send only a recId can be commented on, liked and hidden from members', async () => {
  const teamId = await teamIdOfProduct(lin, 'cash')
  const rec = documentKind(cashRecord, 'recId', {
    page: () => '/cash/rec/info_in',
    maySee: (_db, { member }, record) => member.userId === record.creatorId,
  })
  const work = productWork as Record<string, ProductWork>
  const before = work.cash!
  // `productWork` is shared by all calls in this process, so the entry is put back at the end.
  work.cash = { ...before, documents: { rec } }
  const { obj } = await lin('/cash/rec/create', { teamId, inOut: 'in', amount: '1', recDate: '2026-01-31' })
  const { recId } = obj
  expect((await sun('/cash/reply/create', { recId, detail: '看看' })).state).toBe('noPermit')
  const { msg } = await lin('/cash/reply/create', { recId, detail: '@孙芒种 @林小满 记好了' })
  // 孙芒种 may not see the record and is named in the reply instead of notified. The author's mention
  // of herself is ignored without a word.
  expect([msg, ...sentMessages]).toEqual(['评论成功，但孙芒种看不到这条记录'])

  await lin('/cash/zan/create', { recId })
  // The second like must not add a second entry to `zanList`.
  await lin('/cash/zan/create', { recId })
  const rows = [{ recId }, { recId: '1' }]
  expect(await withComments(server.db, rows, 'recId')).toMatchObject([{ replyList: [{}] }, { replyList: [] }])
  expect(await withLikes(server.db, rows, 'recId', lin.userId)).toMatchObject([
    { ifZan: 'Y', zanList: [{ userName: '林小满' }] },
    { ifZan: 'N', zanList: [] },
  ])
  await lin('/cash/zan/delete', { recId })
  expect(await withLikes(server.db, rows, 'recId', lin.userId)).toMatchObject([{ ifZan: 'N' }, {}])
  work.cash = before
})
