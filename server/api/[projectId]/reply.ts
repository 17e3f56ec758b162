import * as v from 'valibot'
import { commentsOn, peopleMentioned } from '../../subjects/comments'
import { readerOfDocument } from '../../subjects/documents'
import { command, deleted, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { requireFiles } from '../../subjects/files'
import { isAdministrator, ownerOf } from '../../calls/guards'
import { eq } from 'drizzle-orm'
import { noticeTo } from '../../outside/notices'
import { refuse, refuseRight } from '../../calls/refusal'
import { comment } from '../../tables/comments'

export const getInfoList = query(readerOfDocument, {}, ({ db, docId }) => commentsOn(db, [docId]))

export const create = command(
  readerOfDocument,
  {
    // As it was written: a mention begins and ends with a blank.
    detail: v.pipe(v.string('请输入评论内容'), v.maxLength(5000, '评论不能超过5000个字')),
    fileId: fields.text('附件'),
    fileName: fields.text('附件名'),
  },
  async ({ db, afterwards, call: _, ...found }, { detail, fileId, fileName }) => {
    if (!detail.trim() && !fileId) refuse('请输入评论内容')
    const { team, member, docType, docId, kind, document } = found
    if (fileId) await requireFiles(db, team.teamId, [fileId])
    await db
      .insert(comment)
      .values({ teamId: team.teamId, docType, docId, userId: member.userId, detail, fileId, fileName })
    const notice = { text: `${member.userName}在评论中提到了你：${detail.trim()}`, page: kind.page(document) }
    afterwards(await noticeTo(db, await peopleMentioned(db, found, detail), notice))
    return saved(null, '评论成功')
  },
)

/** By its author, or the team's administrator. */
const remove = command(ownerOf(comment, 'replyId'), {}, async ({ db, record, ...membership }) => {
  const mayDelete = record.userId === membership.member.userId || isAdministrator(membership)
  if (!mayDelete || record.ifSys === 'Y') refuseRight()
  await db.delete(comment).where(eq(comment.replyId, record.replyId))
  return deleted()
})
export { remove as delete }
