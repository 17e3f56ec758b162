import { and, eq, sql, type SQL } from 'drizzle-orm'
import type { Money } from '../../../rules/money'
import type { Database } from '../../database'
import { acctAccount } from '../../tables/acct'
import { chartOrder, ifCanVoucher } from './books'

type EntryType = '项目' | '部门' | '职员'

/**
 * Subquery `balance`: debit and credit of each account by month, with everything before `firstPeriod` under the month
 * "". With an `entryType`, the sums are split by project, department or employee, whose id is `balance.entry_id`. Calls
 * the SQL function `acct_balances`; see server/migrations/0002_accounting.sql.
 */
export const balanceSubquery = (
  teamId: string,
  firstPeriod: string,
  lastPeriod: string,
  entryType: EntryType | '' = '',
) => sql`acct_balances(${teamId}::bigint, ${firstPeriod}, ${lastPeriod}, ${entryType}) balance`

const total = (amount: SQL, isWanted: SQL) =>
  sql<Money>`coalesce(sum(${amount}) filter (where ${isWanted}), 0.00)::text`
const net = sql`balance.debit - balance.credit`
const isBefore = sql`balance.period = ''`
const isWithin = sql`balance.period <> ''`

/**
 * Opening and closing balance (debit minus credit), turnover and profit of each account in these months, including its
 * sub-accounts.
 */
export const accountBalances = (
  db: Database,
  teamId: string,
  firstPeriod: string,
  lastPeriod: string,
  isWanted?: SQL,
) =>
  db
    .select({
      acId: acctAccount.acId,
      acName: acctAccount.acName,
      pId: acctAccount.pId,
      type: acctAccount.type,
      dc: acctAccount.dc,
      ifCanVoucher,
      opening: total(net, isBefore),
      debit: total(sql`balance.debit`, isWithin),
      credit: total(sql`balance.credit`, isWithin),
      closing: total(net, sql`true`),
      /**
       * Income minus expense of the period. Leaves out vouchers that carry the profit forward: they would make it zero.
       */
      profit: total(sql`balance.carried - balance.debit + balance.credit`, isWithin),
    })
    .from(acctAccount)
    .leftJoin(balanceSubquery(teamId, firstPeriod, lastPeriod), sql`balance.ac_id = ${acctAccount.acId}`)
    .where(and(eq(acctAccount.teamId, teamId), isWanted))
    .groupBy(acctAccount.teamId, acctAccount.acId)
    .orderBy(chartOrder)
