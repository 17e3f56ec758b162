import { integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { id } from '../database/columns'

/**
 * Last number given to a team's documents of one kind and day, or to a form's records: the number of a deleted one isn't
 * given again.
 */
export const lastNumber = pgTable(
  'last_number',
  {
    teamId: id().notNull(),
    /** Prefix and date, with which the numbers start: "RK20261225". For a form's records, the form's id. */
    start: text().notNull(),
    counter: integer().notNull(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.start] })],
)
