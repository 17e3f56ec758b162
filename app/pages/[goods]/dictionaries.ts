import { dictionary, type DictionaryDescription } from '@/app/components/dictionary/dictionary'
import { requiredGoodsRights } from '@/app/components/goods/goods'

/** Units of measure. Goods store the unit's name, not its id. */
export const goodsUnits = (projectId: string) =>
  dictionary(`/${projectId}/unit`, {
    id: 'unitId',
    name: 'unit',
    noun: '单位',
    title: projectId === 'lend' ? '物品单位' : '单位',
    placeholder: '请输入单位',
    mayChange: (team) => team.has(requiredGoodsRights(projectId).edit),
    deletedOn: projectId === 'lend' ? ['form'] : ['row', 'form'],
    goesOn: projectId === 'vip',
    remembers: ['unit'],
  })

/** Categories, for the forms of goods. They are edited on pages of their own, because they form a tree. */
export const goodsCategories = (projectId: string): DictionaryDescription => ({
  path: `/${projectId}/cat`,
  id: 'catId',
  name: 'catName',
  noun: '分类',
  list: 'getListByTeamId',
  mayChange: (team) => team.has(requiredGoodsRights(projectId).edit),
  deletedOn: ['row', 'form'],
  remembers: ['catId', 'catName'],
})
