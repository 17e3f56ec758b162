import { index, jsonb, pgTable, text } from 'drizzle-orm/pg-core'
import { id, primaryId, insertTime } from '../database/columns'

/** Entries of a team's simple lists, such as accounts, units and statuses. */
export const dictionaryEntry = pgTable(
  'dictionary_entry',
  {
    entryId: primaryId(),
    teamId: id().notNull(),
    /** Name of the list: the path of its endpoints, such as "cash/ac". */
    list: text().notNull(),
    name: text().notNull(),
    /** Fields that only some lists have, such as `inOut` for the categories of a cash book. */
    details: jsonb().$type<Record<string, string>>().notNull().default({}),
    createdAt: insertTime(),
  },
  (table) => [index('dictionary_entry_list').on(table.teamId, table.list)],
)
