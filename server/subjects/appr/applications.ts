import { and, countDistinct, desc, eq, sql } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import * as v from 'valibot'
import type { RuledApprover } from '../../../rules/appr'
import { applyStatuses } from '../../../rules/flow'
import * as fields from '../../calls/fields'
import type { Member, Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { contains, orEmpty } from '../../database/sqlText'
import { apprApply, apprForm } from '../../tables/appr'
import { flow, flowStep } from '../../tables/flow'
import { teamMember } from '../../tables/teams'
import { documentTotal } from '../../tables/totals'
import { fieldsOf, peopleFor, type ApprovalForm } from './approvals'
import { fieldValue, fieldValues, problemWith } from '../definedFields'
import { totalOf } from '../documentTotals'
import { attachFiles, fileList, requireFiles } from '../files'
import type { Plan } from '../flow/steps'
import { copiesOf, flows, flowsOf, isBefore, stepsOf } from '../flow/reading'

/** What the form of an application sends. */
export const applicationContent = {
  formId: fields.optionalId,
  subject: fields.text('主题'),
  mainList: fieldValues,
  /** The fields of all rows, which are numbered by `itemId` from 1. */
  itemList: v.optional(
    v.pipe(
      v.array(v.object({ itemId: fields.wholeNumber('明细行', 1, 1000), ...fieldValue }), '明细表不正确'),
      v.maxLength(10_000, '明细表太长'),
    ),
    [],
  ),
  ifDraft: v.optional(fields.yesNo, 'N'),
  approverIds: v.optional(fields.idsAsSent, ''),
  ccerIds: v.optional(fields.idsAsSent, ''),
  stepNames: fields.text('步骤名称', 5000),
  fileList,
  wxFormId: fields.text('表单编号'),
}
type Sent = v.InferOutput<v.ObjectSchema<typeof applicationContent, undefined>>

export const asValues = (list: Sent['mainList']) =>
  Object.fromEntries(list.map(({ fieldId, value }) => [fieldId, value]))

/** Keeps what was sent in place of what the application held. */
export async function writeContent(
  db: Database,
  team: Team,
  { applyId, versionId }: Pick<Application, 'applyId' | 'versionId'>,
  { subject, mainList, itemList, fileList }: Sent,
  isDraft: boolean,
) {
  const rows = [...new Set(itemList.map(({ itemId }) => itemId))].sort((one, other) => one - other)
  const content = {
    subject,
    main: asValues(mainList),
    items: rows.map((row) => asValues(itemList.filter(({ itemId }) => itemId === row))),
  }
  await checkContent(db, team, { versionId, ...content }, isDraft)
  await db.update(apprApply).set(content).where(eq(apprApply.applyId, applyId))
  await attachFiles(db, team.teamId, applyId, fileList)
  return content
}

/** Those whom the form insists on, whatever the applicant sends. */
export async function fixedPeople(
  db: Database,
  member: Member,
  form: ApprovalForm,
  main: Values,
): Promise<Partial<Plan>> {
  const { approvers, ccerIds } = await peopleFor(db, member, form, main)
  return {
    ...(form.ifFixApprover === 'Y' && { approvers, isFixed: true }),
    ...(form.ifFixCcer === 'Y' && { copyTo: ccerIds }),
  }
}

/**
 * Whom the form asks for when an approver changes a value that its rules look at, as far as they are others than before.
 * Steps that were taken stay, and so does the open one.
 */
export async function askedAfterChange(
  db: Database,
  { applyId, teamId, main }: Application,
  form: ApprovalForm,
  changed: Values,
) {
  const [found] = await db
    .select({ applicant: teamMember })
    .from(flow)
    .innerJoin(teamMember, and(eq(teamMember.teamId, teamId), eq(teamMember.userId, flow.applicantId)))
    .where(eq(flow.docId, applyId))
  const [before, after] = [
    await peopleFor(db, found!.applicant, form, main),
    await peopleFor(db, found!.applicant, form, changed),
  ]
  return {
    ...(!isDeepStrictEqual(before.approvers, after.approvers) && {
      approvers: await behindOpenStep(db, applyId, after.approvers),
    }),
    ...(!isDeepStrictEqual(before.ccerIds, after.ccerIds) && { copyTo: after.ccerIds }),
  }
}

/** Who has a step already, or has forwarded one, isn't asked once more for it. */
async function behindOpenStep(db: Database, applyId: string, asked: readonly RuledApprover[]) {
  const steps = await stepsOf(db, applyId, '')
  const taken = steps.filter(({ approveResult }) => approveResult)
  const kept = steps.slice(0, taken.length + 1).map(({ approverId: userId, stepName }) => ({ userId, stepName }))
  const asks = kept.map(({ userId }) => userId)
  const added = asked.filter(({ userId }) => {
    const place = asks.indexOf(userId)
    if (place >= 0) asks.splice(place, 1)
    return place < 0
  })
  return [...kept, ...added]
}

/** Who decides, and who gets a copy, once the approver has changed these values. */
export async function peopleAfterChange(db: Database, application: Application, form: ApprovalForm, changed: Values) {
  const { applyId } = application
  const { approvers, copyTo } = await askedAfterChange(db, application, form, changed)
  const steps = await stepsOf(db, applyId, '')
  return {
    approvers: approvers ?? steps.map(({ approverId: userId, stepName }) => ({ userId, stepName })),
    ccerIds: copyTo ?? (await copiesOf(db, applyId)).map(({ userId }) => userId),
  }
}

type Values = Readonly<Record<string, string>>
type Application = typeof apprApply.$inferSelect

/** Ends the call when something is missing or isn't what its field asks for. A draft may miss anything. */
export async function checkContent(
  db: Database,
  team: Team,
  { versionId, subject, main, items }: Pick<Application, 'versionId' | 'subject' | 'main' | 'items'>,
  isDraft = false,
) {
  const { mainList, itemList } = await fieldsOf(db, versionId)
  if (!subject && !isDraft) refuse('请输入主题', 'subject')
  const parts = [
    { list: mainList, values: main, place: '' },
    ...items.map((values, row) => ({ list: itemList, values, place: `明细表第${row + 1}行：` })),
  ]
  for (const { list, values, place } of parts) {
    const isKnown = (fieldId: string) => list.some((field) => field.fieldId === fieldId)
    if (!Object.keys(values).every(isKnown)) refuse('该流程的内容项刚刚修改过，请重新打开后填写')
    for (const field of list) {
      const problem = problemWith(field, values[field.fieldId] ?? '', { isDraft })
      if (problem) refuse(place + problem, place ? undefined : field.fieldId)
    }
  }
  const files = parts.flatMap(({ list, values }) =>
    list.filter(({ fieldType }) => fieldType === '文件框').map(({ fieldId }) => values[fieldId] ?? ''),
  )
  await requireFiles(db, team.teamId, files.filter(Boolean))
}

export const applicationFilter = {
  /** A part of the subject, or of the form's name. */
  keyword: fields.text('关键字'),
  applyerId: fields.optionalId,
  formId: fields.optionalId,
  applyStatus: v.optional(v.picklist(['', ...applyStatuses], '状态不正确'), ''),
  startDate: fields.optionalDate('开始日期'),
  endDate: fields.optionalDate('结束日期'),
  ...fields.paging,
}
type Filter = v.InferOutput<v.ObjectSchema<typeof applicationFilter, undefined>>

/** A page of the team's applications, or of those `of` somebody, the latest first, and how many there are in all. */
export async function listApplications(
  db: Database,
  { teamId }: Team,
  { keyword, applyerId, formId, applyStatus, startDate, endDate, page, rows }: Filter,
  of?: Part,
) {
  const flow = flows(db)
  const filters = and(
    contains(keyword, apprApply.subject, apprForm.formName),
    applyerId ? eq(flow.applicantId, applyerId) : undefined,
    formId ? eq(apprApply.formId, formId) : undefined,
    applyStatus ? eq(flow.applyStatus, applyStatus) : undefined,
    startDate ? sql`${flow.appliedAt} >= ${startDate}::date` : undefined,
    endDate ? sql`${flow.appliedAt} < ${endDate}::date + 1` : undefined,
  )
  const matches = and(eq(flow.teamId, teamId), of && flowsOf[of.part](flow.docId, of.userId), filters)
  const found = db
    .select({
      applyId: flow.docId,
      subject: orEmpty(apprApply.subject),
      formId: orEmpty(apprApply.formId),
      formName: orEmpty(apprForm.formName),
      applyerId: flow.applicantId,
      applyerName: flow.applicantName,
      applyDatetime: flow.appliedAt,
      applyStatus: flow.applyStatus,
      currentApproverId: flow.approverId,
      currentApproverName: flow.approverName,
    })
    .from(flow)
    // They are all there. But what is joined like this the database leaves out when it only counts.
    .leftJoin(apprApply, eq(apprApply.applyId, flow.docId))
    .leftJoin(apprForm, eq(apprForm.formId, apprApply.formId))
    .where(matches)
  const total = (filters ? undefined : await countAll(db, teamId, of)) ?? (await db.$count(found.as('found')))
  const list = await found
    .orderBy(desc(flow.appliedAt), desc(flow.docId))
    .limit(rows)
    .offset((page - 1) * rows)
  return { list, total }
}

interface Part {
  part: keyof typeof flowsOf
  userId: string
}

/** Without looking at each application; nothing for the few that wait. */
async function countAll(db: Database, teamId: string, of?: Part) {
  const isOwner = of && eq(documentTotal.ownerId, of.userId)
  if (!of || of.part === 'applicant') return (await totalOf(db, { teamId }, 'flow', isOwner)).qty
  if (of.part === 'copied') return (await totalOf(db, { teamId }, 'flow_copy', isOwner)).qty
  if (of.part === 'nextApprover') return undefined
  const [counted] = await db
    .select({ qty: countDistinct(flowStep.docId) })
    .from(flowStep)
    .where(and(eq(flowStep.teamId, teamId), isBefore(of.userId)))
  return counted!.qty
}
