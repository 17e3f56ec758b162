import type { Response } from 'playwright'

const everywhere = [
  // Whatever the endpoint, these tell what the page shows, and make a request known that is sent again.
  ...['asOf', 'formId', 'wxFormId'],
  // Pages name their team also where the record tells it.
  'teamId',
  // A period is chosen by its name; the dates beside it count.
  'selName',
]

/** Fields that pages send on purpose although the endpoint doesn't take them, by its path. */
const onPurpose: Record<string, string[]> = {
  '/cash/rec/getList': ['inTypeName', 'outTypeName'],
  '/appr/formgroup/create': ['oldName', 'newName'],
  '/cash/type/getList': ['typeName'],
  '/check/check/getList': ['resultName'],
  '/crm/reply/create': ['noticeId'],
  '/notice/reply/create': ['noticeId'],
  '/lend/cat/getListByTeamId': ['catId'],
  '/stock/cat/getListByTeamId': ['catId'],
  '/vip/cat/getListByTeamId': ['catId'],
  '/stock/prod/create': ['ifValue'],
  // Both reports count today's records. They share their page with reports that have a period.
  '/crm/report/getLeadQtyList': ['startDate', 'endDate'],
  '/crm/report/getSalesCusQtyList': ['startDate', 'endDate'],
  // Strangers decide on nothing within the company.
  '/crm/lead/createFromExternal': ['agentId', 'companyKey', 'ifNoticeSalesAfterCreate'],
  '/vip/sale/create': ['salesId', 'salesName', 'levelId', 'wxPayAmt'],
  // Fields that are fixed when the record is created. Its form may show them, but can't change them.
  '/crm/act/update': ['cusId', 'cusName', 'opptId', 'opptName'],
  '/crm/cus/update': ['agentId', 'ifNoticeSalesAfterCreate', 'ifPublic'],
  '/crm/cusman/update': ['cusId'],
  '/crm/lead/update': ['agentId', 'ifNoticeSalesAfterCreate', 'ifPublic'],
  '/lend/lend/update': ['ifNeedReturn'],
  '/stock/prod/update': ['ifValue'],
  '/vip/prod/update': ['ifGoods'],
  '/vip/sale/update': ['cusId', 'cusName', 'salesId', 'salesName', 'levelId', 'ifSo', 'saleDate', 'wxPayAmt'],
  '/vip/sd/update': ['expressCo', 'expressNo', 'sdDate'],
}

/** The fields that a page has sent and its endpoint has forgotten: what people write there would be lost. */
export function forgottenFields(reply: Response) {
  const names = reply.headers()['x-unknown-fields']
  if (!names) return []
  const { pathname } = new URL(reply.url())
  const sent = reply.request().postData() ?? ''
  /** The page shows the name or picture of what an id stands for, and sends both. */
  const isBesideId = (name: string) =>
    /(Name|Url)$/.test(name) && sent.includes(`"${name.replace(/(Name|Url)$/, '')}Id":`)
  return decodeURI(names)
    .split(',')
    .filter((name) => ![...everywhere, ...(onPurpose[pathname] ?? [])].includes(name) && !isBesideId(name))
    .map((name) => `${pathname} doesn't take "${name}", which the page sends`)
}
