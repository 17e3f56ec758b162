import { eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { removeReactions, withComments } from '../../subjects/comments'
import { command, deleted, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { attachFiles, fileList, withFiles } from '../../subjects/files'
import { ownerOf, supervisor } from '../../calls/guards'
import { memberRow, selectMembers } from '../../subjects/members'
import { readersOf } from '../../subjects/noticeReaders'
import { notice, noticeReading } from '../../tables/notices'

/** Whoever opens a notice has read it. */
export const getInfo = command(ownerOf(notice, 'noticeId'), {}, async ({ db, record, team, member }) => {
  const { readerIds, creatorId, ...shown } = record
  const { noticeId } = record
  await db.insert(noticeReading).values({ noticeId, userId: member.userId, teamId: team.teamId }).onConflictDoNothing()
  const readers = await readersOf(db, record)
  const [whole] = await withComments(db, await withFiles(db, [shown], 'noticeId'), 'noticeId')
  const [creator] = await selectMembers(db).where(memberRow(team.teamId, creatorId))
  return {
    ...whole!,
    creatorName: creator?.userName ?? '',
    needReadUserList: readerIds.length ? readers : [],
    readUserList: readers.filter(({ readAt }) => readAt),
    noReadUserList: readers.filter(({ readAt }) => !readAt),
  }
})

const content = {
  subject: fields.requiredText('主题', 200),
  noticeType: fields.text('通知分类'),
  detail: fields.richText('通知内容'),
  needReadUserList: v.optional(v.array(v.object({ userId: fields.id }), '应阅成员不正确'), []),
  fileList,
}

export const create = command(supervisor, content, async ({ db, team, member }, body) => {
  const { subject, noticeType, detail, needReadUserList, fileList } = body
  const readerIds = needReadUserList.map(({ userId }) => userId)
  const [created] = await db
    .insert(notice)
    .values({ teamId: team.teamId, creatorId: member.userId, subject, noticeType, detail, readerIds })
    .returning({ noticeId: notice.noticeId })
  await attachFiles(db, team.teamId, created!.noticeId, fileList)
  return saved(created!)
})

const managed = ownerOf(notice, 'noticeId', supervisor)

export const update = command(managed, content, async ({ db, record }, body) => {
  const { subject, noticeType, detail, needReadUserList, fileList } = body
  const readerIds = needReadUserList.map(({ userId }) => userId)
  await db
    .update(notice)
    .set({ subject, noticeType, detail, readerIds, editDate: sql`localtimestamp` })
    .where(eq(notice.noticeId, record.noticeId))
  await attachFiles(db, record.teamId, record.noticeId, fileList)
  return saved()
})

const remove = command(managed, {}, async ({ db, record: { teamId, noticeId } }) => {
  await attachFiles(db, teamId, noticeId, [])
  await removeReactions(db, teamId, noticeId)
  await db.delete(noticeReading).where(eq(noticeReading.noticeId, noticeId))
  await db.delete(notice).where(eq(notice.noticeId, noticeId))
  return deleted()
})
export { remove as delete }
