import { and, eq, sql } from 'drizzle-orm'
import { today } from '../../rules/dates'
import type { Database } from '../database'
import { crmClaim, crmContact, crmField, crmRecord } from '../tables/crm'
import { dictionaryEntry } from '../tables/dictionary'
import { team as teams } from '../tables/teams'
import { dateAgo } from './goods'
import type { SamplePeople, SamplePerson } from './people'

interface SampleRecord {
  cusName: string
  /** Whose it is; in the public pool when left out. */
  who?: SamplePerson
  daysAgo: number
  /** How long ago it came into its status, where that was later. */
  statusDaysAgo?: number
  status: string
  level?: string
  tags?: string[]
  man?: [manName: string, sex: '男' | '女']
  mobile?: string
  tel?: string
  district: string
  address: string
  /** Longitude and latitude in gcj02. */
  place?: [number, number]
  comeFrom?: string
  remark?: string
  birthdate?: string
  /** What the team's own fields hold: when to deliver, and how many people drink coffee there. */
  own?: [delivery: string, people: string]
}

const customers: SampleRecord[] = [
  {
    cusName: '云栖咖啡',
    who: 'sun',
    daysAgo: 210,
    statusDaysAgo: 180,
    status: '已成交',
    level: '重要',
    tags: ['咖啡馆', '老客户介绍'],
    man: ['沈立夏', '女'],
    mobile: '13900010001',
    district: '西湖区',
    address: '北山街28号',
    place: [120.1482, 30.2591],
    comeFrom: '陈谷雨介绍',
    remark: '每天早上七点前送到，从后门进',
    birthdate: `1988${today().slice(4)}`,
    own: ['早上', '120'],
  },
  {
    cusName: '湖畔书房',
    who: 'sun',
    daysAgo: 95,
    statusDaysAgo: 60,
    status: '已成交',
    level: '普通',
    tags: ['咖啡馆'],
    man: ['梁小寒', '男'],
    mobile: '13900010002',
    tel: '0571-88001122',
    district: '西湖区',
    address: '曙光路120号',
    place: [120.1397, 30.2659],
    own: ['中午', '40'],
  },
  {
    cusName: '启明软件',
    who: 'zhou',
    daysAgo: 40,
    statusDaysAgo: 12,
    status: '方案报价',
    level: '重要',
    tags: ['企业下午茶'],
    man: ['方清明', '女'],
    mobile: '13900010003',
    district: '西湖区',
    address: '文三路398号6楼',
    place: [120.1256, 30.2762],
    comeFrom: '网站留言',
    remark: '每周三下午茶，约60人，两人不吃坚果',
    birthdate: '1991-09-08',
    own: ['下午', '60'],
  },
  {
    cusName: '远山设计事务所',
    who: 'zhou',
    daysAgo: 26,
    statusDaysAgo: 5,
    status: '商务谈判',
    level: '普通',
    tags: ['企业下午茶', '生日蛋糕'],
    man: ['罗秋分', '男'],
    mobile: '13900010004',
    district: '拱墅区',
    address: '湖墅南路188号',
    place: [120.1571, 30.2868],
    own: ['下午', '25'],
  },
  {
    cusName: '小石榴幼儿园',
    who: 'zhao',
    daysAgo: 15,
    status: '准备签约',
    level: '重要',
    tags: ['生日蛋糕'],
    man: ['何园长', '女'],
    mobile: '13900010005',
    district: '上城区',
    address: '清波街61号',
    place: [120.1603, 30.2418],
    remark: '每月第一个周五集体生日会',
  },
  {
    cusName: '城南茶室',
    daysAgo: 150,
    status: '已流失',
    level: '一般',
    tags: ['咖啡馆'],
    man: ['丁老板', '男'],
    mobile: '13900010006',
    district: '上城区',
    address: '南宋御街77号',
    place: [120.1689, 30.2403],
  },
  {
    cusName: '拾光民宿',
    who: 'sun',
    daysAgo: 0,
    status: '需求确认',
    level: '普通',
    man: ['白处暑', '女'],
    mobile: '13900010007',
    district: '西湖区',
    address: '满觉陇路15号',
    place: [120.1338, 30.2267],
    comeFrom: '门店到访',
  },
]

