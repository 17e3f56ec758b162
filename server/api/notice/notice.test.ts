/*
 * Runs the notice endpoints against one sample team: who may see the readers, how the list is
 * sorted and searched, and what becomes of a linked form. The helpers publish and list call as
 * lin, while read takes the caller, because the reply depends on who opens the notice. The tests
 * share the team and its notices, so changes carry over: after the first test zhao is no longer in
 * the team, and from the second on zhou sees the lists of readers.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { notice } from '../../tables/notice'
import { openSampleTeam, type Caller } from '../../testing/server'

const { testServer, lin, zhao, sun, zhou, outsider, teamId } = await openSampleTeam('notice')

const publish = async (notice: object) => (await lin('/notice/notice/create', { teamId, ...notice })).obj.noticeId
const read = async (caller: Caller, noticeId: string) => (await caller('/notice/notice/getInfo', { noticeId })).obj
const list = async (asked: object) =>
  (await lin('/notice/notice/getList', { teamId, ...asked })).obj.list.map(
    ({ subject }: { subject: string }) => subject,
  )

test('only supervisors see who has read a notice; everybody with its link may read it', async () => {
  const needReadUserList = [{ userId: zhao.userId }, { userId: sun.userId }]
  const noticeId = await publish({
    subject: '停电',
    detail: '<p onclick="x()">周五<script>x()</script></p>',
    needReadUserList,
  })
  const unread = async (caller: Caller) =>
    (await read(caller, noticeId)).noReadUserList.map(({ userName }: { userName: string }) => userName)

  // An outsider gets the text without its script and its onclick, and empty lists of readers.
  // Their visit isn't recorded as a reading.
  expect(await read(outsider, noticeId)).toMatchObject({
    ...{ subject: '停电', detail: '<p>周五</p>', creatorName: '林小满' },
    ...{ needReadUserList: [], readUserList: [], noReadUserList: [] },
  })
  expect(await unread(lin)).toEqual(['孙芒种', '赵立春'])
  expect(await unread(sun)).toEqual([])
  expect(await unread(zhao)).toEqual([])

  const again = async () =>
    (await zhao('/notice/notice/getInfo', { noticeId, formId: '1-2-3-4/0' })).obj.readUserList.length
  // Both chosen readers have opened the notice by now. Once zhao is no supervisor, the same
  // request gives an empty list.
  expect(await again()).toBe(2)
  await lin('/notice/team/changeNormal', { teamId, userId: zhao.userId })
  expect(await again()).toBe(0)

  await lin('/notice/user/setUnValue', { teamId, userId: zhao.userId })
  // A chosen reader who leaves the team drops out of needReadUserList, but their reading still
  // counts: two have read it, one is still expected to.
  const { readUserList, needReadUserList: stillThere } = await read(lin, noticeId)
  expect([readUserList.length, stillThere.length]).toEqual([2, 1])
})

test('nobody is reminded to read what they wrote', async () => {
  const needReadUserList = [{ userId: lin.userId }, { userId: sun.userId }]
  await lin('/notice/team/changeCharge', { teamId, userId: zhou.userId })
  const { readUserList, noReadUserList } = await read(zhou, await publish({ subject: '周一开会', needReadUserList }))
  // lin never opened this notice; create recorded the reading.
  expect([readUserList, noReadUserList]).toMatchObject([[{ userName: '林小满' }], [{ userName: '孙芒种' }]])
})

test('the list shows pinned notices first, and can be searched by subject and category', async () => {
  const type = (await lin('/notice/noticetype/create', { teamId, noticeTypeId: '', noticeType: '盘点' })).obj
  for (let number = 10; number < 33; number++) {
    // The 23 numbers from 10 to 32 include 11 odd ones, which get the category; the even ones have
    // none.
    await publish({ subject: `盘点 No.${number}`, noticeType: number % 2 ? '盘点' : '' })
  }
  const old = await publish({ subject: '去年的盘点', noticeType: '盘点' })
  // The old date must put this notice last. The update that follows sets editDate but leaves
  // createDate alone, so editing doesn't move it up.
  await testServer.db.update(notice).set({ createDate: '2020-12-31 10:00:00' }).where(eq(notice.noticeId, old))
  await lin('/notice/notice/update', { noticeId: old, subject: '去年的盘点', noticeType: '盘点' })
  expect((await read(sun, old)).editDate.slice(0, 4)).not.toBe('2020')
  const noticeId = await publish({ subject: '盘点办法' })
  await lin('/notice/notice/setIfTop', { noticeId, ifTop: 'Y' })
  const found = [...(await list({ keyword: '盘点', page: 1 })), ...(await list({ keyword: '盘点', page: 2 }))]
  // 23 numbered notices, the old one and the pinned one make 25, spread over two pages. The set
  // below proves that none is on both.
  expect(found).toHaveLength(25)
  expect(new Set(found).size).toBe(25)
  expect([found[0], found.at(-1)]).toEqual(['盘点办法', '去年的盘点'])
  // Only 11, 13, 15, 17 and 19 have both "No.1" in the subject and the category; the search
  // ignores case.
  expect(await list({ keyword: 'no.1', noticeType: '盘点' })).toHaveLength(5)

  // Notices hold the category's name, so renaming it has to reach them: 11 numbered ones and the
  // old one make 12.
  await lin('/notice/noticetype/update', { teamId, ...type, noticeType: '月末盘点' })
  expect(await list({ noticeType: '盘点' })).toEqual([])
  expect(await list({ noticeType: '月末盘点' })).toHaveLength(12)
})

test('a notice shows its linked form by the current name, and no link once the form is deleted', async () => {
  const [formTeam] = (await lin('/form/team/getList')).obj
  expect((await outsider('/form/team/getList')).obj).toEqual([])
  const [form] = (await lin('/form/form/getList', { teamId: formTeam.teamId, rows: 1000 })).obj.list
  const noticeId = await publish({ subject: '请填写' })
  // The name sent here is ignored: getInfo takes the name from the form itself.
  await lin('/notice/notice/update', { noticeId, subject: '请填写', linkFormId: form.formId, linkFormName: '别的名字' })
  const ofSomebodyElse = { noticeId, subject: '请填写', linkFormId: '912345678901234567' }
  expect((await lin('/notice/notice/update', ofSomebodyElse)).state).toBe('error')
  const link = { linkFormId: form.formId, linkFormTeamId: formTeam.teamId, linkFormName: form.formName }
  expect(await read(sun, noticeId)).toMatchObject(link)
  expect((await lin('/form/form/delete', { formId: form.formId })).state).toBe('success')
  expect(await read(sun, noticeId)).toMatchObject({ linkFormId: '', linkFormName: '' })
})
