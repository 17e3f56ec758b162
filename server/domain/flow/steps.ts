/**
 * The approval steps of applications, shared by all products. A product saves its applications in a table of its own,
 * and passes their ids to these functions. Call these within a `command`, which saves everything in one transaction:
 *
 * - `saveOrSubmitFlow` when the applicant saves one, as a draft or handed in; `submitFlow` and `recallFlow` later;
 * - `decide`, `forwardStep` and `changeApproversAndCopies` for the approver whose step is open, or the administrator
 *   when that approver has left the team;
 * - `removeFlow` when the record is deleted.
 *
 * The functions check by rules/flow.ts who may do what, and log what happened as comments. reading.ts reads the state
 * of applications. Endpoints send the notices (`notifyOfFlow`), so that the sample company can use the functions
 * without notifying anybody.
 */

import { and, eq, inArray, isNull, ne, sql } from 'drizzle-orm'
import { decisions, flowActions, type Decision, type FlowAction } from '../../../rules/flow'
import { isAdministrator, type Membership } from '../../calls/guards'
import { Refusal, refuse, refuseGone, refuseAccess } from '../../calls/refusal'
import type { Database } from '../../database'
import { comment } from '../../tables/comments'
import { flow, flowCopy, flowStep } from '../../tables/flow'
import { teamMember } from '../../tables/teams'
import { removeReactions } from '../comments'
import { requireMember } from '../members'
import { requireFiles } from '../files'
import { flowSubquery, stepOrder, formerApproverRemark, isInCurrentRound } from './reading'

export interface ApprovalPlan {
  approvers: readonly { userId: string; stepName?: string }[]
  copyTo: readonly string[]
  /** The form prescribes the approvers: if one has left the team, the administrator decides in their place. */
  isFixed?: boolean
}

type Step = typeof flowStep.$inferSelect
const now = sql`localtimestamp`

/**
 * Saves who approves an application and who gets a copy, and hands it in unless `isDraft`. The application must be new,
 * a draft or returned. If `approvers` or `copyTo` is left out, it stays as it was.
 */
export async function saveOrSubmitFlow(
  db: Database,
  membership: Membership,
  docId: string,
  { approvers, copyTo, isFixed }: Partial<ApprovalPlan>,
  isDraft = false,
) {
  const { team, member } = membership
  const created = await db
    .insert(flow)
    .values({ docId, teamId: team.teamId, applicantId: member.userId })
    .onConflictDoNothing()
    .returning()
  if (!created.length) await requireAct(db, membership, docId, 'edit')
  await startAnew(db, membership, docId, approvers ?? (await approversOf(db, docId)))
  if (copyTo) await writeCopies(db, membership, docId, copyTo)
  if (isDraft) await db.update(flow).set({ applyStatus: '草稿' }).where(eq(flow.docId, docId))
  else await handIn(db, membership, docId, isFixed)
}

export async function submitFlow(db: Database, membership: Membership, docId: string) {
  await requireAct(db, membership, docId, 'submit')
  await handIn(db, membership, docId)
}

/** Turns an application back into its applicant's draft. All steps will have to be decided again. */
export async function recallFlow(db: Database, membership: Membership, docId: string) {
  await requireAct(db, membership, docId, 'recall')
  await startAnew(db, membership, docId, await approversOf(db, docId))
  await db.update(flow).set({ applyStatus: '草稿', stepId: null }).where(eq(flow.docId, docId))
  await addSystemComment(db, membership, docId, '撤回了申请')
}

/**
 * Content of an approver's decision. `stepId` is the step that they saw, so that a second tap can't decide the next
 * step, too.
 */
export interface DecisionInput {
  stepId?: string
  remark: string
}

export async function decide(
  db: Database,
  membership: Membership,
  docId: string,
  decision: Decision,
  { stepId, remark, signFileId = '' }: DecisionInput & { signFileId?: string },
) {
  const step = await takeStep(db, membership, docId, 'decide', stepId)
  if (signFileId) await requireFiles(db, membership.team.teamId, [signFileId])
  await closeStep(db, step, { result: decisions[decision], remark, signFileId })
  if (decision === 'allow') return openNext(db, docId)
  const applyStatus = decision === 'back' ? '已退回' : '已否决'
  await db.update(flow).set({ applyStatus, stepId: null }).where(eq(flow.docId, docId))
  if (decision === 'back') await addSystemComment(db, membership, docId, `退回了申请${remark && `：${remark}`}`)
}

/** Lets somebody else decide in place of the approver, in an added step of the same name. */
export async function forwardStep(
  db: Database,
  membership: Membership,
  docId: string,
  { stepId, remark, forwardUserId }: DecisionInput & { forwardUserId: string },
) {
  const step = await takeStep(db, membership, docId, 'forward', stepId)
  if (forwardUserId === membership.member.userId) refuse('不能转交给自己')
  await closeStep(db, step, { result: '转交', remark })
  const { stepName, position } = step
  await requireMember(db, membership.team, forwardUserId)
  await addSteps(db, membership, docId, [{ userId: forwardUserId, stepName }], position)
  await openNext(db, docId)
}

