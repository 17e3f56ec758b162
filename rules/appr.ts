import { compare, parseDecimal } from './decimals'
import { optionsOf, type DefinedField } from './definedFields'

/** Field types of approval forms: the word that is stored, with the name that people read. */
export const approvalFieldTypes = {
  textbox: '单行框',
  多行框: '多行框',
  digit: '数字框',
  date: '日期框',
  select: '下拉框',
  文件框: '文件框',
} as const
export type ApprovalFieldType = keyof typeof approvalFieldTypes

export interface ApprovalField extends DefinedField {
  fieldType: ApprovalFieldType
  fieldData: string
  ifRequire: 'Y' | 'N'
}

export interface StepApprover {
  /** Id of the approver, or "0" for the applicant's supervisor. */
  userId: string
  stepName: string
}

export interface ApproversAndCcers {
  approvers: StepApprover[]
  ccerIds: string[]
}

export const ruleOperators = ['包含', '等于', '大于', '小于', '介于'] as const

/** Replaces the form's approvers for certain applicants, or for certain values of a field. */
export interface ApprovalRule extends ApproversAndCcers {
  /** Id of the field that the rule looks at; "applyerId" if it looks at the applicant. */
  fieldId: string
  op: (typeof ruleOperators)[number]
  /** Value to compare with. For 包含: options or ids of applicants, joined by commas. */
  val: string
  minVal: string
  maxVal: string
}

/** Returns the approvers and copy recipients of the first rule that applies, else those of the form. */
export function findApproversAndCcers(
  { ruleList, ...defaults }: ApproversAndCcers & { ruleList: readonly ApprovalRule[] },
  applicantId: string,
  values: Readonly<Record<string, string>>,
): ApproversAndCcers {
  const rule = ruleList.find((rule) => isMet(rule, rule.fieldId === 'applyerId' ? applicantId : values[rule.fieldId]))
  const { approvers, ccerIds } = rule ?? defaults
  return { approvers, ccerIds }
}

function isMet({ op, val, minVal, maxVal }: ApprovalRule, value = '') {
  if (op === '包含') return Boolean(value) && val.split(',').includes(value)
  const number = parseDecimal(value)
  if (number === undefined) return false
  const against = (bound: string) => {
    const parsed = parseDecimal(bound)
    return parsed === undefined ? undefined : compare(number, parsed)
  }
  switch (op) {
    case '等于':
      return against(val) === 0
    case '大于':
      return against(val) === 1
    case '小于':
      return against(val) === -1
    case '介于':
      return (against(minVal) ?? 0) >= 0 && (against(maxVal) ?? 0) <= 0
  }
}

export const hasSameId = (field: ApprovalField) => (other: ApprovalField) => other.fieldId === field.fieldId

/**
 * Updates an application's fields after its form has changed. Number and choice fields get the form's current type and
 * options, because the approval rules depend on them. New fields of the form are appended if `shouldAppend` returns
 * true for them.
 */
export function withFormChanges(
  original: readonly ApprovalField[],
  current: readonly ApprovalField[],
  shouldAppend: (field: ApprovalField) => boolean,
): ApprovalField[] {
  const renewed = original.map((field) => {
    const now = current.find(hasSameId(field))
    return now && /digit|select/.test(now.fieldType)
      ? { ...field, fieldType: now.fieldType, fieldData: now.fieldData }
      : field
  })
  return [...renewed, ...current.filter((field) => !original.some(hasSameId(field)) && shouldAppend(field))]
}

/**
 * Adds the id of each missing field to the values, with "". This is how an application takes over fields that were
 * added to its form later.
 */
export const withEmptyValues = (fields: readonly ApprovalField[], values: Readonly<Record<string, string>>) => ({
  ...Object.fromEntries(fields.map(({ fieldId }) => [fieldId, ''])),
  ...values,
})

/**
 * Initial values of a new application or of a row in its table: today for dates, the first option for choice fields, ""
 * for other required fields. The server learns of a row only by its values: without "", an untouched row would be lost
 * instead of being refused.
 */
export const startValues = (fields: readonly ApprovalField[], today: string) =>
  Object.fromEntries(
    fields.flatMap((field) => {
      if (field.fieldType === 'date') return [[field.fieldId, today]]
      if (field.fieldType === 'select') return [[field.fieldId, optionsOf(field)[0] ?? '']]
      return field.ifRequire === 'Y' ? [[field.fieldId, '']] : []
    }),
  )
