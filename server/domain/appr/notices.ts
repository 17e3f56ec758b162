import { eq } from 'drizzle-orm'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { apprApply, apprForm } from '../../tables/appr'
import { notifyOfFlow } from '../flow/notices'

/**
 * Notifies people of an application that the caller (`membership`) has just handed in or decided on: the next approver
 * if there is one, else the applicant.
 */
export async function notifyOfApplication(db: Database, membership: Membership, applyId: string) {
  const [found] = await db
    .select({ subject: apprApply.subject, formName: apprForm.formName })
    .from(apprApply)
    .innerJoin(apprForm, eq(apprForm.formId, apprApply.formId))
    .where(eq(apprApply.applyId, applyId))
  const { subject, formName } = found!
  return notifyOfFlow(db, membership, applyId, {
    subject: subject.includes(formName) ? subject : `${formName} ${subject}`,
    page: `/appr/apply/info?applyId=${applyId}&teamId=${membership.team.teamId}`,
  })
}
