import { anyMember } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'

/** What kind of opportunity it is; opportunities keep a copy of the name. */
const { getCountedList, create, update, remove } = dictionary({
  list: 'crm/opptType',
  id: 'typeId',
  name: 'typeName',
  noun: '商机分类',
  changedBy: anyMember,
  keptIn: [],
})
export { getCountedList as getList, create, update, remove as delete }
