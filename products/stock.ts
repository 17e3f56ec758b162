/*
 * Describes the stock product, in which ordinary members work with permissions granted one by one.
 * The catalogue defines the ids, `initially` picks those of a newcomer, and two of the tabs ask
 * for one of them. The team settings consist of three administrator switches, the daily report
 * switch and the printer row.
 */
import { administratorSwitchFields, dailyReportSwitch, secondDissolveQuestion } from './shared/settings'
import type { Product } from './types'

/**
 * Ids join a subject and an action, and `needRead` relies on that: prod_edit also grants
 * prod_read. Both report tabs need stockreport_read, which is in `initially`, so newcomers see
 * them. The three administrator switches have separate paths for on and off: setEnablePrice stores
 * 'Y' and setUnEnablePrice 'N'. The shared fields are spread first, so that the second switch can
 * replace `othersRead`; with the spread last, its own texts would be lost.
 */
export default {
  projectId: 'stock',
  projectName: '库管',
  title: '岚禾货栈宝',
  color: '#4d7a35',
  sign: 'mdiPackageVariantClosed',
  intro: '出库入库随手记，库存数量不会错',
  group: '仓库与巡检',
  roles: ['主管', '普通用户'],
  admission: 'direct',
  members: {
    nameTitle: '更改成员名称',
    renamed: '提交成功',
    ordinaryMay: '根据设定的权限操作',
    rows: [{ label: '设置权限', page: 'user/editpermit', of: 'ordinary' }],
  },
  permits: {
    catalogue: {
      商品: { prod_read: '查看', prod_add: '新增', prod_edit: '修改', prod_del: '删除' },
      往来单位: { refer_read: '查看', refer_add: '新增', refer_edit: '修改', refer_del: '删除' },
      入库单: { stockin_read: '查看', stockin_add: '新增', stockin_edit: '修改', stockin_del: '删除' },
      出库单: { stockout_read: '查看', stockout_add: '新增', stockout_edit: '修改', stockout_del: '删除' },
      库存报表: { stockreport_read: '查看' },
      盘点: { stocktake_edit: '盘点' },
    },
    needRead: ['add', 'edit', 'del'],
    initially: [
      'prod_read',
      'refer_read',
      'stockin_read',
      'stockin_add',
      'stockout_read',
      'stockout_add',
      'stockreport_read',
    ],
  },
  tabs: [
    { text: '首页', icon: 'home-o', page: 'home/main' },
    { text: '库存', icon: 'goods-collect-o', page: 'report/stock', needs: { permit: 'stockreport_read' } },
    { text: '统计', icon: 'chart-trending-o', page: 'report/main', needs: { permit: 'stockreport_read' } },
    { text: '设置', icon: 'setting-o', page: 'setting/main' },
  ],
  ownPage: { page: 'my/main', title: '我的', showsExamScore: true },
  sharesIntroduction: true,
  teamSettings: {
    beforeBackup: [
      {
        rows: [
          {
            ...administratorSwitchFields,
            label: '开启价格',
            note: '开启后,出入库单据将显示单价和金额',
            flag: 'ifEnablePrice',
            paths: { on: 'setEnablePrice', off: 'setUnEnablePrice' },
          },
          {
            ...administratorSwitchFields,
            label: '允许负库存',
            note: '开启后,允许负库存出库',
            flag: 'ifEnableNegativeStock',
            othersRead: ['已允许', '不允许'],
            paths: { on: 'setEnableNegativeStock', off: 'setUnEnableNegativeStock' },
          },
          {
            ...administratorSwitchFields,
            label: '开启库存预警',
            note: '开启后,可设置商品的最高库存及最低库存量,并显示预警',
            flag: 'ifEnableStockWarn',
            paths: { on: 'setEnableStockWarn', off: 'setUnEnableStockWarn' },
          },
        ],
      },
      { rows: [dailyReportSwitch('库存')] },
      { rows: [{ kind: 'printer' }] },
    ],
    secondDissolveQuestion,
  },
} satisfies Product
