/*
 * Lists, creates, renames, moves and deletes the folders of the filing cabinet. Guards check the
 * caller's right to the folder first; moving and deleting then also look at what is inside,
 * through `requireOwnContents`. Folders and files share one table, in which `parentId` forms the
 * tree and `rootId` repeats the top-level folder on every item, so a move has to update both.
 */
import { and, asc, eq, ne, sql } from 'drizzle-orm'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import type { Membership } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import {
  deleteTree,
  findFolder,
  folderEditor,
  mayUseRoot,
  folderGuard,
  requireOthersKeepFiles,
  subtreeOf,
  type Item,
} from '../../domain/filing/folders'
import { cabinetItem } from '../../tables/filing'

/** The folders right below another folder. */
export const getList = query(folderGuard('pFolderId', 'download', 'upload'), {}, ({ db, folder }) =>
  db
    .select({ folderId: cabinetItem.itemId, folderName: cabinetItem.itemName })
    .from(cabinetItem)
    .where(and(eq(cabinetItem.parentId, folder.folderId), eq(cabinetItem.kind, 'folder')))
    .orderBy(asc(cabinetItem.itemName), asc(cabinetItem.itemId)),
)

export const getInfo = query(folderEditor, {}, async ({ item }) => ({ folderName: item.itemName }))

const folderName = fields.requiredText('文件夹名', 100)

export const create = command(
  folderGuard('pFolderId', 'upload'),
  { folderName },
  async ({ db, folder, member }, { teamId, folderName }) => {
    const [made] = await db
      .insert(cabinetItem)
      .values({
        teamId,
        kind: 'folder',
        itemName: folderName,
        creatorId: member.userId,
        rootId: folder.rootId,
        parentId: folder.folderId,
      })
      .returning()
    // The insert either returns its one row or throws, so `made` is there. The caller gets the new
    // id to go on with.
    return saved({ folderId: made!.itemId })
  },
)

export const update = overwrite(folderEditor, { folderName }, async ({ db }, { folderId, folderName }) => {
  await db.update(cabinetItem).set({ itemName: folderName }).where(eq(cabinetItem.itemId, folderId))
  return saved()
})

/**
 * Refuses to move or delete a folder that contains other members' files, unless the caller manages the top-level folder
 * above it.
 */
async function requireOwnContents(db: Database, { member, ...rest }: Membership, { itemId, rootId }: Item) {
  // The right is asked for the top-level folder that the item is in now. When a folder moves,
  // managing the target doesn't help.
  if (await mayUseRoot(db, { member, ...rest }, 'manage', rootId)) return
  const ofOthers = and(sql`${cabinetItem.itemId} in ${subtreeOf(itemId)}`, ne(cabinetItem.creatorId, member.userId))
  if (await db.$count(cabinetItem, ofOthers)) refuse('文件夹中有其他成员的文件，请联系管理员')
}

export const updatePFolder = overwrite(
  folderEditor,
  { pFolderId: fields.chosenId('请选择目标文件夹') },
  async ({ db, item, ...membership }, { folderId, pFolderId }) => {
    // Moving needs the right to read where the folder is and to upload where it goes. All checks
    // come before the first write, so a refusal leaves the tree as it was.
    await findFolder(db, membership, item.rootId, 'download')
    const target = await findFolder(db, membership, pFolderId, 'upload')
    await requireOthersKeepFiles(db, membership, item, target.rootId)
    await requireOwnContents(db, membership, item)
    // The subtree includes the folder itself. Moving folder A into A, or into B below A, would
    // close a circle that no longer hangs from a top-level folder.
    const isInTree = sql`${cabinetItem.itemId} in ${subtreeOf(folderId)}`
    if (await db.$count(cabinetItem, and(isInTree, eq(cabinetItem.itemId, pFolderId)))) {
      refuse('不能移动到该文件夹自己或它的下级文件夹中')
    }
    await db.update(cabinetItem).set({ parentId: pFolderId }).where(eq(cabinetItem.itemId, folderId))
    // Only the moved folder gets a new parent, but everything below it needs the new `rootId`, or
    // files deep inside would keep the rights of the old top-level folder. The condition still
    // matches after the first update, because the tree is followed downwards from the folder.
    await db.update(cabinetItem).set({ rootId: target.rootId }).where(isInTree)
    return saved(null, '移动成功')
  },
)

const remove = command(folderEditor, {}, async ({ db, item, ...membership }, { teamId, folderId }) => {
  await requireOwnContents(db, membership, item)
  await deleteTree(db, teamId, folderId)
  return deleted()
})
export { remove as delete }
