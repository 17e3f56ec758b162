import type { Database } from '../../database'
import { accountTypes, acctAccount, type AccountType } from '../../tables/acct'

type Account = typeof acctAccount.$inferInsert

/** First-level accounts of the Chinese accounting standard for small companies. */
const firstLevel: Record<AccountType, Record<string, string>> = {
  资产: {
    1001: '库存现金',
    1002: '银行存款',
    1012: '其他货币资金',
    1101: '短期投资',
    1121: '应收票据',
    1122: '应收账款',
    1123: '预付账款',
    1131: '应收股利',
    1132: '应收利息',
    1221: '其他应收款',
    1401: '材料采购',
    1402: '在途物资',
    1403: '原材料',
    1404: '材料成本差异',
    1405: '库存商品',
    1407: '商品进销差价',
    1408: '委托加工物资',
    1411: '周转材料',
    1421: '消耗性生物资产',
    1501: '长期债券投资',
    1511: '长期股权投资',
    1601: '固定资产',
    1602: '累计折旧',
    1604: '在建工程',
    1605: '工程物资',
    1606: '固定资产清理',
    1621: '生产性生物资产',
    1622: '生产性生物资产累计折旧',
    1701: '无形资产',
    1702: '累计摊销',
    1801: '长期待摊费用',
    1901: '待处理财产损溢',
  },
  负债: {
    2001: '短期借款',
    2201: '应付票据',
    2202: '应付账款',
    2203: '预收账款',
    2211: '应付职工薪酬',
    2221: '应交税费',
    2231: '应付利息',
    2232: '应付利润',
    2241: '其他应付款',
    2401: '递延收益',
    2501: '长期借款',
    2701: '长期应付款',
  },
  权益: {
    3001: '实收资本',
    3002: '资本公积',
    3101: '盈余公积',
    3103: '本年利润',
    3104: '利润分配',
  },
  成本: {
    4001: '生产成本',
    4101: '制造费用',
    4301: '研发支出',
    4401: '工程施工',
    4403: '机械作业',
  },
  损益: {
    5001: '主营业务收入',
    5051: '其他业务收入',
    5111: '投资收益',
    5301: '营业外收入',
    5401: '主营业务成本',
    5402: '其他业务成本',
    5403: '税金及附加',
    5601: '销售费用',
    5602: '管理费用',
    5603: '财务费用',
    5711: '营业外支出',
    5801: '所得税费用',
  },
}

/** Second-level accounts that nearly every company needs. */
const secondLevel: Record<string, readonly string[]> = {
  2221: [
    '应交增值税',
    '未交增值税',
    '应交企业所得税',
    '应交个人所得税',
    '应交城市维护建设税',
    '应交教育费附加',
    '应交地方教育附加',
    '应交印花税',
  ],
  3104: ['未分配利润', '提取法定盈余公积', '应付利润'],
  5601: ['职工薪酬', '广告宣传费', '运输费', '差旅费', '业务招待费', '商品维修费', '其他'],
  5602: ['职工薪酬', '办公费', '房租', '水电费', '差旅费', '业务招待费', '折旧费', '开办费', '咨询服务费', '其他'],
  5603: ['利息费用', '手续费', '汇兑损益', '利息收入'],
}

/** The account "本年利润" (profit of the year), to which each month's profit is carried forward. */
export const yearProfitAccount = '3103'
/** First-level accounts for profit that has been carried forward: the year's profit, and its distribution. */
export const retainedProfitAccounts = [yearProfitAccount, '3104']

const creditAssets = ['1407', '1602', '1622', '1702']
const income = ['5001', '5051', '5111', '5301']

const usualSide = (type: AccountType, acId: string) => {
  const isCredit = type === '负债' || type === '权益' || [...creditAssets, ...income].includes(acId)
  return isCredit ? -1 : 1
}

/** Standard first-level accounts. New teams have all of them; a team can delete some and add them again. */
export const standardAccounts = accountTypes.flatMap((type) =>
  Object.entries(firstLevel[type]).map(([acId, acName]) => ({ acId, acName, type, dc: usualSide(type, acId) })),
)

export const newFirstLevelAccount = (
  teamId: string,
  { acId, acName, type, dc }: (typeof standardAccounts)[number],
) => ({
  teamId,
  acId,
  pId: '',
  path: `0-${acId}`,
  selfName: acName,
  acName,
  type,
  dc,
})

/** A new sub-account. Its number is that of the account above, followed by `selfId`. */
export const newSubAccount = (parent: Account, selfId: string, selfName: string) => ({
  teamId: parent.teamId,
  acId: parent.acId + selfId,
  pId: parent.acId,
  path: `${parent.path}-${parent.acId}${selfId}`,
  selfName,
  acName: `${parent.acName}-${selfName}`,
  type: parent.type,
  dc: parent.dc,
})

export const twoDigits = (number: number) => String(number).padStart(2, '0')

/** Adds the accounts with which every team starts: `standardAccounts`, and common sub-accounts. */
export function addFirstAccounts(db: Database, teamId: string) {
  const accounts = standardAccounts.flatMap((each) => {
    const account = newFirstLevelAccount(teamId, each)
    const below = (secondLevel[each.acId] ?? []).map((name, index) =>
      newSubAccount(account, twoDigits(index + 1), name),
    )
    return [account, ...below]
  })
  return db.insert(acctAccount).values(accounts)
}
