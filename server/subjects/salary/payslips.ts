import { eq } from 'drizzle-orm'
import { refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { payroll, type payslip } from '../../tables/salary'

/** A slip with all columns of its sheet, as text that keeps their order. */
export async function wholeSlip(db: Database, { payId, data, ...slip }: typeof payslip.$inferSelect) {
  const [sheet] = await db.select().from(payroll).where(eq(payroll.payId, payId))
  if (!sheet) refuseGone()
  const { userId, userName, payAmt } = slip
  return { userId, userName, payAmt, data: JSON.stringify(data), userNameField: sheet.userNameField }
}
