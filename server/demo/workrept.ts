/*
 * Writes three weeks of daily reports for four people, plus a few weekly and monthly ones, and
 * then likes and a comment on one of them. `write` only builds rows; they are collected, sorted by
 * time and inserted together. Times, gaps and figures come from remainders of the day number
 * instead of chance, so a given day offset gives the same figures on each run. The texts in `days`
 * are used up in order, which ties their number to the rule for missed days.
 */
import { reportPeriod, type ReportType } from '../../rules/workrept'
import type { Database } from '../database'
import { randomSecretId } from '../randomIds'
import { changeSettings } from '../domain/teamRecord'
import { comment, like } from '../tables/comments'
import { workReport, workReportItem } from '../tables/workrept'
import { dateAgo, workingTime } from './shared/dates'
import type { SampleUserIds, SamplePersonKey } from './shared/people'

/** Daily reports of the last three weeks, the earliest first. Nobody writes the same twice. */
const days = {
  lin: [
    '看了河西路的铺面：位置好，月租一万二，偏贵。',
    '和云栖咖啡谈好下季度的供货，下午在店里帮忙。',
    '学府街那家铺面月租九千，后厨小一些，约了房东再谈。',
    '核对上月的成本，黄油涨了一成。请青草地乳业重新报价。',
    '在门店站了一天柜台，老顾客都在问无糖的吐司。',
    '带赵立春去看学府街的铺面，他量了后厨，放得下两台烤箱。',
    '和丰收面粉厂签了半年的价格，每周二送货不变。',
    '面试了两位周末兼职，一位下周来试工。',
    '试吃三款新品，栗子蛋糕留下，抹茶卷还要减糖。',
    '房东同意免一个月租金装修，合同给律师看过再签。',
    '去湖畔书房送样品，他们想每月办一次读书会茶歇。',
    '和吴霜降对了预算，新店的设备先租后买。',
    '回访三家企业客户，都满意，就是希望发票快一点。',
    '签下学府街的铺面，装修队下周进场。',
    '和装修队定了水电的位置，下午回店里帮忙打包。',
    '看了新店的招牌样稿，字再大一点，颜色和老店一致。',
    '去办新店的食品经营许可，还缺一份平面图，明天补交。',
    '和赵立春商量新店的人手：周白露过去带后厨，再招一名店员。',
  ],
  zhao: [
    '排好下周班表，和商场核对甜品柜的陈列。',
    '盘点冷库，奶油还够三天，已下单。',
    '带周白露练习裱花。下午烤箱温度不稳，已约师傅明天来修。',
    '烤箱修好了，换了温控器，试烤两炉都正常。',
    '下午茶套餐卖了三十多份，点心柜四点就空了。',
    '检查卫生：冷柜和台面合格，后门的垃圾桶要换带盖的。',
    '新品栗子蛋糕试吃反馈不错，明天开始每天做六个。',
    '早上面粉晚到一小时，先做了蛋糕，没有影响开门。',
    '给新来的兼职讲了收银和打包，明天跟孙芒种的班。',
    '核对上周损耗：吐司剩得多，每天少做四条。',
    '商场甜品柜换了新灯，蛋糕看起来好多了。',
    '处理一起投诉：蛋糕上的名字写错，已重做并送到家。',
    '和远山设计事务所确认下午茶：二十五份，分两趟送。',
    '调整早班，可颂提前半小时出炉，上班的人赶得上。',
    '盘点包装，六寸蛋糕盒不多了，已补订一百个。',
    '教大家用新的标签机，保质期不用再手写。',
    '周末的蛋糕订单已排满，早班需要加一个人。',
  ],
  zhou: [
    '完成六个生日蛋糕订单，全部按时取走。',
    '做了两批可颂，第二批层次更好：面团多冷藏了半小时。',
    '清洗烤箱和搅拌机，补齐标签纸。',
    '练习贝壳边裱花，做了十二个纸杯蛋糕当试吃。',
    '吐司换了新面粉，吸水多一些，配方里的水加了二十克。',
    '给云栖咖啡备好三十个贝果，早上七点前装箱。',
    '巴斯克芝士烤了八个，有一个开裂，切块做了试吃。',
    '帮忙准备企业下午茶，三明治和小蛋糕各四十份。',
    '试做栗子蛋糕，栗子泥过筛两次，口感细多了。',
    '整理冷藏柜，开封的原料都写了日期。',
    '今天订单少，提前备好周末的戚风胚。',
    '做了一个三层庆典蛋糕，送到时完好。',
    '乡村面包发酵过头，少烤了一炉，明天把水温降两度。',
    '学会用新的醒发箱，可颂出炉时间稳定了。',
    '草莓到货，挑出一斤软的熬了果酱。',
    '完成四个蛋糕订单，有一个临时加了字牌。',
    '教兼职称料和分面团，十二盘只差几克。',
    '烤了三炉可颂和一炉贝果，下午准备明天的面团。',
  ],
  sun: [
    '上午门店收银，下午给三家咖啡馆送货。',
    '整理会员电话，回访了十位老顾客，两位订了礼盒。',
    '送货路上堵车，晚到二十分钟，已向客户道歉。',
    '布置橱窗，把新出的栗子蛋糕放在最前面。',
    '云栖咖啡想改成每天八点前送到，已告诉店长。',
    '收银机断网十分钟，先手写小票，后来都补录了。',
    '给远山设计事务所送下午茶样品，行政说下周答复。',
    '今天办了五张会员卡，有两位是邻居介绍来的。',
    '带兼职熟悉柜台，她打包很快，收银还要练。',
    '送货车换了轮胎，发票交给吴霜降。',
    '两位顾客问无糖面包，记在本子上了。',
    '给湖畔书房送读书会的茶歇，现场又加订了一盒曲奇。',
    '核对本周的送货单，少了一张签收，明天去补。',
    '门口的试吃台很受欢迎，可颂下午三点就卖完了。',
    '帮顾客改了两个蛋糕的取货时间，已通知后厨。',
    '送货四家，都签收了。包了一批礼盒。',
  ],
} satisfies Partial<Record<SamplePersonKey, string[]>>