const leads: SampleRecord[] = [
  {
    cusName: '蓝鲸健身',
    who: 'sun',
    daysAgo: 34,
    status: '初步接触',
    man: ['冯教练', '男'],
    mobile: '13900020001',
    district: '西湖区',
    address: '天目山路160号',
    comeFrom: '路过留名片',
  },
  {
    cusName: '木棉花店',
    who: 'sun',
    daysAgo: 4,
    status: '需求确认',
    tags: ['生日蛋糕'],
    man: ['苏谷雨', '女'],
    mobile: '13900020002',
    district: '拱墅区',
    address: '大兜路33号',
    remark: '想和蛋糕一起卖花束',
  },
  {
    cusName: '晨光律师事务所',
    who: 'zhou',
    daysAgo: 0,
    status: '初步接触',
    tags: ['企业下午茶'],
    man: ['顾律师', '女'],
    tel: '0571-88003344',
    district: '上城区',
    address: '庆春路200号12楼',
    comeFrom: '沈立夏介绍',
  },
  {
    cusName: '桥西咖啡市集',
    daysAgo: 9,
    status: '初步接触',
    tags: ['咖啡馆'],
    man: ['小唐', '男'],
    mobile: '13900020004',
    district: '拱墅区',
    address: '桥弄街9号',
    comeFrom: '公众号',
  },
  {
    cusName: '北岸瑜伽',
    daysAgo: 2,
    status: '',
    man: ['叶老师', '女'],
    mobile: '13900020005',
    district: '西湖区',
    address: '古墩路66号',
  },
]

const settings = {
  ifEnablePublicCus: 'Y',
  ifFreeClainCus: 'Y',
  ifEnablePublicLead: 'Y',
  ifFreeClainLead: 'Y',
  ifEnableSaleProcess: 'Y',
  advanceNoticeDay: '3',
}

/** How long sales may take in a status, and when the pool is due. */
const rules = { 初步接触: ['14', '30'], 需求确认: ['14', '30'], 方案报价: ['10', '45'], 商务谈判: ['15', '45'] }

/** Those who buy a lot from the bakery, or soon will. */
export async function addSampleCustomers(db: Database, teamId: string, people: SamplePeople) {
  await db
    .update(teams)
    .set({ settings: sql`${teams.settings} || ${JSON.stringify(settings)}::jsonb` })
    .where(eq(teams.teamId, teamId))
  for (const [status, [alertDay, setPublicDay]] of Object.entries(rules)) {
    const rule = JSON.stringify({ ifEnableSaleProcess: 'Y', alertDay, setPublicDay })
    await db
      .update(dictionaryEntry)
      .set({ details: sql`${dictionaryEntry.details} || ${rule}::jsonb` })
      .where(and(eq(dictionaryEntry.teamId, teamId), eq(dictionaryEntry.name, status)))
  }
  const ownFields = await db
    .insert(crmField)
    .values([
      { teamId, sort: 0, fieldName: '送货时段', fieldType: 'select', fieldData: '早上,中午,下午', ifCus: 'Y' },
      { teamId, sort: 1, fieldName: '用餐人数', fieldType: 'digit', ifCus: 'Y', ifLead: 'Y' },
    ])
    .returning({ fieldId: crmField.fieldId })

  const asRow = (record: SampleRecord, ifCus: 'Y' | 'N', cusNo = '') => {
    const { who, daysAgo, statusDaysAgo = daysAgo, status, man, district, place, own, ...rest } = record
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
      customValues: own && Object.fromEntries(ownFields.map(({ fieldId }, place) => [fieldId, own[place]!])),
    }
  }
  const added = await db
    .insert(crmRecord)
    .values([
      ...customers.map((customer, place) => asRow(customer, 'Y', String(100_001 + place))),
      ...leads.map((lead) => asRow(lead, 'N')),
    ])
    .returning()
  const owned = added.flatMap(({ cusId, salesId, createDate }) =>
    salesId ? [{ teamId, cusId, salesId, claimDate: createDate }] : [],
  )
  const lost = added.find(({ cusName }) => cusName === '城南茶室')!
  const ended = { finishStatus: '丢公海', finishReason: '换了供应商', finishDate: `${dateAgo(30)} 16:40:00` }
  await db
    .insert(crmClaim)
    .values([
      ...owned.map((claim) => ({ ...claim, finishStatus: '', finishReason: '' })),
      { teamId, cusId: lost.cusId, salesId: people.zhou, claimDate: lost.createDate, ...ended },
    ])
  const contact = { teamId, editorId: people.sun, cusId: added[0]!.cusId }
  await db.insert(crmContact).values([
    { ...contact, manName: '沈立夏', sex: '女', post: '店主', mobile: '13900010001' },
    { ...contact, manName: '小江', sex: '男', post: '早班店员', mobile: '13900010011', remark: '收货找他' },
  ])
}
