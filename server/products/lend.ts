import { addSampleGoods, addSampleNotes } from '../demo/goods'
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
  },
} satisfies ProductWork
