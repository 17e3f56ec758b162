/*
 * Defines five lists of words for the CRM pages by giving `dictionary` a path, the properties that
 * hold an entry's id and word, the texts to show and the rights. `labelFields` refers to the lists
 * of statuses, tags and levels, and `useLabelLists` reads each word from the property that `name`
 * gives, so `name` has to match the entries that the server returns.
 */
import { dictionary } from '@/app/components/dictionary/dictionary'
import { salesStages } from '@/rules/crm'

export const customerStatuses = dictionary('/crm/cusstatus', {
  id: 'statusId',
  name: 'status',
  noun: '状态',
  detail: { name: 'sysStatus', label: '系统值', choices: salesStages },
  mayChange: (team) => team.isSupervisor,
  // Passes for each member, whereas `mayChange` asks for a supervisor.
  mayAdd: () => true,
  deletedOn: ['form'],
  searchHint: '搜索',
})

export const customerTags = dictionary('/crm/custag', {
  id: 'tagId',
  name: 'tag',
  noun: '标签',
  mayChange: (team) => team.isSupervisor,
  mayAdd: () => true,
  deletedOn: ['form'],
  deleteQuestion: '{cusLabel}及线索将不再显示此标签，确定删除吗?',
  searchHint: '搜索',
  picksSeveral: true,
})

export const customerLevels = dictionary('/crm/cuslevel', {
  id: 'levelId',
  name: 'level',
  noun: '等级',
  mayChange: (team) => team.isSupervisor,
  mayAdd: () => true,
  deletedOn: ['form'],
  searchHint: '搜索',
})

export const opportunityStages = dictionary('/crm/opptStatus', {
  id: 'statusId',
  name: 'statusName',
  noun: '阶段',
  title: '商机阶段',
  detail: { name: 'winRate', label: '机率(%)', unit: '%' },
  // Unlike the three lists above, this one needs no supervisor for changes.
  mayChange: () => true,
  deletedOn: ['row', 'form'],
  menuQuestion: '确定要删除么',
  searchHint: '搜索',
})

export const opportunityTypes = dictionary('/crm/opptType', {
  id: 'typeId',
  name: 'typeName',
  noun: '分类',
  title: '商机分类',
  mayChange: () => true,
  deletedOn: ['row', 'form'],
  menuQuestion: '确定要删除么',
  searchHint: '搜索',
})
