/*
 * Serves the calls that list, read, create, change, delete and switch on or off a team's approval
 * forms. Reading a form also works out its approvers, either from the design or from the values an
 * applicant has filled in, and turns the stored ids into people for the page. Creating and
 * changing share one input schema and then one check, which returns the design in the shape that
 * is stored. A change carries renamed options into the rules before that check, and adds a version
 * only when the fields themselves differ. Deleting just marks the row, so the calls that must not
 * touch a deleted form test for the mark themselves.
 */
import { and, asc, eq, isNull, sql } from 'drizzle-orm'
import { isDeepStrictEqual } from 'node:util'
import * as v from 'valibot'
import {
  approvalFieldTypes,
  ruleOperators,
  type ApprovalField,
  type ApprovalFieldType,
  type ApprovalRule,
  type StepApprover,
} from '../../../rules/appr'
import { parseDecimal } from '../../../rules/decimals'
import { optionsOf, withCurrentOptionNames } from '../../../rules/definedFields'
import { command, deleted, overwrite, query, Question, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, supervisor, type Membership, type Team } from '../../calls/guards'
import { refuse, refuseGone, refuseAccess } from '../../calls/refusal'
import type { Database } from '../../database'
import { applicationContent, valuesByField, peopleAfterChange } from '../../domain/appr/applications'
import {
  addForm,
  findForm,
  formGroupListName,
  saveVersion,
  personFinder,
  peopleByRules,
  optionsRenamedSince,
  withStepNames,
  type ApprovalForm,
} from '../../domain/appr/approvals'
import { findRenamedOptions, renameInRule } from '../../domain/appr/newNames'
import { fieldDefinitionsSchema, fieldValuesSchema, withId } from '../../domain/definedFields'
import { approvesAlone, requirePastOrPresentMembers } from '../../domain/flow/steps'
import { mayReadFlow } from '../../domain/flow/reading'
import { nameAnswers } from '../../domain/replacedNames'
import { apprApply, apprFavorForm, apprForm } from '../../tables/appr'
import { dictionaryEntry } from '../../tables/dictionary'

/** Forms sorted by group, in the order of the groups. */
export const getList = query(
  anyMember,
  { ifValue: fields.yesNoOrBoth, ...fields.paging },
  async ({ db, team: { teamId }, member }, { ifValue, page, rows }) => {
    // An empty `ifValue` asks for both states, so it adds no condition. The list and the total use
    // the same condition, which keeps the page count in step with the filter.
    const wanted = and(
      eq(apprForm.teamId, teamId),
      isNull(apprForm.deletedAt),
      ifValue ? eq(apprForm.ifValue, ifValue) : undefined,
    )
    // Correlated with the outer row, so the answer is for this member and that form, and
    // favourites cannot multiply rows as a join could.
    const isFavor = sql`exists (select from ${apprFavorForm}
      where ${apprFavorForm.formId} = ${apprForm.formId} and ${eq(apprFavorForm.userId, member.userId)})`
    // The left join only supplies the sort key: a form whose group has no dictionary entry is
    // still listed, after the others, because Postgres sorts nulls last. `formId` ends the sort so
    // that the order is fixed between calls; otherwise a form could appear on two pages or on
    // none. Page 3 with 20 rows skips 40.
    const list = await db
      .select({
        formId: apprForm.formId,
        formName: apprForm.formName,
        groupName: apprForm.groupName,
        ifValue: apprForm.ifValue,
        ifFavor: sql<'Y' | 'N'>`case when ${isFavor} then 'Y' else 'N' end`,
      })
      .from(apprForm)
      .leftJoin(
        dictionaryEntry,
        and(
          eq(dictionaryEntry.teamId, teamId),
          eq(dictionaryEntry.list, formGroupListName),
          eq(dictionaryEntry.name, apprForm.groupName),
        ),
      )
      .where(wanted)
      .orderBy(asc(dictionaryEntry.entryId), asc(apprForm.groupName), asc(apprForm.formId))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list, total: await db.$count(apprForm, wanted) }
  },
)

/**
 * The form, even if it was deleted: applications still need it. With `ifForm` "Y", the approvers are those of the
 * form's design; with "N", those that its rules choose for the values filled in so far.
 */
