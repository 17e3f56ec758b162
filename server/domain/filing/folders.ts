import { and, eq, inArray, ne, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import type { Call } from '../../calls/call'
import type { Guard, AcceptedRecordKind } from '../../calls/endpoint'
import { id, textOrNumber } from '../../calls/fields'
import { anyMember, isSupervisor, type Membership } from '../../calls/guards'
import { refuse, refuseGone, refuseAccess } from '../../calls/refusal'
import type { YesNo } from '../../database/columns'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { fileAddress } from '../../external/storage'
import { isInTeam } from '../members'
import { cabinetFavorite, cabinetItem, cabinetLink, cabinetLog, cabinetRoot } from '../../tables/filing'
import { storedFile } from '../../tables/files'
import { teamMember } from '../../tables/teams'
import { accessLog } from '../../tables/traces'
import { isAmong, orEmpty } from '../../database/sqlText'

export type Item = typeof cabinetItem.$inferSelect

/**
 * A right in a root: a top folder with permissions that apply to all its content. "manage" also allows changing the
 * root itself.
 */
type CabinetRight = 'download' | 'upload' | 'manage'

/**
 * Condition for roots (top folders) in which a person has this right. Only its owner has rights in a personal root,
 * supervisors have none.
 */
function grants(right: CabinetRight, userId: string | PgColumn, isSupervisor: boolean | SQL) {
  const { rootType, ownerId, readerIds, editorIds } = cabinetRoot
  const named = (userIds: PgColumn) => sql`${userIds} ?| array['all', ${userId}::text]`
  const isNamed = { download: named(readerIds), upload: named(editorIds), manage: sql`false` }[right]
  return or(eq(ownerId, userId), and(eq(rootType, 'share'), or(sql`${isSupervisor}`, isNamed)))!
}

/** Condition for the team's roots (top folders) in which this member has the right. */
export const isRootWithRight = (right: CabinetRight, { team, member }: Membership) =>
  and(eq(cabinetRoot.teamId, team.teamId), grants(right, member.userId, isSupervisor({ team, member })))!

/**
 * Finds whom to notify of an upload. Each root (top folder) has a setting for this: its owner, all who may open the
 * file, or nobody. The uploader is left out. Also returns the root's name for the notice.
 */
export async function uploadNoticeRecipients(db: Database, { team, member }: Membership, rootId: string) {
  const { userId, role, teamId } = teamMember
  const { noticeAfterUpload, ownerId } = cabinetRoot
  const isListening = or(
    and(eq(noticeAfterUpload, 'owner'), eq(ownerId, userId)),
    and(eq(noticeAfterUpload, 'all'), grants('download', userId, or(eq(userId, team.adminId), eq(role, '主管'))!)),
  )
  const found = await db
    .select({ userId, rootName: cabinetRoot.rootName })
    .from(teamMember)
    .innerJoin(cabinetRoot, and(eq(cabinetRoot.rootId, rootId), eq(cabinetRoot.teamId, teamId)))
    .where(and(isInTeam(team.teamId), ne(userId, member.userId), isListening))
  return { userIds: found.map((one) => one.userId), rootName: found[0]?.rootName ?? '' }
}

export const mayUseRoot = async (db: Database, membership: Membership, right: CabinetRight, rootId: string) =>
  (await db.$count(cabinetRoot, and(eq(cabinetRoot.rootId, rootId), isRootWithRight(right, membership)))) > 0

const requireRight = async (db: Database, membership: Membership, right: CabinetRight, rootId: string) =>
  (await mayUseRoot(db, membership, right, rootId)) || refuseAccess()

/** The id of a root (top folder), folder or file. Only ids of files contain letters. */
const cabinetId = v.pipe(textOrNumber('记录编号不正确'), v.regex(/^[0-9a-z.]{1,64}$/, '记录编号不正确'))

/** Makes changes of a team's folders wait for each other: two moves could otherwise put folders into one another. */
const lockTree = (db: Database, call: Call, teamId: string) =>
  call.emptyUpdates && db.execute(sql`select pg_advisory_xact_lock(hashtext(${`cabinet ${teamId}`}))`)

type Named<Key extends string> = { teamId: typeof id } & Record<Key, typeof cabinetId>

function guardOf<Key extends string, Found>(
  sentAs: Key,
  who: string,
  records: Omit<AcceptedRecordKind, 'body'>,
  find: (db: Database, membership: Membership, id: string) => Promise<Found>,
): Guard<Named<Key>, Membership & Found> {
  return {
    who,
    fields: { teamId: id, [sentAs]: cabinetId } as Named<Key>,
    records: () => [{ ...records, body: (id) => ({ [sentAs]: id }) }],
    async admit(db, call, body) {
      const { teamId, [sentAs]: wanted } = body as { teamId: string } & Record<Key, string>
      const membership = await anyMember.admit(db, call, { teamId })
      await lockTree(db, call, teamId)
      return { ...membership, ...(await find(db, membership, wanted)) }
    },
  }
}

const roots = { table: cabinetRoot, column: cabinetRoot.rootId }
const items = { table: cabinetItem, column: cabinetItem.itemId }
const folders = { ...items, only: { kind: 'folder' } }
const files = { ...items, only: { kind: 'file' } }

/** Guard for endpoints that read or change a root (top folder) itself, not its content. */
export const rootManager = guardOf('rootId', 'manager of the root', roots, async (db, membership, rootId) => {
  const { team } = membership
  const [root] = await db
    .select()
    .from(cabinetRoot)
    .where(and(eq(cabinetRoot.rootId, rootId), eq(cabinetRoot.teamId, team.teamId)))
  if (!root) refuseGone()
  await requireRight(db, membership, 'manage', rootId)
  return { root }
})

interface FolderLocation {
  rootId: string
  /** Equals `rootId` if the location is the root (top folder) itself. */
  folderId: string
}

/** Finds a root (top folder) or a folder in it. Refuses members who have none of the `rights` there. */
export async function findFolder(
  db: Database,
  membership: Membership,
  folderId: string,
  ...rights: CabinetRight[]
): Promise<FolderLocation> {
  const { teamId } = membership.team
  const ofFolder = sql`select ${cabinetItem.rootId} from ${cabinetItem}
    where ${and(eq(cabinetItem.itemId, folderId), eq(cabinetItem.kind, 'folder'))}`
  const [root] = await db
    .select({
      rootId: cabinetRoot.rootId,
      isOpen: sql<boolean>`${or(...rights.map((right) => isRootWithRight(right, membership)))}`,
    })
    .from(cabinetRoot)
    .where(and(eq(cabinetRoot.teamId, teamId), sql`${cabinetRoot.rootId} in (${folderId}, (${ofFolder}))`))
  if (!root) refuseGone('文件夹不存在或已被删除')
  if (!root.isOpen) refuseAccess()
  return { rootId: root.rootId, folderId }
}

/** Guard for endpoints about the content of a root or folder. The member needs at least one of these rights there. */
export const folderGuard = <Key extends string>(sentAs: Key, ...acceptedRights: CabinetRight[]) =>
  guardOf(sentAs, `member who may ${acceptedRights.join(' or ')} there`, roots, async (db, membership, folderId) => ({
    folder: await findFolder(db, membership, folderId, ...acceptedRights),
  }))

async function findItem(db: Database, { team }: Membership, itemId: string, kind: Item['kind']) {
  const [item] = await db
    .select()
    .from(cabinetItem)
    .where(and(eq(cabinetItem.itemId, itemId), eq(cabinetItem.teamId, team.teamId), eq(cabinetItem.kind, kind)))
  return item ?? refuseGone(kind === 'file' ? '文件不存在或已被删除' : '文件夹不存在或已被删除')
}

export const fileReader = guardOf('fileId', 'reader of the file', files, async (db, membership, fileId) => {
  const item = await findItem(db, membership, fileId, 'file')
  await requireRight(db, membership, 'download', item.rootId)
  return { item }
})

/** Managers may change every item, others their own as long as they may upload there. */
const mayChange = (membership: Membership) =>
  or(
    isRootWithRight('manage', membership),
    and(eq(cabinetItem.creatorId, membership.member.userId), isRootWithRight('upload', membership)),
  )!

const requireChange = async (db: Database, membership: Membership, { itemId }: Item) => {
  const [allowed] = await db
    .select({ itemId: cabinetItem.itemId })
    .from(cabinetItem)
    .innerJoin(cabinetRoot, eq(cabinetRoot.rootId, cabinetItem.rootId))
    .where(and(eq(cabinetItem.itemId, itemId), mayChange(membership)))
  if (!allowed) refuseAccess()
}

export const fileEditor = guardOf('fileId', 'editor of the file', files, async (db, membership, fileId) => {
  const item = await findItem(db, membership, fileId, 'file')
  await requireRight(db, membership, 'download', item.rootId)
  await requireChange(db, membership, item)
  return { item }
})

export const folderEditor = guardOf('folderId', 'editor of the folder', folders, async (db, membership, folderId) => {
  const item = await findItem(db, membership, folderId, 'folder')
  await requireChange(db, membership, item)
  return { item }
})

const yesNo = (condition: SQL) => sql<YesNo>`case when ${condition} then 'Y' else 'N' end`

/**
 * A page of the wanted folders and files that the member may see. For files, this takes the right to download; for
 * folders, the right to upload is enough, too.
 */
export async function listItems(
  db: Database,
  membership: Membership,
  isWanted: SQL | undefined,
  { page, rows }: Paging,
) {
  const { teamId } = membership.team
  const { itemId, kind, itemName, rootId, createDate, creatorId } = cabinetItem
  const isFavorite = sql`exists (select from ${cabinetFavorite}
    where ${and(eq(cabinetFavorite.fileId, itemId), eq(cabinetFavorite.userId, membership.member.userId))})`
  const found = await db
    .select({
      kind,
      createDate,
      rootId,
      fileId: itemId,
      fileName: itemName,
      fileSize: sql<number>`coalesce(${storedFile.fileSize}, 0)`,
      storedType: orEmpty(storedFile.fileType),
      uploaderName: orEmpty(teamMember.userName),
      ifFavor: yesNo(isFavorite),
      permitFile: yesNo(mayChange(membership)),
    })
    .from(cabinetItem)
    .innerJoin(cabinetRoot, eq(cabinetRoot.rootId, rootId))
    .leftJoin(storedFile, eq(storedFile.fileId, itemId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, teamId), eq(teamMember.userId, creatorId)))
    .where(
      and(
        isWanted,
        or(isRootWithRight('download', membership), and(eq(kind, 'folder'), isRootWithRight('upload', membership))),
      ),
    )
    // Folders come first, sorted by name; then files, the newest first.
    .orderBy(sql`${kind} desc, case ${kind} when 'folder' then ${itemName} end, ${createDate} desc, ${itemId}`)
    .limit(rows)
    .offset((page - 1) * rows)
  return found.map(({ kind, storedType, ...row }) => ({
    ...row,
    /** Empty for folders only: a file without an extension has ".". */
    fileType: kind === 'file' ? storedType || '.' : '',
    fileUrl: kind === 'file' ? fileAddress(teamId, row.fileId) : '',
    uploadDate: kind === 'file' ? row.createDate : '',
  }))
}

