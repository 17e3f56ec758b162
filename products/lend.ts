/*
 * Describes the lend product, whose goods are called '物品' instead of the default '商品'. Its three
 * team switches share the administrator fields from shared/settings, and each adds its own label,
 * flag and server path.
 */
import { administratorSwitchFields, secondDissolveQuestion } from './shared/settings'
import type { Product } from './types'

/**
 * Each switch has one path for both directions, and the request field has the same name as the
 * flag: `settingChangesByPath` maps updateIfEnableShowStock to `sentAs: 'ifEnableShowStock'`. No
 * switch has `needs`, so turning one off affects no other, and all three start as 'N'.
 */
export default {
  projectId: 'lend',
  projectName: '借用',
  title: '岚禾借用',
  color: '#8a6a10',
  sign: 'mdiHandExtended',
  intro: '物品谁借走了、何时归还，一查便知',
  group: '仓库与巡检',
  roles: ['主管', '普通用户'],
  admission: 'nameForm',
  members: { nameTitle: '设置成员名称及分组', ordinaryMay: '拥有基本操作权限' },
  goodsNoun: '物品',
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '管理', icon: 'records-o', page: 'manage/main', push: true, needs: 'supervisor' },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  tabColor: '#DD1310',
  ownPage: { page: 'my/main', title: '我的' },
  sharesIntroduction: true,
  teamSettings: {
    afterBackup: [
      {
        rows: [
          {
            ...administratorSwitchFields,
            label: '允许申请时显示当前库存数量',
            note: '开启后,申请时会显示当前库存数量',
            flag: 'ifEnableShowStock',
            paths: { update: 'updateIfEnableShowStock', field: 'ifEnableShowStock' },
          },
          {
            ...administratorSwitchFields,
            label: '允许库存不足时可申请',
            note: '开启后,申请数量可以大于库存数量',
            flag: 'ifEnableNegativeStockApply',
            paths: { update: 'updateIfEnableNegativeStockApply', field: 'ifEnableNegativeStockApply' },
          },
          {
            ...administratorSwitchFields,
            label: '允许负库存出库',
            note: '开启后,允许负库存出库',
            flag: 'ifEnableNegativeStock',
            paths: { update: 'updateIfEnableNegativeStock', field: 'ifEnableNegativeStock' },
          },
        ],
      },
    ],
    secondDissolveQuestion,
  },
} satisfies Product
