/*
 * Sets up a store-room in steps that build on each other: settings, partners, goods, then the
 * notes that move stock in and out. The notes refer to partners by the ids returned from the
 * insert, and to goods by their position in the list, so the order of both lists matters.
 */
import type { Database } from '../database'
import { changeSettings } from '../domain/teamRecord'
import { partner } from '../tables/goods'
import { addSampleGoods, addSampleStockNotes } from './shared/goods'
import type { SampleUserIds } from './shared/people'

/** Adds a bakery's store-room, with a month of deliveries. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  await changeSettings(db, { teamId }, { ifEnablePrice: 'Y', ifEnableStockWarn: 'Y' })
  // The names are bound by position, so a new partner belongs at the end of the list, or `mill`,
  // `dairy` and `shop` would point to the wrong rows.
  const [mill, dairy, shop] = await db
    .insert(partner)
    .values([
      { teamId, refName: '丰收面粉厂', mobile: '13900000001', remark: '每周二送货' },
      { teamId, refName: '青草地乳业', mobile: '13900000002', tel: '0571-8000000' },
      { teamId, refName: '河坊街门店', mobile: '13900000003' },
    ])
    .returning({ refId: partner.refId })
  // Positions count on through the groups: 0 to 3 are the ingredients, 4 and 5 the packaging.
  // Goods inserted in the middle would shift the numbers that the notes below use.
  const prodIds = await addSampleGoods(db, teamId, people, {
    原料: [
      {
        prodName: '高筋面粉',
        icon: 'mdiBarley',
        prodSpec: '25公斤/袋',
        unit: '袋',
        initQty: '10',
        initPrice: '96',
        inPrice: '98',
        outPrice: '98',
        lowQty: '8',
        highQty: '60',
      },
      {
        prodName: '细砂糖',
        icon: 'mdiSpoonSugar',
        prodSpec: '一级',
        unit: '公斤',
        initQty: '30',
        initPrice: '7.2',
        inPrice: '7.5',
        outPrice: '7.5',
        lowQty: '10',
      },
      {
        prodName: '淡奶油',
        icon: 'mdiBowlMix',
        prodSpec: '1升/盒，冷藏',
        unit: '盒',
        inPrice: '38',
        outPrice: '38',
        lowQty: '12',
      },
      {
        prodName: '无盐黄油',
        icon: 'mdiCube',
        prodSpec: '454克/块，冷冻',
        unit: '块',
        inPrice: '32.5',
        outPrice: '32.5',
        highQty: '20',
      },
    ],
    包装: [
      {
        prodName: '六寸蛋糕盒',
        icon: 'mdiGift',
        prodSpec: '含底托和丝带',
        unit: '个',
        initQty: '100',
        initPrice: '3.2',
        inPrice: '3.2',
        outPrice: '5',
      },
      { prodName: '牛皮纸袋', icon: 'mdiShopping', prodSpec: '中号', unit: '个', inPrice: '0.35', outPrice: '0.5' },
    ],
  })
  // Each line is a position in `prodIds`, a quantity and a price. The quantities are chosen to
  // pass both stock limits: cream comes to 24 - 10 - 9 = 5, below its `lowQty` of 12, and butter
  // to 30 - 4 - 1 = 25, above its `highQty` of 20. Both goods have no `initQty`, and their first
  // delivery comes before anything goes out. Keep this balance when changing a note.
  await addSampleStockNotes(db, teamId, people, prodIds, [
    {
      daysAgo: 28,
      direction: 'in',
      refId: mill!.refId,
      lines: [
        [0, '20', '98'],
        [1, '25', '7.5'],
      ],
    },
    {
      daysAgo: 24,
      direction: 'in',
      refId: dairy!.refId,
      lines: [
        [2, '24', '38'],
        [3, '30', '32.5'],
      ],
    },
    {
      daysAgo: 21,
      direction: 'out',
      refId: shop!.refId,
      lines: [
        [0, '6', '98'],
        [1, '8.5', '7.5'],
        [2, '10', '38'],
        [3, '4', '32.5'],
      ],
    },
    { daysAgo: 14, direction: 'in', lines: [[5, '500', '0.35']], remark: '一年的量' },
    {
      daysAgo: 12,
      direction: 'out',
      refId: shop!.refId,
      lines: [
        [4, '40', '5'],
        [5, '120', '0.5'],
      ],
    },
    { daysAgo: 6, direction: 'in', refId: mill!.refId, lines: [[0, '10', '101.5']], remark: '涨价了' },
    {
      daysAgo: 2,
      direction: 'out',
      refId: shop!.refId,
      lines: [
        [0, '8', '98'],
        [2, '9', '38'],
      ],
    },
    {
      daysAgo: 0,
      direction: 'out',
      lines: [
        [3, '1', '32.5'],
        [5, '30', '0.5'],
      ],
      remark: '试做新品',
    },
  ])
}