/**
 * Lets the current approver change who gets a copy, and who decides on the steps that are still undecided. `approvers`
 * must begin with those of the finished steps, unchanged.
 */
export async function changeApproversAndCopies(
  db: Database,
  membership: Membership,
  docId: string,
  { approvers, copyTo, isFixed }: Partial<ApprovalPlan>,
  seenStepId?: string,
) {
  const open = await requireStep(db, membership, docId, 'change', seenStepId)
  if (copyTo) await writeCopies(db, membership, docId, copyTo)
  if (approvers) {
    const done = (await currentSteps(db, docId)).filter(({ result }) => result)
    if (done.some(({ approverId }, index) => approvers[index]?.userId !== approverId)) {
      refuse('已完成的审批步骤不能修改')
    }
    const [next, ...later] = approvers.slice(done.length)
    if (!next) refuse('请选择审批人')
    const staysOpen = next.userId === open.approverId
    await db
      .delete(flowStep)
      .where(
        and(isInCurrentRound(docId), isNull(flowStep.result), staysOpen ? ne(flowStep.stepId, open.stepId) : undefined),
      )
    await addSteps(db, membership, docId, staysOpen ? later : [next, ...later], open.position + 1)
    await requireApprovers(db, membership, docId, isFixed)
    if (!staysOpen) await openNext(db, docId)
  }
  // Even an update without a new value counts as a change: nobody can decide from a page that was loaded before.
  await db.update(flow).set({ docId }).where(eq(flow.docId, docId))
  await addSystemComment(db, membership, docId, '修改了申请')
}

/** Deletes the steps, copies, comments and likes of an application. The caller deletes the product's own record. */
export async function removeFlow(db: Database, membership: Membership, docId: string) {
  await requireAct(db, membership, docId, 'delete')
  await db.delete(flowStep).where(eq(flowStep.docId, docId))
  await db.delete(flowCopy).where(eq(flowCopy.docId, docId))
  await db.delete(flow).where(eq(flow.docId, docId))
  await removeReactions(db, docId)
}

/**
 * Locks the application and returns its open step. Refuses the call if the application's status doesn't allow this
 * member to do `act`.
 */
async function requireAct(db: Database, membership: Membership, docId: string, act: FlowAction, seenStepId?: string) {
  const { userId } = membership.member
  await db.select().from(flow).where(eq(flow.docId, docId)).for('update')
  const state = flowSubquery(db)
  const [found] = await db.select().from(state).where(eq(state.docId, docId))
  if (!found) refuseGone()
  const { applyStatus, stepId, applicantId, approverId } = found
  const hasMovedOn = !!seenStepId && seenStepId !== stepId
  const [open] = stepId ? await db.select().from(flowStep).where(eq(flowStep.stepId, stepId)) : []
  const isApplicant = applicantId === userId
  const viewer = {
    isApplicant,
    isApprover: approverId === userId,
    isAdministrator: isAdministrator(membership),
  }
  if (!flowActions(applyStatus, viewer).includes(act)) {
    return isApplicant || hasMovedOn ? refuseLate(applyStatus) : refuseAccess()
  }
  // The caller may also act on the current step, but has only seen an earlier one.
  if (hasMovedOn) refuseLate(applyStatus, { isOutdated: true })
  return open
}

function refuseLate(applyStatus: string, about: Refusal['about'] = {}): never {
  throw new Refusal('error', `申请已有新的进展，现在是“${applyStatus}”，请查看后再操作`, about)
}

const requireStep = async (...asked: Parameters<typeof requireAct>) => (await requireAct(...asked))!

/**
 * Returns the open step, with the caller as its approver. If the step belongs to somebody who has left the team, it is
 * first forwarded to the caller, who is the administrator: so the history shows who decided.
 */
async function takeStep(db: Database, membership: Membership, docId: string, act: FlowAction, seenStepId?: string) {
  const open = await requireStep(db, membership, docId, act, seenStepId)
  const { userId, userName } = membership.member
  if (open.approverId === userId) return open
  await closeStep(db, open, { result: '转交', remark: formerApproverRemark(userName) })
  const { stepName, position, openedAt } = open
  const [own] = await addSteps(db, membership, docId, [{ userId, stepName }], position)
  await db.update(flowStep).set({ openedAt }).where(eq(flowStep.stepId, own!.stepId))
  return own!
}

const currentSteps = (db: Database, docId: string) =>
  db
    .select()
    .from(flowStep)
    .where(isInCurrentRound(docId))
    .orderBy(...stepOrder)

/** Approvers to ask if the approval starts again: those of the current steps, except people who forwarded theirs. */
async function approversOf(db: Database, docId: string) {
  const steps = (await currentSteps(db, docId)).filter(({ result }) => result !== '转交')
  return steps.map(({ approverId, stepName }) => ({ userId: approverId, stepName }))
}

/** Starts the approval again with these approvers. Steps already decided stay as history (`ifFormer`). */
async function startAnew(db: Database, membership: Membership, docId: string, approvers: ApprovalPlan['approvers']) {
  await db.delete(flowStep).where(and(isInCurrentRound(docId), isNull(flowStep.result)))
  await db.update(flowStep).set({ ifFormer: 'Y' }).where(isInCurrentRound(docId))
  await addSteps(db, membership, docId, approvers)
}

