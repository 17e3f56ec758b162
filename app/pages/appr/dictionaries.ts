import { dictionary } from '@/app/components/dictionary/dictionary'

/** Groups of forms have no ids: their names tell them apart. */
export const formGroups = dictionary('/appr/formgroup', {
  id: 'groupName',
  name: 'groupName',
  noun: '分类',
  title: '流程分类',
  list: 'getlist',
  update: 'updateGroupName',
  renaming: { from: 'oldName', to: 'newName' },
  mayChange: (team) => team.isSupervisor,
  mayAdd: () => true,
  deletedOn: ['row'],
  menuQuestion: '确定要删除么',
})
