import { and, countDistinct, desc, eq, sql } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import * as v from 'valibot'
import { hasSameId, startValues, withEmptyValues, type ApprovalField, type StepApprover } from '../../../rules/appr'
import { today } from '../../../rules/dates'
import { hasOptions, withCurrentOptionNames } from '../../../rules/definedFields'
import { applyStatuses, type ApplyStatus } from '../../../rules/flow'
import * as fields from '../../calls/fields'
import type { Member, Team } from '../../calls/guards'
import { refuse, refuseMistakes } from '../../calls/refusal'
import type { Database } from '../../database'
import { contains, orEmpty } from '../../database/sqlText'
import { apprApply, apprForm } from '../../tables/appr'
import { flow, flowStep } from '../../tables/flow'
import { teamMember } from '../../tables/teams'
import { documentTotal } from '../../tables/totals'
import {
  fieldsOfApplication,
  personFinder,
  peopleByRules,
  optionsRenamedSince,
  type ApprovalForm,
  type FormVersionIds,
} from './approvals'
import { fieldValueEntries, fieldValuesSchema, problemWith } from '../definedFields'
import { totalOfDocuments } from '../documentTotals'
import { replaceFiles, fileList, requireFiles } from '../files'
import type { ApprovalPlan } from '../flow/steps'
import { copyRecipientsOf, flowSubquery, isFlowParticipant, hasReached, stepsOf, previewedStep } from '../flow/reading'

/** Fields that the page for filling in an application sends. */
export const applicationContent = {
  formId: fields.optionalId,
  subject: fields.text('主题'),
  mainList: fieldValuesSchema,
  /** Values typed into the form's table. Each entry is one field of one row; `itemId` is the row's number, from 1. */
  itemList: v.optional(
    v.pipe(
      v.array(v.object({ itemId: fields.wholeNumber('明细行', 1, 1000), ...fieldValueEntries }), '明细表不正确'),
      v.maxLength(10_000, '明细表太长'),
    ),
    [],
  ),
  ifDraft: v.optional(fields.yesNo, 'N'),
  approverIds: v.optional(fields.idsAsSent, ''),
  ccerIds: v.optional(fields.idsAsSent, ''),
  stepNames: fields.text('步骤名称', 5000),
  fileList,
  /** Version of the form from which the page took the names of options. By default, the current one. */
  optionVersionId: fields.optionalId,
}
type Sent = v.InferOutput<v.ObjectSchema<typeof applicationContent, undefined>>

export const valuesByField = (list: Sent['mainList']) =>
  Object.fromEntries(list.map(({ fieldId, value }) => [fieldId, value]))

/** Checks the new content of an application and saves it in place of the old. */
async function writeContent(
  db: Database,
  team: Team,
  application: FormVersionIds & { applyId: string },
  { fileList, ...content }: Content & Pick<Sent, 'fileList'>,
  checks: Checks,
) {
  await checkContent(db, team, { ...application, ...content }, checks)
  const { applyId, optionVersionId } = application
  await db
    .update(apprApply)
    .set({ ...content, optionVersionId })
    .where(eq(apprApply.applyId, applyId))
  await replaceFiles(db, team.teamId, applyId, fileList)
}

const contentOf = ({ subject, mainList, itemList, fileList }: Sent) => {
  const rows = [...new Set(itemList.map(({ itemId }) => itemId))].sort((one, other) => one - other)
  const items = rows.map((row) => valuesByField(itemList.filter(({ itemId }) => itemId === row)))
  return { subject, main: valuesByField(mainList), items, fileList }
}

/**
 * Saves what the applicant has filled in. If the form's options were renamed meanwhile, the new names are saved.
 * `Checks` explains `isFormVersionKnown`.
 */
export async function saveApplicantContent(
  db: Database,
  team: Team,
  application: FormVersionIds & { applyId: string },
  form: ApprovalForm,
  sent: Sent,
  isFormVersionKnown = true,
) {
  const content = await withTodaysNames(db, form, contentOf(sent), sent.optionVersionId ?? form.versionId)
  const isDraft = sent.ifDraft === 'Y'
  const renewed = { ...application, optionVersionId: form.versionId }
  const submission = isDraft ? undefined : { form, way: '请先保存为草稿，再打开草稿填写后提交' }
  await writeContent(db, team, renewed, content, { isDraft, isOwn: true, isFormVersionKnown, submission })
  return content
}

/** Saves an approver's correction. Options keep the names that they had when the application was handed in. */
export const saveApproverCorrection = (db: Database, team: Team, application: Application, sent: Sent) =>
  writeContent(db, team, application, contentOf(sent), {})

