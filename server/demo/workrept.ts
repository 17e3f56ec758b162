import { sql } from 'drizzle-orm'
import { addDays, today } from '../../rules/dates'
import { reportPeriod, type ReportType } from '../../rules/workrept'
import type { Database } from '../database'
import { randomSecretId } from '../randomIds'
import { changeSettings } from '../domain/teamRecord'
import { comment, like } from '../tables/comments'
import { workReport, workReportItem } from '../tables/workrept'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

/** Daily reports, with sales and number of customers. Each person's texts are used in turn. */
const days = {
  lin: [
    ['看了两处新店的铺面，学府街那家便宜些，等房东报价。', 0, 0],
    ['和云栖咖啡谈好下季度的供货，下午在店里帮忙。', 860, 12],
  ],
  zhao: [
    ['排好下周班表，和商场核对甜品柜的陈列。', 3260, 41],
    ['盘点冷库，奶油还够三天，已下单。新品栗子蛋糕试吃反馈不错。', 2980, 37],
    ['带孙芒种练习裱花。下午烤箱温度不稳，已约师傅明天来修。', 2710, 35],
  ],
  sun: [
    ['完成六个生日蛋糕订单，全部按时取走。\n明日计划：提前备好周末的戚风胚。', 1880, 22],
    ['做了两批可颂，第二批层次更好：面团多冷藏了半小时。', 1540, 19],
    ['清洗烤箱和搅拌机，补齐标签纸。', 1260, 17],
  ],
  zhou: [
    ['上午门店收银，下午给三家咖啡馆送货。有一家想改成每天八点前送到。', 2150, 46],
    ['整理会员电话，回访了十位老顾客，两位订了节日礼盒。', 1970, 33],
  ],
} satisfies Partial<Record<SamplePersonKey, [detail: string, sales: number, customers: number][]>>

const longer: [SamplePersonKey, ReportType, daysAgo: number, detail: string][] = [
  ['zhao', '周报', 7, '本周营业额比上周多一成，主要来自下午茶套餐。\n下周重点：节日礼盒的包装和预订。'],
  ['sun', '周报', 7, '学会了三种新裱花，蛋糕订单没有返工。'],
  ['zhao', '月报', 31, '门店运转平稳，原料成本下降。需要再招一名周末兼职。'],
]

/** Adds three weeks of reports, some of which are missing, as in every team. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  await changeSettings(db, { teamId }, { reportTemplate: '今日完成：\n\n明日计划：\n', allowDelayDay: 3 })
  const items = await db
    .insert(workReportItem)
    .values(['营业额', '顾客数'].map((fieldName, position) => ({ teamId, fieldName, position })))
    .returning()

  const write = (
    who: SamplePersonKey,
    reptType: ReportType,
    daysAgo: number,
    detail: string,
    values: number[] = [],
  ) => ({
    ...{ teamId, reptType, detail, creatorId: people[who], guid: randomSecretId() },
    ...reportPeriod(reptType, addDays(today(), -daysAgo)),
    dataList: values.map((value, index) => ({ fieldId: items[index]!.fieldId, value: String(value) })),
    toUserId: who === 'zhao' ? people.lin : people.zhao,
    // Everybody gets a copy of the manager's reports.
    copyToUserIds: who === 'zhao' ? 'all' : '',
    push: 'NONE' as const,
    createDate: sql`date_trunc('minute', localtimestamp) - ${daysAgo} * interval '1 day'`,
  })
  const reports = longer.map((report) => write(...report))
  for (let daysAgo = 20; daysAgo >= 0; daysAgo--) {
    for (const [index, who] of (['zhao', 'sun', 'zhou', 'lin'] as const).entries()) {
      const hasYetToWrite = who === 'sun' && !daysAgo
      if (hasYetToWrite || (daysAgo + index) % (5 + index) === 3) continue
      const [detail, sales, customers] = days[who][daysAgo % days[who].length]!
      reports.push(write(who, '日报', daysAgo, detail, [sales + ((daysAgo * 37) % 90), customers + (daysAgo % 7)]))
    }
  }
  const written = await db.insert(workReport).values(reports).returning()
  const { recId: docId } = written.findLast(({ creatorId }) => creatorId === people.zhao)!
  await db.insert(like).values([people.lin, people.sun].map((userId) => ({ docId, teamId, userId })))
  await db
    .insert(comment)
    .values({ teamId, docType: 'rept', docId, userId: people.lin, detail: '辛苦了，周末我也来店里帮忙。' })
}
