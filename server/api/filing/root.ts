/*
 * Creates, reads, changes and deletes the roots of a team's filing cabinet, together with the
 * settings for readers, editors and upload notices. A request passes its guard and field schemas
 * first, and the handler then works on the `cabinetRoot` row. Create and update store the two
 * lists of people through one shared step that drops former members, and reading filters them
 * again, as someone may leave the team after the list was saved. These settings have an effect on
 * shared roots, while a personal root is stored without them.
 */
import { eq } from 'drizzle-orm'
import * as v from 'valibot'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import type { Database } from '../../database'
import { deleteTree, rootManager } from '../../domain/filing/folders'
import { currentMembersAmong } from '../../domain/members'
import { requireNotices } from '../../external/notices'
import { cabinetRoot } from '../../tables/filing'

/**
 * In the database this word is the sole element of the array, in place of user ids. `membersAmong`
 * wraps it on the way in, and `getInfo` turns it back into a plain string.
 */
const everybody = 'all'
/**
 * A list left out of a request takes the default rather than meaning "keep the stored one".
 * Valibot runs that default through the same union.
 */
const granted = v.optional(v.union([v.literal(everybody), fields.ids], '请重新选择成员'), '')

const rootName = fields.requiredText('目录名称', 100)
const permissions = {
  rootName,
  readerIds: granted,
  editorIds: granted,
  noticeAfterUpload: v.optional(v.picklist(['', 'owner', 'all'], '请选择通知谁'), ''),
}

/** Leaves out people who are no longer in the team. */
const membersAmong = async (db: Database, teamId: string, userIds: 'all' | string[]) =>
  userIds === everybody ? [everybody] : (await currentMembersAmong(db, teamId, userIds)).map(({ userId }) => userId)

export const create = command(
  anyMember,
  { rootType: v.picklist(['personal', 'share'], '请选择个人或共享'), ...permissions },
  async ({ db, member }, { teamId, rootType, rootName, ...sent }) => {
    const isShared = rootType === 'share'
    // Checked before the insert, so that a refusal leaves no root behind.
    if (isShared && sent.noticeAfterUpload) requireNotices('noticeAfterUpload')
    const [made] = await db
      .insert(cabinetRoot)
      .values({
        teamId,
        rootType,
        rootName,
        ownerId: member.userId,
        readerIds: isShared ? await membersAmong(db, teamId, sent.readerIds) : [],
        editorIds: isShared ? await membersAmong(db, teamId, sent.editorIds) : [],
        noticeAfterUpload: isShared ? sent.noticeAfterUpload : '',
      })
      .returning()
    return saved({ rootId: made!.rootId })
  },
)

export const getInfo = query(rootManager, {}, async ({ db, root }) => {
  const { rootId, teamId, rootName, rootType, noticeAfterUpload } = root
  const readerList = await currentMembersAmong(
    db,
    teamId,
    root.readerIds.filter((userId) => userId !== everybody),
  )
  const editorList = await currentMembersAmong(
    db,
    teamId,
    root.editorIds.filter((userId) => userId !== everybody),
  )
  // Stored `['all']` is sent as "all". Stored `['u1', 'u2']` becomes "u1" once u2 is no longer
  // among the current members.
  const sentAs = (userIds: string[], people: { userId: string }[]) =>
    userIds.includes(everybody) ? everybody : people.map(({ userId }) => userId).join()
  return {
    rootId,
    rootName,
    rootType,
    noticeAfterUpload,
    readerList,
    editorList,
    readerIds: sentAs(root.readerIds, readerList),
    editorIds: sentAs(root.editorIds, editorList),
  }
})

export const updatePermit = overwrite(
  rootManager,
  permissions,
  async ({ db, root }, { teamId, rootId, rootName, readerIds, editorIds, noticeAfterUpload }) => {
    // The type comes from the stored row. The request has no field for it, so a root can't change
    // between personal and shared here.
    const isShared = root.rootType === 'share'
    // Saving an unchanged notice setting skips this check, so other permissions can still be
    // edited.
    if (isShared && noticeAfterUpload && noticeAfterUpload !== root.noticeAfterUpload)
      requireNotices('noticeAfterUpload')
    // For a personal root the spread of `false` adds nothing, and the update touches the name
    // alone.
    await db
      .update(cabinetRoot)
      .set({
        rootName,
        ...(isShared && {
          readerIds: await membersAmong(db, teamId, readerIds),
          editorIds: await membersAmong(db, teamId, editorIds),
          noticeAfterUpload,
        }),
      })
      .where(eq(cabinetRoot.rootId, rootId))
    return saved()
  },
)

export const updateRootName = overwrite(rootManager, { rootName }, async ({ db }, { rootId, rootName }) => {
  await db.update(cabinetRoot).set({ rootName }).where(eq(cabinetRoot.rootId, rootId))
  return saved()
})

const remove = command(rootManager, {}, async ({ db }, { teamId, rootId }) => {
  await deleteTree(db, teamId, rootId)
  await db.delete(cabinetRoot).where(eq(cabinetRoot.rootId, rootId))
  return deleted()
})
export { remove as delete }
