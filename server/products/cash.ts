/*
 * Fills a new team's lists of accounts and categories, and reports the income and expenses of a
 * period in one line of text.
 */
import { and, eq } from 'drizzle-orm'
import { isBetween } from '../database/sqlText'
import { formatMoney } from '../../rules/numbers'
import { expend, income } from '../domain/cash/totals'
import { cashRecord } from '../tables/cash'
import { addFirstEntries } from '../domain/firstEntries'
import type { ProductWork } from './types'

/** The accounts and categories with which most small businesses start. */
const firstEntries = [
  { list: 'cash/ac', names: ['现金', '微信', '支付宝', '银行卡'] },
  { list: 'cash/type', details: { inOut: 'in' }, names: ['销售收入', '服务收入', '其他收入'] },
  {
    list: 'cash/type',
    details: { inOut: 'out' },
    names: ['进货', '房租', '水电', '工资', '办公', '交通', '餐饮', '其他支出'],
  },
]

export default {
  addFirstRecords: (db, teamId) => addFirstEntries(db, teamId, firstEntries),

  async dailyReport(db, { teamId }, entered) {
    const [sums] = await db
      .select({ income, expend })
      .from(cashRecord)
      .where(and(eq(cashRecord.teamId, teamId), isBetween(cashRecord.createDate, entered)))
    const { income: came, expend: went } = sums!
    // The sums are compared as text, so both must read exactly '0.00' for the report to be left
    // out. Income and expenses are not set off against each other: 500.00 in and 500.00 out still
    // give a report.
    if (came === '0.00' && went === '0.00') return
    return `收入${formatMoney(came)}元，支出${formatMoney(went)}元`
  },
} satisfies ProductWork
