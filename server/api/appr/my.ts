import { and, eq } from 'drizzle-orm'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { refuseGone } from '../../calls/refusal'
import { flowsOf } from '../../subjects/flow/reading'
import { apprFavorForm, apprForm } from '../../tables/appr'
import { flow } from '../../tables/flow'

/** What waits for the member, and what of their own waits for others. */
export const getMyQty = query(anyMember, {}, async ({ db, team, member }) => {
  const count = (whose: keyof typeof flowsOf) =>
    db.$count(
      flow,
      and(eq(flow.teamId, team.teamId), eq(flow.applyStatus, '审批中'), flowsOf[whose](flow.docId, member.userId)),
    )
  return { needApprove: await count('nextApprover'), noApprove: await count('applicant') }
})

export const addFavorForm = command(anyMember, { formId: fields.id }, async ({ db, team, member }, { formId }) => {
  const { teamId } = team
  if (!(await db.$count(apprForm, and(eq(apprForm.formId, formId), eq(apprForm.teamId, teamId))))) refuseGone()
  await db.insert(apprFavorForm).values({ formId, teamId, userId: member.userId }).onConflictDoNothing()
  return saved()
})

export const delFavorForm = command(anyMember, { formId: fields.id }, async ({ db, member }, { formId }) => {
  await db.delete(apprFavorForm).where(and(eq(apprFavorForm.formId, formId), eq(apprFavorForm.userId, member.userId)))
  return saved()
})
