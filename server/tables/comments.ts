import { index, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { id, primaryId, insertTime, yesNo } from '../database/columns'

/** Comments on the documents of all products. */
export const comment = pgTable(
  'comment',
  {
    replyId: primaryId(),
    teamId: id().notNull(),
    docType: text().notNull(),
    docId: id().notNull(),
    userId: id().notNull(),
    detail: text().notNull(),
    fileId: text().notNull().default(''),
    fileName: text().notNull().default(''),
    /** "Y" if the server wrote the comment, to record what this person did to the document. */
    ifSys: yesNo('N'),
    replyDate: insertTime(),
  },
  (table) => [
    index('comment_document').on(table.docId, table.replyId),
    index('comment_team').on(table.teamId, table.replyDate),
  ],
)

export const like = pgTable(
  'liking',
  { docId: id().notNull(), userId: id().notNull(), teamId: id().notNull(), likedAt: insertTime() },
  (table) => [primaryKey({ columns: [table.docId, table.userId] }), index('liking_team').on(table.teamId)],
)
