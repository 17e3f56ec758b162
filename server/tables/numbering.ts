import { integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { id } from '../database/columns'

/** Last number given to a team's documents of one kind and day: a deleted document's number isn't given again. */
export const lastNumber = pgTable(
  'last_number',
  {
    teamId: id().notNull(),
    /** Prefix and date, with which the numbers start: "RK20261225". */
    start: text().notNull(),
    counter: integer().notNull(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.start] })],
)
