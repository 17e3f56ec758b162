import { index, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { dateTime, formattedText, id, writtenAt, yesNo } from '../database/columns'
import { randomRecordId } from '../randomIds'

export const notice = pgTable(
  'notice',
  {
    /** People outside the team open it by a link. */
    noticeId: id().primaryKey().$defaultFn(randomRecordId),
    teamId: id().notNull(),
    subject: text().notNull(),
    /** The category's name. */
    noticeType: text().notNull().default(''),
    /** Cleaned HTML. */
    detail: formattedText().notNull().default(''),
    /** Whom it is for; nobody in particular means the whole team. */
    readerIds: jsonb().$type<string[]>().notNull().default([]),
    /** A form to fill in, of whatever team; its name and team are its own. */
    linkFormId: id(),
    ifTop: yesNo('N'),
    creatorId: id().notNull(),
    createDate: writtenAt(),
    editDate: dateTime(),
  },
  (table) => [index('notice_team').on(table.teamId, table.ifTop, table.createDate, table.noticeId)],
)

export const noticeReading = pgTable(
  'notice_reading',
  { noticeId: id().notNull(), userId: id().notNull(), teamId: id().notNull(), readAt: writtenAt() },
  (table) => [primaryKey({ columns: [table.noticeId, table.userId] }), index('notice_reading_team').on(table.teamId)],
)