/** SQL for the ids of a root or folder and of everything in it or, with `kind`, of the folders in it. */
export const subtreeOf = (folderId: string, kind?: 'folder') => sql`(
  with recursive below (item_id) as (
    select ${folderId}::text
    union select ${cabinetItem.itemId} from ${cabinetItem} join below on ${cabinetItem.parentId} = below.item_id
    where ${kind ? eq(cabinetItem.kind, kind) : sql`true`}
  ) select item_id from below)`

/**
 * Refuses to move other members' files from a shared folder to a personal one, where they could no longer open them.
 * The member who uploaded a file counts, not the creator of the folder around it.
 */
export async function requireOthersKeepFiles(
  db: Database,
  { member }: Membership,
  { itemId, rootId }: Item,
  targetRootId: string,
) {
  const roots = await db
    .select({ rootId: cabinetRoot.rootId, rootType: cabinetRoot.rootType })
    .from(cabinetRoot)
    .where(inArray(cabinetRoot.rootId, [rootId, targetRootId]))
  const typeOf = (id: string) => roots.find((root) => root.rootId === id)?.rootType
  if (typeOf(rootId) !== 'share' || typeOf(targetRootId) !== 'personal') return
  const isOfOthers = and(eq(cabinetItem.kind, 'file'), ne(cabinetItem.creatorId, member.userId))
  if (await db.$count(cabinetItem, and(isOfOthers, sql`${cabinetItem.itemId} in ${subtreeOf(itemId)}`))) {
    refuse('其他成员的文件不能移到个人文件夹')
  }
}

