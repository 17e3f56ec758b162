/*
 * Holds the blank values and the descriptions of the filters for sales and charges. Picking a
 * person or goods fills an id and a name, but `sentFilters` passes on only the id.
 */
import type { Filter } from '@/app/components/filters/filters'

export const blankDocumentFilters = {
  selName: '',
  startDate: '',
  endDate: '',
  salesId: '',
  salesName: '',
  cusId: '',
  cusName: '',
  prodId: '',
  prodName: '',
}

/** The filters that the server takes. The others are only shown. */
export const sentFilters = ({ startDate, endDate, salesId, cusId, prodId }: typeof blankDocumentFilters) => ({
  startDate,
  endDate,
  salesId,
  cusId,
  prodId,
})

/**
 * `takes` maps each filter field to a field of the picked entry; the names can differ, as with
 * `salesId` and `userId` below. `as const` keeps `kind` a literal type.
 */
export const customerFilter = {
  kind: 'page',
  title: '会员',
  page: '/vip/cus/pick',
  takes: { cusId: 'cusId', cusName: 'cusName' },
  shows: 'cusName',
} as const
export const goodsFilter = {
  kind: 'page',
  title: '商品',
  page: '/vip/prod/pick1',
  takes: { prodId: 'prodId', prodName: 'prodName' },
  shows: 'prodName',
} as const

/** Filters for a store's sales and charges (充值). */
export const documentFilters: readonly Filter<typeof blankDocumentFilters>[] = [
  { kind: 'period' },
  {
    kind: 'page',
    title: '业务员',
    page: '/vip/user/pick',
    takes: { salesId: 'userId', salesName: 'userName' },
    shows: 'salesName',
  },
  customerFilter,
  goodsFilter,
]
