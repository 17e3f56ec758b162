/*
 * Gives one team sample customers, price levels, sales, quotations and a short discussion. The
 * constants hold the goods and the quotations, with dates as days before today, and the function
 * turns them into records. Its order matters: customers need the ids of the stored levels, and the
 * comments need the id of a stored quotation.
 */
import { and, asc, eq, sql } from 'drizzle-orm'
import type { Database } from '../database'
import { replaceCustomerLevels, saveQuotations, saveSales } from '../domain/jxc/exchange'
import { changeSettings } from '../domain/teamRecord'
import { comment } from '../tables/comments'
import { inventoryCustomer, inventoryLevel, quotation } from '../tables/jxc'
import { dateAgo } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

type Goods = [prodName: string, prodSpec: string, unit: string, taxPrice: string]
/**
 * `satisfies` checks the tuples but keeps the literal keys, so that a misspelt name in a
 * quotation's `lines` fails to compile.
 */
const goods = {
  croissant: ['黄油可颂', '80克', '个', '6.5'],
  bagel: ['原味贝果', '100克', '个', '5.8'],
  toast: ['吐司', '北海道，450克', '条', '12'],
  cake: ['定制庆典蛋糕', '三层，可印标志', '个', '680'],
  tea: ['企业下午茶套餐', '每人份', '份', '38'],
} satisfies Record<string, Goods>

interface Quote {
  daysAgo: number
  cusNo: string
  who: SamplePersonKey
  lines: readonly [goods: keyof typeof goods, qty: string, remark?: string][]
  remark?: string
  ifApprove?: 'Y'
}

const quotes: readonly Quote[] = [
  {
    daysAgo: 21,
    cusNo: '100001',
    who: 'sun',
    ifApprove: 'Y',
    lines: [
      ['croissant', '200'],
      ['bagel', '45', '分两天送'],
    ],
  },
  { daysAgo: 12, cusNo: '100002', who: 'sun', ifApprove: 'Y', lines: [['toast', '30']] },
  {
    daysAgo: 4,
    cusNo: '100004',
    who: 'ayi',
    lines: [
      ['tea', '25'],
      ['cake', '1', '写“乔迁之喜”'],
    ],
  },
  {
    daysAgo: 1,
    cusNo: '100001',
    who: 'sun',
    remark: '每天早上七点前送到，月底结算',
    lines: [
      ['croissant', '300'],
      ['bagel', '100'],
      ['toast', '24'],
      ['tea', '12', '试吃'],
    ],
  },
]

/**
 * Adds customers, sales and quotations, as a company's own inventory program would send them. Three of the customers
 * are also in the CRM.
 */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  await changeSettings(db, { teamId }, { ifEnableApproveDoc: 'Y', ifEnableBranch: 'Y', ifEnableVat: 'Y' })
  await replaceCustomerLevels(db, teamId, ['批发', '零售'])
  const levels = await db
    .select()
    .from(inventoryLevel)
    .where(eq(inventoryLevel.teamId, teamId))
    .orderBy(asc(inventoryLevel.sort))
  // Taken by position: 批发 must come first in the order of `sort`. Changing the order of the names
  // passed above would give the customers the wrong levels.
  const [wholesale, retail] = levels.map(({ levelId }) => levelId)
  await db.insert(inventoryCustomer).values([
    { teamId, cusNo: '100001', cusName: '云栖咖啡', mobile: '13900010001', levelId: wholesale, salesId: people.sun },
    { teamId, cusNo: '100002', cusName: '湖畔书房', mobile: '13900010002', levelId: retail, salesId: people.sun },
    {
      teamId,
      cusNo: '100004',
      cusName: '远山设计事务所',
      mobile: '13900010004',
      levelId: retail,
      salesId: people.ayi,
    },
    { teamId, cusNo: '200001', cusName: '丰收面粉厂', tel: '13900000001' },
  ])

  const sale = { cusNo: '100001', cusName: '' }
  await saveSales(db, teamId, 'so', [
    { ...sale, docNo: 'SO0001', docDate: dateAgo(20), taxAmt: '1560' },
    { ...sale, docNo: 'SO0002', docDate: dateAgo(3), taxAmt: '1820.5' },
  ])
  await saveSales(db, teamId, 'sd', [{ ...sale, docNo: 'SD0001', docDate: dateAgo(19), taxAmt: '1560' }])

  // The number is the date without hyphens, then the place in the list from 1: if today is
  // 2024-03-28, the quotation of 21 days ago becomes BJ202403071. The place keeps two quotations
  // of one day apart. `cusNo` and `ifApprove` pass through in `...quote`.
  await saveQuotations(
    db,
    teamId,
    quotes.map(({ daysAgo, who, lines, remark = '', ...quote }, index) => ({
      ...quote,
      quoNo: `BJ${dateAgo(daysAgo).replaceAll('-', '')}${index + 1}`,
      quoDate: dateAgo(daysAgo),
      cusName: '',
      salesId: people[who],
      branchName: '河坊街店',
      vatRate: '13',
      remark,
      userName: '吴霜降',
      itemList: lines.map(([name, qty, remark = '']) => {
        const [prodName, prodSpec, unit, taxPrice] = goods[name]
        return { prodName, prodSpec, unit, taxPrice, qty, remark, imgUrl: '' }
      }),
    })),
  )
  // Moves the creation time to 10:20 on the day of each quotation, so that old ones don't seem to
  // be made at the time of the insert. This changes all quotations of the team, so it belongs in a
  // team that has no others.
  await db
    .update(quotation)
    .set({ createDate: sql`${quotation.quoDate} + time '10:20'` })
    .where(eq(quotation.teamId, teamId))
  // Finds the quotation with `daysAgo: 1`. Exactly one in `quotes` should have that day: with
  // none, `latest!.docId` throws, and with two, either could get the comments.
  const isLatest = and(eq(quotation.teamId, teamId), eq(quotation.quoDate, dateAgo(1)))
  const [latest] = await db.select({ docId: quotation.quoId }).from(quotation).where(isLatest)
  const about = { teamId, docType: 'quo', docId: latest!.docId }
  // The talk fits that quotation, which has 24 toasts at 12, fewer than the 30 that would bring
  // the price to 11. Both times are after its creation at 10:20.
  await db.insert(comment).values([
    { ...about, userId: people.sun, detail: '沈老板问吐司能不能再便宜一点', replyDate: `${dateAgo(1)} 11:05:00` },
    { ...about, userId: people.zhao, detail: '满30条可以给11块 @孙芒种 ', replyDate: `${dateAgo(1)} 11:32:00` },
  ])
}
