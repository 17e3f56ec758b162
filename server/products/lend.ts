import { addSampleGoods, addSampleNotes } from '../demo/goods'
import { addSampleRequests } from '../demo/lend'
import { addFirstEntries } from '../subjects/firstEntries'
import type { ProductWork } from './types'

export default {
  addFirstRecords: (db, teamId) =>
    addFirstEntries(db, teamId, [{ list: 'unit', names: ['个', '台', '套', '把', '张', '双'] }]),

  /** What the bakery lends and hands out to its people. */
  async addSampleRecords(db, teamId, people) {
    const prodIds = await addSampleGoods(db, teamId, {
      设备: [
        { prodName: '投影仪', remark: '含遥控器和电源线', unit: '台', prodType: 'LEND', initQty: '2' },
        { prodName: '保温箱', remark: '用完请洗净晾干', unit: '个', prodType: 'LEND', initQty: '3' },
      ],
      耗材: [
        { prodName: '裱花袋', remark: '一次性，中号', unit: '个', prodType: 'DRAW', initQty: '200' },
        { prodName: '隔热手套', unit: '双', initQty: '40' },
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
      { who: 'zhou', daysAgo: 12, status: '已归还', dueDaysAgo: 10, lines: [[1, '2']], remark: '婚礼甜品台' },
      { who: 'sun', daysAgo: 9, status: '待归还', dueDaysAgo: 2, lines: [[0, '1']], remark: '给客户看新品' },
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
      { who: 'sun', daysAgo: 0, status: '待审批', dueDaysAgo: 0, lines: [[1, '1']], remark: '今天下午送下午茶' },
    ])
  },
} satisfies ProductWork
