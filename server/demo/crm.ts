/*
 * Builds the sales data of a bakery: customers and leads, then everything that hangs on them.
 * `addCustomersAndLeads` returns a map from names to ids, and the later steps look up their
 * customer there, so it has to run before them and the names in the lists have to match. Ages are
 * given in days and turned into dates relative to today, with negative numbers for the future, so
 * that the data looks current whenever it is added. Several steps pick rows from an insert by
 * position, which ties them to the order of the lists.
 */
import { and, eq, sql } from 'drizzle-orm'
import type { ActType } from '../../rules/crm'
import { today } from '../../rules/dates'
import { lineAmount } from '../../rules/goods'
import { sumMoney } from '../../rules/money'
import type { Database } from '../database'
import { addFirstEntries } from '../domain/firstEntries'
import { changeSettings } from '../domain/teamRecord'
import { comment } from '../tables/comments'
import { crmClaim, crmContact, crmField, crmRecord } from '../tables/crm'
import {
  crmAct,
  crmAgent,
  crmDeal,
  crmDealLine,
  crmMarketAct,
  crmMarketCus,
  crmOppt,
  reminder,
} from '../tables/crmDeals'
import { dictionaryEntry } from '../tables/dictionary'
import { goods } from '../tables/goods'
import { dateAgo } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'
import { addSampleVisits } from './shared/signIns'

/** Adds the bakery's customers and leads, with visits, opportunities and sales. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  // Comes first, so that the tags, types and statuses that the records mention by name are there.
  await addWords(db, teamId)
  await changeSettings(db, { teamId }, settings)
  const cusIds = await addCustomersAndLeads(db, teamId, people)
  await addContacts(db, teamId, people, cusIds)
  await addOpportunitiesAndActs(db, teamId, people, cusIds)
  await addDeals(db, teamId, people, cusIds)
  await addReminders(db, teamId, people, cusIds)
  await addTasting(db, teamId, people, cusIds)
  await addAgents(db, teamId, cusIds)
  // Takes no customer ids, so these visits don't depend on the steps above.
  await addSampleVisits(db, teamId, people)
}

/**
 * Switches are 'Y' and numbers are text, as in the other settings.
 */
const settings = {
  ifEnablePublicCus: 'Y',
  ifFreeClainCus: 'Y',
  ifEnablePublicLead: 'Y',
  ifFreeClainLead: 'Y',
  ifEnableSaleProcess: 'Y',
  advanceNoticeDay: '3',
}

/**
 * Two time limits in days for each status of leads and customers. After the first, they should have moved on to another
 * status. After the second without any progress, they should go back to the public pool.
 */
const rules = { 初步接触: ['14', '30'], 需求确认: ['14', '30'], 方案报价: ['10', '45'], 商务谈判: ['15', '45'] }

/** Adds the bakery's tags, types and statuses, and sets the time limits in `rules`. */
async function addWords(db: Database, teamId: string) {
  // The statuses of opportunities take three groups because `details` applies to all names of a
  // group and each status has its own `winRate`. The opportunities below repeat these rates.
  await addFirstEntries(db, teamId, [
    { list: 'crm/custag', names: ['咖啡馆', '企业下午茶', '生日蛋糕', '老客户介绍'] },
    { list: 'crm/opptType', names: ['长期供货', '活动订单'] },
    { list: 'crm/opptStatus', details: { winRate: '20' }, names: ['初步沟通'] },
    { list: 'crm/opptStatus', details: { winRate: '50' }, names: ['已报价'] },
    { list: 'crm/opptStatus', details: { winRate: '80' }, names: ['准备签约'] },
  ])
  // These statuses aren't added above, so they must already be in the team's dictionary; otherwise
  // the update finds nothing. It matches by name without regard to the list, so a status that
  // leads and customers share gets the same limits in both.
  for (const [status, [alertDay, setPublicDay]] of Object.entries(rules)) {
    // The `||` of jsonb merges this into `details`: these three keys are set or replaced, and
    // others stay. For 方案报价, the limits become 10 and 45.
    const rule = JSON.stringify({ ifEnableSaleProcess: 'Y', alertDay, setPublicDay })
    await db
      .update(dictionaryEntry)
      .set({ details: sql`${dictionaryEntry.details} || ${rule}::jsonb` })
      .where(and(eq(dictionaryEntry.teamId, teamId), eq(dictionaryEntry.name, status)))
  }
}

