/*
 * Describes the star product, whose team setting is a monthly limit typed in as a number. It
 * brings its own tour, because the common one would skip the pages for picking a recipient and for
 * the activity feed.
 */
import { secondDissolveQuestion } from './shared/settings'
import type { Product } from './types'

/**
 * The limit is stored as `monthStarQty` but sent as `qty`, so the two names must not be mixed up.
 * A new team starts with 0, which is displayed as '不限'. Only the last tour stop has no `leadsOn`,
 * as the tests require.
 */
export default {
  projectId: 'star',
  projectName: '送花',
  title: '岚禾送花',
  homeTitle: 'zozoz',
  color: '#b3477d',
  sign: 'mdiFlower',
  intro: '给做得好的同事送一朵花，说出你的感谢',
  group: '协同办公',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: { nameTitle: '设置成员名称及分组', flatReply: true },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '送花', icon: 'flower-o', page: 'team/pick', push: true },
    { text: '动态', icon: 'friends-o', page: 'track/main' },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  ownPage: { page: 'my/main', showsExamScore: true },
  teamSettings: {
    beforeBackup: [
      {
        rows: [
          {
            kind: 'number',
            label: '每人每月送花数量限额',
            field: 'monthStarQty',
            paths: { update: 'updateMonthStarQty', field: 'qty' },
            unit: '朵',
            zeroReads: '不限',
            inputLabel: '限额',
            hint: '(0代表不限)',
            placeholder: '请输入限额',
          },
        ],
      },
    ],
    secondDissolveQuestion,
  },
  tour: [
    { page: 'home/main', leadsOn: '下面选择收花人', push: true },
    { page: 'team/pick', leadsOn: '下面查看动态' },
    { page: 'track/main', leadsOn: '下面将进入设置' },
    { page: 'setting/main', leadsOn: '下面进入团队设置', push: true },
    { page: 'team/main', leadsOn: '下面进入成员设置', push: true },
    { page: 'user/main' },
  ],
} satisfies Product
