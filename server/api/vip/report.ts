/*
 * Answers the home page's figures and the sales, margin and charge reports. The reports take the
 * same filters and paging, get rows and a total from the domain functions, and pass them through
 * `withAmountAs`, which copies each row's `amount` to the name the page expects.
 */
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, permit } from '../../calls/guards'
import { documentFilters } from '../../domain/goods/documents'
import {
  chargesBySalesperson,
  salesByCustomer,
  salesByGoods,
  salesBySalesperson,
  timesChargesByCustomer,
  homePageFigures,
} from '../../domain/vip/reports'

/**
 * Today's sales and charges, and all sales that are still unpaid or unshipped. The home page shows them to every
 * member.
 */
export const getTodayInfo = query(anyMember, {}, ({ db, team }) => homePageFigures(db, team))

const asked = { ...documentFilters, ...fields.paging }
const seller = permit('sale_read')
/**
 * Reports on charges need a right of their own: `sale_read` alone doesn't open them.
 */
const cashier = permit('charge_read')

/** Adds each row's amount under the name that this report's page reads. */
const withAmountAs = <Row extends { amount: string }, Name extends string>(
  { list, amt }: { list: Row[]; amt: string },
  name: Name,
) => ({ list: list.map((row) => ({ ...row, [name]: row.amount }) as Row & Record<Name, string>), amt })

/**
 * A row with `amount` "150.00" leaves with `saleAmt` "150.00" as well. The original `amount` and
 * the overall `amt` stay unchanged.
 */
export const getProdSaleAmt = query(seller, asked, async ({ db, team }, wanted) =>
  withAmountAs(await salesByGoods(db, team, 'amount', wanted), 'saleAmt'),
)
export const getCusSaleAmt = query(seller, asked, async ({ db, team }, wanted) =>
  withAmountAs(await salesByCustomer(db, team, 'amount', wanted), 'saleAmt'),
)
export const getSalesSaleAmt = query(seller, asked, async ({ db, team }, wanted) =>
  withAmountAs(await salesBySalesperson(db, team, 'amount', wanted), 'saleAmt'),
)

/**
 * Margins come from the same three functions as the sales amounts. Only the measure passed in and
 * the name of the added field differ, so a change to one of those functions affects both reports.
 */
export const getProdMarginAmt = query(seller, asked, async ({ db, team }, wanted) =>
  withAmountAs(await salesByGoods(db, team, 'margin', wanted), 'marginAmt'),
)
export const getCusMarginAmt = query(seller, asked, async ({ db, team }, wanted) =>
  withAmountAs(await salesByCustomer(db, team, 'margin', wanted), 'marginAmt'),
)
export const getSalesMarginAmt = query(seller, asked, async ({ db, team }, wanted) =>
  withAmountAs(await salesBySalesperson(db, team, 'margin', wanted), 'marginAmt'),
)

export const getCusChargeAmt = query(cashier, asked, async ({ db, team }, wanted) =>
  withAmountAs(await timesChargesByCustomer(db, team, wanted), 'chargeAmt'),
)
export const getSalesChargeAmt = query(cashier, asked, async ({ db, team }, wanted) =>
  withAmountAs(await chargesBySalesperson(db, team, wanted), 'chargeAmt'),
)