export const getInfo = query(
  recordGuard(apprForm, 'formId'),
  {
    ifForm: v.optional(fields.yesNo, 'N'),
    mainList: fieldValuesSchema,
    /** The application that an approver is correcting, if any. */
    applyId: fields.optionalId,
    optionVersionId: applicationContent.optionVersionId,
  },
  async ({ db, record, team, member }, { ifForm, mainList, applyId, optionVersionId = record.versionId }) => {
    const form = await findForm(db, record)
    const values = valuesByField(mainList)
    const application = applyId ? await findApplication(db, { team, member }, form, applyId) : undefined
    // Without `optionVersionId` the comparison starts from the form's current version. A page
    // opened on an earlier version sends that one, and its values may still carry the old option
    // names.
    const renamedOptions = await optionsRenamedSince(db, form, optionVersionId)
    // There are three sources. For "Y" the form itself has `approvers` and `ccerIds`. When an
    // application is being corrected, its own people are the starting point. Otherwise the rules
    // are applied to the values, translated first to the current option names, since the stored
    // rules use those.
    const { approvers, ccerIds } =
      ifForm === 'Y'
        ? form
        : await (application
            ? peopleAfterChange(db, application, form, values)
            : proposedPeople(db, { team, member }, form, withCurrentOptionNames(values, renamedOptions)))
    // Everyone the answer mentions has to be gathered here, rule applicants included, because
    // `personOf` is then called synchronously for each id below.
    const personOf = await personFinder(db, team, [
      ...approvers.map(({ userId }) => userId),
      ...ccerIds,
      ...form.ruleList.flatMap((rule) => [...idsIn(rule), ...applicantsOf(rule)]),
    ])
    const withNames = (approvers: readonly StepApprover[]) =>
      approvers.map(({ userId, stepName }) => ({ ...personOf(userId), stepName }))
    // `applyerId` is a rule's reference to the applicant and not a field of the form, so it gets a
    // fixed label. A rule whose field isn't in the main list gets an empty name.
    const nameOf = (fieldId: string) =>
      fieldId === 'applyerId' ? '申请人' : (form.mainList.find((field) => field.fieldId === fieldId)?.fieldName ?? '')
    const { teamId, formId, formName, groupName, remark, versionId, ifValue } = form
    const { ifFixApprover, ifFixCcer, ifNeedSign } = form
    return {
      teamId,
      formId,
      formName,
      groupName,
      remark,
      versionId,
      ifValue,
      ifFixApprover,
      ifFixCcer,
      ifNeedSign,
      mainList: form.mainList.map(withTypeName),
      itemList: form.itemList.map(withTypeName),
      /** Options that have been renamed since the version of the form that the page shows. */
      renamedOptions,
      approverList: withNames(approvers),
      stepNames: approvers.map(({ stepName }) => stepName).join(),
      ccerList: ccerIds.map(personOf),
      ruleList: form.ruleList.map(({ approvers, ccerIds, ...rule }) => ({
        ...rule,
        fieldName: nameOf(rule.fieldId),
        applyerList: applicantsOf(rule).map(personOf),
        approverList: withNames(approvers),
        approverIds: approvers.map(({ userId }) => userId).join(),
        stepNameList: approvers.map(({ stepName }) => ({ stepName })),
        stepNames: approvers.map(({ stepName }) => stepName).join(),
        ccerList: ccerIds.map(personOf),
        ccerIds: ccerIds.join(),
      })),
    }
  },
)

/**
 * Approvers and recipients of copies that a new application begins with. If the form suggests only the applicant as
 * approver, the administrator takes their place: the application would be refused otherwise.
 */
async function proposedPeople(
  db: Database,
  membership: Membership,
  form: ApprovalForm,
  values: Record<string, string>,
) {
  const { team, member } = membership
  const people = await peopleByRules(db, member, form, values)
  // `approvesAlone` judges steps by `approverId`, so the ids are put in that shape first.
  const steps = people.approvers.map(({ userId }) => ({ approverId: userId }))
  if (form.ifFixApprover === 'Y' || !approvesAlone(membership, steps)) return people
  // Only the first step is kept. It retains its step name and gets the administrator's id.
  return { ...people, approvers: people.approvers.slice(0, 1).map((step) => ({ ...step, userId: team.adminId })) }
}

async function findApplication(db: Database, membership: Membership, { formId }: ApprovalForm, applyId: string) {
  // Matching the form as well as the application keeps an `applyId` of another form from being
  // combined with this form's fields and rules.
  const isOfForm = and(eq(apprApply.applyId, applyId), eq(apprApply.formId, formId))
  const [application] = await db.select().from(apprApply).where(isOfForm)
  if (!application) refuseGone()
  return (await mayReadFlow(db, membership, applyId)) ? application : refuseAccess()
}

