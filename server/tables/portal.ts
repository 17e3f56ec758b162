import { doublePrecision, index, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import type { ProductId } from '../../products/types'
import { dateTime, id } from '../database/columns'

/** The last result of a person's exam about a product. */
export const examScore = pgTable(
  'exam_score',
  {
    userId: id().notNull(),
    projectId: text().$type<ProductId>().notNull(),
    score: doublePrecision().notNull(),
  },
  (table) => [primaryKey({ columns: [table.userId, table.projectId] })],
)

/** Messages to customer service in WeChat. */
export const serviceMessage = pgTable(
  'service_message',
  {
    /** WeChat's id of the message: shows that a message was sent again because our reply was lost. */
    messageId: text().primaryKey(),
    userOpenId: text().notNull(),
    projectId: text().$type<ProductId>().notNull(),
    content: text().notNull(),
    at: dateTime().notNull(),
  },
  (table) => [index('service_message_person').on(table.userOpenId, table.projectId, table.at)],
)