async function addSteps(
  db: Database,
  { team: { teamId } }: Membership,
  docId: string,
  approvers: ApprovalPlan['approvers'],
  firstPosition = 0,
) {
  if (!approvers.length) return []
  if (approvers.length > 50) refuse('审批人不能超过50个')
  await requirePastOrPresentMembers(
    db,
    teamId,
    approvers.map(({ userId }) => userId),
  )
  const steps = approvers.map(({ userId, stepName }, index) => ({
    docId,
    teamId,
    approverId: userId,
    stepName: stepName || '审批人',
    position: firstPosition + index,
  }))
  return db.insert(flowStep).values(steps).returning()
}

async function writeCopies(db: Database, { team: { teamId } }: Membership, docId: string, userIds: readonly string[]) {
  const wanted = [...new Set(userIds)]
  await requirePastOrPresentMembers(db, teamId, wanted)
  await db.delete(flowCopy).where(eq(flowCopy.docId, docId))
  if (wanted.length) {
    await db.insert(flowCopy).values(wanted.map((userId, position) => ({ docId, userId, teamId, position })))
  }
}

/** Refuses the call unless all these people are, or were, members of the team. */
export async function requirePastOrPresentMembers(db: Database, teamId: string, userIds: readonly string[]) {
  const wanted = new Set(userIds.filter((userId) => userId !== '0'))
  const isWanted = and(eq(teamMember.teamId, teamId), inArray(teamMember.userId, [...wanted]))
  if (wanted.size && (await db.$count(teamMember, isWanted)) < wanted.size) refuse('所选人员不是团队成员，请重新选择')
}

async function handIn(db: Database, membership: Membership, docId: string, isFixed = false) {
  const { supervisorUserId } = membership.member
  const isSupervisorStep = and(isInCurrentRound(docId), eq(flowStep.approverId, '0'))
  if (supervisorUserId) await db.update(flowStep).set({ approverId: supervisorUserId }).where(isSupervisorStep)
  await requireApprovers(db, membership, docId, isFixed)
  await db.update(flow).set({ appliedAt: now }).where(eq(flow.docId, docId))
  await openNext(db, docId)
  await addSystemComment(db, membership, docId, '提交了申请')
}

/**
 * Refuses the call if nobody could decide on one of the remaining steps, or if applicants have chosen only themselves as
 * approver. Forms that prescribe the approvers (`isFixed`) may do so.
 */
async function requireApprovers(db: Database, membership: Membership, docId: string, isFixed = false) {
  const ahead = await db
    .select({ step: flowStep, userName: teamMember.userName, ifValue: teamMember.ifValue })
    .from(flowStep)
    .leftJoin(teamMember, and(eq(teamMember.teamId, flowStep.teamId), eq(teamMember.userId, flowStep.approverId)))
    .where(and(isInCurrentRound(docId), isNull(flowStep.result)))
  if (!ahead.length) refuse('请选择审批人')
  if (ahead.some(({ step }) => step.approverId === '0')) refuse('您还没有上级主管，请联系管理员设置后再提交')
  const gone = !isFixed && ahead.find(({ step, ifValue }) => !step.openedAt && ifValue !== 'Y')
  if (gone) refuse(`审批人“${gone.userName}”已不是团队成员，请更换审批人`)
  if (isFixed || !approvesAlone(membership, await currentSteps(db, docId))) return
  const isOwn = await db.$count(flow, and(eq(flow.docId, docId), eq(flow.applicantId, membership.member.userId)))
  if (isOwn) refuse('审批人不能只有您自己，请添加其他审批人')
}

/** Whether a member would approve alone for themselves. False for the administrator, who may have nobody above them. */
export const approvesAlone = (membership: Membership, steps: readonly { approverId: string }[]) =>
  !isAdministrator(membership) && steps.every(({ approverId }) => approverId === membership.member.userId)

const closeStep = (db: Database, { stepId }: Step, values: Partial<Step>) =>
  db
    .update(flowStep)
    .set({ ...values, actedAt: now })
    .where(eq(flowStep.stepId, stepId))

/** Opens the next step. If there is none, the application is approved. */
async function openNext(db: Database, docId: string) {
  const [next] = await db
    .select({ stepId: flowStep.stepId })
    .from(flowStep)
    .where(and(isInCurrentRound(docId), isNull(flowStep.result)))
    .orderBy(...stepOrder)
    .limit(1)
  if (next) await db.update(flowStep).set({ openedAt: now }).where(eq(flowStep.stepId, next.stepId))
  await db
    .update(flow)
    .set({ applyStatus: next ? '审批中' : '已通过', stepId: next?.stepId ?? null })
    .where(eq(flow.docId, docId))
}

/** Logs an event that the approval steps don't show, such as a recall, as a comment on the application. */
export const addSystemComment = (db: Database, { team, member }: Membership, docId: string, detail: string) =>
  db.insert(comment).values({ teamId: team.teamId, docType: 'apply', docId, userId: member.userId, detail, ifSys: 'Y' })
