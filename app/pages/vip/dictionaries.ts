/*
 * Sets up a dictionary of buyer levels, which a team may change only with `cus_edit`.
 */
import { dictionary } from '@/app/components/dictionary/dictionary'

export const buyerLevels = dictionary('/vip/cuslevel', {
  id: 'levelId',
  name: 'levelName',
  noun: '会员级别',
  mayChange: (team) => team.has({ permit: 'cus_edit' }),
  deletedOn: ['form'],
  searchHint: '按名称搜索',
  soughtAs: 'keyword',
})
