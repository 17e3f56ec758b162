/*
 * Describes the notice product as plain data, with a centre button for supervisors and a group
 * choice as soon as an applicant is admitted.
 */
import type { Product } from './types'

/**
 * The dissolve question is written out here because its wording differs from the shared one.
 */
export default {
  projectId: 'notice',
  projectName: '通知',
  title: '岚禾通知',
  homeTitle: 'razi',
  color: '#b8453f',
  sign: 'mdiBullhorn',
  intro: '发一条通知，谁看了、谁没看清清楚楚',
  group: '协同办公',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: { groups: 'fromAdmission', nameTitle: '设置成员名称及分组', ordinaryMay: '拥有所有数据权限' },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  centreButton: { color: 'green', page: 'notice/edit', needs: 'supervisor' },
  ownPage: { page: 'my/main' },
  sharesIntroduction: true,
  teamSettings: { note: '邀请成员加入,团队设置等', secondDissolveQuestion: '团队解散后,将无法访问,请再次确定!' },
} satisfies Product