/**
 * A customer or a lead in short form; `asRow` converts it. Properties that `asRow` doesn't pick
 * out go into the row under their own names, so they have to be named like columns.
 */
interface SampleRecord {
  /**
   * Serves as the key in `CusIds`, so it must be unique across customers and leads: of two equal
   * names, the later would hide the earlier.
   */
  cusName: string
  /** The salesperson; left out if the record is in the public pool. */
  who?: SamplePersonKey
  /**
   * Days since creation, and also since the salesperson took over the record. With 0, the time of
   * creation is left to the database.
   */
  daysAgo: number
  /** Number of days since the record got its status, if that was later than its creation. */
  statusDaysAgo?: number
  /**
   * Must be spelt as in the dictionary to fall under `rules`. May be empty for a lead that nobody
   * has worked on.
   */
  status: string
  level?: string
  tags?: string[]
  man?: [manName: string, sex: '男' | '女']
  mobile?: string
  tel?: string
  /**
   * Becomes the last part of `region`, after the province and the city.
   */
  district: string
  address: string
  /** Longitude and latitude in GCJ-02, the coordinates of Chinese maps. */
  place?: [number, number]
  comeFrom?: string
  remark?: string
  birthdate?: string
  /** Values of the team's two custom fields: time of delivery and number of diners. */
  own?: [delivery: string, people: string]
}

/**
 * The ages are chosen against `rules`: the record in 方案报价 for 12 days is past its first limit of
 * 10, while the one in 商务谈判 for 5 days is within its 15. The first customer's birthday is always
 * today, as only the year is fixed; 1988 is a leap year, so 29 February works too. The one without
 * `who` is in the public pool and is looked up by name for its earlier claim.
 */
const customers: SampleRecord[] = [
  {
    ...{ cusName: '云栖咖啡', who: 'sun', daysAgo: 210, statusDaysAgo: 180, status: '已成交', level: '重要' },
    ...{ tags: ['咖啡馆', '老客户介绍'], man: ['沈立夏', '女'], mobile: '13900010001' },
    ...{ district: '西湖区', address: '北山街28号', place: [120.1482, 30.2591], comeFrom: '陈谷雨介绍' },
    ...{ remark: '每天早上七点前送到，从后门进', birthdate: `1988${today().slice(4)}`, own: ['早上', '120'] },
  },
  {
    ...{ cusName: '湖畔书房', who: 'sun', daysAgo: 95, statusDaysAgo: 60, status: '已成交', level: '普通' },
    ...{ tags: ['咖啡馆'], man: ['梁小寒', '男'], mobile: '13900010002', tel: '0571-88001122' },
    ...{ district: '西湖区', address: '曙光路120号', place: [120.1397, 30.2659], own: ['中午', '40'] },
  },
  {
    ...{ cusName: '启明软件', who: 'ayi', daysAgo: 40, statusDaysAgo: 12, status: '方案报价', level: '重要' },
    ...{ tags: ['企业下午茶'], man: ['方清明', '女'], mobile: '13900010003' },
    ...{ district: '西湖区', address: '文三路398号6楼', place: [120.1256, 30.2762], comeFrom: '网站留言' },
    ...{ remark: '每周三下午茶，约60人，两人不吃坚果', birthdate: '1991-09-08', own: ['下午', '60'] },
  },
  {
    ...{ cusName: '远山设计事务所', who: 'ayi', daysAgo: 26, statusDaysAgo: 5, status: '商务谈判', level: '普通' },
    ...{ tags: ['企业下午茶', '生日蛋糕'], man: ['罗秋分', '男'], mobile: '13900010004' },
    ...{ district: '拱墅区', address: '湖墅南路188号', place: [120.1571, 30.2868], own: ['下午', '25'] },
  },
  {
    ...{ cusName: '小石榴幼儿园', who: 'zhao', daysAgo: 15, status: '准备签约', level: '重要', tags: ['生日蛋糕'] },
    ...{ man: ['何园长', '女'], mobile: '13900010005' },
    ...{ district: '上城区', address: '清波街61号', place: [120.1603, 30.2418], remark: '每月第一个周五集体生日会' },
  },
  {
    ...{ cusName: '城南茶室', daysAgo: 150, status: '已流失', level: '一般', tags: ['咖啡馆'] },
    ...{ man: ['丁老板', '男'], mobile: '13900010006' },
    ...{ district: '上城区', address: '南宋御街77号', place: [120.1689, 30.2403] },
  },
  {
    ...{ cusName: '拾光民宿', who: 'sun', daysAgo: 0, status: '需求确认', level: '普通' },
    ...{ man: ['白处暑', '女'], mobile: '13900010007' },
    ...{ district: '西湖区', address: '满觉陇路15号', place: [120.1338, 30.2267], comeFrom: '门店到访' },
  },
]

