/*
 * Deletes tasks together with the rows that depend on them, and copies a whole board into another
 * project. Dependent rows point to a task by its id, so deleting collects the ids of the removed
 * tasks, while copying maps old ids to new ones. Copying inserts a column, then its tasks, then
 * their checklists and files, because each step needs ids from the one before. Neither function
 * opens a transaction, so the caller's decides whether a failure halfway undoes everything.
 */
import { asc, eq, inArray, type SQL } from 'drizzle-orm'
import { today } from '../../../rules/dates'
import type { Database } from '../../database'
import { comment, like } from '../../tables/comments'
import { attachment } from '../../tables/files'
import { projectBill, projectDivision, projectTask } from '../../tables/proj'
import { defaultTaskOwner, userIdsWithAccessAmong, type Project } from './projects'

/** Deletes tasks with their checklists, likes, comments and files. */
export async function deleteTasks(db: Database, matches: SQL) {
  const tasks = await db.delete(projectTask).where(matches).returning({ taskId: projectTask.taskId })
  const taskIds = tasks.map(({ taskId }) => taskId)
  if (!taskIds.length) return
  await db.delete(projectBill).where(inArray(projectBill.taskId, taskIds))
  await db.delete(like).where(inArray(like.docId, taskIds))
  await db.delete(comment).where(inArray(comment.docId, taskIds))
  await db.delete(attachment).where(inArray(attachment.recId, taskIds))
}

interface Copying {
  /**
   * Both projects must exist already: the copy is written under the ids of `to`, and access is
   * looked up in its stored row.
   */
  from: Project
  to: Project
  copierId: string
  withPeople: boolean
}

/**
 * Copies the columns of a project's board ("divisions") and their tasks into a new project or template. All tasks are
 * open, and without dates before today: they would be overdue at once. With `withPeople`, tasks keep their owner and
 * members if these may open the new project.
 */
export async function copyBoard(db: Database, { from, to, copierId, withPeople }: Copying) {
  const { teamId, projectId } = to
  const firstDay = today()
  // Dates compare as text, which works for year-month-day: if today is "2026-03-10", "2026-03-09"
  // becomes null and "2026-03-10" stays. Start and due date are tested separately, so a task under
  // way loses only its start.
  const unlessPast = (date: string | null) => (date && date >= firstDay ? date : null)
  const divisions = await db
    .select()
    .from(projectDivision)
    .where(eq(projectDivision.projectId, from.projectId))
    .orderBy(asc(projectDivision.divisionId))
  for (const { divisionId: copied, divisionName } of divisions) {
    const [{ divisionId }] = (await db
      .insert(projectDivision)
      .values({ teamId, projectId, divisionName })
      .returning()) as [typeof projectDivision.$inferSelect]
    const tasks = await db
      .select()
      .from(projectTask)
      .where(eq(projectTask.divisionId, copied))
      .orderBy(asc(projectTask.position))
    // The empty column itself has been copied by now; Drizzle throws on an insert without values.
    if (!tasks.length) continue
    const people = tasks.flatMap(({ ownerUserId, memberUserIds }) => [ownerUserId, ...memberUserIds])
    // Access is judged by the new project, not the old one. Without `withPeople` nobody is
    // admitted, so each task falls to the default owner and has no members.
    const admitted = withPeople ? await userIdsWithAccessAmong(db, to, [...new Set(people)]) : []
    const made = await db
      .insert(projectTask)
      .values(
        tasks.map(({ taskName, detail, priority, startDate, dueDate, ownerUserId, memberUserIds }) => ({
          teamId,
          projectId,
          divisionId,
          taskName,
          detail,
          priority,
          startDate: unlessPast(startDate),
          dueDate: unlessPast(dueDate),
          creatorId: copierId,
          ownerUserId: admitted.includes(ownerUserId) ? ownerUserId : defaultTaskOwner(to, copierId),
          memberUserIds: memberUserIds.filter((userId) => admitted.includes(userId)),
        })),
      )
      .returning({ taskId: projectTask.taskId })
    // Pairs by index: the third task read belongs to the third id returned. The insert must
    // therefore keep the order of `tasks`.
    const copyOf = new Map(tasks.map(({ taskId }, index) => [taskId, made[index]!.taskId]))
    const taskIds = [...copyOf.keys()]
    const bills = await db.select().from(projectBill).where(inArray(projectBill.taskId, taskIds))
    if (bills.length) {
      await db
        .insert(projectBill)
        .values(
          bills
            .sort((one, other) => one.position - other.position)
            .map(({ taskId, billName, position }) => ({ teamId, taskId: copyOf.get(taskId)!, billName, position })),
        )
    }
    const files = await db.select().from(attachment).where(inArray(attachment.recId, taskIds))
    if (files.length) {
      // Copies only the rows that describe the files, pointing them to the new tasks; nothing is
      // duplicated in storage here.
      await db.insert(attachment).values(files.map((file) => ({ ...file, recId: copyOf.get(file.recId)! })))
    }
  }
}
