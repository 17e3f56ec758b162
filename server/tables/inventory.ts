/*
 * Holds customer levels, customers and their sales documents for each team. Customers point to a
 * level by `levelId` and sales to a customer by `cusId`, but no foreign key is declared here, so
 * deleting a customer leaves its sales behind.
 */
import { index, integer, pgTable, text } from 'drizzle-orm/pg-core'
import { day, id, money, recordId } from '../columns'

/** What a CRM team reads of the inventory team that it is bound to. */
export const inventoryLevel = pgTable(
  'inventory_level',
  { levelId: recordId(), teamId: id().notNull(), levelName: text().notNull(), sort: integer().notNull().default(0) },
  (table) => [index('inventory_level_team').on(table.teamId, table.sort)],
)

/**
 * `salesId` and `levelId` may be null, so an inner join to the levels would drop customers without
 * one. The index isn't unique: it accepts a `cusNo` twice in a team.
 */
export const inventoryCustomer = pgTable(
  'inventory_customer',
  {
    cusId: recordId(),
    teamId: id().notNull(),
    cusNo: text().notNull(),
    cusName: text().notNull(),
    mobile: text().notNull().default(''),
    tel: text().notNull().default(''),
    salesId: id(),
    levelId: id(),
    region: text().notNull().default(''),
    address: text().notNull().default(''),
    remark: text().notNull().default(''),
  },
  (table) => [index('inventory_customer_team').on(table.teamId, table.cusNo)],
)

/** Sales orders ("so") and deliveries ("sd"). */
export const inventorySale = pgTable(
  'inventory_sale',
  {
    docId: recordId(),
    teamId: id().notNull(),
    kind: text().$type<'so' | 'sd'>().notNull(),
    docNo: text().notNull(),
    docDate: day().notNull(),
    cusId: id().notNull(),
    taxAmt: money().notNull(),
  },
  (table) => [index('inventory_sale_customer').on(table.cusId, table.kind, table.docDate)],
)
