import { eq, sql } from 'drizzle-orm'
import { findMemberIds } from '../../../rules/salary'
import { refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { payroll, payslip } from '../../tables/salary'
import { teamMember } from '../../tables/teams'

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

/**
 * Finds members for a payroll's unmatched payslips by name, and returns their ids by those of the payslips. Only members
 * who have joined since the upload count: the office may have left out earlier ones on purpose.
 */
export async function findNewMembers(db: Database, payId: string) {
  const [sheet] = await db.select().from(payroll).where(eq(payroll.payId, payId))
  const { itemId, userId, userName } = payslip
  const slips = await db.select({ itemId, userId, userName }).from(payslip).where(eq(payslip.payId, payId))
  // The payslip of somebody who has left mustn't reach a new member of the same name.
  const members = await db.select().from(teamMember).where(eq(teamMember.teamId, sheet!.teamId))
  const newcomers = members.filter((member) => member.ifValue === 'Y' && hasJoinedSince(sheet!.createDate, member))
  const names = slips.map(({ userName }) => userName)
  const namesakes = findMemberIds(names, members)
  return new Map(
    slips.flatMap(({ itemId, userId }, index) => {
      const found = newcomers.find((member) => member.userId === namesakes[index])
      return found && !userId ? [[itemId, found.userId]] : []
    }),
  )
}

/** Whether a member has joined since this time, or had left by then and has come back. */
function hasJoinedSince(time: string, { joinedAt, leftAndBack }: typeof teamMember.$inferSelect) {
  const hadLeft = leftAndBack.filter((date) => date < time.slice(0, 10)).length % 2 === 1
  return joinedAt >= time || hadLeft
}
