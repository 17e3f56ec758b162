/*
 * Builds the endpoints for the list of tags from the shared dictionary, with `areJoined` set
 * because one record can hold several tags.
 */
import { anyMember, supervisor } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'
import { crmRecord } from '../../tables/crm'

const { getCountedList, create, update, remove } = dictionary({
  list: 'crm/custag',
  id: 'tagId',
  name: 'tag',
  noun: '标签',
  addedBy: anyMember,
  changedBy: supervisor,
  keptIn: [crmRecord.tags],
  areJoined: true,
})
export { getCountedList as getList, create, update, remove as delete }
