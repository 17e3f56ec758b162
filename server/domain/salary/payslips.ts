import { eq, sql } from 'drizzle-orm'
import { refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { payroll, type payslip } from '../../tables/salary'

/**
 * The upload time of a payroll whose name occurs several times in the list, such as "12月工资" each year. Null for others.
 */
export const dateIfNameRepeats = sql<
  string | null
>`case when count(*) over (partition by ${payroll.payName}) > 1 then ${payroll.createDate}::text end`

/** A payslip with all columns of the uploaded payroll. `data` is JSON text, which keeps their order. */
export async function wholeSlip(db: Database, { payId, data, ...slip }: typeof payslip.$inferSelect) {
  const [sheet] = await db.select().from(payroll).where(eq(payroll.payId, payId))
  if (!sheet) refuseGone()
  const { userId, userName, payAmt } = slip
  return { userId, userName, payAmt, data: JSON.stringify(data), userNameField: sheet.userNameField }
}
