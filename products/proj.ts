/*
 * Describes the proj product as plain data: four tabs, of which the statistics page opens above
 * the current one, and its own wording for the dissolve question.
 */
import type { Product } from './types'

/**
 * Without setting rows or `otherSettings`, there is nothing for `settingChangesByPath` to map.
 */
export default {
  projectId: 'proj',
  projectName: '项目',
  title: '岚禾项目',
  homeTitle: 'dive',
  color: '#4a5f96',
  sign: 'mdiFormatListChecks',
  intro: '把项目分成任务，谁在做、做到哪一目了然',
  group: '协同办公',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: { ordinaryMay: '拥有基本操作权限' },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '任务', icon: 'todo-list-o', page: 'task/main' },
    { text: '统计', icon: 'chart-trending-o', page: 'report/main', push: true },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  ownPage: { page: 'my/main' },
  sharesIntroduction: true,
  teamSettings: { note: '邀请成员加入,团队设置等', secondDissolveQuestion: '团队解散后,将无法访问,请再次确定!' },
} satisfies Product
