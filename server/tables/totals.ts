import { index, integer, pgTable, primaryKey, text } from 'drizzle-orm/pg-core'
import { day, id, moneyTotal, quantityTotal } from '../database/columns'

// What the database keeps itself as documents change. server/database/keptTotals.ts says what the sums equal.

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

export type DocumentKind =
  | ('crm_act' | 'crm_deal' | 'sale' | 'charge' | 'form_record' | 'quotation')
  | ('stock_in' | 'stock_out')
  /** Applications, and the copies of those that were handed in. */
  | ('flow' | 'flow_copy')

/** How many documents of a kind there are, and what they come to: what lists say of all that they hold. */
export const documentTotal = pgTable(
  'document_total',
  {
    teamId: id().notNull(),
    kind: text().$type<DocumentKind>().notNull(),
    /** Whose follow-ups, deals, applications or copies they are, or of which form; 0 for those that a whole team shares. */
    ownerId: id().notNull(),
    qty: integer().notNull().default(0),
    amount: moneyTotal().notNull().default('0'),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.kind, table.ownerId] })],
)

/** How many leads and customers there are, with whom and where. */
export const crmTotal = pgTable(
  'crm_total',
  {
    teamId: id().notNull(),
    /** 0 for those that have no salesperson. */
    salesId: id().notNull(),
    ifCus: text().$type<'Y' | 'N'>().notNull(),
    ifPublic: text().$type<'Y' | 'N'>().notNull(),
    /** By which of the team's lists they are counted, and which of its names they bear; "" for all of them. */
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
