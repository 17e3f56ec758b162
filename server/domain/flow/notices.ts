import { and, eq, inArray } from 'drizzle-orm'
import { decisions } from '../../../rules/flow'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { notify } from '../../external/notices'
import { otherMemberIdsAmong } from '../members'
import { reasonText } from '../noticeTexts'
import { flowStep } from '../../tables/flow'
import { flowSubquery, isInCurrentRound } from './reading'

/**
 * Notifies people of an application that was just handed in or decided on: the next approver if there is one, else the
 * applicant. Nobody is notified of a draft: only its applicant saves it, and people aren't notified of
 * their own actions.
 */
export async function notifyOfFlow(
  db: Database,
  membership: Membership,
  docId: string,
  { subject, page }: { subject: string; page: string },
) {
  const flow = flowSubquery(db)
  const [found] = await db.select().from(flow).where(eq(flow.docId, docId))
  const { applyStatus, applicantId, applicantName, approverId } = found!
  // Forms propose a subject such as "孙芒种的请假": the text would name the applicant twice.
  const request = subject.replace(`${applicantName}的`, '')
  const [userId, text] =
    applyStatus === '审批中'
      ? [approverId, `${applicantName}的申请等待您审批：${request}`]
      : [applicantId, `您的申请${applyStatus}：${request}${await reasonOfRefusal(db, docId)}`]
  return notify(db, await otherMemberIdsAmong(db, membership, [userId]), { text, page })
}

/** The approver's reason for rejecting or returning the application, for the end of its notice. */
async function reasonOfRefusal(db: Database, docId: string) {
  const isRefusal = inArray(flowStep.result, [decisions.reject, decisions.back])
  const [step] = await db
    .select({ remark: flowStep.remark })
    .from(flowStep)
    .where(and(isInCurrentRound(docId), isRefusal))
  return reasonText(step?.remark ?? '')
}
