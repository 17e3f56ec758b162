/*
 * Sets up the cash accounts and the income and expense categories through the shared `dictionary`
 * helper, with the same check of the member's role for changing either.
 */
import { dictionary } from '@/app/components/dictionary/dictionary'
import { mayAddCashRecords } from '@/rules/cash'

export type InOut = 'in' | 'out'

export const cashAccounts = dictionary('/cash/ac', {
  id: 'acId',
  name: 'acName',
  noun: '账户',
  placeholder: '请输入账户名称',
  update: 'updateAcName',
  mayChange: ({ team }) => mayAddCashRecords(team.role),
  deletedOn: ['row'],
  menuQuestion: '确定要删除么',
  empty: '暂无数据',
  remembers: ['acId', 'acName'],
})

/**
 * Both kinds of categories share one dictionary: `inOut` tells them apart, and its values are the
 * keys of `tabs` and `colors`.
 */
export const cashTypes = dictionary('/cash/type', {
  id: 'typeId',
  name: 'typeName',
  noun: '分类',
  placeholder: '请输入分类名称',
  parts: {
    word: 'inOut',
    tabs: { in: '收入', out: '支出' },
    colors: { in: 'var(--income)', out: 'var(--expense)' },
  },
  update: 'updateTypeName',
  mayChange: ({ team }) => mayAddCashRecords(team.role),
  deletedOn: ['row'],
  menuQuestion: '确定要删除么',
  empty: '暂无数据',
  remembers: ['typeId', 'typeName'],
})
