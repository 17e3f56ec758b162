/*
 * Handles attendance applications from draft to deletion. Each one is a pair: a row in
 * `attendBuka` with type, remark and time span, and a flow with applicant, status and approval
 * steps, linked by `docId` = `bukaId`. Handlers that change the pair go through the flow functions
 * for status and steps, and write the span themselves after `parseSpan` has worked it out. The
 * guards load the record and check the caller's part in it before a handler runs.
 */
import { and, desc, eq } from 'drizzle-orm'
import * as v from 'valibot'
import { attendanceApplicationTypes, type ApplicationSpan } from '../../../rules/attend'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, supervisor, type Team } from '../../calls/guards'
import { refuse, refuseGone } from '../../calls/refusal'
import {
  applicationFilterFields,
  toSpanReply,
  listAttendanceApplications,
  spanRequestFields,
  parseSpan,
} from '../../domain/attend/applications'
import { notifyOfAttendanceApplication } from '../../domain/attend/notices'
import { commentsOn, commentPaging } from '../../domain/comments'
import {
  addSystemComment,
  approvesAlone,
  recallFlow,
  removeFlow,
  saveOrSubmitFlow,
  submitFlow,
} from '../../domain/flow/steps'
import { copyRecipientsOf, flowGuards, flowSubquery, isFlowParticipant, stepsOf } from '../../domain/flow/reading'
import { isInTeam } from '../../domain/members'
import { attendBuka } from '../../tables/attend'
import { flow as flowTable } from '../../tables/flow'
import { teamMember } from '../../tables/teams'

/**
 * The three lists share one query and filter, and differ in the last condition: applications the
 * caller made, those copied to the caller, or, for supervisors, no such condition.
 */
export const getMylist = query(anyMember, applicationFilterFields, ({ db, team, member: { userId } }, filter) =>
  listAttendanceApplications(db, team, userId, filter, isFlowParticipant.applicant(attendBuka.bukaId, userId)),
)
export const getMyListForCopyTo = query(
  anyMember,
  applicationFilterFields,
  ({ db, team, member: { userId } }, filter) =>
    listAttendanceApplications(db, team, userId, filter, isFlowParticipant.copied(attendBuka.bukaId, userId)),
)
export const getList = query(supervisor, applicationFilterFields, ({ db, team, member }, filter) =>
  listAttendanceApplications(db, team, member.userId, filter),
)

const anyBuka = recordGuard(attendBuka, 'bukaId')
/**
 * The guards need to be told which field of the record is the flow's document id.
 */
const { applicant, remover } = flowGuards(anyBuka, ({ bukaId }) => bukaId)

/** Every member may open every application: monthly attendance records, which all can read, link to them. */
export const getInfo = query(anyBuka, commentPaging, async ({ db, record, team }, { beforeReplyId }) => {
  const { bukaId, bukaType, remark } = record
  const flow = flowSubquery(db)
  // Status and people come from the flow, not from the record, so a record without a flow is
  // answered as gone.
  const [found] = await db.select().from(flow).where(eq(flow.docId, bukaId))
  if (!found) refuseGone()
  const { applyStatus, appliedAt, applicantId, applicantName, approverId, approverName } = found
  return {
    buka: {
      bukaId,
      bukaType,
      remark,
      applyStatus,
      approverId,
      approverName,
      ...toSpanReply(team, record),
      applyDate: appliedAt,
      applierId: applicantId,
      applierName: applicantName,
      replyList: await commentsOn(db, [bukaId], beforeReplyId),
    },
    approverUsers: await stepsOf(db, bukaId, '待审批'),
    copyToUsers: await copyRecipientsOf(db, bukaId),
  }
})

/**
 * Approvers and recipients of copies of the caller's last application, without those who have left since. The next
 * application starts with them. If only the caller is left as approver, it starts without: it would be refused otherwise.
 */
export const getLastInfo = query(anyMember, {}, async ({ db, team, member }) => {
  // "Last" means the highest `bukaId`. The status isn't checked, so a draft counts too.
  const [last] = await db
    .select({ bukaId: attendBuka.bukaId })
    .from(attendBuka)
    .innerJoin(flowTable, eq(flowTable.docId, attendBuka.bukaId))
    .where(and(eq(attendBuka.teamId, team.teamId), eq(flowTable.applicantId, member.userId)))
    .orderBy(desc(attendBuka.bukaId))
    .limit(1)
  const members = await db.select({ userId: teamMember.userId }).from(teamMember).where(isInTeam(team.teamId))
  const isThere = (userId: string) => members.some((member) => member.userId === userId)
  // Leavers are removed before `approvesAlone` is asked: a plan of the caller and one leaver
  // becomes a plan of the caller alone, and is then emptied.
  const steps = last ? (await stepsOf(db, last.bukaId, '')).filter(({ approverId }) => isThere(approverId)) : []
  const approvers = approvesAlone({ team, member }, steps) ? [] : steps
  const copies = last ? (await copyRecipientsOf(db, last.bukaId)).filter(({ userId }) => isThere(userId)) : []
  // A comma within a name would assign all following names to the wrong people.
  const joined = (names: readonly string[]) => names.map((name) => name.replaceAll(',', '，')).join()
  // Ids, names and avatars are parallel lists: the second name belongs to the second id. All three
  // must come from the same array in the same order.
  return {
    approverIds: approvers.map(({ approverId }) => approverId).join(),
    approverNames: joined(approvers.map(({ approverName }) => approverName)),
    approverAvatars: approvers.map(({ approverAvatarUrl }) => approverAvatarUrl).join(),
    copyToUserIds: copies.map(({ userId }) => userId).join(),
    copyToUserNames: joined(copies.map(({ userName }) => userName)),
    copyToUserAvatars: copies.map(({ avatarUrl }) => avatarUrl).join(),
  }
})

