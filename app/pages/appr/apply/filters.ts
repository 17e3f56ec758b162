/*
 * Describes as data how lists of approval applications can be narrowed: `blankFilters` holds the
 * state with nothing chosen, and the filters name the fields of it that they fill.
 */
import type { Filter } from '@/app/components/filters/filters'
import { applyStatuses } from '@/rules/flow'

export const blankFilters = {
  keyword: '',
  selName: '',
  startDate: '',
  endDate: '',
  applyerId: '',
  applyerName: '',
  formId: '',
  formName: '',
  applyStatus: '',
}

export const statusFilter = {
  kind: 'choice',
  title: '申请状态',
  options: applyStatuses.map((applyStatus) => ({ text: applyStatus, applyStatus })),
} as const

/**
 * `ownFilters` drops this filter by comparing references, so `applicationFilters` must contain
 * this very object: an equal copy would stay in the list.
 */
const isMadeBy = {
  kind: 'page',
  title: '申请人',
  page: '/appr/user/pick',
  takes: { applyerId: 'userId', applyerName: 'userName' },
  shows: 'applyerName',
} as const

export const applicationFilters: readonly Filter<typeof blankFilters>[] = [
  { kind: 'keyword', name: 'keyword', placeholder: '搜索流程、主题' },
  { kind: 'period', title: '申请时间' },
  isMadeBy,
  {
    kind: 'page',
    title: '审批流程',
    page: '/appr/form/pick',
    takes: { formId: 'formId', formName: 'formName' },
    shows: 'formName',
  },
  statusFilter,
]
/** Filters for one's own applications. */
export const ownFilters = applicationFilters.filter((filter) => filter !== isMadeBy)
