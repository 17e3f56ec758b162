/*
 * Finds, adds, renames, moves, deletes and logs files in the filing cabinet. A guard such as
 * `fileReader` or `fileEditor` settles the caller's right to a file before the handler runs; the
 * handler then checks what the guard can't know, such as the target of a move. The content is
 * stored beforehand: `create` ties a stored file to a folder, logs this and calls
 * `notifyOfUpload`.
 */
import { and, desc, eq, ne, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, type Membership } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { notify } from '../../external/notices'
import {
  addToLog,
  deleteTree,
  fileEditor,
  fileReader,
  findFolder,
  uploadNoticeRecipients,
  listItems,
  requireOthersKeepFiles,
  folderGuard,
  subtreeOf,
  type Item,
} from '../../domain/filing/folders'
import { requireFiles } from '../../domain/files'
import { cabinetItem, cabinetLog, cabinetRoot } from '../../tables/filing'
import { account } from '../../tables/people'
import { storedFile } from '../../tables/files'
import { teamMember } from '../../tables/teams'
import { contains, orEmpty } from '../../database/sqlText'

/** Searches file names: below `folderId`, or in all personal or all shared folders. */
export const getList = query(
  anyMember,
  {
    folderId: fields.optionalId,
    rootType: v.picklist(['personal', 'share'], '请选择个人或共享'),
    keyword: fields.requiredText('关键字'),
    ...fields.paging,
  },
  async ({ db, ...membership }, { folderId, rootType, keyword, ...asked }) => {
    // Called for its check alone: the caller needs the right to download from the folder that the
    // search starts in.
    if (folderId) await findFolder(db, membership, folderId, 'download')
    // `and` skips undefined conditions, so without a `folderId` the search covers the whole team's
    // folders of this type, and `listItems` gets the membership to narrow it.
    const isFound = and(
      eq(cabinetItem.teamId, asked.teamId),
      eq(cabinetItem.kind, 'file'),
      eq(cabinetRoot.rootType, rootType),
      folderId ? sql`${cabinetItem.parentId} in ${subtreeOf(folderId, 'folder')}` : undefined,
      contains(keyword, cabinetItem.itemName),
    )
    return { list: await listItems(db, membership, isFound, asked) }
  },
)

export const getInfo = query(fileReader, {}, async ({ db, ...membership }, { fileId }) => {
  const [file] = await listItems(db, membership, eq(cabinetItem.itemId, fileId), { page: 1, rows: 1 })
  // `fileReader` has already accepted the file, so the single row is taken to exist.
  return file!
})

const fileName = fields.requiredText('文件名', 200)

/** Puts an uploaded file into a folder. */
export const create = command(
  folderGuard('folderId', 'upload'),
  { fileId: fields.requiredText('文件'), fileName },
  async ({ db, folder, ...membership }, { teamId, fileId, fileName }) => {
    const { userId } = membership.member
    await requireFiles(db, teamId, [fileId])
    // The file must be the caller's own upload. Otherwise a member who knows the id of a
    // colleague's file could put it into a folder of their own and read it there.
    const isOwn = and(eq(storedFile.fileId, fileId), eq(storedFile.userId, userId))
    if (!(await db.$count(storedFile, isOwn))) refuse('请重新上传文件')
    const isHere = and(eq(cabinetItem.itemId, fileId), eq(cabinetItem.parentId, folder.folderId))
    const [made] = await db
      .insert(cabinetItem)
      .values({
        itemId: fileId,
        teamId,
        kind: 'file',
        itemName: fileName,
        creatorId: userId,
        rootId: folder.rootId,
        parentId: folder.folderId,
      })
      .onConflictDoNothing()
      .returning()
    // The item takes the id of the stored file, so a file that is in the cabinet already conflicts
    // and `made` stays undefined. The log entry and the notice therefore belong to the first call
    // alone.
    if (made) {
      await addToLog(db, made, userId, '上传')
      await notifyOfUpload(db, membership, made)
    }
    // A repeated call finds the file in this folder already, which is fine.
    else if (!(await db.$count(cabinetItem, isHere))) refuse('文件已在文件柜的其他文件夹中')
    return saved(null, '上传成功')
  },
)

