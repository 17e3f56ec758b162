import { index, pgTable, text } from 'drizzle-orm/pg-core'
import { id, recordId, writtenAt } from '../columns'

/** The flat lists of names that teams keep for their records: accounts, categories, types. */
export const dictionaryEntry = pgTable(
  'dictionary_entry',
  {
    entryId: recordId(),
    teamId: id().notNull(),
    /** Which list, by the path of its endpoints: "cash/ac". */
    list: text().notNull(),
    name: text().notNull(),
    /** The side that the entry is for, in lists that have two: "in" or "out". */
    isInOut: text().notNull().default(''),
    createdAt: writtenAt(),
  },
  (table) => [index('dictionary_entry_list').on(table.teamId, table.list)],
)
