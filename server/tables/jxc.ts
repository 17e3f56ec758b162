import { index, integer, jsonb, pgTable, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { dateTime, day, id, money, quantity, primaryId, insertTime, yesNo } from '../database/columns'

/**
 * Levels of customers. A company's own software sends the data for all tables in this file; customers may also come
 * from the CRM team that is linked to the inventory team.
 */
export const inventoryLevel = pgTable(
  'inventory_level',
  { levelId: primaryId(), teamId: id().notNull(), levelName: text().notNull(), sort: integer().notNull().default(0) },
  (table) => [index('inventory_level_team').on(table.teamId, table.sort)],
)

export const inventoryCustomer = pgTable(
  'inventory_customer',
  {
    cusId: primaryId(),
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
    docId: primaryId(),
    teamId: id().notNull(),
    kind: text().$type<'so' | 'sd'>().notNull(),
    docNo: text().notNull(),
    docDate: day().notNull(),
    cusId: id().notNull(),
    taxAmt: money().notNull(),
  },
  (table) => [
    index('inventory_sale_customer').on(table.cusId, table.kind, table.docDate),
    uniqueIndex('inventory_sale_number').on(table.teamId, table.kind, table.docNo),
  ],
)

export interface QuotationLine {
  prodName: string
  prodSpec: string
  unit: string
  qty: string
  /** Without tax. */
  price: string
  /** The price including tax, which the quotation shows to the customer. */
  taxPrice: string
  amt: string
  taxAmt: string
  /** Address on another server; "" for goods without a picture. */
  imgUrl: string
  remark: string
}

export const quotation = pgTable(
  'quotation',
  {
    quoId: primaryId(),
    teamId: id().notNull(),
    quoNo: text().notNull(),
    quoDate: day().notNull(),
    cusId: id().notNull(),
    salesId: id(),
    /** Shop that made the quotation: an entry of the team's list "jxc/branch". */
    branchId: id(),
    /** In percent. */
    vatRate: quantity().notNull().default('0'),
    remark: text().notNull().default(''),
    ifApprove: yesNo('N'),
    amt: money().notNull(),
    taxAmt: money().notNull(),
    /** Lines are always read and written together: they need no table of their own. */
    itemList: jsonb().$type<QuotationLine[]>().notNull(),
    /** Part of the quotation's link: whoever has the link may open the quotation once it is approved. */
    guid: text().notNull(),
    /**
     * Name of the person who wrote the quotation in the company's own software. They need not be a member of the team.
     */
    createUserName: text().notNull().default(''),
    createDate: insertTime(),
    editUserName: text().notNull().default(''),
    editDate: dateTime(),
  },
  (table) => [
    uniqueIndex('quotation_number').on(table.teamId, table.quoNo),
    index('quotation_date').on(table.teamId, table.quoDate, table.quoId),
  ],
)
