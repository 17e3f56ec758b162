/*
 * Offers the team's list of units through the shared dictionary endpoints. Changing it needs the
 * right to edit goods, whose unit column holds the names.
 */
import { goodsRights } from '../../../rules/goods'
import { allowedTo } from '../../calls/guards'
import { dictionary } from '../../domain/dictionary'
import { goods } from '../../tables/goods'

const { getList, getInfo, create, update, remove } = dictionary({
  list: 'unit',
  id: 'unitId',
  name: 'unit',
  noun: '单位',
  changedBy: allowedTo('edit', goodsRights),
  keptIn: [goods.unit],
})
export { getList, getInfo, create, update, remove as delete }
