/*
 * Adds, renames and deletes the divisions of a project. Adding is admitted through the project,
 * the other two through the division. Adding and deleting also set the project's last edit, with a
 * text that names the division; renaming doesn't.
 */
import { eq } from 'drizzle-orm'
import { command, deleted, overwrite, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { deleteTasks } from '../../domain/proj/boards'
import { divisionManager, setLastEdit, projectManager } from '../../domain/proj/projects'
import { projectDivision, projectTask } from '../../tables/proj'

const divisionName = fields.requiredText('分组名', 50)

export const create = command(projectManager, { divisionName }, async ({ db, record, member }, { divisionName }) => {
  const { teamId, projectId } = record
  await db.insert(projectDivision).values({ teamId, projectId, divisionName })
  await setLastEdit(db, projectId, member, `添加了分组“${divisionName}”`)
  return saved()
})

export const update = overwrite(divisionManager, { divisionName }, async ({ db, record }, { divisionName }) => {
  await db.update(projectDivision).set({ divisionName }).where(eq(projectDivision.divisionId, record.divisionId))
  return saved()
})

/** Deletes a division with its tasks. */
const remove = command(divisionManager, {}, async ({ db, record, member }) => {
  // The name comes from the record that the guard loaded, so it is still at hand for the last edit
  // once the row is gone.
  const { projectId, divisionId, divisionName } = record
  // The tasks go first, selected by the division they are in, and then the division itself.
  await deleteTasks(db, eq(projectTask.divisionId, divisionId))
  await db.delete(projectDivision).where(eq(projectDivision.divisionId, divisionId))
  await setLastEdit(db, projectId, member, `删除了分组“${divisionName}”`)
  return deleted()
})
export { remove as delete }
