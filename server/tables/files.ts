import { sql } from 'drizzle-orm'
import { index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { dateTime, id, insertTime } from '../database/columns'

/** A file of a team. The row is written when the upload is allowed, before the file arrives. */
export const storedFile = pgTable(
  'stored_file',
  {
    /** 128 random bits and the file extension: whoever knows the address may open the file. */
    fileId: text().primaryKey(),
    teamId: id().notNull(),
    userId: id().notNull(),
    /** The file extension with its dot, in lower case: ".jpg". */
    fileType: text().notNull(),
    /** The file's name on the person's device, under which others save it. Older apps don't send it. */
    ownName: text(),
    /** Size in bytes. If the phone didn't send it, the allowed maximum until the file has arrived on this server's disk. */
    fileSize: integer().notNull(),
    signedAt: insertTime(),
    /** When the whole file had arrived on this server's disk. */
    storedAt: dateTime(),
    /** How often records of all teams use the file; counted by triggers, see server/database/namedFiles.ts. */
    timesNamed: integer().notNull().default(0),
    /** When the last record stopped using the file: from then on it isn't served and, after some time, is deleted. */
    droppedAt: dateTime(),
  },
  (table) => [
    index('stored_file_team').on(table.teamId),
    index('stored_file_unnamed')
      .on(table.signedAt)
      .where(sql`times_named = 0`),
  ],
)

/** Files attached to records of all products, in the order that people chose. */
export const attachment = pgTable(
  'attachment',
  {
    recId: id().notNull(),
    position: integer().notNull(),
    teamId: id().notNull(),
    fileId: text().notNull(),
    fileName: text().notNull(),
  },
  (table) => [
    primaryKey({ columns: [table.recId, table.position] }),
    index('attachment_team').on(table.teamId),
    index('attachment_file').on(table.fileId),
  ],
)
