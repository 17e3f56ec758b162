import { index, jsonb, pgTable, text, timestamp, uuid } from 'drizzle-orm/pg-core'

/**
 * Notices that the gateway hasn't accepted yet; see server/external/notices.ts. Times have a time zone: when clocks are
 * put forward, a notice would otherwise be sent again while the gateway is still working on it.
 */
export const unsentNotice = pgTable(
  'unsent_notice',
  {
    /** Random, because a gateway remembers the ids: after a backup is restored, a counter would repeat them. */
    noticeId: uuid().primaryKey().defaultRandom(),
    userIds: jsonb().$type<string[]>().notNull(),
    text: text().notNull(),
    page: text().notNull(),
    createdAt: timestamp({ withTimezone: true }).notNull().defaultNow(),
    nextTryAt: timestamp({ withTimezone: true }).notNull().defaultNow(),
  },
  (table) => [index('unsent_notice_next').on(table.nextTryAt)],
)
