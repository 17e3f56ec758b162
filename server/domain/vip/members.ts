/*
 * Reads customers with their level, salesperson and current balances, either a single one or a
 * page that matches a keyword. Both ways share one query, so a customer has the same fields in
 * each.
 */
import { and, count, desc, eq, type SQL } from 'drizzle-orm'
import type { Team } from '../../calls/guards'
import type { Database } from '../../database'
import { isOnPage, type Paging } from '../../database/paging'
import { contains, orEmpty } from '../../database/sqlText'
import { customer, customerLevel } from '../../tables/vip'
import { teamMember } from '../../tables/teams'
import { balAmt, balTimes } from './cards'
import { isSalespersonOf } from '../goods/documents'

/**
 * The left joins keep customers without a level or salesperson. `$dynamic` lets callers add to the
 * query, as the paged list does with its order.
 */
const selectCustomers = (db: Database, matches: SQL | undefined) =>
  db
    .select({
      cusId: customer.cusId,
      teamId: customer.teamId,
      cusNo: customer.cusNo,
      cusName: customer.cusName,
      mobile: customer.mobile,
      levelId: orEmpty(customer.levelId),
      levelName: orEmpty(customerLevel.levelName),
      salesId: orEmpty(customer.salesId),
      salesName: orEmpty(teamMember.userName),
      birthday: orEmpty(customer.birthday),
      remark: customer.remark,
      recManName: customer.recManName,
      recMobile: customer.recMobile,
      recAddress: customer.recAddress,
      balAmt,
      balTimes,
      ifSanke: customer.ifSanke,
    })
    .from(customer)
    .leftJoin(customerLevel, eq(customerLevel.levelId, customer.levelId))
    .leftJoin(teamMember, isSalespersonOf(customer))
    .where(matches)
    .$dynamic()

/**
 * The customer must exist: for an unknown id, the result is undefined despite its type.
 */
export const readCustomer = async (db: Database, cusId: string) =>
  (await selectCustomers(db, eq(customer.cusId, cusId)))[0]!

/** A page of the store's members: first "散客", who stands for all walk-in customers, then the newest. */
export async function pageOfCustomers(
  db: Database,
  { teamId }: Team,
  { keyword, page, rows }: Paging & { keyword: string },
) {
  const matches = and(eq(customer.teamId, teamId), contains(keyword, customer.cusNo, customer.mobile, customer.cusName))
  // "Y" sorts after "N", so descending order puts "散客" first. The order is needed twice: to choose
  // the rows of the page, and to sort the rows chosen.
  const sorted = [desc(customer.ifSanke), desc(customer.cusId)]
  const list = await selectCustomers(db, isOnPage(db, customer.cusId, matches, sorted, { page, rows })).orderBy(
    ...sorted,
  )
  // Counts with `matches` alone, so the total covers all pages. A count without grouping returns
  // one row even if nothing matches.
  const [counted] = await db.select({ total: count() }).from(customer).where(matches)
  return { list, ...counted! }
}
