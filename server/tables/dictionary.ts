import { index, jsonb, pgTable, text } from 'drizzle-orm/pg-core'
import { id, recordId, writtenAt } from '../database/columns'

/** The flat lists of names that teams keep for their records: accounts, units, statuses. */
export const dictionaryEntry = pgTable(
  'dictionary_entry',
  {
    entryId: recordId(),
    teamId: id().notNull(),
    /** Which list, by the path of its endpoints: "cash/ac". */
    list: text().notNull(),
    name: text().notNull(),
    /** What some lists know of an entry beside its name. */
    details: jsonb().$type<Record<string, string>>().notNull().default({}),
    createdAt: writtenAt(),
  },
  (table) => [index('dictionary_entry_list').on(table.teamId, table.list)],
)
