import type { DefinedField } from '@/rules/definedFields'

/** A field of a form in words, for whoever chooses between two designs of it. */
export function fieldText({ fieldName, fieldData, ifRequire, ifPrivate }: DefinedField) {
  const told = [ifRequire === 'Y' && '必填', ifPrivate === 'Y' && '隐藏', fieldData].filter(Boolean)
  return fieldName + (told.length ? `（${told.join('，')}）` : '')
}
