/*
 * Serves a member's own view of approvals: the counts of waiting flows, and the forms marked as
 * favourites. A favourite is a row of form and user, so adding and removing one can be repeated
 * without an error.
 */
import { and, eq } from 'drizzle-orm'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { refuseGone } from '../../calls/refusal'
import { waitingFlowCounts } from '../../domain/flow/reading'
import { apprFavorForm, apprForm } from '../../tables/appr'

export const getMyQty = query(anyMember, {}, ({ db, ...membership }) => waitingFlowCounts(db, membership))

export const addFavorForm = command(anyMember, { formId: fields.id }, async ({ db, team, member }, { formId }) => {
  const { teamId } = team
  // The count is limited to the caller's team, so the id of another team's form is refused as
  // gone.
  if (!(await db.$count(apprForm, and(eq(apprForm.formId, formId), eq(apprForm.teamId, teamId))))) refuseGone()
  await db.insert(apprFavorForm).values({ formId, teamId, userId: member.userId }).onConflictDoNothing()
  return saved()
})

export const delFavorForm = command(anyMember, { formId: fields.id }, async ({ db, member }, { formId }) => {
  await db.delete(apprFavorForm).where(and(eq(apprFavorForm.formId, formId), eq(apprFavorForm.userId, member.userId)))
  return saved()
})
