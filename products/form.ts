/*
 * Describes the form product as plain data, with a tab for supervisors that opens above the
 * current page and a help link below the member list.
 */
import { secondDissolveQuestion } from './shared/settings'
import type { Product } from './types'

/**
 * The order of `roles` matters: `ordinaryRole` takes the last entry, so a newcomer becomes '普通用户'
 * unless another role was chosen.
 */
export default {
  projectId: 'form',
  projectName: '今日',
  title: '岚禾今日',
  color: '#8a56a8',
  sign: 'mdiFormSelect',
  intro: '自己设计表单，让大家每天填报，自动统计',
  group: '协同办公',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: {
    nameTitle: '设置成员名称及分组',
    ordinaryMay: '拥有基本操作权限',
    help: { text: '如何设置用户角色？', address: '/office/forum/info?recId=100254' },
  },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '今日', icon: 'notes-o', page: 'form/main', push: true, needs: 'supervisor' },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  tabColor: '#DD1310',
  ownPage: { page: 'my/main', title: '我的' },
  sharesIntroduction: true,
  teamSettings: { secondDissolveQuestion },
} satisfies Product
