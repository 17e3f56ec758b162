/*
 * Lists, adds and deletes comments on project tasks. A comment points to its task through `docId`,
 * and the task leads to the project whose rules decide who may read or delete. Reading is guarded
 * by project and adding by task, while deleting starts from the comment and works back to its
 * task.
 */
import { and, desc, eq, getTableColumns, sql } from 'drizzle-orm'
import { command, deleted, query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyoneWithLinkTo, stricterGuard } from '../../calls/guards'
import work from '../../products/proj'
import {
  addComment,
  callerAsAuthor,
  commentBytes,
  commentContent,
  maxReturnedCommentBytes,
  shortenedIf,
} from '../../domain/comments'
import { isTeamMember, mayEditTask, maySeeProject, projectVisitor, taskVisitor } from '../../domain/proj/projects'
import { comment } from '../../tables/comments'
import { account } from '../../tables/people'
import { projectTask } from '../../tables/proj'
import { teamMember } from '../../tables/teams'

/** Comments on all tasks of a project, newest first. If a page of them gets too long, the last ones are shortened. */
export const getList = query(projectVisitor, fields.paging, async ({ db, record }, { page, rows }) => {
  // The page is cut in a subquery so that the running total below covers this page only. In a
  // single query the window would be computed before `limit`, and comments on earlier pages would
  // use up the allowance.
  const asked = db
    .select(getTableColumns(comment))
    .from(comment)
    .innerJoin(projectTask, eq(projectTask.taskId, comment.docId))
    .where(eq(projectTask.projectId, record.projectId))
    .orderBy(desc(comment.replyId))
    .limit(rows)
    .offset((page - 1) * rows)
    .as('asked')
  const { replyId, replyDate, docId: taskId } = asked
  // Adds up sizes from the newest comment down, the current one included. With a limit of 100
  // bytes, comments of 60, 30 and 40 give 60, 90 and 130, so only the third is shortened.
  const isFull = sql`sum(${commentBytes(asked.detail)}) over (order by ${replyId} desc) > ${maxReturnedCommentBytes}`
  const detail = shortenedIf(isFull, asked.detail)
  // The left join keeps comments by people without a member row in the team; their account name is
  // shown instead. The order is repeated because a join need not keep that of the subquery.
  const found = await db
    .select({ replyId, detail, replyDate, taskId, userName: teamMember.userName, accountName: account.userName })
    .from(asked)
    .innerJoin(account, eq(account.userId, asked.userId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, asked.teamId), eq(teamMember.userId, asked.userId)))
    .orderBy(desc(replyId))
  return {
    list: found.map(({ userName, accountName, ...reply }) => ({ ...reply, replyUserName: userName ?? accountName })),
  }
})

/** Everybody who may open the task can comment on it, people outside the team included. */
export const create = command(taskVisitor, commentContent, async ({ db, record, team, userId, member }, content) => {
  const author = await callerAsAuthor(db, { userId, member })
  const task = { kind: work.documents.task, docType: 'task', docId: record.taskId, document: record }
  return addComment(db, { team, member: author, ...task }, content)
})

const mayDelete = stricterGuard(
  anyoneWithLinkTo(comment, 'replyId'),
  'anyone with the link: author of the comment, or editor of the task',
  async ({ record, userId, ...visitor }, db) => {
    // Rights depend on the task, so if it no longer exists nobody may delete the comment here.
    const [task] = await db.select().from(projectTask).where(eq(projectTask.taskId, record.docId))
    if (!task) return false
    // Authorship alone is not enough: an author who may no longer open the project can't delete
    // the comment this way.
    const isOwn = record.userId === userId && (await maySeeProject(db, visitor, task.projectId))
    return isOwn || (isTeamMember(visitor) && mayEditTask(db, visitor, task))
  },
)

const remove = command(mayDelete, {}, async ({ db, record }) => {
  await db.delete(comment).where(eq(comment.replyId, record.replyId))
  return deleted()
})
export { remove as delete }
