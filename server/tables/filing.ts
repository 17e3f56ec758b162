import { sql } from 'drizzle-orm'
import { index, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { id, primaryId, insertTime } from '../database/columns'

/** Ids are texts, because folders and files are in one table and files have text ids. */
const treeId = () =>
  text()
    .primaryKey()
    .default(sql`nextval('record_ids')::text`)

/** Ids of members, or only "all" for everybody. */
const granted = () => jsonb().$type<string[]>().notNull().default([])

/** Top of a tree of folders and files. Its rights apply to all of them. */
export const cabinetRoot = pgTable(
  'cabinet_root',
  {
    rootId: treeId(),
    teamId: id().notNull(),
    rootName: text().notNull(),
    rootType: text().$type<'personal' | 'share'>().notNull(),
    ownerId: id().notNull(),
    /** People who may download. */
    readerIds: granted(),
    /** People who may upload; this doesn't include downloading. */
    editorIds: granted(),
    noticeAfterUpload: text().$type<'' | 'owner' | 'all'>().notNull().default(''),
    createDate: insertTime(),
  },
  (table) => [index('cabinet_root_team').on(table.teamId)],
)

export const cabinetItem = pgTable(
  'cabinet_item',
  {
    /** For a file, the id of its `storedFile`. */
    itemId: treeId(),
    teamId: id().notNull(),
    kind: text().$type<'folder' | 'file'>().notNull(),
    itemName: text().notNull(),
    rootId: text().notNull(),
    /** Id of the folder or root that contains this item. */
    parentId: text().notNull(),
    creatorId: id().notNull(),
    createDate: insertTime(),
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
    createDate: insertTime(),
  },
  (table) => [
    primaryKey({ columns: [table.userId, table.fileId] }),
    index('cabinet_favorite_file').on(table.fileId),
    index('cabinet_favorite_team').on(table.teamId),
  ],
)

/** Log of what people did with a file. */
export const cabinetLog = pgTable(
  'cabinet_log',
  {
    logId: primaryId(),
    teamId: id().notNull(),
    fileId: text().notNull(),
    /** Null for people outside the team who opened the file by a link. */
    userId: id(),
    actType: text().notNull(),
    actDate: insertTime(),
  },
  (table) => [index('cabinet_log_file').on(table.fileId, table.logId), index('cabinet_log_team').on(table.teamId)],
)

/** A link that opens a file without an account, as long as the member who shared it may open the file. */
export const cabinetLink = pgTable(
  'cabinet_link',
  {
    linkId: text().primaryKey(),
    teamId: id().notNull(),
    fileId: text().notNull(),
    userId: id().notNull(),
    /** Empty for a link without a password. */
    passwordHash: text().notNull().default(''),
    createDate: insertTime(),
  },
  (table) => [index('cabinet_link_file').on(table.fileId), index('cabinet_link_team').on(table.teamId)],
)