/**
 * Saves the current names of renamed options in a draft or returned application, and checks it like a new application.
 */
export async function updateOptionNames(db: Database, team: Team, application: Application, form: ApprovalForm) {
  const { main, items } = await withTodaysNames(db, form, application, namedBy(application))
  const renewed = { main, items, optionVersionId: form.versionId }
  const submission = { form, way: '请点“编辑”，填写后再提交' }
  await checkContent(db, team, { ...application, ...renewed }, { isOwn: true, submission })
  await db.update(apprApply).set(renewed).where(eq(apprApply.applyId, application.applyId))
  return renewed
}

/**
 * Returns a message for each field by which the form chooses approvers and which has no valid value: the wrong people
 * would decide. Refuses the call if such a field was added to the form later; `way` tells the person how to fill it in.
 */
function findRuledMistakes({ form, way }: Submission, held: readonly ApprovalField[], main: Values) {
  const missing = findMissing(form, held)
  if (missing) refuse(`该流程增加了“${missing.fieldName}”，${way}`, missing.fieldId)
  const values = { ...startValues(form.mainList, today()), ...main }
  return mistakesIn(form.mainList.filter(isRuled(form)), (field) => {
    // Requires an option even if the field is optional. New applications always have one, because it is selected from
    // the start. Only applications that were begun before the field was added can lack it.
    const ifRequire = hasOptions(field) ? 'Y' : field.ifRequire
    return problemWith({ ...field, ifRequire }, values[field.fieldId] ?? '')
  })
}

/** Messages by field id, without the fields for which `problemOf` returns none. */
const mistakesIn = (list: readonly ApprovalField[], problemOf: (field: ApprovalField) => string | false | undefined) =>
  Object.fromEntries(
    list.flatMap((field) => {
      const problem = problemOf(field)
      return problem ? [[field.fieldId, problem]] : []
    }),
  )

/** Returns a field by which the form chooses approvers, but which an application with the fields `held` lacks. */
const findMissing = (form: ApprovalForm, held: readonly ApprovalField[]) =>
  form.mainList.filter(isRuled(form)).find((field) => !held.some(hasSameId(field)))

const isRuled =
  ({ ruleList }: ApprovalForm) =>
  ({ fieldId }: ApprovalField) =>
    ruleList.some((rule) => rule.fieldId === fieldId)

/**
 * Content of a draft or returned application for its applicant to edit, with the current names of options. Fields that
 * were added to the form later are left out, unless the form chooses approvers by one of them: the applicant must then
 * fill it in.
 */
export async function contentForCurrentForm(db: Database, form: ApprovalForm, application: Application) {
  const { main, items } = await withTodaysNames(db, form, application, namedBy(application))
  const renewed = { main, items, versionId: application.versionId, optionVersionId: form.versionId }
  const { mainList } = await fieldsOfApplication(db, renewed)
  if (!findMissing(form, mainList)) return renewed
  return {
    ...renewed,
    main: withEmptyValues(form.mainList, main),
    items: items.map((row) => withEmptyValues(form.itemList, row)),
  }
}

const namedBy = ({ versionId, optionVersionId }: FormVersionIds) => optionVersionId ?? versionId

async function withTodaysNames<Held extends Pick<Content, 'main' | 'items'>>(
  db: Database,
  form: ApprovalForm,
  content: Held,
  since: string,
): Promise<Held> {
  const renamed = await optionsRenamedSince(db, form, since)
  const rename = (values: Values) => withCurrentOptionNames(values, renamed)
  return { ...content, main: rename(content.main), items: content.items.map(rename) }
}

/** Approvers and recipients of copies, if the form prescribes them: the applicant can't choose others then. */
export async function fixedPeople(
  db: Database,
  applicant: Member,
  form: ApprovalForm,
  main: Values,
): Promise<Partial<ApprovalPlan>> {
  const { approvers, ccerIds } = await peopleByRules(db, applicant, form, main)
  return {
    ...(form.ifFixApprover === 'Y' && { approvers, isFixed: true }),
    ...(form.ifFixCcer === 'Y' && { copyTo: ccerIds }),
  }
}

/**
 * The approval steps of an application and the recipients of copies. For a draft or returned application, `next`
 * previews those that it would get if it were handed in now. A draft shows only this preview, because the form may
 * prescribe other people than when the draft was saved.
 */
export async function stepsAndCopiesOf(
  db: Database,
  team: Team,
  form: ApprovalForm,
  application: Application,
  applyStatus: ApplyStatus,
) {
  const { applyId } = application
  const saved: Progress = {
    approveList: await stepsOf(db, applyId, notTaken),
    ccerList: await copyRecipientsOf(db, applyId),
  }
  const next = isWithApplicant(applyStatus) ? await nextProgress(db, team, form, application, saved) : undefined
  return { ...((applyStatus === '草稿' && next) || saved), next }
}
/** Shown as the result of a step on which nobody has decided yet. */
const notTaken = '审批中'