/**
 * The first lead has been in 初步接触 for 34 days, beyond both limits of 14 and 30, and has no entry
 * in `acts`. The last two have no salesperson and so are public.
 */
const leads: SampleRecord[] = [
  {
    ...{ cusName: '蓝鲸健身', who: 'sun', daysAgo: 34, status: '初步接触' },
    ...{ man: ['冯教练', '男'], mobile: '13900020001' },
    ...{ district: '西湖区', address: '天目山路160号', comeFrom: '路过留名片' },
  },
  {
    ...{ cusName: '木棉花店', who: 'sun', daysAgo: 4, status: '需求确认', tags: ['生日蛋糕'] },
    ...{ man: ['苏谷雨', '女'], mobile: '13900020002' },
    ...{ district: '拱墅区', address: '大兜路33号', remark: '想和蛋糕一起卖花束' },
  },
  {
    ...{ cusName: '晨光律师事务所', who: 'ayi', daysAgo: 0, status: '初步接触', tags: ['企业下午茶'] },
    ...{ man: ['顾律师', '女'], tel: '0571-88003344' },
    ...{ district: '上城区', address: '庆春路200号12楼', comeFrom: '沈立夏介绍' },
  },
  {
    ...{ cusName: '桥西咖啡市集', daysAgo: 9, status: '初步接触', tags: ['咖啡馆'] },
    ...{ man: ['小唐', '男'], mobile: '13900020004' },
    ...{ district: '拱墅区', address: '桥弄街9号', comeFrom: '公众号' },
  },
  {
    ...{ cusName: '北岸瑜伽', daysAgo: 2, status: '' },
    ...{ man: ['叶老师', '女'], mobile: '13900020005' },
    ...{ district: '西湖区', address: '古墩路66号' },
  },
]

/** The ids of customers and leads, by their names. */
type CusIds = Record<string, string>

/**
 * Inserts the custom fields, the records and their claims, in this order: records store values
 * under the ids of the fields, and claims need the ids of the records.
 */
async function addCustomersAndLeads(db: Database, teamId: string, people: SampleUserIds): Promise<CusIds> {
  const ownFields = await db
    .insert(crmField)
    .values([
      { teamId, sort: 0, fieldName: '送货时段', fieldType: 'select', fieldData: '早上,中午,下午', ifCus: 'Y' },
      { teamId, sort: 1, fieldName: '用餐人数', fieldType: 'digit', ifCus: 'Y', ifLead: 'Y' },
    ])
    .returning({ fieldId: crmField.fieldId })

  // Leads keep the default, an empty number; only customers are numbered.
  const asRow = (record: SampleRecord, ifCus: 'Y' | 'N', cusNo = '') => {
    // `statusDaysAgo` falls back to `daysAgo`, which works because `daysAgo` is read before it in
    // the same pattern.
    const { who, daysAgo, statusDaysAgo = daysAgo, status, man, district, place, own, ...rest } = record
    // Without `who`, the record has no salesperson, is public, and counts as created by `zhao`. An
    // undefined value leaves the column to its default, which gives records of today their time of
    // creation. `own` is matched to the custom fields by position, so the time of delivery has to
    // come first in both. For the first customer, creation and ownership lie 210 days back, the
    // status 180.
    return {
      ...rest,
      teamId,
      ifCus,
      cusNo,
      salesId: who && people[who],
      ifPublic: who ? ('N' as const) : ('Y' as const),
      creatorId: people[who ?? 'zhao'],
      cusStatus: status,
      manName: man?.[0],
      sex: man?.[1],
      region: `浙江省,杭州市,${district}`,
      gpsJd: place && String(place[0]),
      gpsWd: place && String(place[1]),
      createDate: daysAgo ? `${dateAgo(daysAgo)} 10:15:00` : undefined,
      statusSince: dateAgo(statusDaysAgo),
      ownedSince: dateAgo(daysAgo),
      customValues: own && Object.fromEntries(ownFields.map(({ fieldId }, index) => [fieldId, own[index]!])),
    }
  }
  // Customers get the numbers 100001 to 100007, in the order of their list.
  const added = await db
    .insert(crmRecord)
    .values([
      ...customers.map((customer, index) => asRow(customer, 'Y', String(100_001 + index))),
      ...leads.map((lead) => asRow(lead, 'N')),
    ])
    .returning()
  // Each record with a salesperson gets an open claim that starts at its creation. The time comes
  // from the returned row, so it is also known where the database filled it in.
  const owned = added.flatMap(({ cusId, salesId, createDate }) =>
    salesId ? [{ teamId, cusId, salesId, claimDate: createDate }] : [],
  )
  // Depends on the name in `customers`; if that changes, this must change too.
  const lost = added.find(({ cusName }) => cusName === '城南茶室')!
  // A claim that is over: `ayi` held the customer from 150 until 30 days ago. This explains why
  // the record itself has no salesperson now.
  const ended = { finishStatus: '丢公海', finishReason: '换了供应商', finishDate: `${dateAgo(30)} 16:40:00` }
  await db
    .insert(crmClaim)
    .values([
      ...owned.map((claim) => ({ ...claim, finishStatus: '', finishReason: '' })),
      { teamId, cusId: lost.cusId, salesId: people.ayi, claimDate: lost.createDate, ...ended },
    ])
  // The later steps find their customers and leads through this map.
  return Object.fromEntries(added.map(({ cusName, cusId }) => [cusName, cusId]))
}

