import { sql } from 'drizzle-orm'
import { check, index, integer, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { day, id, money, recordId, writtenAt } from '../database/columns'

export const accountTypes = ['资产', '负债', '权益', '成本', '损益'] as const
export type AccountType = (typeof accountTypes)[number]

/** The chart of accounts. An account's number begins with that of the account above it. */
export const acctAccount = pgTable(
  'acct_account',
  {
    teamId: id().notNull(),
    acId: text().notNull(),
    /** The account above; "" for one of the first level. */
    pId: text().notNull().default(''),
    /** The numbers from the top to this account: "0-1002-100201". */
    path: text().notNull(),
    selfName: text().notNull(),
    /** With the names of those above: "银行存款-工商银行". */
    acName: text().notNull(),
    type: text().$type<AccountType>().notNull(),
    /** The side on which its balance usually is: 1 for debit, -1 for credit. */
    dc: integer().notNull(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.acId] })],
)

/** What the accounts held when the books began. */
export const acctOpening = pgTable(
  'acct_opening',
  {
    teamId: id().notNull(),
    acId: text().notNull(),
    debit: money().notNull().default('0'),
    credit: money().notNull().default('0'),
  },
  (table) => [
    primaryKey({ columns: [table.teamId, table.acId] }),
    check('acct_opening_side', sql`${table.debit} = 0 or ${table.credit} = 0`),
  ],
)

export const acctVoucher = pgTable(
  'acct_voucher',
  {
    vId: recordId(),
    teamId: id().notNull(),
    /** The month as "202601"; it never changes. */
    period: text().notNull(),
    vNo: integer().notNull(),
    vDate: day().notNull(),
    /** "carry" for one that was made to carry profit and loss forward: it isn't edited, but made anew. */
    flag: text().$type<'' | 'carry'>().notNull().default(''),
    approverId: id(),
    creatorId: id().notNull(),
    createDate: writtenAt(),
  },
  (table) => [uniqueIndex('acct_voucher_number').on(table.teamId, table.period, table.vNo)],
)

/**
 * All lines of a voucher are inserted by one statement, and deleted by one: a trigger refuses those that leave a voucher
 * out of balance.
 */
export const acctLine = pgTable(
  'acct_line',
  {
    vId: id().notNull(),
    position: integer().notNull(),
    teamId: id().notNull(),
    /** As in the voucher, for balances need it of every line. */
    period: text().notNull(),
    /** "carry" in every voucher that carries profit and loss forward, those that people wrote as well. */
    flag: text().$type<'' | 'carry'>().notNull().default(''),
    acId: text().notNull(),
    debit: money().notNull().default('0'),
    credit: money().notNull().default('0'),
    detail: text().notNull().default(''),
    projectId: id(),
    deptId: id(),
    clerkId: id(),
  },
  (table) => [
    primaryKey({ columns: [table.vId, table.position] }),
    index('acct_line_account').on(table.teamId, table.acId, table.period),
    index('acct_line_project').on(table.projectId),
    index('acct_line_dept').on(table.deptId),
    index('acct_line_clerk').on(table.clerkId),
    check('acct_line_side', sql`${table.debit} = 0 or ${table.credit} = 0`),
  ],
)
