/*
 * Describes the bookkeeping product as data: its names, roles, permits, tabs and settings. Nothing
 * runs here apart from taking the shared question about dissolving a team, and `satisfies` checks
 * the fields while keeping their exact types.
 */
import { secondDissolveQuestion } from './shared/settings'
import type { Product } from './types'

/**
 * `permits.initially` refers to the key `voucher_edit` in the catalogue under 凭证, so renaming that
 * key means changing both places.
 */
export default {
  projectId: 'acct',
  projectName: '会计',
  title: '岚禾会计',
  homeTitle: 'zezi',
  color: '#7a5c3e',
  sign: 'mdiBookOpenVariant',
  intro: '录凭证、记账、结账，小公司的账自己也能做',
  group: '财务',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: {
    nameTitle: '设置成员名称及分组',
    rows: [{ label: '设置权限', page: 'user/editpermit', of: 'notAdministrator' }],
  },
  permits: {
    title: '设置角色权限',
    catalogue: {
      科目: { ac_admin: '管理', ac_init: '科目余额初始化' },
      核算项目: { assit_admin: '管理' },
      凭证: { voucher_edit: '编辑', voucher_approve: '审批' },
      期末: { settle: '结账' },
    },
    needRead: ['edit', 'del'],
    initially: ['voucher_edit'],
    bindSupervisors: true,
  },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  tabColor: '#DD1310',
  ownPage: { page: 'my/main', title: '我的' },
  sharesIntroduction: true,
  otherSettings: { ifEnableProject: 'N', ifEnableDept: 'N', ifEnableClerk: 'N' },
  teamSettings: { secondDissolveQuestion },
} satisfies Product
