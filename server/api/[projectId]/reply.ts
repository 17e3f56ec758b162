import { addComment, commentContent, commentsOn } from '../../subjects/comments'
import { readerOfDocument } from '../../subjects/documents'
import { command, deleted, query, saved } from '../../calls/endpoint'
import { isAdministrator, ownerOf } from '../../calls/guards'
import { eq } from 'drizzle-orm'
import { refuseRight } from '../../calls/refusal'
import { comment } from '../../tables/comments'

export const getInfoList = query(readerOfDocument, {}, ({ db, docId }) => commentsOn(db, [docId]))

export const create = command(
  readerOfDocument,
  commentContent,
  async ({ db, afterwards, call: _, ...found }, content) => {
    afterwards(await addComment(db, found, content))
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
