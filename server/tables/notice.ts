import { index, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { dateTime, formattedText, id, insertTime, yesNo } from '../database/columns'
import { randomSharedRecordId } from '../randomIds'

export const notice = pgTable(
  'notice',
  {
    /** Random, because people outside the team open notices by a link. */
    noticeId: id().primaryKey().$defaultFn(randomSharedRecordId),
    teamId: id().notNull(),
    subject: text().notNull(),
    /** The category's name. */
    noticeType: text().notNull().default(''),
    /** Sanitized HTML. */
    detail: formattedText().notNull().default(''),
    /** Ids of the members whom the notice is for; empty for the whole team. */
    readerIds: jsonb().$type<string[]>().notNull().default([]),
    /** A form to fill in, which may belong to another team. */
    linkFormId: id(),
    ifTop: yesNo('N'),
    creatorId: id().notNull(),
    createDate: insertTime(),
    editDate: dateTime(),
  },
  (table) => [index('notice_team').on(table.teamId, table.ifTop, table.createDate, table.noticeId)],
)

export const noticeReading = pgTable(
  'notice_reading',
  { noticeId: id().notNull(), userId: id().notNull(), teamId: id().notNull(), readAt: insertTime() },
  (table) => [primaryKey({ columns: [table.noticeId, table.userId] }), index('notice_reading_team').on(table.teamId)],
)
