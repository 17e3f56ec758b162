import { index, integer, jsonb, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import type { LendStatus } from '../../rules/lend'
import { dateTime, day, id, quantity, primaryId, insertTime, yesNo } from '../database/columns'

/** A member's request to borrow goods, or to take them for good. */
export const lend = pgTable(
  'lend',
  {
    lendId: primaryId(),
    teamId: id().notNull(),
    lendNo: text().notNull(),
    lendUserId: id().notNull(),
    /** "N" for goods that are taken for good. */
    ifNeedReturn: yesNo('Y'),
    startDate: day(),
    /** Null if the goods are lent until further notice or taken for good. */
    endDate: day(),
    remark: text().notNull().default(''),
    lendStatus: text().$type<LendStatus>().notNull().default('待审批'),
    applyDate: insertTime(),
    approveDate: dateTime(),
    approveRemark: text().notNull().default(''),
    /** When the goods were handed out and left the stock. */
    lendDate: dateTime(),
    lendRemark: text().notNull().default(''),
    /** When goods last came back. */
    returnDate: dateTime(),
    returnRemark: text().notNull().default(''),
    /** Earlier returns, if the goods came back in several parts. */
    formerReturns: jsonb().$type<{ returnDate: string; returnRemark: string }[]>().notNull().default([]),
    /** "Y" when the request was closed though goods were missing. */
    ifForceFinish: yesNo('N'),
  },
  (table) => [
    index('lend_status').on(table.teamId, table.lendStatus, table.lendId),
    index('lend_applicant').on(table.teamId, table.lendUserId, table.lendId),
    uniqueIndex('lend_number').on(table.teamId, table.lendNo),
  ],
)

/** Goods of a request to borrow, with one line for each. */
export const lendLine = pgTable(
  'lend_line',
  {
    lendId: id().notNull(),
    prodId: id().notNull(),
    position: integer().notNull(),
    teamId: id().notNull(),
    /** Requested quantity; from the approval on, the approved one. */
    lendQty: quantity().notNull(),
    /** Quantity returned so far. */
    returnQty: quantity().notNull().default('0'),
    remark: text().notNull().default(''),
  },
  (table) => [
    primaryKey({ columns: [table.lendId, table.prodId] }),
    index('lend_line_goods').on(table.teamId, table.prodId),
  ],
)

/** Goods that came back, by day. `lendLine.returnQty` is their total. */
export const lendReturn = pgTable(
  'lend_return',
  {
    returnId: primaryId(),
    lendId: id().notNull(),
    prodId: id().notNull(),
    teamId: id().notNull(),
    returnDay: day().notNull(),
    qty: quantity().notNull(),
  },
  (table) => [index('lend_return_request').on(table.lendId), index('lend_return_goods').on(table.teamId, table.prodId)],
)