/** Hour in which each person writes their daily report, and number of customers that they serve on a quiet day. */
const habits = { lin: [16, 8], zhao: [18, 35], sun: [17, 33], zhou: [15, 17] } as const

/**
 * The tuples are spread into `write` as its arguments, so their order must match its parameters.
 * Going back 31 days always lands in an earlier month, and 7 days in an earlier week.
 */
const longer: [SamplePersonKey, ReportType, daysAgo: number, detail: string, time: string][] = [
  ['zhao', '周报', 7, '本周营业额比上周多一成，主要来自下午茶套餐。\n下周重点：节日礼盒的包装和预订。', '17:35'],
  ['zhou', '周报', 7, '学会了三种新裱花，蛋糕订单没有返工。', '15:12'],
  ['zhao', '月报', 31, '门店运转平稳，原料成本下降。需要再招一名周末兼职。', '17:52'],
]

/** Adds three weeks of reports, some of which are missing, as in every team. */
export async function addSampleRecords(db: Database, teamId: string, people: SampleUserIds) {
  await changeSettings(db, { teamId }, { reportTemplate: '今日完成：\n\n明日计划：\n' })
  // The order of these fields must match the `values` given to `write`: turnover first, then
  // customers.
  const items = await db
    .insert(workReportItem)
    .values(['营业额', '顾客数'].map((fieldName, position) => ({ teamId, fieldName, position })))
    .returning()

  const write = (
    who: SamplePersonKey,
    reptType: ReportType,
    daysAgo: number,
    detail: string,
    time: string,
    values: number[] = [],
  ) => {
    // The type and the day give the period, whose fields go into the row. The report is dated from
    // the period's `endDate`, so a weekly or monthly one needn't fall on the day that `daysAgo`
    // names.
    const period = reportPeriod(reptType, dateAgo(daysAgo))
    return {
      ...{ teamId, reptType, detail, ...period, creatorId: people[who], guid: randomSecretId() },
      dataList: values.map((value, index) => ({ fieldId: items[index]!.fieldId, value: String(value) })),
      toUserId: who === 'zhao' ? people.lin : people.zhao,
      // Everybody gets a copy of the manager's reports.
      copyToUserIds: who === 'zhao' ? 'all' : '',
      push: 'NONE' as const,
      createDate: workingTime(period.endDate, time),
    }
  }
  const reports = longer.map((report) => write(...report))
  for (const [index, who] of (['zhao', 'sun', 'zhou', 'lin'] as const).entries()) {
    const [hour, fewestCustomers] = habits[who]
    // An iterator, so that a missed day doesn't use up a text.
    const texts = days[who].values()
    for (let daysAgo = 20; daysAgo >= 0; daysAgo--) {
      const hasYetToWrite = who === 'sun' && !daysAgo
      // The rhythm of missed days differs by person. For zhao (index 0) it is `daysAgo % 5 === 1`,
      // which skips days 16, 11, 6 and 1 and leaves 21 - 4 = 17 reports, exactly the number of
      // texts. The other lists fit exactly as well, so a longer span or fewer gaps needs more
      // texts, or `detail` would be undefined.
      if (hasYetToWrite || daysAgo % (5 + index) === index + 1) continue
      // Minutes run from 10 to 59, so they have two digits without padding. For zhao two days ago,
      // 34 + 10 gives 18:44.
      const time = `${hour}:${10 + ((daysAgo * 17 + index * 23) % 50)}`
      // Adds 0 to 8 customers to the quiet-day number. For zhao two days ago that is 35 + 1 = 36,
      // and the turnover below becomes 36 × 56 + 74 = 2090.
      const customers = fewestCustomers + ((daysAgo * 5) % 9)
      const sales = customers * 56 + ((daysAgo * 37) % 90)
      reports.push(write(who, '日报', daysAgo, texts.next().value!, time, [sales, customers]))
    }
  }
  // Lists show the reports that were added last first.
  reports.sort((one, other) => one.createDate.localeCompare(other.createDate))
  const written = await db.insert(workReport).values(reports).returning()
  // Rows come back in the sorted order, so the last one by zhao is their latest report.
  const { recId: docId } = written.findLast(({ creatorId }) => creatorId === people.zhao)!
  await db.insert(like).values([people.lin, people.sun].map((userId) => ({ docId, teamId, userId })))
  await db
    .insert(comment)
    .values({ teamId, docType: 'rept', docId, userId: people.lin, detail: '辛苦了，周末我也来店里帮忙。' })
}
