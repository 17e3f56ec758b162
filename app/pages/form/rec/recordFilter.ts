/*
 * Derives the filters for a form's records from its fields, and turns the chosen values into
 * fields of a request. Filters of form fields are named by field id, beside the fixed names
 * `isMine`, `creatorUserName` and `recStatus`. `toFilterFields` takes out those three and treats
 * whatever else has a value as a form field, so another fixed filter would have to be taken out
 * there too.
 */
import type { Filter, FilterValues } from '@/app/components/filters/filters'
import { getUserId } from '@/app/utils/session'
import type { FormField } from '@/rules/form'
import { optionsOf } from '@/rules/definedFields'

/**
 * Compared with `fieldType`, not with the name that the team gave the field.
 */
const neverListed = ['文件框', '日期时间框', '签名框']

/** The fields that lists show and search by. */
export const listedFields = ({ fieldList }: { fieldList: readonly FormField[] }) =>
  fieldList.filter(({ fieldType, ifPrivate }) => ifPrivate === 'N' && !neverListed.includes(fieldType))

/**
 * Each option holds its value under the filter's name: for `recStatus` and "完成" it is `{ text:
 * '完成', recStatus: '完成' }`.
 */
const choiceOf = (name: string, title: string, options: readonly string[]): Filter<FilterValues> => ({
  kind: 'choice',
  title,
  options: options.map((option) => ({ text: option, [name]: option })),
})

/**
 * Returns an array so that `flatMap` can drop a field: formulas may be listed but get no filter.
 */
function filterFor(field: FormField): Filter<FilterValues>[] {
  const { fieldId: name, fieldName: title, fieldType } = field
  switch (fieldType) {
    case '公式框':
      return []
    case '日期框':
      return [{ kind: 'date', title, name }]
    case '扫码框':
      return [{ kind: 'code', title, name }]
    case '单选框':
    case '多选框':
      return [choiceOf(name, title, optionsOf(field))]
    default:
      return [{ kind: 'text', title, name }]
  }
}

/** Filters for the records of a form. */
export const recordFilters = (form: { recStatus: string; fieldList: readonly FormField[] }): Filter<FilterValues>[] => [
  { kind: 'switch', title: '只看我提交的', name: 'isMine', chip: '' },
  { kind: 'text', title: '填写人', name: 'creatorUserName' },
  ...(form.recStatus ? [choiceOf('recStatus', '状态', form.recStatus.split(','))] : []),
  ...listedFields(form).flatMap(filterFor),
]

/** The filters' values as endpoints take them. */
export const toFilterFields = ({ isMine, creatorUserName, recStatus, ...values }: FilterValues) => ({
  creatorUserId: isMine && getUserId(),
  creatorUserName,
  recStatus,
  customFieldFilter: Object.entries(values)
    .filter(([, value]) => value)
    .map(([fieldId, value]) => ({ fieldId, value })),
})
