import { index, integer, json, pgTable, text } from 'drizzle-orm/pg-core'
import { dateTime, id, money, primaryId, insertTime, yesNo } from '../database/columns'

/** A pay sheet that was uploaded. */
export const payroll = pgTable(
  'payroll',
  {
    payId: primaryId(),
    teamId: id().notNull(),
    payName: text().notNull(),
    /** Title of the column that contains the names; `payAmtField` is that of the net amounts. */
    userNameField: text().notNull(),
    payAmtField: text().notNull(),
    /**
     * Whether employees may read a column, by its title as `comparableTitle` shortens it. Includes the columns of
     * earlier payrolls. Payrolls that older versions have saved contain whole titles.
     */
    ticks: json().$type<Record<string, boolean>>().notNull().default({}),
    creatorId: id().notNull(),
    createDate: insertTime(),
  },
  (table) => [index('payroll_date').on(table.teamId, table.createDate)],
)

/** A line of a pay sheet: what one person gets. */
export const payslip = pgTable(
  'payslip',
  {
    itemId: primaryId(),
    payId: id().notNull(),
    teamId: id().notNull(),
    /** Index of the person's line on the pay sheet. Payslips are listed in this order. */
    position: integer().notNull(),
    /** Member who gets this payslip; null until the name on the sheet is matched to one. */
    userId: id(),
    userName: text().notNull(),
    payAmt: money().notNull(),
    /** The cells by the titles of their columns, in the order of the sheet. */
    data: json().$type<Record<string, string>>().notNull(),
    ifSend: yesNo('N'),
    /** When the member first opened the payslip. */
    readDate: dateTime(),
  },
  (table) => [
    index('payslip_sheet').on(table.payId, table.position),
    index('payslip_owner').on(table.teamId, table.userId, table.itemId),
  ],
)
