import { eq } from 'drizzle-orm'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { apprApply, apprForm } from '../../tables/appr'
import { noticeOfFlow } from '../flow/notices'

/**
 * Prepares a notice about an application that the caller (`membership`) has just handed in or decided on: to the next
 * approver if there is one, else to the applicant.
 */
export async function noticeOfApplication(db: Database, membership: Membership, applyId: string) {
  const [found] = await db
    .select({ subject: apprApply.subject, formName: apprForm.formName })
    .from(apprApply)
    .innerJoin(apprForm, eq(apprForm.formId, apprApply.formId))
    .where(eq(apprApply.applyId, applyId))
  const { subject, formName } = found!
  return noticeOfFlow(db, membership, applyId, {
    subject: subject.includes(formName) ? subject : `${formName} ${subject}`,
    page: `/appr/apply/info?applyId=${applyId}&teamId=${membership.team.teamId}`,
  })
}
