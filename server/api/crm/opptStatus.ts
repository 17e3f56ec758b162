import * as v from 'valibot'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'

const winRate = v.pipe(
  fields.decimalFromZero('机率', 2, '50'),
  v.check((percent) => Number(percent) <= 100, '机率不能大于100'),
)

/**
 * Stages of opportunities. An opportunity copies its stage's name and win rate, and keeps them if the stage is edited.
 */
const { getCountedList, create, update, remove } = dictionary({
  list: 'crm/opptStatus',
  id: 'statusId',
  name: 'statusName',
  details: { winRate: v.optional(winRate, '') },
  noun: '商机阶段',
  changedBy: anyMember,
  keptIn: [],
})
export { getCountedList as getList, create, update, remove as delete }
