/*
 * Fills one team's customer pages with sample sales work: opportunities, visits, deals, reminders,
 * a tasting event and agents. The customers and goods must be in the team already, because
 * customers are looked up by name and goods by position. Inserts run from parent to child, since
 * later rows need ids that come back from earlier ones: opportunities before visits, visits before
 * their comments, a deal before its lines. Dates are counted from today, so the sample looks
 * current on the day it is added.
 */
import { eq, sql } from 'drizzle-orm'
import type { ActType } from '../../rules/crm'
import { sumMoney } from '../../rules/money'
import { lineAmount } from '../../rules/goods'
import type { Database } from '../database'
import { crmRecord } from '../tables/crm'
import { comment } from '../tables/comments'
import { goods } from '../tables/goods'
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
import { dateAgo } from './goods'
import type { SamplePeople, SamplePerson } from './people'

type Visit = [daysAgo: number, who: SamplePerson, cusName: string, actType: ActType, detail: string]

/**
 * Position matters: the two comments added further down belong to the entry at index 3, the visit
 * to 远山设计事务所 one day ago. A new entry above it would move them to another visit.
 */
const acts: Visit[] = [
  [0, 'sun', '拾光民宿', '拜访', '看了早餐区，想要每天20份可颂，周末加倍。约好送样品。'],
  [0, 'zhou', '晨光律师事务所', '打电话', '顾律师说行政部下周定下午茶供应商，先发一份菜单。'],
  [0, 'zhao', '小石榴幼儿园', '发微信', '合同已发何园长，等她盖章。'],
  [1, 'zhou', '远山设计事务所', '拜访', '罗秋分希望月结，价格可以，等财务确认。'],
  [1, 'sun', '云栖咖啡', '拜访', '新品贝果试吃，沈立夏想先上十个。'],
  [3, 'sun', '木棉花店', '打电话', '周年店庆花束配蛋糕，想看看包装。'],
  [4, 'zhou', '启明软件', '发邮件', '发了60人的下午茶方案，两人不吃坚果的单独包装。'],
  [8, 'zhou', '启明软件', '拜访', '看过茶水间，摆台位置在前台左侧。'],
  [12, 'sun', '湖畔书房', '打电话', '中午送货晚了十分钟，已改路线。'],
  [15, 'zhao', '小石榴幼儿园', '拜访', '看了厨房，园长要求全部低糖。'],
  [22, 'sun', '云栖咖啡', '发微信', '对好上月的账。'],
  [26, 'zhou', '远山设计事务所', '打电话', '朋友介绍，先约见面。'],
  [41, 'sun', '湖畔书房', '拜访', '试吃三款三明治，选了两款。'],
  [58, 'sun', '云栖咖啡', '其它', '在咖啡展上碰到，聊了新店的计划。'],
]

/** Goods by their place in the sample list, with how many. */
type Sold = [place: number, qty: string][]

/**
 * Places count from zero in the team's goods ordered by prodId, so [2, '1'] is one piece of the
 * third goods. The highest place used is 2, so the team needs at least three goods.
 */
const deals: [daysAgo: number, who: SamplePerson, cusName: string, detail: string, sold: Sold][] = [
  [0, 'sun', '云栖咖啡', '本周日供面包', [[1, '210']]],
  [
    2,
    'zhou',
    '远山设计事务所',
    '搬家庆祝',
    [
      [0, '25'],
      [2, '1'],
    ],
  ],
  [7, 'sun', '云栖咖啡', '上周日供面包', [[1, '200']]],
  [16, 'sun', '湖畔书房', '半月三明治和面包', [[1, '160']]],
  [33, 'sun', '湖畔书房', '读书会下午茶', [[0, '40']]],
  [36, 'zhou', '启明软件', '试订一次下午茶', [[0, '30']]],
  [64, 'sun', '云栖咖啡', '开业三周年蛋糕', [[2, '2']]],
  [
    95,
    'sun',
    '湖畔书房',
    '开业茶歇',
    [
      [0, '50'],
      [1, '60'],
    ],
  ],
]