const withTypeName = (field: ApprovalField) => ({ ...field, fieldTypeName: approvalFieldTypes[field.fieldType] })
const idsIn = ({ approvers, ccerIds }: Pick<ApprovalRule, 'approvers' | 'ccerIds'>) => [
  ...approvers.map(({ userId }) => userId),
  ...ccerIds,
]
/**
 * `val` holds member ids only when the condition is on the applicant, such as "12,15". For other
 * fields it is a number or option names, which must not be looked up as people.
 */
const applicantsOf = ({ fieldId, val }: Pick<ApprovalRule, 'fieldId' | 'val'>) =>
  fieldId === 'applyerId' ? val.split(',') : []

/** Member ids joined by commas. "supervisor" stands for the applicant's supervisor, and is stored as "0". */
const people = v.optional(
  v.pipe(
    fields.textOrNumber('所选人员不正确'),
    v.regex(/^((\d{1,18}|supervisor)(,|$))*$/, '所选人员不正确'),
    v.transform((sent) => sent.replaceAll('supervisor', '0').split(',').filter(Boolean)),
  ),
  '',
)
const stepNames = fields.text('步骤名称', 5000)

/**
 * The accepted types are the keys of `approvalFieldTypes`, so a type added there is accepted here
 * too.
 */
const fieldList = fieldDefinitionsSchema(Object.keys(approvalFieldTypes) as ApprovalFieldType[])

/** Pages send "" for a switch that nobody has touched: it is off. */
const formSwitch = v.pipe(
  fields.yesNoOrBoth,
  v.transform((value) => value || ('N' as const)),
)

/**
 * Shared by `create` and `update`. After parsing, `approverIds` and `ccerIds` are arrays of ids:
 * "12,supervisor," becomes ["12", "0"], and a missing value becomes an empty array.
 */
const design = {
  formName: fields.requiredText('流程名称', 50),
  groupName: fields.requiredText('流程分类', 50),
  remark: fields.text('流程说明', 5000),
  ifFixApprover: formSwitch,
  ifFixCcer: formSwitch,
  ifNeedSign: formSwitch,
  mainList: v.optional(fieldList, []),
  itemList: v.optional(fieldList, []),
  approverIds: people,
  stepNames,
  ccerIds: people,
  ruleList: v.optional(
    v.pipe(
      v.array(
        v.object({
          fieldId: fields.requiredText('条件项'),
          op: v.picklist(ruleOperators, '请选择判定'),
          val: fields.text('条件值', 5000),
          minVal: fields.text('最小值', 40),
          maxVal: fields.text('最大值', 40),
          approverIds: people,
          stepNames,
          ccerIds: people,
        }),
        '条件审批不正确',
      ),
      v.maxLength(100, '条件审批不能超过100个'),
    ),
    [],
  ),
}
type Design = v.InferOutput<v.ObjectSchema<typeof design, undefined>>

export const create = command(
  supervisor,
  // Pages that copy a form send the original's id, which isn't needed.
  { formId: fields.optionalId, ...design },
  async ({ db, team }, { formId: _, ...body }) => {
    // The team comes from the caller's membership, never from the body.
    const formId = await addForm(db, { teamId: team.teamId, ...(await check(db, team, body)) })
    return saved({ formId })
  },
)

export const update = overwrite(
  recordGuard(apprForm, 'formId', supervisor),
  { ...design, nameAnswers },
  async ({ db, team, record }, { nameAnswers, ...body }) => {
    const { teamId, formId, deletedAt } = record
    // The guard lets deleted forms through, as `getInfo` needs, so they have to be refused here.
    if (deletedAt) refuseGone()
    const before = await findForm(db, record)
    const renamedOptions = await findRenamedOptions(db, before, body, nameAnswers)
    // A question goes back to the page before anything is written; the answers arrive in
    // `nameAnswers` with a later call.
    if (renamedOptions instanceof Question) return renamedOptions
    // Must come before `check`, which refuses a rule naming an option that the field no longer
    // has. If "A" was renamed to "B", a rule still sent with "A" would be turned down.
    const ruleList = body.ruleList.map((rule) => renameInRule(rule, renamedOptions))
    const { mainList, itemList, ...values } = await check(db, team, { ...body, ruleList })
    await db.update(apprForm).set(values).where(eq(apprForm.formId, formId))
    // The comparison is deep and includes the order of fields, so moving a field makes a new
    // version, while changing only approvers, rules or the remark does not. `before` was read
    // ahead of the update for this.
    const isSame = isDeepStrictEqual([before.mainList, before.itemList], [mainList, itemList])
    if (!isSame) await saveVersion(db, { teamId, formId, mainList, itemList, renamedOptions })
    return saved()
  },
)

