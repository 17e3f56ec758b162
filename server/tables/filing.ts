import { sql } from 'drizzle-orm'
import { index, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { id, recordId, writtenAt } from '../database/columns'

/** Roots, folders and files name each other; the ids of files are texts. */
const treeId = () =>
  text()
    .primaryKey()
    .default(sql`nextval('record_ids')::text`)

/** Members' ids, or "all" alone for everybody. */
const granted = () => jsonb().$type<string[]>().notNull().default([])

/** The top of a tree of folders and files, which all have the rights that stand here. */
export const cabinetRoot = pgTable(
  'cabinet_root',
  {
    rootId: treeId(),
    teamId: id().notNull(),
    rootName: text().notNull(),
    rootType: text().$type<'personal' | 'share'>().notNull(),
    ownerId: id().notNull(),
    /** Who may download. */
    readerIds: granted(),
    /** Who may upload, which doesn't let them read. */
    editorIds: granted(),
    noticeAfterUpload: text().$type<'' | 'owner' | 'all'>().notNull().default(''),
    createDate: writtenAt(),
  },
  (table) => [index('cabinet_root_team').on(table.teamId)],
)

export const cabinetItem = pgTable(
  'cabinet_item',
  {
    /** A file's is that of the stored file. */
    itemId: treeId(),
    teamId: id().notNull(),
    kind: text().$type<'folder' | 'file'>().notNull(),
    itemName: text().notNull(),
    rootId: text().notNull(),
    /** The folder that holds it, or the root. */
    parentId: text().notNull(),
    creatorId: id().notNull(),
    createDate: writtenAt(),
  },
  (table) => [
    index('cabinet_item_parent').on(table.parentId),
    index('cabinet_item_root').on(table.rootId),
    index('cabinet_item_team').on(table.teamId),
  ],
)

export const cabinetFavorite = pgTable(
  'cabinet_favorite',
  {
    userId: id().notNull(),
    fileId: text().notNull(),
    teamId: id().notNull(),
    createDate: writtenAt(),
  },
  (table) => [
    primaryKey({ columns: [table.userId, table.fileId] }),
    index('cabinet_favorite_file').on(table.fileId),
    index('cabinet_favorite_team').on(table.teamId),
  ],
)

/** What was done with a file. */
export const cabinetLog = pgTable(
  'cabinet_log',
  {
    logId: recordId(),
    teamId: id().notNull(),
    fileId: text().notNull(),
    /** Nobody for strangers who came by a link. */
    userId: id(),
    actType: text().notNull(),
    actDate: writtenAt(),
  },
  (table) => [index('cabinet_log_file').on(table.fileId, table.logId), index('cabinet_log_team').on(table.teamId)],
)

/** Lets people without an account open a file, as long as the member who gave it to them may. */
export const cabinetLink = pgTable(
  'cabinet_link',
  {
    linkId: text().primaryKey(),
    teamId: id().notNull(),
    fileId: text().notNull(),
    userId: id().notNull(),
    /** Empty for a link without a password. */
    passwordHash: text().notNull().default(''),
    createDate: writtenAt(),
  },
  (table) => [index('cabinet_link_file').on(table.fileId), index('cabinet_link_team').on(table.teamId)],
)