/** What the bakery's salespeople have done around today, what they plan, and what came of it. */
export async function addSampleSelling(db: Database, teamId: string, people: SamplePeople) {
  const records = await db.select().from(crmRecord).where(eq(crmRecord.teamId, teamId))
  // Throws if no record has the name, so the names in the lists here must match the team's
  // customer records exactly. If two records share a name, the first one found is used.
  const idOf = (name: string) => records.find(({ cusName }) => cusName === name)!.cusId
  // Planned moments use a negative count: at(-2, '10:00:00') is ten o'clock two days ahead.
  const at = (daysAgo: number, time: string) => `${dateAgo(daysAgo)} ${time}`

  const oppt = (
    cusName: string,
    who: SamplePerson,
    values: Omit<typeof crmOppt.$inferInsert, 'teamId' | 'cusId' | 'ownerId'>,
  ) => ({
    ...{ teamId, cusId: idOf(cusName), ownerId: people[who] },
    ...values,
  })
  // Only the first returned row is kept, so 启明软件 must stay first: its opptId is attached to that
  // customer's visits below. The expected amount agrees with the remark: 48 times × 60 people × 38
  // = 109440.
  const [weekly] = await db
    .insert(crmOppt)
    .values([
      oppt('启明软件', 'zhou', {
        ...{ opptName: '每周三下午茶', expectAmt: '109440', expectDate: dateAgo(-20), joinerIds: [people.sun] },
        ...{ opptType: '长期供货', opptStatus: '已报价', winRate: '50', remark: '一年48次，每次60人' },
      }),
      oppt('拾光民宿', 'sun', {
        ...{
          opptName: '民宿早餐可颂',
          expectAmt: '18000',
          opptType: '长期供货',
          opptStatus: '初步沟通',
          winRate: '20',
        },
      }),
      oppt('小石榴幼儿园', 'zhao', {
        ...{ opptName: '每月生日会', expectAmt: '8160', expectDate: dateAgo(-5), joinerIds: [people.sun, people.zhou] },
        ...{ opptType: '活动订单', opptStatus: '准备签约', winRate: '80' },
      }),
    ])
    .returning()

  // Rows are expected back in the order of `acts`, which the lookup by index below relies on. Only
  // entries for 拾光民宿 get a location; for the others, spreading `false` adds no fields.
  const written = await db
    .insert(crmAct)
    .values(
      acts.map(([daysAgo, who, cusName, actType, detail]) => ({
        ...{ teamId, cusId: idOf(cusName), actType, detail, editorId: people[who] },
        actDate: dateAgo(daysAgo),
        createDate: at(daysAgo, '09:30:00'),
        opptId: cusName === '启明软件' ? weekly!.opptId : null,
        ...(cusName === '拾光民宿' && { location: '满觉陇路15号', gpsJd: '120.1338', gpsWd: '30.2267' }),
      })),
    )
    .returning()
  const onAct = { teamId, docType: 'act', docId: written[3]!.actId }
  await db.insert(comment).values([
    { ...onAct, userId: people.zhao, detail: '月结可以，先签三个月。', replyDate: at(1, '11:05:00') },
    { ...onAct, userId: people.zhou, detail: '好的，我明天带合同过去。', replyDate: at(1, '11:20:00') },
  ])

  const sold = await db.select().from(goods).where(eq(goods.teamId, teamId)).orderBy(goods.prodId)
  // The list is newest first, so it is walked backwards to insert the oldest deal first. `reverse`
  // changes an array in place; without the copy, a second call would meet the list already turned
  // round.
  for (const [daysAgo, who, cusName, detail, items] of [...deals].reverse()) {
    const lines = items.map(([place, qty], position) => {
      // Price and remark are taken from the goods, so a deal needs only a place and a quantity.
      const { prodId, stdPrice: price, remark } = sold[place]!
      return { teamId, position, prodId, qty, price, remark }
    })
    // Adding up the lines keeps the head in step with them: the deal of two days ago sums 25 of
    // the first goods and 1 of the third.
    const amount = sumMoney(lines.map(({ price, qty }) => lineAmount(price, qty)))
    const head = { teamId, cusId: idOf(cusName), salesId: people[who], recDate: dateAgo(daysAgo), amount, detail }
    const [deal] = await db.insert(crmDeal).values(head).returning()
    await db.insert(crmDealLine).values(lines.map((line) => ({ ...line, recId: deal!.recId })))
  }

  // The database clock decides ifNoticed: a reminder for yesterday starts as 'Y', one for the day
  // after tomorrow as 'N', and one for today depends on the hour. Past reminders thus don't start
  // out as unnoticed.
  const remind = (who: SamplePerson, cusName: string, remindDate: string, detail: string) => ({
    ...{ teamId, userId: people[who], docType: 'cus' as const, docId: idOf(cusName), subject: cusName },
    ...{ remindDate, detail },
    ifNoticed: sql`case when ${remindDate}::timestamp < localtimestamp then 'Y' else 'N' end`,
  })
  await db
    .insert(reminder)
    .values([
      remind('sun', '拾光民宿', at(0, '17:30:00'), '准备明天的可颂样品'),
      remind('sun', '木棉花店', at(-2, '10:00:00'), '带包装样品过去'),
      { ...remind('sun', '云栖咖啡', at(1, '08:30:00'), '送贝果试吃'), ifFinish: 'Y' },
      remind('zhou', '晨光律师事务所', at(0, '16:00:00'), '发下午茶菜单'),
      remind('zhou', '启明软件', at(-1, '14:00:00'), '问方案的意见'),
      remind('lin', '小石榴幼儿园', at(0, '18:00:00'), '看看合同盖章了没有'),
    ])

  const [tasting] = await db
    .insert(crmMarketAct)
    .values({
      ...{ teamId, actName: '新品品鉴会', startDate: dateAgo(6), endDate: dateAgo(-1), editorId: people.zhao },
      detail: '请老客户和正在谈的客户来店里试吃，现场订货九折。',
    })
    .returning()
  const guests = { 云栖咖啡: '带了两位朋友', 湖畔书房: '想要每周换一款', 远山设计事务所: '' }
  await db.insert(crmMarketCus).values(
    Object.entries(guests).map(([name, remark]) => ({
      ...{ actId: tasting!.actId, cusId: idOf(name), teamId, remark, editorId: people.zhao },
    })),
  )

  // Goes in before the other two agents, which name it as their parent through pAgentId.
  const [region] = await db
    .insert(crmAgent)
    .values({ teamId, agentNo: '100001', agentName: '杭州茶点配送', mobile: '13900030001' })
    .returning()
  await db.insert(crmAgent).values([
    { teamId, agentNo: '100002', agentName: '滨江办公茶歇', mobile: '13900030002', pAgentId: region!.agentId },
    { teamId, agentNo: '100003', agentName: '萧山早餐铺', mobile: '13900030003', pAgentId: region!.agentId },
  ])
  await db
    .update(crmRecord)
    .set({ agentId: region!.agentId })
    .where(eq(crmRecord.cusId, idOf('湖畔书房')))
}
