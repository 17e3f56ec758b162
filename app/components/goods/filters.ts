/*
 * Describes the search box and the enabled-state choice for lists of goods.
 */
import type { Filter } from '@/app/components/filters/filters'

/**
 * The cast keeps `ifValue` from widening to `string`. Its empty initial value matches the option
 * 全部.
 */
export const blankGoodsFilters = { keyword: '', ifValue: '' as '' | 'Y' | 'N' }
type Values = typeof blankGoodsFilters

/** Filters for lists of goods, besides their categories. */
export const goodsFilters: readonly Filter<Values>[] = [
  { kind: 'keyword', name: 'keyword', placeholder: '搜索商品名称' },
  {
    kind: 'choice',
    title: '启用状态',
    columns: 3,
    options: [
      { text: '全部', ifValue: '' },
      { text: '已启用', ifValue: 'Y' },
      { text: '已禁用', ifValue: 'N' },
    ],
  },
]