/**
 * Deletes a file, a folder with its content, or the content of a root (top folder) but not the root itself. Also
 * deletes the favorites, the log and the links of the files.
 */
export async function deleteTree(db: Database, teamId: string, itemId: string) {
  const gone = await db
    .delete(cabinetItem)
    .where(and(eq(cabinetItem.teamId, teamId), sql`${cabinetItem.itemId} in ${subtreeOf(itemId)}`))
    .returning({ itemId: cabinetItem.itemId, kind: cabinetItem.kind })
  const fileIds = gone.filter(({ kind }) => kind === 'file').map((file) => file.itemId)
  if (!fileIds.length) return
  for (const table of [cabinetFavorite, cabinetLog, cabinetLink])
    await db.delete(table).where(isAmong(table.fileId, fileIds))
}

/** Adds to a file's log who did what with it. */
export const addToLog = (db: Database, { teamId, itemId }: Item, userId: string | null, actType: string) =>
  db.insert(cabinetLog).values({ teamId, fileId: itemId, userId, actType })

/**
 * Condition for the rows of this table that belong in a team's backup: all but personal files and everything that
 * refers to them.
 */
export function isOutsidePersonalFolders(table: PgTable) {
  const personalRoots = sql`(select ${cabinetRoot.rootId} from ${cabinetRoot} where ${cabinetRoot.rootType} = 'personal')`
  const personalItems = sql`(select ${cabinetItem.itemId} from ${cabinetItem} where ${cabinetItem.rootId} in ${personalRoots})`
  if (table === cabinetRoot) return eq(cabinetRoot.rootType, 'share')
  if (table === cabinetItem) return sql`${cabinetItem.rootId} not in ${personalRoots}`
  const names = [cabinetFavorite.fileId, cabinetLog.fileId, cabinetLink.fileId, storedFile.fileId, accessLog.recId]
  const column = names.find((one) => one.table === table)
  return column && sql`${column} not in ${personalItems}`
}
