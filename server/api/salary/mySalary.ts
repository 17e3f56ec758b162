import { and, desc, eq, isNull, sql } from 'drizzle-orm'
import { command, query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, stricterGuard, recordGuard, type Team } from '../../calls/guards'
import { refuseGone, refuseAccess } from '../../calls/refusal'
import { dateIfNameRepeats, wholeSlip } from '../../domain/salary/payslips'
import { settingsOf } from '../../domain/teamRecord'
import { payroll, payslip } from '../../tables/salary'

const isDestroyedAfterReading = (team: Team) => settingsOf(team).ifEnableDestroyAfterRead === 'Y'

/** The payslips that were sent to the caller, newest first. */
export const getItemList = query(anyMember, fields.paging, async ({ db, team, member }, { page, rows }) => {
  const list = await db
    .select({
      itemId: payslip.itemId,
      payId: payslip.payId,
      teamId: payslip.teamId,
      payName: payroll.payName,
      payAmt: payslip.payAmt,
      createDate: dateIfNameRepeats,
    })
    .from(payslip)
    .innerJoin(payroll, eq(payroll.payId, payslip.payId))
    .where(
      and(
        eq(payslip.teamId, team.teamId),
        eq(payslip.userId, member.userId),
        eq(payslip.ifSend, 'Y'),
        isDestroyedAfterReading(team) ? isNull(payslip.readDate) : undefined,
      ),
    )
    .orderBy(desc(payslip.itemId))
    .limit(rows)
    .offset((page - 1) * rows)
  return { list }
})

/**
 * Refuses payslips of others, and those that have been recalled. This must happen in the guard, because a repeated call
 * skips the rest of the endpoint and gets its first reply again.
 */
const ownSlip = stricterGuard(recordGuard(payslip, 'itemId'), 'owner of the payslip', ({ record, member }) => {
  if (record.userId !== member.userId) refuseAccess('您无权查看')
  return record.ifSend === 'Y' || refuseGone('您无权查看')
})

/**
 * The caller's payslip, which counts as read from now on. If the team destroys payslips after reading, only a repeated
 * call gets it again, in case the first reply was lost.
 */
export const getItemInfo = command(ownSlip, {}, async ({ db, team, record }) => {
  if (record.readDate && isDestroyedAfterReading(team)) refuseGone('工资条已阅后即焚，不能再次查看')
  await db
    .update(payslip)
    .set({ readDate: sql`coalesce(${payslip.readDate}, localtimestamp)` })
    .where(eq(payslip.itemId, record.itemId))
  return wholeSlip(db, record)
})
