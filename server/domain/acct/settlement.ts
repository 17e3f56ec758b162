import { and, eq, like } from 'drizzle-orm'
import { compare, negate } from '../../../rules/decimals'
import { sumMoney, type Money } from '../../../rules/money'
import { monthEnd } from '../../../rules/dates'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { acctAccount } from '../../tables/acct'
import { accountBalances } from './balances'
import { chartOrder, firstDayOf, ifCanVoucher } from './books'
import { yearProfitAccount } from './chartOfAccounts'
import { addVoucher, isZero, nextVoucherNo } from './vouchers'

const profitAndLoss = eq(acctAccount.type, '损益')

/** Income minus expense up to the end of `period` that still has to be carried forward to the year's profit. */
export async function profitToCarry(db: Database, teamId: string, period: string) {
  const accounts = await accountBalances(db, teamId, period, period, and(profitAndLoss, eq(acctAccount.pId, '')))
  return sumMoney(accounts.map(({ closing }) => negate(closing)))
}

/**
 * Carries the profit of `period` forward: a voucher on the last day of that month empties all income and expense
 * accounts into the year's profit.
 */
export async function carryProfit(db: Database, teamId: string, period: string, creatorId: string) {
  const accounts = await accountBalances(db, teamId, period, period, profitAndLoss)
  const filled = accounts.filter(({ ifCanVoucher, closing }) => ifCanVoucher === 'Y' && !isZero(closing))
  if (!filled.length) refuse('没有需要结转的损益')
  const emptied = filled.map(({ acId, closing }) => lineOf(acId, negate(closing)))
  const loss = sumMoney(filled.map(({ closing }) => closing))
  const carried = isZero(loss) ? [] : [lineOf(await findProfitAccount(db, teamId), loss)]
  const vDate = monthEnd(0, firstDayOf(period))
  const vNo = await nextVoucherNo(db, teamId, vDate)
  return addVoucher(db, { teamId, vDate, vNo, flag: 'carry', creatorId }, [...emptied, ...carried])
}

/** A voucher line for this amount: a positive amount is a debit, a negative one a credit. */
const lineOf = (acId: string, amount: Money) => ({
  acId,
  debit: compare(amount, '0') > 0 ? amount : '0',
  credit: compare(amount, '0') < 0 ? negate(amount) : '0',
  detail: '结转本期损益',
})

async function findProfitAccount(db: Database, teamId: string) {
  const [account] = await db
    .select({ acId: acctAccount.acId })
    .from(acctAccount)
    .where(
      and(eq(acctAccount.teamId, teamId), like(acctAccount.path, `0-${yearProfitAccount}%`), eq(ifCanVoucher, 'Y')),
    )
    .orderBy(chartOrder)
    .limit(1)
  return account?.acId ?? refuse(`请先在会计科目中添加一级科目“${yearProfitAccount} 本年利润”`)
}