interface Progress {
  approveList: Awaited<ReturnType<typeof stepsOf>>
  ccerList: Awaited<ReturnType<typeof copyRecipientsOf>>
}

async function nextProgress(
  db: Database,
  team: Team,
  form: ApprovalForm,
  application: Application,
  saved: Progress,
): Promise<Progress> {
  const { main } = await withTodaysNames(db, form, application, namedBy(application))
  const { approvers, copyTo } = await fixedPeople(db, await applicantOf(db, application), form, main)
  const personOf = await personFinder(db, team, [...(approvers ?? []).map(({ userId }) => userId), ...(copyTo ?? [])])
  return {
    approveList:
      approvers?.map(({ userId, stepName = '' }) => previewedStep(personOf(userId), stepName, notTaken)) ??
      // Approvers who forwarded their step aren't asked again.
      saved.approveList.filter(({ approveResult }) => approveResult !== '转交'),
    ccerList: copyTo ? [...new Set(copyTo)].map(personOf) : saved.ccerList,
  }
}

/** Whether the applicant can still change the application and hand it in. */
export const isWithApplicant = (applyStatus: ApplyStatus) => applyStatus === '草稿' || applyStatus === '已退回'

/**
 * After an approver has changed values, returns the approvers and the recipients of copies whom the form's rules now
 * choose. A list that stays the same is left out. Decided steps and the open one keep their approvers.
 */
export async function findChangedPeopleLists(
  db: Database,
  application: Application,
  form: ApprovalForm,
  newValues: Values,
) {
  const { applyId, main } = application
  const renamed = await optionsRenamedSince(db, form, namedBy(application))
  const applicant = await applicantOf(db, application)
  const [before, after] = [
    await peopleByRules(db, applicant, form, withCurrentOptionNames(main, renamed)),
    await peopleByRules(db, applicant, form, withCurrentOptionNames(newValues, renamed)),
  ]
  return {
    ...(!isDeepStrictEqual(before.approvers, after.approvers) && {
      approvers: await behindOpenStep(db, applyId, after.approvers),
    }),
    ...(!isDeepStrictEqual(before.ccerIds, after.ccerIds) && { copyTo: after.ccerIds }),
  }
}

async function applicantOf(db: Database, { applyId, teamId }: Application) {
  const [found] = await db
    .select({ applicant: teamMember })
    .from(flow)
    .innerJoin(teamMember, and(eq(teamMember.teamId, teamId), eq(teamMember.userId, flow.applicantId)))
    .where(eq(flow.docId, applyId))
  return found!.applicant
}

/**
 * Returns the approvers after values were changed. Decided steps and the open one keep theirs. Then follow the people
 * whom the form's rules now choose (`asked`), except those who already have one of these steps.
 */
async function behindOpenStep(db: Database, applyId: string, asked: readonly StepApprover[]) {
  const steps = await stepsOf(db, applyId, '')
  const taken = steps.filter(({ approveResult }) => approveResult)
  const kept = steps.slice(0, taken.length + 1).map(({ approverId: userId, stepName }) => ({ userId, stepName }))
  const asks = kept.map(({ userId }) => userId)
  const added = asked.filter(({ userId }) => {
    const index = asks.indexOf(userId)
    if (index >= 0) asks.splice(index, 1)
    return index < 0
  })
  return [...kept, ...added]
}

/** All approvers and recipients of copies, as they would be after an approver has changed these values. */
export async function peopleAfterChange(db: Database, application: Application, form: ApprovalForm, newValues: Values) {
  const { applyId } = application
  const { approvers, copyTo } = await findChangedPeopleLists(db, application, form, newValues)
  const steps = await stepsOf(db, applyId, '')
  return {
    approvers: approvers ?? steps.map(({ approverId: userId, stepName }) => ({ userId, stepName })),
    ccerIds: copyTo ?? (await copyRecipientsOf(db, applyId)).map(({ userId }) => userId),
  }
}

type Values = Readonly<Record<string, string>>
type Application = typeof apprApply.$inferSelect

type Content = Pick<Application, 'subject' | 'main' | 'items'>
interface Checks {
  isDraft?: boolean
  isOwn?: boolean
  /**
   * False if the page doesn't say which version of the form was filled in. Then, values for fields that the form no
   * longer has are refused: nobody would ever see them.
   */
  isFormVersionKnown?: boolean
  /** Set when the applicant hands the application in: the form then chooses the approvers. */
  submission?: Submission
}
interface Submission {
  form: ApprovalForm
  /** Tells the applicant how to fill in a field that was added to the form later. */
  way: string
}

