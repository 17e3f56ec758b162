import { index, pgTable, text } from 'drizzle-orm/pg-core'
import { dateTime, day, id, money, primaryId, insertTime } from '../database/columns'

/** An income or expense of a cash-book team. */
export const cashRecord = pgTable(
  'cash_record',
  {
    recId: primaryId(),
    teamId: id().notNull(),
    isInOut: text().$type<'in' | 'out'>().notNull(),
    amount: money().notNull(),
    acId: id(),
    typeId: id(),
    recDate: day().notNull(),
    detail: text().notNull().default(''),
    creatorId: id().notNull(),
    createDate: insertTime(),
    editorId: id(),
    editDate: dateTime(),
  },
  (table) => [
    index('cash_record_date').on(table.teamId, table.recDate, table.recId),
    index('cash_record_account').on(table.acId),
    index('cash_record_type').on(table.typeId),
  ],
)
