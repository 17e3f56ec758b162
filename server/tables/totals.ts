import { pgTable, primaryKey } from 'drizzle-orm/pg-core'
import { id, moneyTotal, quantityTotal } from '../columns'

// Totals that the database keeps itself as documents change; server/subjects/keptTotals.ts says what they equal.

/**
 * The sums of each of the goods' moves, which the database keeps itself as documents change. They have a row of their
 * own: whoever edits goods while some are sold has an up-to-date form all the same.
 */
export const stockTotal = pgTable(
  'stock_total',
  {
    teamId: id().notNull(),
    prodId: id().notNull(),
    qty: quantityTotal().notNull().default('0'),
    /** All that has ever come in, and its price: out of them follows what stock is worth. */
    inQty: quantityTotal().notNull().default('0'),
    inAmount: moneyTotal().notNull().default('0'),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.prodId] })],
)