async function addContacts(db: Database, teamId: string, people: SampleUserIds, cusIds: CusIds) {
  // Both contacts belong to the same customer; the first repeats the name and number that the
  // customer's own record has.
  const contact = { teamId, editorId: people.sun, cusId: cusIds.云栖咖啡 }
  await db.insert(crmContact).values([
    { ...contact, manName: '沈立夏', sex: '女', post: '店主', mobile: '13900010001' },
    { ...contact, manName: '小江', sex: '男', post: '早班店员', mobile: '13900010011', remark: '收货找他' },
  ])
}

/**
 * Text of a date and time. Negative numbers lie ahead: `at(-2, '10:00:00')` is the day after
 * tomorrow at ten.
 */
const at = (daysAgo: number, time: string) => `${dateAgo(daysAgo)} ${time}`

type Visit = [daysAgo: number, who: SamplePersonKey, cusName: string, actType: ActType, detail: string]

/**
 * Newest first. The entry at index 3 gets the comments about monthly payment, so new entries above
 * it would move them to another visit.
 */
const acts: Visit[] = [
  [0, 'sun', '拾光民宿', '拜访', '看了早餐区，想要每天20份可颂，周末加倍。约好送样品。'],
  [0, 'ayi', '晨光律师事务所', '打电话', '顾律师说行政部下周定下午茶供应商，先发一份菜单。'],
  [0, 'zhao', '小石榴幼儿园', '发微信', '合同已发何园长，等她盖章。'],
  [1, 'ayi', '远山设计事务所', '拜访', '罗秋分希望月结，价格可以，等财务确认。'],
  [1, 'sun', '云栖咖啡', '拜访', '新品贝果试吃，沈立夏想先上十个。'],
  [3, 'sun', '木棉花店', '打电话', '周年店庆花束配蛋糕，想看看包装。'],
  [4, 'ayi', '启明软件', '发邮件', '发了60人的下午茶方案，两人不吃坚果的单独包装。'],
  [8, 'ayi', '启明软件', '拜访', '看过茶水间，摆台位置在前台左侧。'],
  [12, 'sun', '湖畔书房', '打电话', '中午送货晚了十分钟，已改路线。'],
  [15, 'zhao', '小石榴幼儿园', '拜访', '看了厨房，园长要求全部低糖。'],
  [22, 'sun', '云栖咖啡', '发微信', '对好上月的账。'],
  [26, 'ayi', '远山设计事务所', '打电话', '朋友介绍，先约见面。'],
  [41, 'sun', '湖畔书房', '拜访', '试吃三款三明治，选了两款。'],
  [58, 'sun', '云栖咖啡', '其它', '在咖啡展上碰到，聊了新店的计划。'],
]

