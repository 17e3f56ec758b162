/*
 * Handles applications from the applicant's side: listing, reading and printing them, and taking
 * them from a draft to being handed in, recalled or deleted. An application consists of its
 * content in `apprApply` and a flow with the same id as `docId`, so reading combines the two and
 * deleting clears both. Creating, updating and submitting follow one path: settle the content,
 * derive the prescribed people from the resulting values, save the flow, then notify. The later
 * steps depend on the earlier ones, so their order matters.
 */
import { and, eq } from 'drizzle-orm'
import { command, deleted, overwrite, query, saved, view } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, supervisor } from '../../calls/guards'
import { refuse, refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { noteResponse, printFields } from '../../printing/note'
import { notifyOfApplication } from '../../domain/appr/notices'
import { printedApplication } from '../../domain/appr/printed'
import {
  applicationContent,
  applicationFilter,
  contentForCurrentForm,
  fixedPeople,
  isWithApplicant,
  listApplications,
  stepsAndCopiesOf,
  updateOptionNames,
  saveApplicantContent,
} from '../../domain/appr/applications'
import { fieldsOfApplication, findForm, withStepNames } from '../../domain/appr/approvals'
import { commentsOn, commentPaging } from '../../domain/comments'
import { replaceFiles, withFiles } from '../../domain/files'
import { saveOrSubmitFlow, recallFlow, removeFlow } from '../../domain/flow/steps'
import { flowSubquery, flowGuards } from '../../domain/flow/reading'
import { apprApply, apprFormVersion } from '../../tables/appr'

export const getMyApplyList = query(anyMember, applicationFilter, ({ db, team, member }, filter) =>
  listApplications(db, team, filter, { part: 'applicant', userId: member.userId }),
)
export const getCopytoMeList = query(anyMember, applicationFilter, ({ db, team, member }, filter) =>
  listApplications(db, team, filter, { part: 'copied', userId: member.userId }),
)
/**
 * Passes no part, unlike the two lists above, so the request isn't narrowed to the caller's own
 * applications.
 */
export const getList = query(supervisor, applicationFilter, ({ db, team }, filter) =>
  listApplications(db, team, filter),
)

/**
 * The applyId serves twice: recordGuard uses it to look up the row that handlers receive as
 * `record`, and flowGuards takes it as the id of the flow.
 */
const { reader, applicant, remover } = flowGuards(recordGuard(apprApply, 'applyId'), ({ applyId }) => applyId)

export const getInfo = query(reader, commentPaging, async ({ db, record, team }, { beforeReplyId }) => {
  const { applyId, teamId, formId, subject } = record
  const flow = flowSubquery(db)
  const [found] = await db.select().from(flow).where(eq(flow.docId, applyId))
  const form = await findForm(db, record)
  const [withAttachments] = await withFiles(db, [{ applyId }], 'applyId')
  // The guard found the application, but its flow comes from a separate query and can be missing.
  // This must come before `found.applyStatus` is read.
  if (!found) refuseGone()
  const { formName, remark, ifFixApprover, ifFixCcer, ifNeedSign, ruleList } = form
  // While the applicant can edit an application, show its options by their current names and, if necessary, add the
  // form's new fields. Later, show it as it was handed in.
  const content = isWithApplicant(found.applyStatus) ? await contentForCurrentForm(db, form, record) : record
  // From here on, values and version come from `content`, which can differ from the stored
  // `record` while the applicant may edit.
  const { versionId, main, items } = content
  return {
    applyId,
    teamId,
    formId,
    versionId,
    subject,
    ruleList,
    optionVersionId: content.optionVersionId ?? versionId,
    form: { formName, remark, ifFixApprover, ifFixCcer, ifNeedSign, ...(await fieldsOfApplication(db, content)) },
    applyerId: found.applicantId,
    applyerName: found.applicantName,
    applyDatetime: found.appliedAt,
    applyStatus: found.applyStatus,
    /** The page sends this id with a decision, so that a second tap can't decide the next step. */
    stepId: found.stepId,
    currentApproverId: found.approverId,
    currentApproverName: found.approverName,
    mainList: Object.entries(main).map(([fieldId, value]) => ({ fieldId, value })),
    itemList: items,
    fileList: withAttachments!.fileList,
    ...(await stepsAndCopiesOf(db, team, form, record, found.applyStatus)),
    replyList: await commentsOn(db, [applyId], beforeReplyId),
  }
})

export const printNote = view(reader, printFields, async ({ db, team, record }, asked) =>
  noteResponse(await printedApplication(db, team, record), asked),
)

export const create = command(
  anyMember,
  {
    ...applicationContent,
    formId: fields.id,
    /** Version of the form that the page shows: the form may have been changed since. */
    versionId: fields.optionalId,
  },
  async ({ db, ...membership }, { formId, versionId: seenVersionId, ...body }) => {
    const { team, member } = membership
    const form = await findForm(db, { teamId: team.teamId, formId })
    // Checked before the insert, so that no row is begun for a form that is out of use.
    if (form.ifValue === 'N') refuse('该审批流程已停用')
    // Stores the version that the person filled in, even if the form has a newer one by now.
    const versionId = await findVersion(db, formId, seenVersionId ?? form.versionId)
    // Begins with an empty row because the calls below need its applyId. saveApplicantContent then
    // fills it in.
    const [begun] = await db
      .insert(apprApply)
      .values({ teamId: team.teamId, formId, versionId, subject: '', main: {}, items: [] })
      .returning()
    const isDraft = body.ifDraft === 'Y'
    // Unless the request says otherwise, option names are those of the version on the page.
    const sent = { ...body, optionVersionId: body.optionVersionId ?? versionId }
    const { main } = await saveApplicantContent(db, team, begun!, form, sent, !!seenVersionId)
    // `fixedPeople` is spread last, so people whom the form prescribes replace those in the
    // request. It needs the saved values, because a rule may add an approver for 6000 but not for
    // 800.
    const plan = { ...chosenPeople(body), ...(await fixedPeople(db, member, form, main)) }
    await saveOrSubmitFlow(db, membership, begun!.applyId, plan, isDraft)
    await notifyOfApplication(db, membership, begun!.applyId)
    return saved({ applyId: begun!.applyId, ifDraft: body.ifDraft }, isDraft ? '保存成功' : '提交成功')
  },
)

/**
 * Returns the id only if that version belongs to this form, so a request can't combine a form with
 * the fields of another one.
 */
async function findVersion(db: Database, formId: string, versionId: string) {
  const isOfForm = and(eq(apprFormVersion.versionId, versionId), eq(apprFormVersion.formId, formId))
  const [version] = await db.select().from(apprFormVersion).where(isOfForm)
  return version?.versionId ?? refuse('该流程的内容项刚刚修改过，请重新打开后填写')
}

const chosenPeople = ({
  approverIds,
  stepNames,
  ccerIds,
}: Record<'approverIds' | 'ccerIds', string[]> & { stepNames: string }) => ({
  approvers: withStepNames(approverIds, stepNames),
  copyTo: ccerIds,
})

/** Saves or hands in a draft or a returned application. */
export const update = overwrite(applicant, applicationContent, async ({ db, record, ...membership }, body) => {
  const isDraft = body.ifDraft === 'Y'
  const form = await findForm(db, record)
  const { main } = await saveApplicantContent(db, membership.team, record, form, body)
  // Computed after saving, from the new values, and spread last below, as in `create`.
  const fixed = await fixedPeople(db, membership.member, form, main)
  await saveOrSubmitFlow(db, membership, record.applyId, { ...chosenPeople(body), ...fixed }, isDraft)
  await notifyOfApplication(db, membership, record.applyId)
  return saved(null, isDraft ? '保存成功' : '提交成功')
})

/**
 * Hands in what is stored, without a body. Rules are applied to the values under their current
 * option names. Only prescribed people are passed on, so a form that prescribes nobody keeps the
 * approvers saved with the draft.
 */
export const submit = command(applicant, {}, async ({ db, record, ...membership }) => {
  const form = await findForm(db, record)
  const { main } = await updateOptionNames(db, membership.team, record, form)
  const fixed = await fixedPeople(db, membership.member, form, main)
  await saveOrSubmitFlow(db, membership, record.applyId, fixed)
  await notifyOfApplication(db, membership, record.applyId)
  return saved(null, '提交成功')
})

export const recall = command(applicant, {}, async ({ db, record, ...membership }) => {
  await recallFlow(db, membership, record.applyId)
  return saved(null, '已撤回')
})

/**
 * `delete` is a reserved word and can't name a constant, so the export below supplies that name.
 * The application's row goes last, after the flow and files that refer to its id.
 */
const remove = command(remover, {}, async ({ db, record, ...membership }) => {
  const { applyId, teamId } = record
  await removeFlow(db, membership, applyId)
  await replaceFiles(db, teamId, applyId, [])
  await db.delete(apprApply).where(eq(apprApply.applyId, applyId))
  return deleted()
})
export { remove as delete }
