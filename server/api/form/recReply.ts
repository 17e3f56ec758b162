/*
 * Adds comments to form records and deletes them. `create` checks the right to read, turns the
 * caller into an author and passes both the record and `kind` to `addComment`; `kind` tells who
 * may see a record, who wrote it and where its page is. `remove` decides by the comment and the
 * team alone, without the record's rights.
 */
import { eq } from 'drizzle-orm'
import { command, deleted } from '../../calls/endpoint'
import { anyoneWithLinkTo } from '../../calls/guards'
import { refuseAccess } from '../../calls/refusal'
import { addComment, callerAsAuthor, commentContent } from '../../domain/comments'
import { formAndRecordRights, recordVisitor } from '../../domain/form/records'
import { documentKind } from '../../products/types'
import { comment } from '../../tables/comments'
import { formRecord } from '../../tables/form'

const kind = documentKind(formRecord, 'recId', {
  // Asks for the same right as `create`, but for whichever member is passed in.
  maySee: async (db, { member }, record) =>
    (await formAndRecordRights(db, record, { userId: member.userId, member })).rights.mayRead,
  authorName: ({ creatorUserName }) => creatorUserName,
  page: ({ recId, teamId }) => `/form/rec/info?recId=${recId}&teamId=${teamId}`,
})

/** Everybody who may read the record can comment on it, people outside the team included. */
export const create = command(recordVisitor, commentContent, async ({ db, record, team, userId, member }, content) => {
  const { rights } = await formAndRecordRights(db, record, { userId, member })
  if (!rights.mayRead) refuseAccess()
  const author = await callerAsAuthor(db, { userId, member })
  const found = { team, member: author, kind, docType: 'rec', docId: record.recId, document: record }
  return addComment(db, found, content)
})

const remove = command(anyoneWithLinkTo(comment, 'replyId'), {}, async ({ db, record, team, userId }) => {
  // Refuses only if both comparisons fail: the comment's writer and the team's administrator may
  // delete it, while managing the form doesn't count.
  if (record.userId !== userId && team.adminId !== userId) refuseAccess()
  await db.delete(comment).where(eq(comment.replyId, record.replyId))
  return deleted()
})
export { remove as delete }
