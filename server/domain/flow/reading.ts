/**
 * Reads the state of applications. Join `flowSubquery(db)` to the product's own table of applications, filter lists by
 * `isFlowParticipant`, guard single applications with `flowGuards`, and add `stepsOf`, `copyRecipientsOf` and the
 * comments.
 */

import { and, asc, eq, inArray, isNotNull, isNull, or, sql, type SQLWrapper } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import { decisions } from '../../../rules/flow'
import type { Fields, Guard } from '../../calls/endpoint'
import { isAdministrator, isSupervisor, stricterGuard, type Membership } from '../../calls/guards'
import { refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { fileAddress } from '../../external/storage'
import { orEmpty } from '../../database/sqlText'
import { flow, flowCopy, flowStep } from '../../tables/flow'
import { account } from '../../tables/people'
import { team as teams, teamMember } from '../../tables/teams'

/** Condition for the steps of an application's current round. Saving or recalling it starts a new round. */
export const isInCurrentRound = (docId: string) => and(eq(flowStep.docId, docId), eq(flowStep.ifFormer, 'N'))
/** Sorts by id, too: a forwarded step has the same position as the new approver's step, and comes first. */
export const stepOrder = [asc(flowStep.position), asc(flowStep.stepId)]

const applicant = alias(teamMember, 'applicant')
const former = alias(teamMember, 'former')
const approver = alias(teamMember, 'approver')

/*
 * Subqueries find these two people by the member table's index. With joins instead, the planner may read a large team's
 * whole member list for each application, because most teams are small.
 */

/** Id of the person who has to decide on the open step: the approver or, if they have left the team, the administrator. */
const actingId = (db: Database) => {
  const administrator = db
    .select({ adminId: teams.adminId })
    .from(former)
    .innerJoin(teams, eq(teams.teamId, former.teamId))
    .where(and(eq(former.teamId, flow.teamId), eq(former.userId, flowStep.approverId), eq(former.ifValue, 'N')))
  return sql`coalesce((${administrator}), ${flowStep.approverId})`
}

const actingName = (db: Database) =>
  sql`(${db
    .select({ userName: approver.userName })
    .from(approver)
    .where(and(eq(approver.teamId, flow.teamId), eq(approver.userId, actingId(db))))})`

/** The state of all applications, to be joined by `docId` to the product's own table of applications. */
export const flowSubquery = (db: Database) =>
  db
    .select({
      docId: flow.docId,
      teamId: flow.teamId,
      applyStatus: flow.applyStatus,
      appliedAt: flow.appliedAt,
      applicantId: flow.applicantId,
      applicantName: orEmpty(applicant.userName).as('applicant_name'),
      /** The open step. */
      stepId: orEmpty(flow.stepId).as('open_step_id'),
      approverId: orEmpty(actingId(db)).as('acting_id'),
      approverName: orEmpty(actingName(db)).as('approver_name'),
    })
    .from(flow)
    .leftJoin(applicant, and(eq(applicant.teamId, flow.teamId), eq(applicant.userId, flow.applicantId)))
    .leftJoin(flowStep, eq(flowStep.stepId, flow.stepId))
    .as('flows')

/** People who have left a team that this person administers. */
const formerMembers = (userId: string) => sql`select ${teamMember.userId} from ${teamMember}
  join ${teams} on ${eq(teams.teamId, teamMember.teamId)} and ${eq(teams.adminId, userId)}
  where ${teamMember.ifValue} = 'N' and ${teamMember.teamId} in (
    select ${teamMember.teamId} from ${teamMember} where ${eq(teamMember.userId, userId)})`

/** Steps that have reached this member. For the administrator, these include open steps of approvers who have left. */
export const hasReached = (userId: string) =>
  and(
    isNotNull(flowStep.openedAt),
    // The condition below is stricter and would be enough. But only this one lets the database use the index on
    // approvers.
    sql`${flowStep.approverId} = any(array(select ${userId}::bigint union all ${formerMembers(userId)}))`,
    or(
      eq(flowStep.approverId, userId),
      and(
        isNull(flowStep.actedAt),
        sql`${flowStep.approverId} in (${formerMembers(userId)} and ${eq(teamMember.teamId, flowStep.teamId)})`,
      ),
    ),
  )

/**
 * Conditions for applications in which a member has a certain part: applicant, next approver, approver whose turn has
 * come, or recipient of a copy.
 */
export const isFlowParticipant = {
  applicant: (docId: SQLWrapper, userId: string) =>
    sql`${docId} in (select ${flow.docId} from ${flow} where ${eq(flow.applicantId, userId)})`,
  /** `any(array(…))` instead of `in`: the planner then expects few rows and uses the index. */
  nextApprover: (docId: SQLWrapper, userId: string) =>
    sql`${docId} = any(array(select ${flowStep.docId} from ${flowStep}
      where ${hasReached(userId)} and ${flowStep.actedAt} is null))`,
  approver: (docId: SQLWrapper, userId: string) =>
    sql`${docId} in (select ${flowStep.docId} from ${flowStep} where ${hasReached(userId)})`,
  /** Leaves out drafts: only the applicant sees them, even if they were handed in before. */
  copied: (docId: SQLWrapper, userId: string) =>
    sql`${docId} in (select ${flow.docId} from ${flow} join ${flowCopy} on ${flowCopy.docId} = ${flow.docId}
      where ${eq(flowCopy.userId, userId)} and ${flow.applyStatus} <> '草稿')`,
}

/** How many applications of the team wait for this member, and how many of the member's own wait for others. */
export async function waitingFlowCounts(db: Database, { team, member }: Membership) {
  const count = (whose: keyof typeof isFlowParticipant) =>
    db.$count(
      flow,
      and(
        eq(flow.teamId, team.teamId),
        eq(flow.applyStatus, '审批中'),
        isFlowParticipant[whose](flow.docId, member.userId),
      ),
    )
  return { needApprove: await count('nextApprover'), noApprove: await count('applicant') }
}

async function hasPart(db: Database, docId: string, userId: string, ...parts: ('applicant' | 'approver' | 'copied')[]) {
  const isOneOfThem = or(...parts.map((part) => isFlowParticipant[part](flow.docId, userId)))
  return (await db.$count(flow, and(eq(flow.docId, docId), isOneOfThem))) > 0
}

/** Whether the member is the application's applicant, approver or recipient of a copy, or a supervisor. */
export const mayReadFlow = async (db: Database, membership: Membership, docId: string) =>
  isSupervisor(membership) || hasPart(db, docId, membership.member.userId, 'applicant', 'approver', 'copied')

/**
 * Tells approvers and recipients of copies that the applicant has recalled the application. Otherwise, they would only
 * read that they have no access.
 */
async function refuseRecalled(db: Database, docId: string, userId: string) {
  const isAsked = or(
    sql`${flow.docId} in (select ${flowStep.docId} from ${flowStep} where ${eq(flowStep.approverId, userId)})`,
    sql`${flow.docId} in (select ${flowCopy.docId} from ${flowCopy} where ${eq(flowCopy.userId, userId)})`,
  )
  const isDraft = and(eq(flow.docId, docId), eq(flow.applyStatus, '草稿'))
  if (await db.$count(flow, and(isDraft, isAsked))) refuseGone('申请人已撤回申请')
  return false
}

/**
 * Returns guards that admit only an application's readers, its applicant, its approvers, or people who may delete it.
 * `guard` finds the application in the product's own table. steps.ts checks what the application's status allows.
 */
export function flowGuards<F extends Fields, Applied>(
  guard: Guard<F, Membership & { record: Applied }>,
  idOf: (applied: Applied) => string,
) {
  const only = (who: string, allows: (db: Database, membership: Membership, docId: string) => Promise<boolean>) =>
    stricterGuard(guard, who, ({ record, ...membership }, db) => allows(db, membership, idOf(record)))
  const has =
    (part: 'applicant' | 'approver') =>
    (db: Database, { member }: Membership, docId: string) =>
      hasPart(db, docId, member.userId, part)
  const unlessRecalled =
    (allows: typeof mayReadFlow): typeof mayReadFlow =>
    async (db, membership, docId) =>
      (await allows(db, membership, docId)) || refuseRecalled(db, docId, membership.member.userId)
  return {
    reader: only('reader of the application', unlessRecalled(mayReadFlow)),
    applicant: only('applicant', has('applicant')),
    approver: only('approver', unlessRecalled(has('approver'))),
    remover: only(
      'applicant, or 管理员',
      async (db, membership, docId) => isAdministrator(membership) || has('applicant')(db, membership, docId),
    ),
  }
}

/** Condition for steps with a decision, which reports count. Forwarding a step isn't a decision. */
export const isDecision = inArray(flowStep.result, Object.values(decisions))

/** The remark on an open step whose approver has left the team. */
export const formerApproverRemark = (administratorName: string) =>
  `已不是团队成员，由管理员“${administratorName}”代为审批`

/**
 * The current approval steps in order. `waitingWord` is the product's word for the result of a step that nobody has
 * decided yet.
 */
export async function stepsOf(db: Database, docId: string, waitingWord: string) {
  const flow = flowSubquery(db)
  const steps = await db
    .select({
      step: flowStep,
      approverName: teamMember.userName,
      approverAvatarUrl: account.smallAvatarUrl,
      open: { stepId: flow.stepId, approverId: flow.approverId, approverName: flow.approverName },
    })
    .from(flowStep)
    .innerJoin(flow, eq(flow.docId, flowStep.docId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, flowStep.teamId), eq(teamMember.userId, flowStep.approverId)))
    .leftJoin(account, eq(account.userId, flowStep.approverId))
    .where(isInCurrentRound(docId))
    .orderBy(...stepOrder)
  return steps.map(({ step, approverName, approverAvatarUrl, open }) => ({
    stepId: step.stepId,
    stepName: step.stepName,
    approverId: step.approverId,
    approverName: approverName ?? '上级主管',
    approverAvatarUrl: approverAvatarUrl ?? '',
    approveResult: step.result ?? waitingWord,
    approveRemark:
      open.stepId === step.stepId && open.approverId !== step.approverId
        ? formerApproverRemark(open.approverName)
        : step.remark,
    signFileId: step.signFileId,
    signFileUrl: step.signFileId && fileAddress(step.teamId, step.signFileId),
    actedAt: step.actedAt,
  }))
}

/**
 * A step that an application would get if it were handed in now, with the same fields as the real steps from `stepsOf`.
 */
export const previewedStep = (
  { userId, userName, avatarUrl }: { userId: string; userName: string; avatarUrl: string | null },
  stepName: string,
  waitingWord: string,
): Awaited<ReturnType<typeof stepsOf>>[number] => ({
  stepId: '',
  stepName,
  approverId: userId,
  approverName: userName,
  approverAvatarUrl: avatarUrl ?? '',
  approveResult: waitingWord,
  approveRemark: '',
  signFileId: '',
  signFileUrl: '',
  actedAt: null,
})

export const copyRecipientsOf = (db: Database, docId: string) =>
  db
    .select({ userId: flowCopy.userId, userName: teamMember.userName, avatarUrl: account.smallAvatarUrl })
    .from(flowCopy)
    .innerJoin(teamMember, and(eq(teamMember.teamId, flowCopy.teamId), eq(teamMember.userId, flowCopy.userId)))
    .innerJoin(account, eq(account.userId, flowCopy.userId))
    .where(eq(flowCopy.docId, docId))
    .orderBy(asc(flowCopy.position))
