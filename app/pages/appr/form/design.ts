import type { FlowPerson } from '@/app/components/flow/PeopleChips.vue'
import { request } from '@/app/utils/request'
import type { ApprovalField, ApprovalRule } from '@/rules/appr'

/**
 * Names of the fields that every application has. The design of a form shows them above the form's own fields; they
 * can't be changed.
 */
export const systemFieldNames = ['主题', '申请人', '申请时间']

/** A rule: who decides on an application that meets its condition, and who gets a copy. */
export interface Rule extends Omit<ApprovalRule, 'approvers' | 'ccerIds'> {
  applyerList: FlowPerson[]
  approverList: FlowPerson[]
  ccerList: FlowPerson[]
}

export const blankDesign = () => ({
  groupName: '',
  formName: '',
  remark: '',
  mainList: [] as ApprovalField[],
  itemList: [] as ApprovalField[],
  approverList: [] as FlowPerson[],
  ccerList: [] as FlowPerson[],
  ruleList: [] as Rule[],
  ifFixApprover: '' as 'Y' | 'N' | '',
  ifFixCcer: '' as 'Y' | 'N' | '',
  ifNeedSign: '' as 'Y' | 'N' | '',
})

export const loadDesign = (formId: string) => request('/appr/form/getInfo', { formId, ifForm: 'Y' })

/** Approvers and recipients of copies as endpoints take them: joined by commas. */
const idsOf = ({ approverList, ccerList }: { approverList: FlowPerson[]; ccerList: FlowPerson[] }) => ({
  approverIds: approverList.map(({ userId }) => userId).join(),
  stepNames: approverList.map(({ stepName }) => stepName).join(),
  ccerIds: ccerList.map(({ userId }) => userId).join(),
})

export function toBody({ approverList, ccerList, ruleList, ...form }: ReturnType<typeof blankDesign>) {
  return {
    ...form,
    ...idsOf({ approverList, ccerList }),
    ruleList: ruleList.map((rule) => ({ ...rule, ...idsOf(rule) })),
  }
}

type ConditionField = Pick<ApprovalField, 'fieldId' | 'fieldName'> & Partial<ApprovalField>
const applicant: ConditionField = { fieldId: 'applyerId', fieldName: '申请人' }

/** Fields that a rule's condition can refer to. */
export const conditionFields = (fields: readonly ApprovalField[]): ConditionField[] => [
  applicant,
  ...fields.filter(({ fieldType }) => fieldType === 'digit' || fieldType === 'select'),
]

export const operatorsFor = ({ fieldType }: ConditionField): Rule['op'][] =>
  fieldType === 'digit' ? ['等于', '大于', '小于', '介于'] : ['包含']

export const namesOf = (people: readonly FlowPerson[]) => people.map(({ userName }) => userName).join() || '无'

/** "金额：大于1000" */
export function conditionText(
  { fieldId, op, val, minVal, maxVal, applyerList }: Rule,
  fields: readonly ApprovalField[],
) {
  const name = conditionFields(fields).find((field) => field.fieldId === fieldId)?.fieldName ?? ''
  if (fieldId === applicant.fieldId) return `${name}：${op}${namesOf(applyerList)}`
  return `${name}：${op}${op === '介于' ? `${minVal}-${maxVal}` : val}`
}

/** "金额：大于1000，审批人：李清明，抄送人：无" */
export const ruleText = (rule: Rule, fields: readonly ApprovalField[]) =>
  `${conditionText(rule, fields)}，审批人：${namesOf(rule.approverList)}，抄送人：${namesOf(rule.ccerList)}`
