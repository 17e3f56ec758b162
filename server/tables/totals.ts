import { index, integer, numeric, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { day, id, moneyTotal, quantityTotal } from '../database/columns'

// Totals that triggers update when documents change. server/database/runningTotals.ts defines each of them.

/**
 * Today's stock of goods. If it were part of `goods`, each sale would cause a conflict for people who are editing the
 * goods (optimistic locking).
 */
export const stockTotal = pgTable(
  'stock_total',
  {
    teamId: id().notNull(),
    prodId: id().notNull(),
    qty: quantityTotal().notNull().default('0'),
    value: numeric().notNull().default('0'),
    /** Price of a piece; 0 if these goods have never come in. */
    price: numeric().notNull().default('0'),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.prodId] })],
)

/**
 * What came in and left on each day on which goods moved, and their stock at its end, at the moving weighted average.
 * Triggers add documents to `inQty`, `inAmount` and `outQty`, and clear the other columns. The database function
 * `value_stock` then fills these in, for this day and all later ones.
 */
export const stockDay = pgTable(
  'stock_day',
  {
    teamId: id().notNull(),
    prodId: id().notNull(),
    day: day().notNull(),
    inQty: quantityTotal().notNull().default('0'),
    inAmount: moneyTotal().notNull().default('0'),
    outQty: quantityTotal().notNull().default('0'),
    /**
     * Cost of what left. If goods come in that had left before, it includes the difference between their price and the one
     * at which they left.
     */
    cost: numeric().default('0'),
    qty: quantityTotal().default('0'),
    value: numeric().default('0'),
    /** Price of a piece, at which goods left on this day; null if none had ever come in. */
    price: numeric(),
  },
  // The only index: with another one on the day, PostgreSQL would read all goods of a team to value a few.
  (table) => [primaryKey({ columns: [table.teamId, table.prodId, table.day] })],
)

/**
 * Latest follow-up of each lead and customer. If it were part of `crmRecord`, each follow-up would cause a conflict for
 * people who are editing the record (optimistic locking).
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

/** Debit and credit of each account per month, and for all months together (`period` is ""). */
export const acctTotal = pgTable(
  'acct_total',
  {
    teamId: id().notNull(),
    period: text().notNull(),
    acId: text().notNull(),
    /** "carry" in the row that sums up vouchers that carry profit and loss forward, "" in the row for all others. */
    flag: text().notNull(),
    debit: moneyTotal().notNull().default('0'),
    credit: moneyTotal().notNull().default('0'),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.period, table.acId, table.flag] })],
)

/** Balance of each account of a cash book. */
export const cashTotal = pgTable('cash_total', {
  acId: id().notNull().primaryKey(),
  balance: moneyTotal().notNull().default('0'),
})

export type CountedDocument =
  | ('crm_act' | 'crm_deal' | 'sale' | 'charge' | 'form_record' | 'quotation')
  | ('stock_in' | 'stock_out')
  /** Applications, and the copies of them that other members got. */
  | ('flow' | 'flow_copy')

/** Number and total amount of documents by kind: lists show both without reading all rows. */
export const documentTotal = pgTable(
  'document_total',
  {
    teamId: id().notNull(),
    kind: text().$type<CountedDocument>().notNull(),
    /** Member or form to which the documents belong; 0 if they belong to the whole team. */
    ownerId: id().notNull(),
    qty: integer().notNull().default(0),
    amount: moneyTotal().notNull().default('0'),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.kind, table.ownerId] })],
)

/** Number of each salesperson's leads and customers: in total, and by status, level and tag. */
export const crmTotal = pgTable(
  'crm_total',
  {
    teamId: id().notNull(),
    /** 0 for records without a salesperson. */
    salesId: id().notNull(),
    ifCus: text().$type<'Y' | 'N'>().notNull(),
    ifPublic: text().$type<'Y' | 'N'>().notNull(),
    /** Says whether `name` is a status, a level or a tag. Both are "" in the row that counts all records. */
    list: text().$type<'' | 'status' | 'level' | 'tag'>().notNull(),
    name: text().notNull(),
    qty: integer().notNull().default(0),
  },
  (table) => [
    primaryKey({
      columns: [table.teamId, table.salesId, table.ifCus, table.ifPublic, table.list, table.name],
    }),
  ],
)
