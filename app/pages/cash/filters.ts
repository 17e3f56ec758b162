import type { Filter } from '@/app/components/filters/filters'
import { monthEnd, monthStart, today } from '@/rules/dates'

export const blankFilters = {
  selName: '',
  startDate: '',
  endDate: '',
  detail: '',
  acId: '',
  acName: '',
  typeId: '',
  inTypeName: '',
  outTypeName: '',
}

/** Choosing a category of income clears that of expenses, and the other way round. */
export const cashFilters: readonly Filter<typeof blankFilters>[] = [
  { kind: 'keyword', name: 'detail', placeholder: '搜索备注' },
  { kind: 'period' },
  { kind: 'page', title: '账户', page: '/cash/ac/pick', takes: { acId: 'acId', acName: 'acName' }, shows: 'acName' },
  {
    kind: 'page',
    title: '收入分类',
    page: '/cash/type/pick',
    query: { inOut: 'in' },
    takes: { typeId: 'typeId', inTypeName: 'typeName' },
    shows: 'inTypeName',
  },
  {
    kind: 'page',
    title: '支出分类',
    page: '/cash/type/pick',
    query: { inOut: 'out' },
    takes: { typeId: 'typeId', outTypeName: 'typeName' },
    shows: 'outTypeName',
  },
]

/** Month of a date, such as "2024-03"; the current month if the date is empty. */
export const monthOf = (date: string) => (date || today()).slice(0, 7)

/** A whole month as a period, named "本月" or "上月" if it is that. */
export function monthPeriod(month = monthOf(today())) {
  const startDate = `${month}-01`
  const selName = startDate === monthStart() ? '本月' : startDate === monthStart(-1) ? '上月' : ''
  return { selName, startDate, endDate: monthEnd(0, startDate) }
}

/** Heading for a period: "2026年" over "12月". */
export function periodTitleParts({
  selName,
  startDate,
  endDate,
}: {
  selName: string
  startDate: string
  endDate: string
}) {
  if (!startDate && !endDate) return { year: '日期', month: '不限' }
  const year = `${startDate.slice(0, 4)}年`
  if (selName === '本年' || selName === '去年') return { year, month: '01-12月' }
  const isMonth = startDate.endsWith('-01') && endDate === monthEnd(0, startDate)
  return isMonth ? { year, month: `${startDate.slice(5, 7)}月` } : { year: '日期', month: selName || '自定义' }
}
