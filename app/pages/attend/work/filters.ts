import type { Filter } from '@/app/components/filters/filters'

/** Filters for the list of attendance applications, with nothing chosen. `bukaType` is the type of application. */
export const blankFilters = { bukaType: '', applierId: '', applierName: '' }
type OfApplications = Filter<typeof blankFilters>

export const typeFilter: OfApplications = {
  kind: 'choice',
  title: '审批类型',
  options: [
    { text: '全部', bukaType: '' },
    ...['补卡', '请假', '外出', '加班'].map((bukaType) => ({ text: bukaType, bukaType })),
  ],
}

export const applicantFilter: OfApplications = {
  kind: 'page',
  title: '申请人',
  page: '/attend/user/pick',
  takes: { applierId: 'userId', applierName: 'userName' },
  shows: 'applierName',
}
