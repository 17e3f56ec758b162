/*
 * Checks how filters share one flat record of values: setting one, recognising a chosen option,
 * and turning values into chip texts. The sample filters overlap on purpose, since income and
 * expense both fill `typeId`.
 */
import { expect, it } from 'vitest'
import { chipTexts, clearedFilters, withFilter, isChosen, type Filter } from './filters'

const nothing = {
  keyword: '',
  selName: '',
  startDate: '',
  endDate: '',
  ifValue: '',
  sort: '',
  order: '',
  typeId: '',
  inTypeName: '',
  outTypeName: '',
}
type Values = typeof nothing

const keyword: Filter<Values> = { kind: 'keyword', name: 'keyword', placeholder: '搜索' }
const period: Filter<Values> = { kind: 'period' }
/**
 * `satisfies` keeps the narrow type, so a test can read `sort.options`; the `Filter` union has no
 * such common field.
 */
const sort = {
  kind: 'choice',
  title: '排序',
  options: [
    { text: '最近联系', sort: 'lastActDate', order: 'desc' },
    { text: '最早联系', sort: 'lastActDate', order: 'asc' },
  ],
} satisfies Filter<Values>
const categoryFilter = (name: 'inTypeName' | 'outTypeName'): Filter<Values> => ({
  kind: 'page',
  title: '分类',
  page: '/cash/type/pick',
  takes: { typeId: 'typeId', [name]: 'typeName' },
  shows: name,
})
const income = categoryFilter('inTypeName')
const expense = categoryFilter('outTypeName')
const filters = [keyword, period, sort, income, expense]

it('setting a filter empties those that set the same value, and no others', () => {
  const some = { ...nothing, keyword: '面粉', typeId: '1', inTypeName: '销售收入' }
  const filled = withFilter(some, filters, expense, { typeId: '2', outTypeName: '进货' })
  // Both categories fill `typeId`, so `inTypeName` is emptied before the new values go in, while
  // `keyword` stays.
  expect(filled).toEqual({ ...nothing, keyword: '面粉', typeId: '2', outTypeName: '进货' })
  // The filter counts among its own rivals, so an empty filling clears it.
  expect(withFilter(filled, filters, expense, {})).toEqual({ ...nothing, keyword: '面粉' })
})

it('an option is chosen only if all its values are set', () => {
  const values = { ...nothing, sort: 'lastActDate', order: 'asc' }
  // Both options share `sort`; only `order` tells them apart.
  expect(sort.options.map((option) => isChosen(option, values))).toEqual([false, true])
})

// Chips follow the order of `filters`, not of the values. Income yields none in the last case:
// `typeId` is set, but its shown `inTypeName` is empty.
it.each<[Partial<Values>, string[]]>([
  [{}, []],
  [{ selName: '本月', startDate: '2024-02-01', endDate: '2024-02-29' }, ['本月']],
  [{ endDate: '2024-02-29' }, ['自定义日期']],
  [
    { typeId: '2', outTypeName: '进货', sort: 'lastActDate', order: 'desc', keyword: '面粉' },
    ['面粉', '最近联系', '进货'],
  ],
])('the filter values %o show as the texts %o', (values, chips) => {
  expect(chipTexts(filters, { ...nothing, ...values })).toEqual(chips)
  expect(chipTexts(filters, clearedFilters({ ...nothing, ...values }))).toEqual([])
})