/**
 * Notifies people of an upload, unless the same member uploaded another file in the last five minutes: several pictures
 * arrive one by one, and one notice is enough.
 */
async function notifyOfUpload(db: Database, membership: Membership, { teamId, rootId, itemId }: Item) {
  const { userId, userName } = membership.member
  // The new item is stored by now and would match itself, hence the `ne`. The window slides: after
  // uploads at 10:00, 10:04 and 10:08 only the first sends a notice, because the third still finds
  // the second. It covers the whole top-level folder, not just the subfolder of the upload.
  const isEarlier = and(
    eq(cabinetItem.rootId, rootId),
    eq(cabinetItem.creatorId, userId),
    eq(cabinetItem.kind, 'file'),
    ne(cabinetItem.itemId, itemId),
    sql`${cabinetItem.createDate} > localtimestamp - interval '5 minutes'`,
  )
  if (await db.$count(cabinetItem, isEarlier)) return
  const { userIds, rootName } = await uploadNoticeRecipients(db, membership, rootId)
  // `URLSearchParams` escapes the folder name, which may contain characters such as `&` that would
  // break the page address.
  const level = new URLSearchParams({ teamId, rootId, folderId: rootId, folderName: rootName })
  return notify(db, userIds, {
    text: `${userName}上传了文件到“${rootName}”`,
    page: `/filing/share/main?${level}`,
  })
}

export const updateName = overwrite(fileEditor, { fileName }, async ({ db, item, member }, { fileId, fileName }) => {
  await db.update(cabinetItem).set({ itemName: fileName }).where(eq(cabinetItem.itemId, fileId))
  await addToLog(db, item, member.userId, '重命名')
  return saved()
})

export const updateFolder = overwrite(
  fileEditor,
  { folderId: fields.chosenId('请选择目标文件夹') },
  async ({ db, item, ...membership }, { fileId, folderId }) => {
    // Both checks come before the write: the caller must be allowed to upload to the target, and a
    // move must not take other members' files from them.
    const { rootId } = await findFolder(db, membership, folderId, 'upload')
    await requireOthersKeepFiles(db, membership, item, rootId)
    // The two columns change together, because rights are looked up by `rootId` while the folder's
    // contents are listed by `parentId`.
    await db.update(cabinetItem).set({ rootId, parentId: folderId }).where(eq(cabinetItem.itemId, fileId))
    await addToLog(db, item, membership.member.userId, '移动')
    return saved(null, '移动成功')
  },
)

const remove = command(fileEditor, {}, async ({ db }, { teamId, fileId }) => {
  await deleteTree(db, teamId, fileId)
  return deleted()
})
export { remove as delete }

/** Logs that the caller has opened the file. */
export const addLog = command(
  fileReader,
  { actType: v.literal('查看', '日志内容不正确') },
  async ({ db, item, member }, { actType }) => {
    // The schema accepts no other `actType`, so clients can't write entries for uploads, renames
    // or moves, which the handlers above log themselves.
    await addToLog(db, item, member.userId, actType)
    return saved()
  },
)

/**
 * Lists the newest entries first. The left joins keep entries whose user has no member row, such
 * as visits through a shared link, and show them as 访客. Page 3 with 20 rows skips the first 40.
 */
export const getLog = query(fileReader, fields.paging, async ({ db }, { fileId, page, rows }) => ({
  list: await db
    .select({
      actType: cabinetLog.actType,
      actDate: cabinetLog.actDate,
      actUserName: sql<string>`coalesce(${teamMember.userName}, '访客')`,
      actUserAvatarUrl: orEmpty(account.smallAvatarUrl),
    })
    .from(cabinetLog)
    .leftJoin(teamMember, and(eq(teamMember.teamId, cabinetLog.teamId), eq(teamMember.userId, cabinetLog.userId)))
    .leftJoin(account, eq(account.userId, cabinetLog.userId))
    .where(eq(cabinetLog.fileId, fileId))
    .orderBy(desc(cabinetLog.logId))
    .limit(rows)
    .offset((page - 1) * rows),
}))
