/*
 * Serves a project's tasks: paged lists, one full view, creation, edits and deletion. The first
 * argument of `query`, `command` or `overwrite` is a guard, and its `record` is what the handler
 * works on: a task under `taskVisitor` and `taskEditor`, a project under `projectReaderInTeam`.
 * Edits of a single field and finishing go through `change`, which updates the row and then passes
 * a sentence about it to `setLastEdit`. Creation and deletion call `setLastEdit` themselves, after
 * their own write.
 */
import { and, asc, desc, eq, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { priorities } from '../../../rules/proj'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, type Membership } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { notify } from '../../external/notices'
import { commentsOn, commentPaging } from '../../domain/comments'
import { withFiles } from '../../domain/files'
import { deleteTasks } from '../../domain/proj/boards'
import {
  defaultTaskOwner,
  userIdsWithAccessAmong,
  findProject,
  includesPerson,
  isTeamMember,
  mayEditTask,
  mentionableFromOutside,
  setLastEdit,
  projectReaderInTeam,
  requireProjectAccess,
  taskEditor,
  taskVisitor,
  tasksVisibleTo,
  type Task,
} from '../../domain/proj/projects'
import { memberNameFinder, currentMembersAmong } from '../../domain/members'
import { comment } from '../../tables/comments'
import { projectBill, projectDivision, projectTask } from '../../tables/proj'

/** SQL for the latest comment on a task: its date, or the beginning of its text. */
const lastReply = (column: typeof comment.detail | typeof comment.replyDate) =>
  sql<string>`coalesce((select left(${column}::text, 200) from ${comment} where ${eq(comment.docId, projectTask.taskId)}
    order by ${comment.replyId} desc limit 1), '')`

/** A list of tasks: open ones first, by due date. */
const listed = (isWanted: (membership: Membership) => SQL | undefined) =>
  query(anyMember, fields.paging, async ({ db, ...membership }, { page, rows }) => {
    const { taskId, projectId, taskName, ifFinish, priority, dueDate } = projectTask
    // `and` leaves out undefined conditions, so visibility is the only filter for `getList`.
    // PostgreSQL sorts nulls last in ascending order, so tasks without a due date follow the dated
    // ones, and the higher position wins a tie. Page 3 with 20 rows skips 40.
    const list = await db
      .select({
        taskId,
        projectId,
        taskName,
        ifFinish,
        priority,
        dueDate,
        lastReplyDetail: lastReply(comment.detail),
        lastReplyDate: lastReply(comment.replyDate),
      })
      .from(projectTask)
      .where(and(tasksVisibleTo(db, membership), isWanted(membership)))
      .orderBy(asc(ifFinish), asc(dueDate), desc(projectTask.position))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list }
  })
export const getList = listed(() => undefined)
export const getMyOwnList = listed(({ member }) => eq(projectTask.ownerUserId, member.userId))
export const getMyJoinList = listed(({ member }) => includesPerson(projectTask.memberUserIds, member.userId))

export const getFullInfo = query(taskVisitor, commentPaging, async ({ db, record, ...visitor }, { beforeReplyId }) => {
  const { teamId, taskId, ownerUserId, creatorId } = record
  // The stored ids may include people who have left, so the reply's `memberUserIds` is rebuilt
  // from this list, as text such as "7,12". It has to stand after `...record` to replace the
  // stored array.
  const memberList = await currentMembersAmong(db, teamId, record.memberUserIds)
  const nameOf = await memberNameFinder(db, teamId, [ownerUserId, creatorId])
  const { billId, billName, ifFinish } = projectBill
  // `billId` settles equal positions, so the order doesn't change between calls.
  const billList = await db
    .select({ billId, billName, ifFinish })
    .from(projectBill)
    .where(eq(projectBill.taskId, taskId))
    .orderBy(asc(projectBill.position), asc(billId))
  // `withFiles` works on a list, so the task is wrapped in one. The default gives an empty
  // `fileList` if no element comes back.
  const [{ fileList } = { fileList: [] }] = await withFiles(db, [{ taskId }], 'taskId')
  return {
    task: {
      ...record,
      memberList,
      memberUserIds: memberList.map(({ userId }) => userId).join(),
      ownerUserName: nameOf(ownerUserId),
      creatorName: nameOf(creatorId),
      fileList,
      billList,
      replyList: await commentsOn(db, [taskId], beforeReplyId),
    },
    /** For people outside the team: the members whom the page offers them to mention in a comment. */
    mentionList: isTeamMember(visitor) ? undefined : await mentionableFromOutside(db, record),
    permit: {
      ifCanEdit: (await mayEditTask(db, visitor, record)) ? ('Y' as const) : ('N' as const),
      ifMember: isTeamMember(visitor) ? ('Y' as const) : ('N' as const),
    },
  }
})

const taskName = fields.requiredText('任务名', 200)
/**
 * A priority that is left out becomes '普通'; one outside the list is refused.
 */
const priority = v.optional(v.picklist(priorities, '请选择优先级'), '普通')

const maxTasks = 5000

/**
 * The checks run before the insert: the division, the number of tasks, then the chosen owner's
 * access.
 */
