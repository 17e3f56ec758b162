import { dictionary } from '../../subjects/dictionary'
import { role } from '../../calls/guards'
import { cashRecord } from '../../tables/cash'

const { getList, create, rename, remove } = dictionary({
  list: 'cash/type',
  id: 'typeId',
  name: 'typeName',
  noun: '分类',
  changedBy: role('操作员'),
  usedIn: cashRecord.typeId,
})
export { getList, create, rename as updateTypeName, remove as delete }
