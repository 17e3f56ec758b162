/*
 * Adds, renames, ticks off, sorts and deletes the items of a task's checklist. Adding and sorting
 * are admitted through the task, the other changes through the item itself. Adding and sorting
 * both write the position column: a new item goes behind the highest position, and sorting
 * renumbers the whole checklist in one statement.
 */
import { and, eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { command, deleted, overwrite, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { checklistEditor, taskEditor } from '../../domain/proj/projects'
import { projectBill } from '../../tables/proj'

const billName = fields.requiredText('清单名称')
const isOfTask = (taskId: string) => eq(projectBill.taskId, taskId)

export const create = command(taskEditor, { billName }, async ({ db, record }, { billName }) => {
  const { teamId, taskId } = record
  // The first item gets 0 + 1 = 1. Positions 1, 2 and 5 give 6, so gaps left by deleted items do
  // no harm.
  const position = sql<number>`(select coalesce(max(${projectBill.position}), 0) + 1 from ${projectBill} where ${isOfTask(taskId)})`
  await db.insert(projectBill).values({ teamId, taskId, billName, position })
  return saved()
})

/**
 * Makes a command that writes fixed values to one item, so repeating it changes nothing more.
 */
const change = (values: Partial<typeof projectBill.$inferInsert>) =>
  command(checklistEditor, {}, async ({ db, record }) => {
    await db.update(projectBill).set(values).where(eq(projectBill.billId, record.billId))
    return saved(null, '设置成功')
  })
export const setFinish = change({ ifFinish: 'Y' })
export const setUnFinish = change({ ifFinish: 'N' })

export const update = overwrite(checklistEditor, { billName }, async ({ db, record }, { billName }) => {
  await db.update(projectBill).set({ billName }).where(eq(projectBill.billId, record.billId))
  return saved()
})

/**
 * Saves the order of a task's checklist, and nothing else: items that others have added meanwhile come last, and
 * deleted ones stay deleted. If two people sort at once, the later order wins.
 */
export const updateSortId = overwrite(
  taskEditor,
  { billList: v.pipe(v.array(v.object({ billId: fields.id }), '清单不正确'), v.maxLength(1000, '清单太长')) },
  async ({ db, record: { taskId } }, { billList }) => {
    const order = billList.map(({ billId }) => billId)
    // array_position counts from 1 and gives null for an id that isn't in the array. If [7, 3] is
    // sent, item 7 gets 1 and item 3 gets 2; an unsent item at position 4 gets 2 + 4 = 6.
    // sql.param binds the array as one parameter instead of a list of values.
    const newPosition = sql`array_position(${sql.param(order)}::bigint[], ${projectBill.billId})`
    const isSent = sql`${newPosition} is not null`
    // Only rows of this task are touched, so ids of deleted items or of other tasks have no effect
    // beyond making the order longer.
    await db
      .update(projectBill)
      .set({
        position: sql`case when ${isSent} then ${newPosition} else ${order.length} + ${projectBill.position} end`,
      })
      .where(isOfTask(taskId))
    return saved()
  },
)

const remove = command(checklistEditor, {}, async ({ db, record }) => {
  await db.delete(projectBill).where(and(isOfTask(record.taskId), eq(projectBill.billId, record.billId)))
  return deleted()
})
export { remove as delete }
