import { eq, sql } from 'drizzle-orm'
import { refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { payroll, type payslip } from '../../tables/salary'

/** The upload time of a payroll if another one in the list has the same name, such as "12月工资" each year. */
export const dateAmongNamesakes = sql<
  string | null
>`case when count(*) over (partition by ${payroll.payName}) > 1 then ${payroll.createDate}::text end`

/** A slip with all columns of its sheet, as text that keeps their order. */
export async function wholeSlip(db: Database, { payId, data, ...slip }: typeof payslip.$inferSelect) {
  const [sheet] = await db.select().from(payroll).where(eq(payroll.payId, payId))
  if (!sheet) refuseGone()
  const { userId, userName, payAmt } = slip
  return { userId, userName, payAmt, data: JSON.stringify(data), userNameField: sheet.userNameField }
}
