/*
 * Builds the endpoints for the list of customer levels from the shared dictionary: members add
 * entries, while changes are left to supervisors.
 */
import { anyMember, supervisor } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'
import { crmRecord } from '../../tables/crm'

const { getCountedList, create, update, remove } = dictionary({
  list: 'crm/cuslevel',
  id: 'levelId',
  name: 'level',
  noun: '等级',
  addedBy: anyMember,
  changedBy: supervisor,
  keptIn: [crmRecord.level],
})
export { getCountedList as getList, create, update, remove as delete }