/**
 * Refuses values that don't fit their field, and missing ones unless this is a draft. Options that the form no longer
 * offers are refused only when the applicant hands the application in.
 */
async function checkContent(
  db: Database,
  team: Team,
  { subject, main, items, ...versions }: FormVersionIds & Content,
  { isDraft, isOwn, isFormVersionKnown = true, submission }: Checks,
) {
  const { mainList, itemList } = await fieldsOfApplication(db, { ...versions, main, items })
  const ruledMistakes = submission && findRuledMistakes(submission, mainList, main)
  const parts = [{ list: mainList, values: main }, ...items.map((values) => ({ list: itemList, values }))]
  const hasOnlyKnown = ({ list, values }: (typeof parts)[number]) =>
    Object.keys(values).every((fieldId) => list.some((field) => field.fieldId === fieldId))
  if (!isFormVersionKnown && !parts.every(hasOnlyKnown)) refuse('该流程的内容项刚刚修改过，请重新打开后填写')

  const [mainMistakes, ...rowMistakes] = parts.map(({ list, values }) =>
    mistakesIn(list, (field) => {
      const value = values[field.fieldId] ?? ''
      const mayStay = hasOptions(field) && (isDraft || !isOwn)
      return problemWith(field, value, { isDraft, before: mayStay ? value : '' })
    }),
  )
  refuseMistakes({ ...(!subject && !isDraft && { subject: '请输入主题' }), ...mainMistakes, ...ruledMistakes })
  for (const [row, mistakes] of rowMistakes.entries()) {
    const [problem] = Object.values(mistakes)
    if (problem) refuse(`明细表第${row + 1}行：${problem}`)
  }
  const files = parts.flatMap(({ list, values }) =>
    list.filter(({ fieldType }) => fieldType === '文件框').map(({ fieldId }) => values[fieldId] ?? ''),
  )
  await requireFiles(db, team.teamId, files.filter(Boolean))
}

export const applicationFilter = {
  /** Part of an application's subject, or of its form's name. */
  keyword: fields.text('关键字'),
  applyerId: fields.optionalId,
  formId: fields.optionalId,
  applyStatus: v.optional(v.picklist(['', ...applyStatuses], '状态不正确'), ''),
  startDate: fields.optionalDate('开始日期'),
  endDate: fields.optionalDate('结束日期'),
  ...fields.paging,
}
type Filter = v.InferOutput<v.ObjectSchema<typeof applicationFilter, undefined>>

/**
 * A page of the team's applications, the latest first, and the number of all. `of` selects those of one applicant,
 * approver or recipient of copies.
 */
export async function listApplications(
  db: Database,
  { teamId }: Team,
  { keyword, applyerId, formId, applyStatus, startDate, endDate, page, rows }: Filter,
  of?: Part,
) {
  const flow = flowSubquery(db)
  const filters = and(
    contains(keyword, apprApply.subject, apprForm.formName),
    applyerId ? eq(flow.applicantId, applyerId) : undefined,
    formId ? eq(apprApply.formId, formId) : undefined,
    applyStatus ? eq(flow.applyStatus, applyStatus) : undefined,
    startDate ? sql`${flow.appliedAt} >= ${startDate}::date` : undefined,
    endDate ? sql`${flow.appliedAt} < ${endDate}::date + 1` : undefined,
  )
  const matches = and(eq(flow.teamId, teamId), of && isFlowParticipant[of.part](flow.docId, of.userId), filters)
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
    // Every application has a form and a row in `apprApply`. But with left joins instead of inner joins, the database
    // can skip these tables when it only counts.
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
  part: keyof typeof isFlowParticipant
  userId: string
}

/**
 * Counts the applications of a list without filters, faster than by reading each of them. Returns undefined for the
 * applications that wait for one person's decision: they are few enough for the caller to count as usual.
 */
async function countAll(db: Database, teamId: string, of?: Part) {
  const isOwner = of && eq(documentTotal.ownerId, of.userId)
  if (!of || of.part === 'applicant') return (await totalOfDocuments(db, { teamId }, 'flow', isOwner)).qty
  if (of.part === 'copied') return (await totalOfDocuments(db, { teamId }, 'flow_copy', isOwner)).qty
  if (of.part === 'nextApprover') return undefined
  const [counted] = await db
    .select({ qty: countDistinct(flowStep.docId) })
    .from(flowStep)
    .where(and(eq(flowStep.teamId, teamId), hasReached(of.userId)))
  return counted!.qty
}
