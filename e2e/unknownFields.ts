import type { Response } from 'playwright'

const everywhere = [
  // Fields that the server reads before it runs an endpoint: `asOf` tells how current the page is, the ids tell whether
  // the request is repeated.
  ...['asOf', 'formId', 'wxFormId'],
  // Pages always send their team's id, even to endpoints that find the team by the record's id.
  'teamId',
  // Name of the chosen period; the server uses the dates beside it.
  'selName',
]

/** Fields that pages send on purpose although the endpoint doesn't take them, by the endpoint's path. */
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
  '/vip/sale/create': ['salesId', 'salesName', 'levelId', 'wxPayAmt'],
  // Reports on the present number of records have no period, but their component, Ranking.vue, always sends one.
  '/crm/report/getLeadQtyList': ['startDate', 'endDate'],
  '/crm/report/getSalesCusQtyList': ['startDate', 'endDate'],
  // People outside the company fill in the same form for leads as members, but only members may set these fields.
  '/crm/lead/createFromExternal': ['agentId', 'companyKey', 'ifNoticeSalesAfterCreate'],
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

/**
 * Returns a message for each field that a page has sent but its endpoint doesn't read: what people write there would be
 * lost.
 */
export function ignoredFieldMessages(reply: Response) {
  const names = reply.headers()['x-unknown-fields']
  if (!names) return []
  const { pathname } = new URL(reply.url())
  const sent = reply.request().postData() ?? ''
  /** True for a field such as `userName` that is sent together with `userId`: the server needs only the id. */
  const isBesideId = (name: string) =>
    /(Name|Url)$/.test(name) && sent.includes(`"${name.replace(/(Name|Url)$/, '')}Id":`)
  return decodeURI(names)
    .split(',')
    .filter((name) => ![...everywhere, ...(onPurpose[pathname] ?? [])].includes(name) && !isBesideId(name))
    .map((name) => `${pathname} doesn't take "${name}", which the page sends`)
}