/** Returns the design as it is stored. Refuses a form with which nobody could apply. */
async function check(db: Database, team: Team, body: Design) {
  const { formName, groupName, remark, ifFixApprover, ifFixCcer, ifNeedSign } = body
  await requireGroup(db, team, groupName)
  // Ids are settled first, because the duplicate test and the rules' field lookup both rely on
  // them. An id must be unique across both lists together.
  const [mainList, itemList] = [body.mainList.map(withId), body.itemList.map(withId)]
  const fieldIds = [...mainList, ...itemList].map(({ fieldId }) => fieldId)
  if (new Set(fieldIds).size < fieldIds.length) refuse('内容项重复，请删除后重新添加')
  const approvers = withStepNames(body.approverIds, body.stepNames)
  const ruleList = body.ruleList.map((rule, index) => {
    const { fieldId, op, val, minVal, maxVal, ccerIds } = rule
    // A condition can use only a main-list field whose type name contains "digit" or "select";
    // fields of `itemList` don't qualify.
    const field = mainList.find((field) => field.fieldId === fieldId && /digit|select/.test(field.fieldType))
    if (fieldId !== 'applyerId' && !field) refuse(`第${index + 1}个条件审批的条件项已不存在，请重新选择`)
    // A range needs just one bound: "100" with an empty maximum passes, while two empty bounds are
    // refused. Dropping empty strings also means that a bound found below is always truthy.
    const typed = (op === '介于' ? [minVal, maxVal] : [val]).filter(Boolean)
    if (!typed.length) refuse(`请设置第${index + 1}个条件审批的条件值`)
    const mistyped = op !== '包含' && typed.find((bound) => parseDecimal(bound) === undefined)
    if (mistyped) refuse(`第${index + 1}个条件审批的条件值“${mistyped}”不是数字，请按“1234.5”这样输入`)
    // Each comma-separated part of `val` must be a current option. With options "A" and "C", the
    // value "A,B" is refused over "B".
    const options = field?.fieldType === 'select' ? optionsOf(field) : undefined
    const former = options && val.split(',').find((option) => !options.includes(option))
    if (former) refuse(`“${field!.fieldName}”已没有选项“${former}”，请检查第${index + 1}个条件审批`)
    return { fieldId, op, val, minVal, maxVal, ccerIds, approvers: withStepNames(rule.approverIds, rule.stepNames) }
  })
  // The default approvers are tested as if they were one more rule, since an applicant who can't
  // change approvers has no way to fill an empty list.
  if (ifFixApprover === 'Y' && [{ approvers }, ...ruleList].some((one) => !one.approvers.length)) {
    refuse('申请人不可修改审批人时，默认审批和每个条件审批都要有审批人')
  }
  const { ccerIds } = body
  // One membership check covers the default people, those of every rule and the applicants that
  // rules name.
  const people = [{ approvers, ccerIds }, ...ruleList].flatMap(idsIn)
  await requirePastOrPresentMembers(db, team.teamId, [...people, ...ruleList.flatMap(applicantsOf)])
  return {
    formName,
    groupName,
    remark,
    ifFixApprover,
    ifFixCcer,
    ifNeedSign,
    mainList,
    itemList,
    approvers,
    ccerIds,
    ruleList,
  }
}

async function requireGroup(db: Database, { teamId }: Team, groupName: string) {
  const { teamId: ofTeam, list, name } = dictionaryEntry
  const isThere = and(eq(ofTeam, teamId), eq(list, formGroupListName), eq(name, groupName))
  if (!(await db.$count(dictionaryEntry, isThere))) refuse('流程分类不存在，请重新选择', 'groupName')
}

const remove = command(recordGuard(apprForm, 'formId', supervisor), {}, async ({ db, record }) => {
  // The row stays for the applications that refer to it, and is switched off in the same update.
  const values = { ifValue: 'N', deletedAt: sql`localtimestamp` } as const
  await db.update(apprForm).set(values).where(eq(apprForm.formId, record.formId))
  return deleted()
})
/**
 * `delete` is a reserved word and can't name a constant, but it can be an export name.
 */
export { remove as delete }

const switchTo = (ifValue: 'Y' | 'N', msg: string) =>
  command(recordGuard(apprForm, 'formId', supervisor), {}, async ({ db, record }) => {
    // Without this, a deleted form could be switched on again while still carrying its deletion
    // mark.
    if (record.deletedAt) refuseGone()
    await db.update(apprForm).set({ ifValue }).where(eq(apprForm.formId, record.formId))
    return saved(null, msg)
  })
export const setValue = switchTo('Y', '已启用')
export const setUnValue = switchTo('N', '已禁用')
