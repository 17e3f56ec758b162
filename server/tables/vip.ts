import { sql } from 'drizzle-orm'
import { index, integer, pgTable, pgView, primaryKey, text, uniqueIndex } from 'drizzle-orm/pg-core'
import { dateTime, day, id, money, quantity, primaryId, insertTime, yesNo } from '../database/columns'

/** Levels of a store's members, with their discount. */
export const customerLevel = pgTable(
  'customer_level',
  {
    levelId: primaryId(),
    teamId: id().notNull(),
    sortId: integer().notNull(),
    levelName: text().notNull(),
    /** Share of the standard price that members pay, from 0 to 1, unless the goods have a price for this level. */
    disRate: quantity().notNull().default('1'),
  },
  (table) => [index('customer_level_team').on(table.teamId, table.sortId)],
)

/** The store's members: those who buy there, not those who work there. */
export const customer = pgTable(
  'customer',
  {
    cusId: primaryId(),
    teamId: id().notNull(),
    cusNo: text().notNull().default(''),
    cusName: text().notNull(),
    mobile: text().notNull().default(''),
    levelId: id(),
    /** Employee who looks after this member. */
    salesId: id(),
    birthday: day(),
    remark: text().notNull().default(''),
    recManName: text().notNull().default(''),
    recMobile: text().notNull().default(''),
    recAddress: text().notNull().default(''),
    /** "Y" for the one record that stands for everybody who isn't a member. */
    ifSanke: yesNo('N'),
  },
  (table) => [
    index('customer_team').on(table.teamId, table.ifSanke, table.cusId),
    index('customer_of_level').on(table.levelId),
    uniqueIndex('customer_number')
      .on(table.teamId, table.cusNo)
      .where(sql`${table.cusNo} <> ''`),
    uniqueIndex('customer_mobile')
      .on(table.teamId, table.mobile)
      .where(sql`${table.mobile} <> ''`),
    uniqueIndex('customer_walk_in')
      .on(table.teamId)
      .where(sql`${table.ifSanke} = 'Y'`),
  ],
)

/** A payment in advance: for money on a member's card ("amt") or for services, such as ten haircuts ("times"). */
export const charge = pgTable(
  'charge',
  {
    chargeId: primaryId(),
    teamId: id().notNull(),
    chargeNo: text().notNull(),
    chargeType: text().$type<'amt' | 'times'>().notNull(),
    cusId: id().notNull(),
    salesId: id(),
    chargeDate: day().notNull(),
    /** Amount added to the card or, for services, their price. */
    chargeAmt: money().notNull(),
    /** Amount that the member has paid. */
    recAmt: money().notNull(),
    remark: text().notNull().default(''),
    creatorId: id().notNull(),
    createDate: insertTime(),
  },
  (table) => [
    index('charge_date').on(table.teamId, table.chargeDate, table.chargeId),
    index('charge_of_customer').on(table.cusId),
    uniqueIndex('charge_number').on(table.teamId, table.chargeNo),
  ],
)

export const chargeLine = pgTable(
  'charge_line',
  {
    chargeId: id().notNull(),
    position: integer().notNull(),
    teamId: id().notNull(),
    prodId: id().notNull(),
    qty: quantity().notNull(),
    price: quantity().notNull(),
    remark: text().notNull().default(''),
  },
  (table) => [
    primaryKey({ columns: [table.chargeId, table.position] }),
    index('charge_line_goods').on(table.teamId, table.prodId),
  ],
)

/** A sale, paid with money ("amt") or by using up services that the member has paid for in advance ("times"). */
export const sale = pgTable(
  'sale',
  {
    saleId: primaryId(),
    teamId: id().notNull(),
    saleNo: text().notNull(),
    /** Part of the link by which colleagues open the sale. */
    saleGuid: text().notNull(),
    bizType: text().$type<'amt' | 'times'>().notNull(),
    /** "Y" for an order, which is shipped later; other sales are handed over at once. */
    ifSo: yesNo('N'),
    cusId: id().notNull(),
    salesId: id(),
    saleDate: day().notNull(),
    remark: text().notNull().default(''),
    cusRemark: text().notNull().default(''),
    recManName: text().notNull().default(''),
    recMobile: text().notNull().default(''),
    recAddress: text().notNull().default(''),
    totalAmt: money().notNull().default('0'),
    freightAmt: money().notNull().default('0'),
    disAmt: money().notNull().default('0'),
    /** Paid online. */
    wxPayAmt: money().notNull().default('0'),
    /** Paid from the member's card. */
    lessChargeAmt: money().notNull().default('0'),
    /** Paid in cash, at the sale or later. */
    recAmt: money().notNull().default('0'),
    saleAmt: money()
      .notNull()
      .generatedAlwaysAs(sql`total_amt + freight_amt - dis_amt`),
    /** Debt of the customer; below zero if too much was paid. */
    arAmt: money()
      .notNull()
      .generatedAlwaysAs(sql`total_amt + freight_amt - dis_amt - wx_pay_amt - less_charge_amt - rec_amt`),
    creatorId: id().notNull(),
    createDate: insertTime(),
  },
  (table) => [
    index('sale_date').on(table.teamId, table.saleDate, table.saleId),
    index('sale_of_customer').on(table.cusId),
    index('sale_from_card')
      .on(table.cusId)
      .where(sql`${table.lessChargeAmt} <> 0 or ${table.bizType} = 'times'`),
    index('sale_owed')
      .on(table.teamId)
      .where(sql`${table.arAmt} > 0`),
    uniqueIndex('sale_number').on(table.teamId, table.saleNo),
    uniqueIndex('sale_guid').on(table.saleGuid),
  ],
)

