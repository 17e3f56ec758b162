import { dictionary } from '@/app/components/dictionary/dictionary'

/** Auxiliary items: projects, departments and employees that a voucher line can name beside its account. */
export const auxiliaryItems = dictionary('/acct/assit', {
  id: 'entryId',
  name: 'entryName',
  noun: '核算项目',
  title: '核算项目',
  adds: '',
  placeholder: '请输入核算项目名称',
  parts: {
    word: 'entryType',
    tabs: { 项目: '项目', 部门: '部门', 职员: '职员' },
    colors: {},
  },
  update: 'updateEntryName',
  mayChange: (team) => team.has({ permit: 'assit_admin' }),
  deletedOn: ['form'],
  deleteQuestion: '确定要删除么',
  searchHint: '搜索',
})

/**
 * Kinds of auxiliary items, each with the team's switch for it, the endpoint that turns the switch, and its fields in a
 * voucher line.
 */
export const auxiliaryKinds = [
  {
    kind: '项目',
    flag: 'ifEnableProject',
    turnedBy: '/acct/team/updateIfEnableProject',
    id: 'projectId',
    name: 'projectName',
  },
  { kind: '部门', flag: 'ifEnableDept', turnedBy: '/acct/team/updateIfEnableDept', id: 'deptId', name: 'deptName' },
  { kind: '职员', flag: 'ifEnableClerk', turnedBy: '/acct/team/updateIfEnableClerk', id: 'clerkId', name: 'clerkName' },
] as const
/** Blank fields for auxiliary items, in a voucher line or in filters. */
export const noAuxiliaryItems = { projectId: '', projectName: '', deptId: '', deptName: '', clerkId: '', clerkName: '' }
