import type { DefinedField } from '@/rules/definedFields'

/** Describes a field of a form in words, for people who choose between two versions of it. */
export function describeField({ fieldName, fieldData, ifRequire, ifPrivate }: DefinedField) {
  const details = [ifRequire === 'Y' && '必填', ifPrivate === 'Y' && '隐藏', fieldData].filter(Boolean)
  return fieldName + (details.length ? `（${details.join('，')}）` : '')
}
