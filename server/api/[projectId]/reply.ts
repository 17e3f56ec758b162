/*
 * Lists, adds and deletes the comments on a document. Listing and adding need a caller who may
 * read the document.
 */
import { addComment, commentContent, commentsOn, commentPaging } from '../../domain/comments'
import { documentReader, maySeeComment } from '../../domain/documents'
import { command, deleted, query } from '../../calls/endpoint'
import { isAdministrator, stricterGuard, recordGuard } from '../../calls/guards'
import { eq } from 'drizzle-orm'
import { comment } from '../../tables/comments'

export const getInfoList = query(documentReader, commentPaging, ({ db, docId }, { beforeReplyId }) =>
  commentsOn(db, [docId], beforeReplyId),
)

/**
 * Takes `call` out, so that addComment gets only what the guard found.
 */
export const create = command(documentReader, commentContent, ({ db, call: _, ...found }, content) =>
  addComment(db, found, content),
)

/**
 * Comments whose `ifSys` isn't 'N' can't be deleted by anybody, not even an administrator. The
 * check of the document comes last, as it needs the database.
 */
const ownComment = stricterGuard(
  recordGuard(comment, 'replyId'),
  'author of the comment, or 管理员, who sees the document',
  ({ record, ...membership }, db) =>
    record.ifSys === 'N' &&
    (record.userId === membership.member.userId || isAdministrator(membership)) &&
    maySeeComment(db, membership, record),
)

const remove = command(ownComment, {}, async ({ db, record }) => {
  await db.delete(comment).where(eq(comment.replyId, record.replyId))
  return deleted()
})
export { remove as delete }
