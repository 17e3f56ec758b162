import type { Dictionary } from '@/app/components/dictionary/dictionary'

export const cashAccounts: Dictionary = {
  path: '/cash/ac',
  id: 'acId',
  name: 'acName',
  rename: 'updateAcName',
  noun: '账户',
}

export const cashTypes: Dictionary = {
  path: '/cash/type',
  id: 'typeId',
  name: 'typeName',
  rename: 'updateTypeName',
  noun: '分类',
  isSided: true,
}
