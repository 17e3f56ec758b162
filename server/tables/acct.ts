import { sql } from 'drizzle-orm'
import { check, index, integer, pgTable, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { day, id, money, primaryId, insertTime } from '../database/columns'

export const accountTypes = ['资产', '负债', '权益', '成本', '损益'] as const
export type AccountType = (typeof accountTypes)[number]

/** The chart of accounts. An account's number begins with that of its parent account. */
export const acctAccount = pgTable(
  'acct_account',
  {
    teamId: id().notNull(),
    acId: text().notNull(),
    /** The parent account; "" at the top level. */
    pId: text().notNull().default(''),
    /** Account numbers from the top level to this account: "0-1002-100201". */
    path: text().notNull(),
    selfName: text().notNull(),
    /** Name with those of the parent accounts: "银行存款-工商银行". */
    acName: text().notNull(),
    type: text().$type<AccountType>().notNull(),
    /** Side of a normal balance: 1 for debit, -1 for credit. */
    dc: integer().notNull(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.acId] })],
)

/** Opening balances. */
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
    vId: primaryId(),
    teamId: id().notNull(),
    /** Month of the voucher, such as "202601"; it never changes. */
    period: text().notNull(),
    vNo: integer().notNull(),
    vDate: day().notNull(),
    /** "carry" if the server generated the voucher to carry profit and loss forward: nobody can edit it then. */
    flag: text().$type<'' | 'carry'>().notNull().default(''),
    approverId: id(),
    creatorId: id().notNull(),
    createDate: insertTime(),
  },
  (table) => [uniqueIndex('acct_voucher_number').on(table.teamId, table.period, table.vNo)],
)

/**
 * Insert or delete all lines of a voucher in one statement: a trigger refuses statements that leave it out of balance.
 */
export const acctLine = pgTable(
  'acct_line',
  {
    vId: id().notNull(),
    position: integer().notNull(),
    teamId: id().notNull(),
    /** Copied from the voucher, because balances need it for each line. */
    period: text().notNull(),
    /** "carry" in every voucher that carries profit and loss forward, even if a person wrote it. */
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
