import { index, jsonb, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { id, primaryId, insertTime } from '../database/columns'

/**
 * The server's reply to each form that it has saved. If the reply is lost, the app sends the form again and gets the
 * stored reply, so that nothing is saved twice.
 */
export const answeredForm = pgTable(
  'answered_form',
  {
    userId: id().notNull(),
    formId: text().notNull(),
    /** Shows whether the form was changed before it was sent again. */
    contentHash: text().notNull().default(''),
    reply: jsonb(),
    answeredAt: insertTime(),
  },
  (table) => [primaryKey({ columns: [table.userId, table.formId] }), index('answered_form_at').on(table.answeredAt)],
)

export const accessLog = pgTable(
  'access_log',
  {
    logId: primaryId(),
    teamId: id().notNull(),
    userId: id().notNull(),
    recId: text().notNull().default(''),
    page: text().notNull(),
    at: insertTime(),
  },
  (table) => [index('access_log_team').on(table.teamId, table.at)],
)
