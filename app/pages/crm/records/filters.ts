/*
 * Builds the filters for lists of leads and customers, and turns the chosen values into fields of
 * a request. `recordFilters` mixes fixed filters with ones made from the team's fields and lists
 * of words. Filters of the team's own fields get a prefixed name, by which `toRequestFields` later
 * tells them from the rest, so both have to use the same `ownPrefix`.
 */
import type { Filter, FilterValues } from '@/app/components/filters/filters'
import type { Kind, RecordFields, LabelLists } from './kinds'
import { labelFields } from './kinds'

/** Fields without a text filter: they have a filter of their own, or nobody would search for them by typing. */
const notTyped = [
  '业务员',
  '状态',
  '标签',
  '客户编号',
  '级别',
  '出生年月',
  '线索退回原因',
  '最近联系内容',
  '最近联系日期',
  '创建人',
  '创建日期',
]

/** Supervisors can also choose people who have left the team, to hand over their customers. */
export const salespersonFilter = (isSupervisor: boolean) =>
  ({
    kind: 'page',
    title: '业务员',
    page: '/crm/user/pick',
    query: { offersFormer: isSupervisor ? 'Y' : undefined },
    takes: { salesId: 'userId', salesName: 'userName' },
    shows: 'salesName',
  }) as const

/** Prefix for the filters of the team's own fields. */
const ownPrefix = 'own '

/**
 * Only the texts depend on `followUpWord`: with "跟进", the third one reads "最近跟进时间-升序".
 */
export const sortOrders = (followUpWord: string) => [
  { text: '创建时间-升序', sort: 'createDate', order: 'asc' },
  { text: '创建时间-降序', sort: 'createDate', order: 'desc' },
  { text: `最近${followUpWord}时间-升序`, sort: 'lastActDate', order: 'asc' },
  { text: `最近${followUpWord}时间-降序`, sort: 'lastActDate', order: 'desc' },
]

interface Offered {
  kind: Kind
  /**
   * If true, the filters for followed records and for the salesperson are left out.
   */
  isPublic: boolean
  isSupervisor: boolean
  fields: RecordFields
  /**
   * While this is undefined, the filters for status, tags and level are still there, but without
   * options.
   */
  words: LabelLists | undefined
  order: ReturnType<typeof sortOrders>
}

export function recordFilters({ kind, isPublic, isSupervisor, fields, words, order }: Offered): Filter<FilterValues>[] {
  // Both depend on `isPublic` but stand in different places, so the array is sliced twice below:
  // the switch follows the creation date, and the salesperson follows the sort order.
  const ofSalespeople: Filter<FilterValues>[] = [
    { kind: 'switch', title: '只看我关注', name: 'ifFocus', chip: '只看我关注的' },
    salespersonFilter(isSupervisor),
  ]
  // Built-in fields are matched with `notTyped` by their displayed name, not by id. That keeps
  // "状态", for example, from appearing as a text filter beside its choice.
  return [
    { kind: 'keyword', name: 'keyword', placeholder: kind.searchHint },
    { kind: 'period', title: '创建日期' },
    ...(isPublic ? [] : ofSalespeople.slice(0, 1)),
    {
      kind: 'choice',
      title: '跟进状态',
      options: ['7', '30', '60'].map((noActDay) => ({ text: `${noActDay}天未跟进`, noActDay })),
    },
    { kind: 'choice', title: '排序', options: order },
    ...(isPublic ? [] : ofSalespeople.slice(1)),
    ...labelFields
      .filter(({ field }) => fields.shows(field))
      .map(({ field, noun }): Filter<FilterValues> => ({
        kind: 'choice',
        title: noun,
        options: (words?.[field] ?? []).map((text) => ({ text, [field]: text })),
      })),
    ...fields.system
      .filter(({ fieldName }) => !notTyped.includes(fieldName))
      .map(({ fieldId, fieldName }): Filter<FilterValues> => ({ kind: 'text', title: fieldName, name: fieldId })),
    ...fields.own.map(({ fieldId, fieldName }): Filter<FilterValues> => ({
      kind: 'text',
      title: fieldName,
      name: ownPrefix + fieldId,
    })),
  ]
}

/** The chosen values as the list's endpoint takes them. */
export function toRequestFields(values: FilterValues) {
  // For example, `{ keyword: 'a', 'own 12': 'x', 'own 13': '' }` becomes `{ keyword: 'a',
  // customFieldFilter: [{ fieldId: '12', value: 'x' }] }`. Empty values are dropped for own fields
  // only.
  const entries = Object.entries(values)
  return {
    ...Object.fromEntries(entries.filter(([name]) => !name.startsWith(ownPrefix))),
    customFieldFilter: entries
      .filter(([name, value]) => name.startsWith(ownPrefix) && value)
      .map(([name, value]) => ({ fieldId: name.slice(ownPrefix.length), value })),
  }
}
