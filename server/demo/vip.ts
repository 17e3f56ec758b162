/*
 * Builds a month of trade for a bakery's shop from short lists that refer to each other by index.
 * Goods and their deliveries come first, then settings, members, card top-ups and finally sales,
 * since each step uses ids or balances from earlier ones. Top-ups, sales and the shipment go
 * through the same domain functions as the imports provide, with one member of the team as the
 * seller, while levels and members are inserted directly.
 */
import { eq } from 'drizzle-orm'
import { sumMoney } from '../../rules/money'
import { levelPrice, priceLine } from '../../rules/vip'
import { findTeamAndMember, type Membership } from '../calls/guards'
import type { Database } from '../database'
import { changeSettings } from '../domain/teamRecord'
import { createCharge } from '../domain/vip/charges'
import { createSale } from '../domain/vip/sales'
import { ship } from '../domain/vip/shipments'
import { goods } from '../tables/goods'
import { customer, customerLevel, sale } from '../tables/vip'
import { dateAgo } from './shared/dates'
import { addSampleGoods, addSampleStockNotes, type SampleGoods, type SampleStockNote } from './shared/goods'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

/** Goods of the bakery's shop. Other lists name them by their index in this one. */
const sold = {
  面包: [
    { prodName: '黄油可颂', icon: 'mdiFoodCroissant', prodSpec: '80克', unit: '个', stdPrice: '9.5' },
    { prodName: '吐司', icon: 'mdiBreadSlice', prodSpec: '北海道，450克', unit: '条', stdPrice: '18' },
  ],
  蛋糕: [
    { prodName: '草莓奶油蛋糕', icon: 'mdiCakeVariant', prodSpec: '六寸', unit: '个', stdPrice: '138', ifTop: 'Y' },
    { prodName: '巴斯克芝士', icon: 'mdiCheese', prodSpec: '四寸', unit: '个', stdPrice: '68' },
  ],
  服务: [
    {
      prodName: '烘焙体验课',
      icon: 'mdiChefHat',
      prodSpec: '两小时，含材料',
      unit: '次',
      stdPrice: '168',
      ifGoods: 'N',
    },
    { prodName: '生日布置', icon: 'mdiBalloon', prodSpec: '门店内', unit: '次', stdPrice: '299', ifGoods: 'N' },
  ],
} satisfies SampleGoods
/**
 * Index of the baking lesson in `sold`, counted through all groups: bread has 0 and 1, cakes 2 and
 * 3, services 4 and 5.
 */
const course = 4

/**
 * One delivery, repeated on five days in `notes`. It leaves out 4 and 5, which are services with
 * `ifGoods` 'N'.
 */
const delivery = {
  direction: 'in',
  noteType: '采购入库',
  lines: [
    [0, '25', '4.2'],
    [1, '6', '8'],
    [2, '2', '60'],
    [3, '2', '28'],
  ],
} satisfies Partial<SampleStockNote>
/**
 * Deliveries have to keep ahead of `month`. Toast is the tightest: the first two bring 6 + 6 = 12
 * loaves, and the sales up to 15 days ago take 1 + 5 + 6 = 12. Croissants come to 5 × 25 = 125,
 * against 112 sold and 5 given out for tasting.
 */
const notes: SampleStockNote[] = [
  ...[28, 21, 14, 7, 1].map((daysAgo) => ({ ...delivery, daysAgo })),
  { daysAgo: 1, direction: 'out', noteType: '其他', lines: [[0, '5', '4.2']], remark: '试吃' },
]

/**
 * `regulars` refer to a level by its index here, which starts at 0, and not by `sortId`, which
 * starts at 1.
 */
const levels = [
  { sortId: 1, levelName: '金卡', disRate: '0.9' },
  { sortId: 2, levelName: '银卡', disRate: '0.95' },
]

/** Members of the shop. Other lists name them by their index in this one. */
const regulars: { cusName: string; mobile: string; level?: number; sales: SamplePersonKey }[] = [
  { cusName: '陈谷雨', mobile: '13700000001', level: 0, sales: 'zhao' },
  { cusName: '许小雪', mobile: '13700000002', level: 1, sales: 'sun' },
  { cusName: '何秋分', mobile: '13700000003', level: 1, sales: 'sun' },
  { cusName: '马惊蛰', mobile: '13700000004', sales: 'zhao' },
]

