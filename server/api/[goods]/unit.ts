import { byProduct, permit, supervisor } from '../../calls/guards'
import { dictionary } from '../../subjects/dictionary'
import { goods } from '../../tables/goods'

const { getList, getInfo, create, update, remove } = dictionary({
  list: 'unit',
  id: 'unitId',
  name: 'unit',
  noun: '单位',
  changedBy: byProduct({ lend: supervisor, stock: permit('prod_edit'), vip: permit('prod_edit') }),
  keptIn: [goods.unit],
})
export { getList, getInfo, create, update, remove as delete }