async function addOpportunitiesAndActs(db: Database, teamId: string, people: SampleUserIds, cusIds: CusIds) {
  // Fills in the ids, so that each opportunity states only its names and values. The compiler
  // can't notice a name missing from `cusIds`.
  const oppt = (
    cusName: string,
    who: SamplePersonKey,
    values: Omit<typeof crmOppt.$inferInsert, 'teamId' | 'cusId' | 'ownerId'>,
  ) => ({ teamId, cusId: cusIds[cusName]!, ownerId: people[who], ...values })
  // Only the first row is kept, for linking activities to it. Its amount is 48 weeks × 60 people ×
  // 38, the price of the afternoon tea in `offered`, so the three should change together.
  const [weekly] = await db
    .insert(crmOppt)
    .values([
      oppt('启明软件', 'ayi', {
        ...{ opptName: '每周三下午茶', expectAmt: '109440', expectDate: dateAgo(-20), joinerIds: [people.sun] },
        ...{ opptType: '长期供货', opptStatus: '已报价', winRate: '50', remark: '一年48次，每次60人' },
      }),
      oppt('拾光民宿', 'sun', {
        ...{ opptName: '民宿早餐可颂', expectAmt: '18000' },
        ...{ opptType: '长期供货', opptStatus: '初步沟通', winRate: '20' },
      }),
      oppt('小石榴幼儿园', 'zhao', {
        ...{ opptName: '每月生日会', expectAmt: '8160', expectDate: dateAgo(-5), joinerIds: [people.sun, people.ayi] },
        ...{ opptType: '活动订单', opptStatus: '准备签约', winRate: '80' },
      }),
    ])
    .returning()

  // Activities with the customer of `weekly` are linked to that opportunity, the others to none.
  // One customer's visits also get a location, the same address and coordinates as in `customers`;
  // for the others, spreading false adds nothing.
  const written = await db
    .insert(crmAct)
    .values(
      acts.map(([daysAgo, who, cusName, actType, detail]) => ({
        ...{ teamId, cusId: cusIds[cusName], actType, detail, editorId: people[who] },
        actDate: dateAgo(daysAgo),
        createDate: at(daysAgo, '09:30:00'),
        opptId: cusName === '启明软件' ? weekly!.opptId : null,
        ...(cusName === '拾光民宿' && { location: '满觉陇路15号', gpsJd: '120.1338', gpsWd: '30.2267' }),
      })),
    )
    .returning()
  // Both replies are dated one day ago after 09:30, the day and time of the visit they answer.
  const onAct = { teamId, docType: 'act', docId: written[3]!.actId }
  await db.insert(comment).values([
    { ...onAct, userId: people.zhao, detail: '月结可以，先签三个月。', replyDate: at(1, '11:05:00') },
    { ...onAct, userId: people.ayi, detail: '好的，我明天带合同过去。', replyDate: at(1, '11:20:00') },
  ])
}

/** Goods that the bakery sells to companies. */
const offered = [
  { prodName: '企业下午茶套餐', stdPrice: '38', remark: '每人份：两款点心配咖啡，20份起送' },
  { prodName: '咖啡馆日供面包', stdPrice: '6.5', remark: '每天早上七点前送到，按个结算' },
  { prodName: '定制庆典蛋糕', stdPrice: '680', remark: '三层，可印公司标志' },
]

/** Quantities sold: `{ 1: '210' }` means 210 of `offered[1]`. */
type Sold = Record<number, string>

/**
 * Newest first, like `acts`. The keys in the last column are positions in `offered`, so reordering
 * the goods would change what was sold.
 */
const deals: [daysAgo: number, who: SamplePersonKey, cusName: string, detail: string, sold: Sold][] = [
  [0, 'sun', '云栖咖啡', '本周日供面包', { 1: '210' }],
  [2, 'ayi', '远山设计事务所', '搬家庆祝', { 0: '25', 2: '1' }],
  [7, 'sun', '云栖咖啡', '上周日供面包', { 1: '200' }],
  [16, 'sun', '湖畔书房', '半月三明治和面包', { 1: '160' }],
  [33, 'sun', '湖畔书房', '读书会下午茶', { 0: '40' }],
  [36, 'ayi', '启明软件', '试订一次下午茶', { 0: '30' }],
  [64, 'sun', '云栖咖啡', '开业三周年蛋糕', { 2: '2' }],
  [95, 'sun', '湖畔书房', '开业茶歇', { 0: '50', 1: '60' }],
]

/**
 * Creates the goods first, then each sale with its lines, as lines refer to both.
 */