/** Top-ups of members' cards: money (`chargeAmt`, for which they pay `recAmt`) or a number of baking lessons. */
const charges = [
  { daysAgo: 28, who: 0, chargeAmt: '1100', recAmt: '1000' },
  { daysAgo: 28, who: 1, chargeAmt: '500', recAmt: '500' },
  { daysAgo: 28, who: 2, chargeAmt: '300', recAmt: '300' },
  { daysAgo: 28, who: 0, uses: '5' },
  // With records of today, a report of the current month has content even on its first day.
  { daysAgo: 0, who: 1, uses: '5' },
  { daysAgo: 0, who: 2, chargeAmt: '330', recAmt: '300' },
]

/**
 * A sale with `order` must have `who` too: `addSales` copies the address from the member and would
 * throw without one.
 */
interface SampleSale {
  daysAgo: number
  /** Index of the member in `regulars`; a customer without a card if left out. */
  who?: number
  /** Quantities by index of the goods. */
  buys: Record<number, string>
  /** Way of paying: cash or card. Nothing is paid if left out. */
  pays?: 'recAmt' | 'lessChargeAmt'
  /** Set if the goods are sent to the customer. */
  order?: 'shipped' | 'waiting'
}

/**
 * Card payments are left to members 0, 1 and 2, who have money top-ups from 28 days ago, before
 * the first sale. These cover the purchases even without a discount: member 2 spends at most 68 +
 * 93 = 161 of 300. Member 3 has no top-up, and the sale without `pays` is theirs.
 */
const month: SampleSale[] = [
  { daysAgo: 27, who: 0, buys: { 2: '1' }, pays: 'lessChargeAmt' },
  { daysAgo: 26, buys: { 0: '12' }, pays: 'recAmt' },
  { daysAgo: 24, who: 1, buys: { 0: '4', 1: '1' }, pays: 'lessChargeAmt' },
  { daysAgo: 22, who: 2, buys: { 3: '1' }, pays: 'lessChargeAmt' },
  { daysAgo: 20, buys: { 0: '20', 1: '5' }, pays: 'recAmt' },
  { daysAgo: 17, who: 3, buys: { 2: '2', 5: '1' } },
  { daysAgo: 15, buys: { 1: '6' }, pays: 'recAmt' },
  { daysAgo: 13, who: 0, buys: { 0: '10', 3: '2' }, pays: 'lessChargeAmt', order: 'shipped' },
  { daysAgo: 10, buys: { 0: '24' }, pays: 'recAmt' },
  { daysAgo: 8, who: 1, buys: { 2: '1' }, pays: 'lessChargeAmt' },
  { daysAgo: 6, buys: { 4: '2' }, pays: 'recAmt' },
  { daysAgo: 4, who: 2, buys: { 0: '6', 1: '2' }, pays: 'lessChargeAmt' },
  { daysAgo: 2, buys: { 0: '18', 3: '1' }, pays: 'recAmt' },
  { daysAgo: 1, who: 3, buys: { 2: '1', 0: '10' }, pays: 'recAmt', order: 'waiting' },
  { daysAgo: 0, who: 0, buys: { 1: '2' }, pays: 'lessChargeAmt' },
  { daysAgo: 0, buys: { 0: '8', 1: '1' }, pays: 'recAmt' },
]

/** Adds a month of the shop: members with cards, sales, a debt, a parcel and an open order. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  const prodIds = await addSampleGoods(db, teamId, people, sold)
  await addSampleStockNotes(db, teamId, people, prodIds, notes)
  const settings = { ifEnableSo: 'Y', ifEnableAmtCard: 'Y', ifEnableTimesCard: 'Y', stdFreight: '8' }
  await changeSettings(db, { teamId }, settings)
  const members = await addMembers(db, teamId, people)
  // The cast leaves out the case that nothing is found, so `people.lin` must already belong to the
  // team.
  const seller = (await findTeamAndMember(db, teamId, people.lin)) as Membership
  // Cards are filled before `addSales` spends from them.
  await fillCards(db, seller, members, prodIds)
  await addSales(db, seller, members, prodIds)
}

type Member = typeof customer.$inferSelect

async function addMembers(db: Database, teamId: string, people: SampleUserIds): Promise<Member[]> {
  const levelIds = await db
    .insert(customerLevel)
    .values(levels.map((level) => ({ ...level, teamId })))
    .returning({ levelId: customerLevel.levelId })
  // The returned members must keep the order of `regulars`, as charges and sales pick them by
  // index. Numbers run from 100001. The test for `undefined` matters because level 0 is a real
  // level, which a plain truth test would turn into null.
  return db
    .insert(customer)
    .values(
      regulars.map(({ cusName, mobile, level, sales }, index) => ({
        ...{ teamId, cusNo: String(100_001 + index), cusName, mobile, salesId: people[sales] },
        levelId: level === undefined ? null : levelIds[level]!.levelId,
        ...{ recManName: cusName, recMobile: mobile, recAddress: `杭州市上城区河坊街${index + 8}号` },
      })),
    )
    .returning()
}

/**
 * Starting values for a sale. Spread this first, so that the amounts actually paid replace the
 * zeros.
 */