/** Lines of a sale, at most one for the same goods. */
export const saleLine = pgTable(
  'sale_line',
  {
    saleId: id().notNull(),
    prodId: id().notNull(),
    position: integer().notNull(),
    teamId: id().notNull(),
    qty: quantity().notNull(),
    stdPrice: quantity().notNull().default('0'),
    disRate: quantity().notNull().default('1'),
    price: money().notNull().default('0'),
    amt: money().notNull().default('0'),
    /** This line's part of the sale's amount, freight and discount included: reports add these up. */
    saleAmt: money().notNull().default('0'),
    remark: text().notNull().default(''),
    /** "Y" for a line of an order. Copied from the sale, where it never changes, for the index `sale_line_to_ship`. */
    ifSo: yesNo('N'),
    /** Shipment that contains this line. */
    sdId: id(),
    /** Date on which the goods left the stock; null before that, and for services. */
    leftOn: day(),
  },
  (table) => [
    primaryKey({ columns: [table.saleId, table.prodId] }),
    index('sale_line_goods').on(table.teamId, table.prodId),
    index('sale_line_left').on(table.teamId, table.leftOn),
    index('sale_line_shipment').on(table.sdId),
    index('sale_line_to_ship')
      .on(table.teamId, table.saleId)
      .where(sql`${table.ifSo} = 'Y' and ${table.sdId} is null`),
  ],
)

/**
 * Money that was received, or paid back, for a sale or a prepayment (`charge`). Triggers add a row whenever the amount
 * paid for the document changes. Rows are kept when the document is deleted: daily reports have included them.
 */
export const payment = pgTable(
  'payment',
  {
    teamId: id().notNull(),
    paidAt: dateTime().notNull(),
    kind: text().$type<'sale' | 'charge'>().notNull(),
    docId: id().notNull(),
    amount: money().notNull(),
  },
  (table) => [primaryKey({ columns: [table.teamId, table.paidAt, table.kind, table.docId] })],
)

/** A parcel with goods of an order. */
export const shipment = pgTable(
  'shipment',
  {
    sdId: primaryId(),
    teamId: id().notNull(),
    saleId: id().notNull(),
    sdDate: day().notNull(),
    remark: text().notNull().default(''),
    expressNo: text().notNull().default(''),
    expressCo: text().notNull().default(''),
    recManName: text().notNull().default(''),
    recMobile: text().notNull().default(''),
    recAddress: text().notNull().default(''),
    creatorId: id().notNull(),
    createDate: insertTime(),
  },
  (table) => [
    index('shipment_date').on(table.teamId, table.sdDate, table.sdId),
    index('shipment_sale').on(table.saleId),
  ],
)

/** All changes of the money on members' cards; the balance is their sum. */
export const cardMove = pgView('card_move', {
  cusId: id().notNull(),
  amount: money().notNull(),
}).as(sql`
  select cus_id, charge_amt as amount from charge where charge_type = 'amt'
  union all
  select cus_id, -less_charge_amt from sale where less_charge_amt <> 0`)

/**
 * Services that members have paid for in advance (positive `qty`) or used up (negative `qty`); the sum is what is left.
 */
export const timesMove = pgView('times_move', {
  cusId: id().notNull(),
  prodId: id().notNull(),
  qty: quantity().notNull(),
}).as(sql`
  select charge.cus_id, line.prod_id, line.qty from charge join charge_line line using (charge_id)
  union all
  select sale.cus_id, line.prod_id, -line.qty from sale join sale_line line using (sale_id) where sale.biz_type = 'times'`)
