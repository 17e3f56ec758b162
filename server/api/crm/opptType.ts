import { anyMember } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'

/**
 * Categories of opportunities. An opportunity copies the name of its category: renaming the category doesn't change it.
 */
const { getCountedList, create, update, remove } = dictionary({
  list: 'crm/opptType',
  id: 'typeId',
  name: 'typeName',
  noun: '商机分类',
  changedBy: anyMember,
  keptIn: [],
})
export { getCountedList as getList, create, update, remove as delete }
