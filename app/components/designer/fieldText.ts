import type { DefinedField } from '@/rules/definedFields'

/** Describes a field of a form in words. If two people have changed it, the second chooses between two such texts. */
export function describeField({ fieldName, fieldData, ifRequire, ifPrivate }: DefinedField) {
  const details = [ifRequire === 'Y' && '必填', ifPrivate === 'Y' && '隐藏', fieldData].filter(Boolean)
  return fieldName + (details.length ? `（${details.join('，')}）` : '')
}
