import { index, pgTable, text } from 'drizzle-orm/pg-core'
import { id, primaryId, insertTime, yesNo } from '../database/columns'

/** A flower with which one member thanked another, and the reason. */
export const flower = pgTable(
  'flower',
  {
    starId: primaryId(),
    teamId: id().notNull(),
    senderId: id().notNull(),
    receiverId: id().notNull(),
    reason: text().notNull(),
    /** "N" for an anonymous flower. */
    ifRealName: yesNo('Y'),
    sendDate: insertTime(),
  },
  (table) => [
    index('flower_date').on(table.teamId, table.sendDate),
    index('flower_receiver').on(table.teamId, table.receiverId, table.sendDate),
    index('flower_sender').on(table.teamId, table.senderId, table.sendDate),
  ],
)
