/*
 * Lets approvers list the applications that concern them, decide on them, hand them over and
 * correct them. Each action passes the `approver` guard, lets the flow functions change the steps,
 * and notifies afterwards, when the flow tells whose turn it is. The page's stepId goes along, so
 * that an action meant for one step doesn't hit a later one.
 */
import { decisions, type Decision } from '../../../rules/flow'
import { command, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import {
  applicationContent,
  applicationFilter,
  findChangedPeopleLists,
  valuesByField,
  saveApproverCorrection,
  listApplications,
} from '../../domain/appr/applications'
import { findForm, withStepNames } from '../../domain/appr/approvals'
import { notifyOfApplication } from '../../domain/appr/notices'
import { changeApproversAndCopies, decide, forwardStep } from '../../domain/flow/steps'
import { flowGuards } from '../../domain/flow/reading'
import { apprApply } from '../../tables/appr'

export const getMyNeedApproveList = query(anyMember, applicationFilter, ({ db, team, member }, filter) =>
  listApplications(db, team, filter, { part: 'nextApprover', userId: member.userId }),
)
export const getMyApproveList = query(anyMember, applicationFilter, ({ db, team, member }, filter) =>
  listApplications(db, team, filter, { part: 'approver', userId: member.userId }),
)

const { approver } = flowGuards(recordGuard(apprApply, 'applyId'), ({ applyId }) => applyId)
/** Fields of every decision. `stepId` is the step that the page shows. */
const decisionFields = { stepId: fields.optionalId, remark: fields.text('审批理由', 500) }

/**
 * Builds the three handlers below, which differ only in the decision that they pass on.
 */
const decision = (act: Decision) =>
  command(
    approver,
    { ...decisionFields, signFileId: fields.text('签名') },
    async ({ db, record, ...membership }, { applyId, ...body }) => {
      const { ifNeedSign } = await findForm(db, record)
      // Rejecting and returning need no signature, even if the form asks for one.
      if (act === 'allow' && ifNeedSign === 'Y' && !body.signFileId) refuse('您还没有签名')
      await decide(db, membership, applyId, act, body)
      await notifyOfApplication(db, membership, applyId)
      return saved(null, `已${decisions[act]}`)
    },
  )
export const allow = decision('allow')
export const reject = decision('reject')
export const back = decision('back')

export const forward = command(
  approver,
  { ...decisionFields, forwardUserId: fields.id },
  async ({ db, record, ...membership }, body) => {
    await forwardStep(db, membership, record.applyId, body)
    await notifyOfApplication(db, membership, record.applyId)
    return saved(null, '已转交')
  },
)

/**
 * Saves an approver's corrections of an application. If the form prescribes the approvers, the request can't choose
 * others.
 */
export const update = overwrite(
  approver,
  { ...applicationContent, stepId: fields.optionalId },
  async ({ db, record, ...membership }, { stepId, approverIds, stepNames, ccerIds, ...body }) => {
    const form = await findForm(db, record)
    // Applies the form's rules to the corrected values: with a rule for amounts over 5000, a
    // change from 900 to 6000 brings in that rule's approvers.
    const asked = await findChangedPeopleLists(db, record, form, valuesByField(body.mainList))
    // Approvers and copies are prescribed independently, so one list can come from the form and
    // the other from the request.
    const plan = {
      approvers: form.ifFixApprover === 'Y' ? asked.approvers : withStepNames(approverIds, stepNames),
      isFixed: form.ifFixApprover === 'Y',
      copyTo: form.ifFixCcer === 'Y' ? asked.copyTo : ccerIds,
    }
    // Comes before the content is saved: an outdated stepId or an invalid list of approvers is
    // refused here, and the application keeps its old values.
    await changeApproversAndCopies(db, membership, record.applyId, plan, stepId)
    await saveApproverCorrection(db, membership.team, record, { ...body, approverIds, stepNames, ccerIds })
    await notifyOfApplication(db, membership, record.applyId)
    return saved()
  },
)
