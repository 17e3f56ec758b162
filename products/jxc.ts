/*
 * Describes the jxc product, which has permissions and a printer row but no `group`, so it stays
 * out of `offeredProducts` and `creationRefusal` returns its message.
 */
import { secondDissolveQuestion } from './shared/settings'
import type { Product } from './types'

/**
 * The printer row yields no setting, so a new team's settings are just the three 'N' values in
 * `otherSettings`. As `initially` is empty, new members start without permissions.
 */
export default {
  projectId: 'jxc',
  projectName: '进销存',
  title: '岚禾进销存',
  homeTitle: 'zodoz',
  color: '#96473a',
  sign: 'mdiSwapHorizontalBold',
  intro: '电脑上的采购、销售和库存，报价单随手看',
  roles: ['主管', '普通用户'],
  admission: 'direct',
  members: { ordinaryMay: '查看、评论和打印报价单' },
  permits: {
    catalogue: { 报价单: { quo_edit: '编辑', quo_del: '删除', quo_approve: '审批' } },
    needRead: [],
    initially: [],
  },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '报表', icon: 'chart-trending-o', page: 'home/report', push: true },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  tabColor: '#DD1310',
  ownPage: { page: 'my/main', title: '我的' },
  otherSettings: { ifEnableApproveDoc: 'N', ifEnableBranch: 'N', ifEnableVat: 'N' },
  teamSettings: {
    beforeBackup: [{ rows: [{ kind: 'printer' }] }],
    secondDissolveQuestion,
  },
} satisfies Product
