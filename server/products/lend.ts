import { addSampleGoods, addSampleNotes } from '../demo/goods'
import { addSampleRequests } from '../demo/lending'
import { addFirstEntries } from '../subjects/firstEntries'
import type { ProductWork } from './types'

export default {
  addFirstRecords: (db, teamId) =>
    addFirstEntries(db, teamId, [{ list: 'unit', names: ['个', '台', '套', '把', '张', '双'] }]),

  /** What the workshop lends and hands out to its people. */
  async addSampleRecords(db, teamId, people) {
    const prodIds = await addSampleGoods(db, teamId, {
      设备: [
        { prodName: '投影仪', remark: '含遥控器和电源线', unit: '台', prodType: 'LEND', initQty: '2' },
        { prodName: '冲击钻', remark: '用完请清理钻头', unit: '把', prodType: 'LEND', initQty: '3' },
      ],
      耗材: [
        { prodName: '砂纸', remark: '240目', unit: '张', prodType: 'DRAW', initQty: '200' },
        { prodName: '工作手套', unit: '双', initQty: '40' },
      ],
    })
    await addSampleNotes(db, teamId, people, prodIds, [
      {
        daysAgo: 5,
        direction: 'in',
        lines: [
          [2, '100'],
          [3, '20'],
        ],
      },
    ])
    await addSampleRequests(db, teamId, people, prodIds, [
      { who: 'zhou', daysAgo: 12, status: '已归还', dueDaysAgo: 10, lines: [[1, '2']], remark: '安装展示架' },
      { who: 'sun', daysAgo: 9, status: '待归还', dueDaysAgo: 2, lines: [[0, '1']], remark: '客户现场演示' },
      { who: 'wu', daysAgo: 4, status: '已出库', lines: [[3, '2']] },
      {
        who: 'zhou',
        daysAgo: 3,
        status: '已拒绝',
        dueDaysAgo: 1,
        lines: [[0, '2']],
        approveRemark: '还有一台借出未还，请先借一台',
      },
      { who: 'lin', daysAgo: 1, status: '待归还', dueDaysAgo: 0, lines: [[1, '1']] },
      {
        who: 'zhou',
        daysAgo: 1,
        status: '待出库',
        lines: [
          [2, '20'],
          [3, '1'],
        ],
      },
      { who: 'sun', daysAgo: 0, status: '待审批', dueDaysAgo: 0, lines: [[1, '1']], remark: '今天下午修柜门' },
    ])
  },
} satisfies ProductWork
