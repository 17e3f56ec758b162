import * as v from 'valibot'
import { isDate, isDateTime } from '../../rules/dates'
import { parseDecimal, tooLongMessage } from '../../rules/decimals'
import { hasOptions, fieldKind, optionsOf, findRenamings, type DefinedField } from '../../rules/definedFields'
import * as fields from '../calls/fields'
import { refuse } from '../calls/refusal'
import { randomSecretId } from '../randomIds'

/**
 * Schema for the definitions of a form's fields, as the page for designing the form sends them. `rest` adds what only
 * one product's fields have.
 */
export const fieldDefinitionsSchema = <const Type extends string, Rest extends v.ObjectEntries = {}>(
  types: readonly Type[],
  rest = {} as Rest,
) =>
  v.pipe(
    v.array(
      v.object({
        // A new field has an id already if other parts of the design refer to it.
        fieldId: v.optional(v.pipe(v.string(), v.regex(/^[\w-]{0,64}$/, '内容项不正确')), ''),
        fieldName: fields.requiredText('内容项名称', 50),
        fieldType: v.picklist(types, '内容项类型不正确'),
        ifRequire: v.optional(fields.yesNo, 'N'),
        fieldData: fields.text('选项', 5000),
        ...rest,
      }),
      '内容项不正确',
    ),
    v.maxLength(100, '内容项不能超过100个'),
  )

/** Gives a new field an id. Refuses a field that offers a choice but has no options. */
export function withId<Field extends DefinedField>(field: Field): Field {
  if (hasOptions(field) && !field.fieldData) refuse(`请设置“${field.fieldName}”的选项`)
  return { ...field, fieldId: field.fieldId || randomSecretId() }
}

export const fieldValueEntries = {
  fieldId: v.pipe(v.string(), v.maxLength(64)),
  value: fields.text('填写的内容', 20_000),
}

/** The values that a person has filled in, one per field. */
export const fieldValuesSchema = v.optional(
  v.pipe(v.array(v.object(fieldValueEntries), '填写的内容不正确'), v.maxLength(100, '填写的内容不正确')),
  [],
)

const longestRecord = 50_000

/** Refuses the call if the values of a record are together too long for lists and searches. */
export function refuseLongRecord(values: Readonly<Record<string, string>>) {
  if (Object.values(values).join('').length > longestRecord) refuse(`填写的内容总共不能超过${longestRecord}个字`)
}

/** Search terms for fields that a team has defined, at most one per field. */
export const fieldFiltersSchema = <Id extends v.GenericSchema<any, string>>(fieldId: Id) =>
  v.optional(
    v.pipe(
      v.array(v.object({ fieldId, value: fields.text('搜索内容') }), '搜索条件不正确'),
      v.maxLength(100, '搜索条件太多'),
      v.check((sent) => new Set(sent.map((filter) => filter.fieldId)).size === sent.length, '搜索条件重复'),
    ),
    [],
  )

/** Finds options that were replaced by others when the fields were changed, grouped by field. */
export const replacedOptions = (before: readonly DefinedField[], after: readonly DefinedField[]) =>
  after.filter(hasOptions).flatMap((field) => {
    const former = before.find(({ fieldId }) => fieldId === field.fieldId)
    if (!former || !hasOptions(former)) return []
    const renamings = findRenamings(optionsOf(former), optionsOf(field))
    return [{ fieldId: field.fieldId, title: field.fieldName, renamings }]
  })

const optionSets = new WeakMap<DefinedField, Set<string>>()
/** Cached, because thousands of rows may need the options of one field. */
function knownOptions(field: DefinedField) {
  const known = optionSets.get(field) ?? new Set(optionsOf(field))
  optionSets.set(field, known)
  return known
}

/**
 * Returns a message if the field can't have this value. A draft may lack required values. `before` is the record's
 * current value: it is always accepted, and so are options in it that the field no longer offers.
 */
export function problemWith(field: DefinedField, value: string, { isDraft = false, before = '' } = {}) {
  const { fieldName, ifRequire } = field
  if (!value) return ifRequire === 'Y' && !isDraft && `请填写“${fieldName}”`
  if (value === before) return
  switch (fieldKind(field)) {
    case 'number':
      return parseDecimal(value) === undefined && `“${fieldName}”${tooLongMessage(value) ?? '必须是数字'}`
    case 'date':
      return !isDate(value) && `“${fieldName}”的日期不正确`
    case 'time':
      return !isDate(value) && !isDateTime(value) && `“${fieldName}”的时间不正确`
    case 'choice':
      return !knownOptions(field).has(value) && `请重新选择“${fieldName}”`
    case 'choices': {
      const held = before.split(',').filter(Boolean)
      const mayHave = (option: string) => knownOptions(field).has(option) || held.includes(option)
      return !value.split(',').every(mayHave) && `请重新选择“${fieldName}”`
    }
  }
}
