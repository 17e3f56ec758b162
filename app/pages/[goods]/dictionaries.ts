import { dictionary } from '@/app/components/dictionary/dictionary'

/** Units of measure. Goods keep the unit's name. */
export const goodsUnits = (projectId: string) =>
  dictionary(`/${projectId}/unit`, {
    id: 'unitId',
    name: 'unit',
    noun: '单位',
    title: projectId === 'lend' ? '物品单位' : '单位',
    placeholder: '请输入单位',
    mayChange: (team) => team.has(projectId === 'lend' ? 'supervisor' : { permit: 'prod_edit' }),
    deletedOn: projectId === 'lend' ? ['form'] : ['row', 'form'],
    goesOn: projectId === 'vip',
    remembers: ['unit'],
  })
