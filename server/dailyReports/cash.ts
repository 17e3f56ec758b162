import { and, eq } from 'drizzle-orm'
import { formatMoney } from '../../rules/numbers'
import { expend, income } from '../api/cash/rec'
import type { DailyReport } from '../dailyReports'
import { cashRecord } from '../tables/cash'

const report: DailyReport = async (db, teamId, day) => {
  const [sums] = await db
    .select({ income, expend })
    .from(cashRecord)
    .where(and(eq(cashRecord.teamId, teamId), eq(cashRecord.recDate, day)))
  const { income: came, expend: went } = sums!
  if (came === '0.00' && went === '0.00') return
  return `今日收入${formatMoney(came)}元，支出${formatMoney(went)}元`
}
export default report
