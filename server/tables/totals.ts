import { index, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { day, id, moneyTotal, quantityTotal } from '../columns'

// What the database keeps itself as documents change. server/subjects/keptTotals.ts says what the sums equal.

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

/**
 * The latest thing that was done about each lead and customer. Whoever edits one while a colleague follows it up has an
 * up-to-date form all the same.
 */
export const crmLatestAct = pgTable(
  'crm_latest_act',
  {
    cusId: id().primaryKey(),
    teamId: id().notNull(),
    lastActType: text().notNull().default(''),
    lastActDate: day(),
    lastActDetail: text().notNull().default(''),
  },
  (table) => [index('crm_latest_act_date').on(table.teamId, table.lastActDate.asc().nullsFirst(), table.cusId)],
)

/** What vouchers have put on each account in a month, and in all: there the month is "". */
export const acctTotal = pgTable(
  'acct_total',
  {
    teamId: id().notNull(),
    period: text().notNull(),
    acId: text().notNull(),
    /** "carry" for what vouchers did that carry profit and loss forward. */
    flag: text().notNull(),
    debit: moneyTotal().notNull().default('0'),
    credit: moneyTotal().notNull().default('0'),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.period, table.acId, table.flag] })],
)

/** What each account of a cash book holds. */
export const cashTotal = pgTable('cash_total', {
  acId: id().notNull().primaryKey(),
  balance: moneyTotal().notNull().default('0'),
})