export const create = command(
  projectReaderInTeam,
  { divisionId: fields.chosenId('请选择分组'), taskName, ownerUserId: fields.optionalId, priority },
  async ({ db, record, member }, { divisionId, taskName, priority, ownerUserId }) => {
    const { teamId, projectId } = record
    // Locks the division: if somebody deletes it at the same moment, the new task is deleted with it or this call is
    // refused.
    const [division] = await db
      .select()
      .from(projectDivision)
      .where(and(eq(projectDivision.divisionId, divisionId), eq(projectDivision.projectId, projectId)))
      .for('update')
    // The query also compares the project, so a division of another project ends here too, not
    // only a deleted one.
    if (!division) refuse('分组已被删除，请选择其他分组')
    // With 4999 tasks one more is accepted; with 5000 it is refused.
    if ((await db.$count(projectTask, eq(projectTask.projectId, projectId))) >= maxTasks)
      refuse(`一个项目的任务不能超过${maxTasks}个`)
    // Callers who choose themselves have already passed the guard, so only somebody else's access
    // is checked.
    if (ownerUserId && ownerUserId !== member.userId) await requireProjectAccess(db, record, [ownerUserId])
    const [made] = await db
      .insert(projectTask)
      .values({
        teamId,
        projectId,
        divisionId,
        taskName,
        priority,
        ownerUserId: ownerUserId ?? defaultTaskOwner(record, member.userId),
        creatorId: member.userId,
      })
      .returning()
    await setLastEdit(db, projectId, member, `添加了任务“${taskName}”`)
    return saved({ taskId: made!.taskId })
  },
)

/**
 * Writes `values` to the task and logs the edit. `taskName` comes from the record as it was before
 * the update, so a rename is logged under the old name.
 */
async function change(
  db: Database,
  { taskId, projectId, taskName }: Task,
  { member }: Membership,
  values: Partial<Task>,
  what: string,
) {
  await db.update(projectTask).set(values).where(eq(projectTask.taskId, taskId))
  await setLastEdit(db, projectId, member, `${what}任务“${taskName}”`)
  return saved()
}

/** Finishes or reopens a task, and notifies the project's owner. */
const finish = (ifFinish: 'Y' | 'N') =>
  command(taskEditor, {}, async ({ db, record, ...membership }) => {
    // A second tap must not change the day on which the task was finished.
    if (record.ifFinish === ifFinish) return saved(null, '设置成功')
    // The database's clock sets the time. The cast is needed because the column's type is a string
    // while the value is an SQL expression. Reopening clears the time with null.
    const finishedAt = ifFinish === 'Y' ? (sql`localtimestamp` as unknown as string) : null
    const what = ifFinish === 'Y' ? '完成了' : '重新打开了'
    await change(db, record, membership, { ifFinish, finishedAt }, what)
    // This is the owner of the project, not of the task: the task's own `ownerUserId` stays unused
    // here.
    const { ownerUserId } = (await findProject(db, record.projectId))!
    const { userId, userName } = membership.member
    // An owner who finishes the task personally gets no notice, because the list is then empty.
    // Otherwise the owner is kept only with access to the task's project.
    await notify(db, await userIdsWithAccessAmong(db, record, ownerUserId === userId ? [] : [ownerUserId]), {
      text: `${userName}${what}任务“${record.taskName}”`,
      page: taskPage(record),
    })
    return saved(null, '设置成功')
  })
export const setFinish = finish('Y')
export const setUnFinish = finish('N')

/**
 * Declared below `finish`, which is fine because only the inner handler uses it, and that runs
 * after the module has loaded.
 */
const taskPage = ({ taskId, teamId }: Task) => `/proj/task/info?taskId=${taskId}&teamId=${teamId}`

export const updateName = overwrite(taskEditor, { taskName }, ({ db, record, ...membership }, values) =>
  change(db, record, membership, { taskName: values.taskName }, '修改了'),
)
export const updateDetail = overwrite(
  taskEditor,
  { detail: fields.text('说明', 5000) },
  ({ db, record, ...membership }, { detail }) => change(db, record, membership, { detail }, '修改了'),
)
export const updatePriority = overwrite(taskEditor, { priority }, ({ db, record, ...membership }, { priority }) =>
  change(db, record, membership, { priority }, '修改了'),
)
/**
 * An empty date is stored as null, which is how a start date is removed.
 */
export const updateStartDate = overwrite(
  taskEditor,
  { startDate: fields.optionalDate('开始日期') },
  ({ db, record, ...membership }, { startDate }) =>
    change(db, record, membership, { startDate: startDate || null }, '修改了'),
)
export const updateDueDate = overwrite(
  taskEditor,
  { dueDate: fields.optionalDate('截止日期') },
  ({ db, record, ...membership }, { dueDate }) =>
    change(db, record, membership, { dueDate: dueDate || null }, '修改了'),
)

export const updateOwner = overwrite(
  taskEditor,
  { ownerUserId: fields.chosenId('请选择负责人') },
  async ({ db, record, ...membership }, { ownerUserId }) => {
    // Must come before the write, so that a refused owner never reaches the row. Unlike in
    // `create`, callers who choose themselves are checked as well.
    await requireProjectAccess(db, record, [ownerUserId])
    return change(db, record, membership, { ownerUserId }, '更换了负责人：')
  },
)

export const updateMember = overwrite(
  taskEditor,
  { memberUserIds: fields.ids },
  async ({ db, record, ...membership }, { memberUserIds }) => {
    // People who already take part in the task may stay, even if the project has become private since.
    const added = memberUserIds.filter((userId) => !record.memberUserIds.includes(userId))
    // The list sent replaces the stored one. If 3 and 5 are stored and 5 and 8 are sent, only 8 is
    // checked, 5 stays and 3 is dropped without a check.
    await requireProjectAccess(db, record, added)
    return change(db, record, membership, { memberUserIds }, '调整了成员：')
  },
)

const remove = command(taskEditor, {}, async ({ db, record, member }) => {
  await deleteTasks(db, eq(projectTask.taskId, record.taskId))
  // The row is gone by now; the name and project come from the record that the guard loaded.
  await setLastEdit(db, record.projectId, member, `删除了任务“${record.taskName}”`)
  return deleted()
})
/**
 * `delete` is a reserved word and can't name a constant, so the endpoint gets that name only on
 * export.
 */
export { remove as delete }