async function addDeals(db: Database, teamId: string, people: SampleUserIds, cusIds: CusIds) {
  const created = await db
    .insert(goods)
    .values(offered.map((each) => ({ ...each, teamId })))
    .returning()
  // Inserts the oldest sale first. The copy matters, because `reverse` works in place and would
  // otherwise turn the shared list around on each call.
  for (const [daysAgo, who, cusName, detail, sold] of [...deals].reverse()) {
    // Keys that are whole numbers come in ascending order, so `position` follows the order of
    // `offered`.
    const lines = Object.entries(sold).map(([index, qty], position) => {
      // The standard price and the remark are copied into the line.
      const { prodId, stdPrice: price, remark } = created[Number(index)]!
      return { teamId, position, prodId, qty, price, remark }
    })
    // The total is derived from the lines, so the two agree: 25 × 38 plus 1 × 680 makes 1630.
    const amount = sumMoney(lines.map(({ price, qty }) => lineAmount(price, qty)))
    const head = { teamId, cusId: cusIds[cusName], salesId: people[who], recDate: dateAgo(daysAgo), amount, detail }
    const [deal] = await db.insert(crmDeal).values(head).returning()
    // The lines wait for `recId`, which exists only once the sale is inserted.
    await db.insert(crmDealLine).values(lines.map((line) => ({ ...line, recId: deal!.recId })))
  }
}

async function addReminders(db: Database, teamId: string, people: SampleUserIds, cusIds: CusIds) {
  // The database compares the time with its own clock, so a reminder already due starts out as
  // noticed. One for today at 17:30 is 'N' if the data is added at noon and 'Y' if it is added in
  // the evening. Leads also use the type 'cus', since they share a table with customers.
  const remind = (who: SamplePersonKey, cusName: string, remindDate: string, detail: string) => ({
    ...{ teamId, userId: people[who], docType: 'cus' as const, docId: cusIds[cusName], subject: cusName },
    ...{ remindDate, detail },
    ifNoticed: sql`case when ${remindDate}::timestamp < localtimestamp then 'Y' else 'N' end`,
  })
  await db
    .insert(reminder)
    .values([
      remind('sun', '拾光民宿', at(0, '17:30:00'), '准备明天的可颂样品'),
      remind('sun', '木棉花店', at(-2, '10:00:00'), '带包装样品过去'),
      { ...remind('sun', '云栖咖啡', at(1, '08:30:00'), '送贝果试吃'), ifFinish: 'Y' },
      remind('ayi', '晨光律师事务所', at(0, '16:00:00'), '发下午茶菜单'),
      remind('ayi', '启明软件', at(-1, '14:00:00'), '问方案的意见'),
      remind('lin', '小石榴幼儿园', at(0, '18:00:00'), '看看合同盖章了没有'),
    ])
}

/** Adds a marketing event with its guests. */
async function addTasting(db: Database, teamId: string, people: SampleUserIds, cusIds: CusIds) {
  // Began six days ago and ends tomorrow, so it is under way whenever the data is added.
  const [tasting] = await db
    .insert(crmMarketAct)
    .values({
      ...{ teamId, actName: '新品品鉴会', startDate: dateAgo(6), endDate: dateAgo(-1), editorId: people.zhao },
      detail: '请老客户和正在谈的客户来店里试吃，现场订货九折。',
    })
    .returning()
  // The keys must be names found in `cusIds`; the values are remarks and may be empty.
  const guests = { 云栖咖啡: '带了两位朋友', 湖畔书房: '想要每周换一款', 远山设计事务所: '' }
  await db.insert(crmMarketCus).values(
    Object.entries(guests).map(([name, remark]) => ({
      ...{ actId: tasting!.actId, cusId: cusIds[name], teamId, remark, editorId: people.zhao },
    })),
  )
}

async function addAgents(db: Database, teamId: string, cusIds: CusIds) {
  // Inserted on its own, because the other two agents need its id as their parent.
  const [region] = await db
    .insert(crmAgent)
    .values({ teamId, agentNo: '100001', agentName: '杭州茶点配送', mobile: '13900030001' })
    .returning()
  await db.insert(crmAgent).values([
    { teamId, agentNo: '100002', agentName: '滨江办公茶歇', mobile: '13900030002', pAgentId: region!.agentId },
    { teamId, agentNo: '100003', agentName: '萧山早餐铺', mobile: '13900030003', pAgentId: region!.agentId },
  ])
  // Done here and not in `asRow`, since the agent doesn't exist yet when the customers are
  // inserted.
  await db.update(crmRecord).set({ agentId: region!.agentId }).where(eq(crmRecord.cusId, cusIds.湖畔书房))
}