const unpaid = { remark: '', freightAmt: '0', disAmt: '0', lessChargeAmt: '0', recAmt: '0' }

/** Tops up the members' cards, and records that one member has used a baking lesson. */
async function fillCards(db: Database, seller: Membership, members: Member[], prodIds: string[]) {
  const ofCourse = { prodId: prodIds[course]!, remark: '' }
  for (const { daysAgo, who, uses, chargeAmt = '0', recAmt = '0' } of charges) {
    // `uses` decides the kind of top-up. With it, the charge is 'times' and has one item, such as
    // 5 lessons at 140 each, while both amounts stay '0'. Without it, the charge is 'amt' with its
    // amounts and no items.
    await createCharge(db, seller, {
      ...{ cusId: members[who]!.cusId, chargeDate: dateAgo(daysAgo), chargeAmt, recAmt, remark: '' },
      chargeType: uses ? 'times' : 'amt',
      itemList: uses ? [{ ...ofCourse, qty: uses, price: '140' }] : [],
    })
  }
  // Member 0 uses one of the five lessons from 28 days ago, so this has to follow the loop.
  await createSale(db, seller, {
    ...{ ...unpaid, bizType: 'times', ifSo: 'N', cusId: members[0]!.cusId, saleDate: dateAgo(3) },
    itemList: [{ ...ofCourse, qty: '1', disRate: '1' }],
  })
}

async function addSales(db: Database, seller: Membership, members: Member[], prodIds: string[]) {
  const prices = await db.select().from(goods).where(eq(goods.teamId, seller.team.teamId))
  for (const { daysAgo, who, buys, pays, order } of month) {
    const member = who === undefined ? undefined : members[who]
    const level = who === undefined ? undefined : regulars[who]!.level
    const disRate = level === undefined ? '1' : levels[level]!.disRate
    // Object keys are strings, hence `Number(index)`, which leads through `prodIds` to the stored
    // goods and their standard price. Integer keys are listed in ascending order, so `{ 2: '1', 0:
    // '10' }` puts the croissants first.
    const itemList = Object.entries(buys).map(([index, qty]) => {
      const { prodId, stdPrice } = prices.find((each) => each.prodId === prodIds[Number(index)])!
      // The member's discount is already in the price, so the line's own rate stays '1'. Passing
      // `disRate` on here would apply it twice.
      return { prodId, qty, stdPrice: levelPrice(stdPrice, disRate), disRate: '1', remark: '' }
    })
    const saleAmt = sumMoney(itemList.map((line) => priceLine(line).amt))
    const date = dateAgo(daysAgo)
    // `pays` is itself the name of the amount field that receives the full sum. The sale from 17
    // days ago has none, so its 2 × 138 + 299 = 575 remains unpaid.
    const { saleId } = await createSale(db, seller, {
      ...unpaid,
      ...(pays && { [pays]: saleAmt }),
      ...(order && { recManName: member!.recManName, recMobile: member!.recMobile, recAddress: member!.recAddress }),
      bizType: 'amt',
      ifSo: order ? 'Y' : 'N',
      cusId: member?.cusId,
      saleDate: date,
      itemList,
    })
    // Sales over the counter and the waiting order end here; the latter stays open because nothing
    // ships it.
    if (order !== 'shipped') continue
    // `createSale` is used only for its id here, while `ship` needs the whole stored row.
    const [written] = await db.select().from(sale).where(eq(sale.saleId, saleId))
    const parcel = { ...written!, sdDate: date, expressNo: 'SF1400000000001', expressCo: '顺丰速运' }
    // Lists every product of the sale, so the order goes out in a single parcel.
    const shipped = itemList.map(({ prodId }) => prodId)
    await ship(db, seller, written!, shipped, parcel)
  }
}
