/*
 * Describes the filing product as plain data: four tabs without a `needs` condition, a name form
 * for applicants, and a member picker with the "所有人" box.
 */
import { secondDissolveQuestion } from './shared/settings'
import type { Product } from './types'

/**
 * No setting rows and no `otherSettings`, so `newTeamSettings` returns an empty record; without a
 * `tour`, `tourOf` falls back to `commonTour`.
 */
export default {
  projectId: 'filing',
  projectName: '文件柜',
  title: '岚禾文件柜',
  color: '#6b6b2a',
  sign: 'mdiFileCabinet',
  intro: '公司的文件放在一处，谁能看、谁能传由你定',
  group: '协同办公',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: { nameTitle: '设置成员名称及分组', ordinaryMay: '拥有基本操作权限', picksEveryone: true },
  tabs: [
    { text: '个人', icon: 'description-o', page: 'home/main' },
    { text: '共享', icon: 'cluster-o', page: 'share/main' },
    { text: '收藏', icon: 'star-o', page: 'favor/main' },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  ownPage: { page: 'mysetting/main', showsExamScore: true },
  teamSettings: { secondDissolveQuestion },
} satisfies Product
