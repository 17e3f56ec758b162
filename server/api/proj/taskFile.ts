/*
 * Lists the files of a project's tasks, and attaches files to a task or detaches them. An
 * `attachment` row links a task (`recId`) to a stored file and holds its name and position, while
 * type, date and uploader come from `storedFile`. Detaching deletes only the link.
 */
import { and, desc, eq, max } from 'drizzle-orm'
import { maxTaskFiles } from '../../../rules/proj'
import { command, deleted, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { refuse } from '../../calls/refusal'
import { fileAddress } from '../../external/storage'
import { requireFiles } from '../../domain/files'
import { projectVisitor, taskEditor } from '../../domain/proj/projects'
import { attachment, storedFile } from '../../tables/files'
import { projectTask } from '../../tables/proj'
import { teamMember } from '../../tables/teams'

/** The files of all tasks of a project, newest first. */
export const getList = query(projectVisitor, fields.paging, async ({ db, record }, { page, rows }) => {
  const { fileId, fileName, teamId } = attachment
  // A file attached to two tasks appears twice, and `recId` keeps those two rows in a fixed order
  // across pages. The left join keeps files whose uploader has no member row; their
  // `uploadUserName` is null.
  const files = await db
    .select({
      fileId,
      fileName,
      teamId,
      fileType: storedFile.fileType,
      uploadDate: storedFile.signedAt,
      uploadUserName: teamMember.userName,
    })
    .from(attachment)
    .innerJoin(projectTask, eq(projectTask.taskId, attachment.recId))
    .innerJoin(storedFile, eq(storedFile.fileId, fileId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, teamId), eq(teamMember.userId, storedFile.userId)))
    .where(eq(projectTask.projectId, record.projectId))
    .orderBy(desc(storedFile.signedAt), desc(fileId), desc(attachment.recId))
    .limit(rows)
    .offset((page - 1) * rows)
  return { list: files.map((file) => ({ ...file, fileUrl: fileAddress(file.teamId, file.fileId) })) }
})

const fileId = fields.requiredText('附件')

export const create = command(
  taskEditor,
  { fileId, fileName: fields.requiredText('附件名') },
  async ({ db, record: { taskId: recId, teamId } }, { fileId, fileName }) => {
    const ofTask = eq(attachment.recId, recId)
    // If the reply is lost, the app sends the file again.
    if (await db.$count(attachment, and(ofTask, eq(attachment.fileId, fileId)))) return saved()
    // Comes after the check for a repeated call, so that a repeat still succeeds when the file
    // itself filled the last place.
    if ((await db.$count(attachment, ofTask)) >= maxTaskFiles) refuse(`附件不能超过${maxTaskFiles}个`)
    await requireFiles(db, teamId, [fileId])
    // `max` over no rows is null, so the first file gets position -1 + 1 = 0; after position 4
    // comes 5.
    const [last] = await db
      .select({ position: max(attachment.position) })
      .from(attachment)
      .where(ofTask)
    await db.insert(attachment).values({ recId, teamId, fileId, fileName, position: (last?.position ?? -1) + 1 })
    return saved()
  },
)

const remove = command(taskEditor, { fileId }, async ({ db, record: { taskId } }, { fileId }) => {
  // Both conditions are needed: the same file may hang on other tasks, and this task may have
  // other files.
  await db.delete(attachment).where(and(eq(attachment.recId, taskId), eq(attachment.fileId, fileId)))
  return deleted()
})
export { remove as delete }