/**
 * Shared by `create` and `update`. A request without `ifDraft` counts as 'N' and is handed in, not
 * kept as a draft.
 */
const content = {
  bukaType: v.pipe(v.string('请选择请假类型'), v.picklist(attendanceApplicationTypes, '请选择请假类型')),
  ...spanRequestFields,
  remark: fields.text('备注', 5000),
  approverUserIds: v.optional(fields.idsAsSent, ''),
  copyToUserIds: v.optional(fields.ids, ''),
  ifDraft: v.optional(fields.yesNo, 'N'),
}
type Content = v.InferOutput<v.ObjectSchema<typeof content, undefined>>

/**
 * Turns the parsed ids into the form that the flow functions take. Approvers keep the order in
 * which they were sent.
 */
const planOf = ({ approverUserIds, copyToUserIds }: Record<'approverUserIds' | 'copyToUserIds', string[]>) => ({
  approvers: approverUserIds.map((userId) => ({ userId })),
  copyTo: copyToUserIds,
})

/** If a "补卡" was ended early, says so: otherwise, people might go home without clocking out. */
function messageOf(team: Team, { ifDraft, endDate, endAmPm }: Content, span: ApplicationSpan) {
  const done = ifDraft === 'Y' ? '保存成功' : '提交成功'
  const stored = toSpanReply(team, span)
  // Compares the end that was asked for with the stored one, in the same reply format. If
  // 2031-03-06 was asked for and the span ends on 2031-03-05, the reminder to clock as usual is
  // added.
  const isWhole = stored.endDate === endDate && stored.endAmPm === endAmPm
  return isWhole ? done : `${done}，还没到时间的请照常打卡`
}

export const create = command(anyMember, content, async ({ db, ...membership }, body) => {
  const { bukaType, remark, ifDraft } = body
  const { team } = membership
  const span = parseSpan(team, bukaType, body)
  // The record goes first because the flow needs its generated id. An insert of one row returns
  // exactly one, hence the `!` below.
  const [begun] = await db
    .insert(attendBuka)
    .values({ teamId: team.teamId, bukaType, remark, ...span })
    .returning({ bukaId: attendBuka.bukaId })
  await saveOrSubmitFlow(db, membership, begun!.bukaId, planOf(body), ifDraft === 'Y')
  // Runs for drafts as well as for applications handed in, as in `update`.
  await notifyOfAttendanceApplication(db, membership, begun!.bukaId)
  return saved({ ...begun!, ifDraft }, messageOf(team, body, span))
})

/** Saves a draft, or hands it in. */
export const update = overwrite(applicant, content, async ({ db, record, ...membership }, body) => {
  const { bukaType, remark, ifDraft } = body
  await saveOrSubmitFlow(db, membership, record.bukaId, planOf(body), ifDraft === 'Y')
  const span = parseSpan(membership.team, bukaType, body)
  await db
    .update(attendBuka)
    .set({ bukaType, remark, ...span })
    .where(eq(attendBuka.bukaId, record.bukaId))
  // Stays last, when both flow and content are written. Any earlier, the row would still hold the
  // old type, remark and span.
  await notifyOfAttendanceApplication(db, membership, record.bukaId)
  return saved(null, messageOf(membership.team, body, span))
})

/** Corrects the dates of an approved application. */
export const updateTime = overwrite(
  recordGuard(attendBuka, 'bukaId', supervisor),
  spanRequestFields,
  async ({ db, record, ...membership }, body) => {
    // The type comes from the record, since the request carries only the span. `parseSpan` needs
    // it to work out the new times.
    const { bukaId, bukaType } = record
    const isApproved = and(eq(flowTable.docId, bukaId), eq(flowTable.applyStatus, '已通过'))
    // The status is part of the counted condition, so a draft or a waiting application gives 0 and
    // is refused.
    if (!(await db.$count(flowTable, isApproved))) refuse('只能修改已通过的申请')
    await db
      .update(attendBuka)
      .set(parseSpan(membership.team, bukaType, body))
      .where(eq(attendBuka.bukaId, bukaId))
    // The flow keeps its status, so this comment is what tells readers of the application that its
    // dates were changed afterwards.
    await addSystemComment(db, membership, bukaId, '修改了起止时间')
    return saved()
  },
)

/**
 * Hands in the application as it is stored; changes to its content go through `update`.
 */
export const submit = command(applicant, {}, async ({ db, record, ...membership }) => {
  await submitFlow(db, membership, record.bukaId)
  await notifyOfAttendanceApplication(db, membership, record.bukaId)
  return saved(null, '提交成功')
})

export const recall = command(applicant, {}, async ({ db, record, ...membership }) => {
  await recallFlow(db, membership, record.bukaId)
  return saved(null, '已撤回')
})

const remove = command(remover, {}, async ({ db, record, ...membership }) => {
  await removeFlow(db, membership, record.bukaId)
  // The flow sits in a table of its own, so the record needs this second deletion.
  await db.delete(attendBuka).where(eq(attendBuka.bukaId, record.bukaId))
  return deleted()
})
export { remove as delete }
