import * as v from 'valibot'
import { isDate, isDateTime } from '../../rules/dates'
import { parseDecimal, tooLong } from '../../rules/decimals'
import { hasOptions, kindOf, optionsOf, renamedIn, type DefinedField } from '../../rules/definedFields'
import * as fields from '../calls/fields'
import { refuse } from '../calls/refusal'
import { randomSecretId } from '../randomIds'

/** The fields of a form as its designer sends them, with what this product's fields have beside. */
export const fieldsOfTypes = <const Type extends string, Rest extends v.ObjectEntries = {}>(
  types: readonly Type[],
  rest = {} as Rest,
) =>
  v.pipe(
    v.array(
      v.object({
        // One that the phone has just added has an id already when other parts of the design refer to it.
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

export function withId<Field extends DefinedField>(field: Field): Field {
  if (hasOptions(field) && !field.fieldData) refuse(`请设置“${field.fieldName}”的选项`)
  return { ...field, fieldId: field.fieldId || randomSecretId() }
}

export const fieldValue = {
  fieldId: v.pipe(v.string(), v.maxLength(64)),
  value: v.optional(
    v.pipe(
      // Results of formulas come as numbers.
      v.union([v.string(), v.number()], '填写的内容不正确'),
      v.transform(String),
      v.trim(),
      v.maxLength(20_000, '填写的内容不能超过20000个字'),
    ),
    '',
  ),
}

/** What has been filled in, a field each. */
export const fieldValues = v.optional(
  v.pipe(v.array(v.object(fieldValue), '填写的内容不正确'), v.maxLength(100, '填写的内容不正确')),
  [],
)

const longestRecord = 50_000

/** Ends the call when all fields of a record together hold more than lists and searches can read. */
export function requireReadable(values: Readonly<Record<string, string>>) {
  if (Object.values(values).join('').length > longestRecord) refuse(`填写的内容总共不能超过${longestRecord}个字`)
}

/** What is searched for in fields that a team has defined, once in each. */
export const fieldFilters = <Id extends v.GenericSchema<any, string>>(fieldId: Id) =>
  v.optional(
    v.pipe(
      v.array(v.object({ fieldId, value: fields.text('搜索内容') }), '搜索条件不正确'),
      v.maxLength(100, '搜索条件太多'),
      v.check((sent) => new Set(sent.map((filter) => filter.fieldId)).size === sent.length, '搜索条件重复'),
    ),
    [],
  )

/** The options of fields that others stand in place of since the fields were changed. */
export const replacedOptions = (before: readonly DefinedField[], after: readonly DefinedField[]) =>
  after.filter(hasOptions).flatMap((field) => {
    const former = before.find(({ fieldId }) => fieldId === field.fieldId)
    if (!former || !hasOptions(former)) return []
    const renamings = renamedIn(optionsOf(former), optionsOf(field))
    return [{ fieldId: field.fieldId, title: field.fieldName, renamings }]
  })

const optionSets = new WeakMap<DefinedField, Set<string>>()
/** Thousands of rows may ask for the options of one field. */
function knownOptions(field: DefinedField) {
  const known = optionSets.get(field) ?? new Set(optionsOf(field))
  optionSets.set(field, known)
  return known
}

/**
 * Why the field can't hold this, in words for whoever fills it in. A draft may miss anything. What the field held
 * `before` was right when it was written, and stays though it couldn't be chosen any more.
 */
export function problemWith(field: DefinedField, value: string, { isDraft = false, before = '' } = {}) {
  const { fieldName, ifRequire } = field
  if (!value) return ifRequire === 'Y' && !isDraft && `请填写“${fieldName}”`
  if (value === before) return
  switch (kindOf(field)) {
    case 'number':
      return parseDecimal(value) === undefined && `“${fieldName}”${tooLong(value) ?? '必须是数字'}`
    case 'date':
      return !isDate(value) && `“${fieldName}”的日期不正确`
    case 'time':
      return !isDate(value) && !isDateTime(value) && `“${fieldName}”的时间不正确`
    case 'choice':
      return !knownOptions(field).has(value) && `请重新选择“${fieldName}”`
    case 'choices':
      return !value.split(',').every((one) => knownOptions(field).has(one)) && `请重新选择“${fieldName}”`
  }
}
