import { addSampleGoods, addSampleNotes, type SampleNote } from '../demo/goods'
import { addSampleSales } from '../demo/vip'
import { addFirstEntries } from '../subjects/firstEntries'
import { dailyTakings } from '../subjects/vip/reports'
import { customer } from '../tables/vip'
import type { ProductWork } from './types'

export default {
  async addFirstRecords(db, teamId) {
    await addFirstEntries(db, teamId, [{ list: 'unit', names: ['个', '件', '盒', '箱', '袋', '条', '次'] }])
    await db.insert(customer).values({ teamId, cusName: '散客', ifSanke: 'Y' })
  },

  /** What the bakery's shop sells. */
  async addSampleRecords(db, teamId, people) {
    const prodIds = await addSampleGoods(db, teamId, {
      面包: [
        { prodName: '黄油可颂', prodSpec: '80克', unit: '个', stdPrice: '9.5' },
        { prodName: '吐司', prodSpec: '北海道，450克', unit: '条', stdPrice: '18' },
      ],
      蛋糕: [
        { prodName: '草莓奶油蛋糕', prodSpec: '六寸', unit: '个', stdPrice: '138', ifTop: 'Y' },
        { prodName: '巴斯克芝士', prodSpec: '四寸', unit: '个', stdPrice: '68' },
      ],
      服务: [
        { prodName: '烘焙体验课', prodSpec: '两小时，含材料', unit: '次', stdPrice: '168', ifGoods: 'N' },
        { prodName: '生日布置', prodSpec: '门店内', unit: '次', stdPrice: '299', ifGoods: 'N' },
      ],
    })
    const deliveries = [28, 21, 14, 7, 1].map((daysAgo) => ({
      daysAgo,
      direction: 'in' as const,
      noteType: '采购入库',
      lines: [
        [0, '25', '4.2'],
        [1, '6', '8'],
        [2, '2', '60'],
        [3, '2', '28'],
      ] satisfies SampleNote['lines'],
    }))
    await addSampleNotes(db, teamId, people, prodIds, [
      ...deliveries,
      { daysAgo: 1, direction: 'out', noteType: '其他', lines: [[0, '5', '4.2']], remark: '试吃' },
    ])
    await addSampleSales(db, teamId, people, prodIds)
  },

  dailyReport: dailyTakings,
} satisfies ProductWork
