/*
 * Stores teams' notices and, in a second table joined by `noticeId`, who has read which.
 */
import { index, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { dateTime, id, recordId, writtenAt, yesNo } from '../columns'

/**
 * Read backwards, the index gives a team's notices with `ifTop` "Y" first, as "Y" sorts after "N",
 * then by falling `noticeId`.
 */
export const notice = pgTable(
  'notice',
  {
    noticeId: recordId(),
    teamId: id().notNull(),
    subject: text().notNull(),
    /** The category's name. */
    noticeType: text().notNull().default(''),
    /** Cleaned HTML. */
    detail: text().notNull().default(''),
    /** Whom it is for; nobody in particular means the whole team. */
    readerIds: jsonb().$type<string[]>().notNull().default([]),
    ifTop: yesNo('N'),
    creatorId: id().notNull(),
    createDate: writtenAt(),
    editDate: dateTime(),
  },
  (table) => [index('notice_team').on(table.teamId, table.ifTop, table.noticeId)],
)

/**
 * The key allows one row per notice and person: a plain second insert fails.
 */
export const noticeReading = pgTable(
  'notice_reading',
  { noticeId: id().notNull(), userId: id().notNull(), teamId: id().notNull(), readAt: writtenAt() },
  (table) => [primaryKey({ columns: [table.noticeId, table.userId] }), index('notice_reading_team').on(table.teamId)],
)
