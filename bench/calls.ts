/*
 * Builds the requests that the benchmarks send, as plain data, in two exported lists: one to
 * compare with bare SQL, the other of everyday work by product. Bodies are put together from
 * shared constants, whose dates are computed once, when the module loads, relative to the current
 * day. The lists add the product and a distinguishing name to groups of calls by copying them, so
 * the copies still share their body objects. `openCompany` turns an entry into a request: it looks
 * up the team's id by `teamOf`, puts it before the body's fields and posts the result with the
 * session of the chosen person.
 */
import { firstPictureIds } from './fill'
import { formatDate, monthEnd, monthStart, today } from '../rules/dates'

/**
 * One request together with what the benchmarks need to know about it. `company.call` reads just
 * `path`, `teamOf`, `body` and `as`; `measure` reads `isUnrepeatable` and then leaves the columns
 * for bare SQL and the ratio blank.
 */
export interface MeasuredCall {
  /**
   * `compareWithBareSql` selects calls by a part of this name, with upper and lower case
   * distinguished. For example, "form report" selects both "form report" and "form report, by an
   * option", while "Form report" selects nothing. Renaming a call can therefore change what a
   * given `namePart` measures.
   */
  name: string
  /**
   * Goes to the server unchanged, as a POST. The reply has to contain `"state":"success"`, or
   * `post` throws an error with this path and the reply, so a refused request can't be counted as
   * a fast one.
   */
  path: string
  /** Adds the id of the sample company's team for this product, such as "crm", to the body. */
  teamOf?: string
  /**
   * Spread after `teamId`, so a `teamId` in here would replace the one found through `teamOf`.
   * Without a body, just the team's id is sent; without `teamOf` as well, as for the sign-in, the
   * id is undefined, JSON leaves it out and the server gets `{}`.
   */
  body?: object
  /** Calls as an ordinary member instead of the demo account, which is administrator everywhere. */
  as?: 'sun'
  /**
   * Set if the call's SQL can't be repeated without the call: it contains the ids of the records that the call creates.
   */
  isUnrepeatable?: true
  /** Request that prepares each measured call, such as adding the picture that the call removes. It isn't measured. */
  before?: { path?: string; body: object }
}

/**
 * Lines of a sale with three goods, 4000001 to 4000003: one piece of each at 9.5, which makes 28.5
 * at these prices. Ids and prices are strings, quantities are numbers. Both calls named "a sale
 * saved" send these lines, so a change here shifts both measurements.
 */
const sold = [1, 2, 3].map((number) => ({ prodId: String(4000000 + number), qty: 1, stdPrice: '9.5' }))

/**
 * The month before the current one, from its first to its last day: on 15 March 2024, that is 1 to
 * 29 February. As this month is over, a report about it covers whole weeks of records even if the
 * benchmark runs on the first of a month. Yearly CRM reports take their year from `startDate`, so
 * in January they ask for the year that has just ended, not for one with hardly a record.
 */
const month = { startDate: monthStart(-1), endDate: monthEnd(-1) }
/**
 * The same month without the day, such as "2024-02", for calls that take a month instead of two
 * dates. Attendance calls send the object as their whole body; the reports of follow-ups take just
 * the string out of it and send it as `actDate`.
 */
const lastMonth = { ym: month.startDate.slice(0, 7) }

/**
 * Filter by the option field `size`. It is spread into a body next to `formId`, so that the list
 * and the report of the same form are measured both with and without it.
 */
const smallOnes = { customFieldFilter: [{ fieldId: 'size', value: '小' }] }
/**
 * Filter by the text field `title`, for the value given. It fills the same key as `smallOnes`, so
 * spreading both into one body would keep just the later filter; to combine them, put both
 * conditions into one array.
 */
const called = (value: string) => ({ customFieldFilter: [{ fieldId: 'title', value }] })

/** Usual calls of a CRM with 100,000 customers, as many deals and 300,000 follow-ups. */
const customerCalls = [
  { name: 'customers', path: '/crm/cus/getList', body: { ifPublic: 'claim' } },
  { name: 'customers by last follow-up', path: '/crm/cus/getList', body: { ifPublic: 'claim', sort: 'lastActDate' } },
  { name: 'customers in the pool', path: '/crm/cus/getList', body: { ifPublic: 'public' } },
  { name: 'customers found by name', path: '/crm/cus/getListByKeyword', body: { keyword: '客户7777' } },
  { name: 'CRM home, today', path: '/crm/report/getSummary' },
  { name: 'CRM home, birthdays', path: '/crm/cus/getBirthdateCount' },
  { name: 'CRM home, alerts', path: '/crm/salesProcess/getAlertQty' },
  { name: 'CRM home, pool alerts', path: '/crm/salesProcess/getSetPublicQty' },
  { name: 'CRM home, by status', path: '/crm/cus/getAllStatusSumList' },
  { name: 'CRM home, by tag', path: '/crm/cus/getCusTagSumList' },
  { name: 'follow-ups', path: '/crm/act/getList' },
  { name: 'follow-ups of a month, by day', path: '/crm/act/getList', body: { ...month, sort: 'actDate' } },
  { name: 'follow-ups of a month, report', path: '/crm/report/getActList', body: { actDate: lastMonth.ym } },
  { name: 'entered in a month, by member', path: '/crm/report/getCusQtyList', body: month },
  {
    name: 'entered in a year, by month',
    path: '/crm/report/getCusQtyListByYear',
    body: { year: month.startDate.slice(0, 4) },
  },
  { name: 'deals', path: '/crm/bizrecord/getListWithItem' },
  { name: 'deals of a month, by salesperson', path: '/crm/report/getAmtList', body: month },
  {
    name: 'deals of a year, by month',
    path: '/crm/report/getAmtListByYear',
    body: { year: month.startDate.slice(0, 4) },
  },
]

/**
 * Equals `lastMonth.ym`, but is a bare string because the accounting calls send it under several
 * keys: as `period`, as both ends of the trial balance, which then covers a single month, and cut
 * to its first four characters as the year of the expenses.
 */
const period = month.startDate.slice(0, 7)
/**
 * Runs from the month 36 months ago to the current one, both included: in March 2024 from
 * "2021-03" to "2024-03", which makes 37 calendar months. That is longer than the 1000 days for
 * which `compareWithBareSql` fills the company.
 */
const threeYears = { startPeriod: monthStart(-36).slice(0, 7), endPeriod: monthEnd().slice(0, 7) }

/** Usual accounting calls of a company with three years of books and 200,000 voucher lines. */
const bookCalls = [
  { name: 'balance sheet', path: '/acct/report/getBalancesheet', body: { period } },
  { name: 'profit statement', path: '/acct/report/getProfitloss', body: { period } },
  { name: 'ledger of an account, three years', path: '/acct/leger/getAcDetail', body: { ...threeYears, acId: '1002' } },
  { name: 'balances of all accounts, three years', path: '/acct/leger/getAcMoveList', body: threeYears },
  { name: 'expenses of a year, by month', path: '/acct/report/getExpense', body: { year: period.slice(0, 4) } },
  { name: 'vouchers', path: '/acct/voucher/getList' },
  { name: 'vouchers of an account', path: '/acct/voucher/getList', body: { acId: '1002' } },
  {
    name: 'a voucher saved',
    path: '/acct/voucher/create',
    body: {
      vDate: monthStart(),
      vNo: 1,
      itemList: [
        { acId: '1001', debit: '10' },
        { acId: '1002', credit: '10' },
      ],
    },
    isUnrepeatable: true as const,
  },
]

/** Calls that `compareWithBareSql` measures, in a company with three years of records. */
export const callsComparedWithSql: MeasuredCall[] = [
  { name: 'sign-in', path: '/center/login/loginByDemo' },
  { name: 'home, 500 teams', path: '/center/userTeam/getJoinedTeamListByCo2' },
  { name: 'cash records, a month', path: '/cash/rec/getList', teamOf: 'cash', body: month },
  { name: 'cash report, balances', path: '/cash/rec/getBalanceList', teamOf: 'cash' },
  { name: 'cash report, by category', path: '/cash/rec/getAmountByType', teamOf: 'cash' },
  { name: 'cash records, first of 5,000 pages', path: '/cash/rec/getList', teamOf: 'cash', body: { rows: 20 } },
  { name: 'goods, first of 250 pages', path: '/stock/prod/getList', teamOf: 'stock' },
  { name: 'stock of 5,000 goods, 500,000 lines', path: '/stock/prod/getStockListTemp', teamOf: 'stock' },
  { name: 'stock in a month', path: '/stock/report/getStockReport', teamOf: 'stock', body: month },
  { name: 'stock notes with their lines', path: '/stock/stockin/getListWithItem', teamOf: 'stock' },
  {
    name: 'a sale saved',
    path: '/vip/sale/create',
    teamOf: 'vip',
    body: { bizType: 'amt', cusId: '4500001', lessChargeAmt: '0.01', itemList: sold },
    isUnrepeatable: true,
  },
  { name: 'sales report, 200,000 sales', path: '/vip/report/getProdSaleAmt', teamOf: 'vip' },
  { name: 'margin report, 200,000 sales', path: '/vip/report/getCusMarginAmt', teamOf: 'vip' },
  { name: 'sales report, a month', path: '/vip/report/getProdSaleAmt', teamOf: 'vip', body: month },
  { name: 'sales, first of 10,000 pages', path: '/vip/sale/getListWithItem', teamOf: 'vip' },
  { name: 'the store’s home', path: '/vip/report/getTodayInfo', teamOf: 'vip' },
  { name: 'a month of 500 people’s clocks', path: '/attend/rec/getStatList', teamOf: 'attend', body: lastMonth },
  { name: 'store members with balances', path: '/vip/cus/getList', teamOf: 'vip' },
  {
    name: 'files found by name, 20,000',
    path: '/filing/file/getList',
    teamOf: 'filing',
    body: { rootType: 'share', keyword: '合同777' },
  },
  { name: 'form records, 100,000', path: '/form/rec/getList', body: { formId: '8000000' } },
  { name: 'form records, by an option', path: '/form/rec/getList', body: { formId: '8000000', ...smallOnes } },
  { name: 'form records, by a text', path: '/form/rec/getList', body: { formId: '8000000', ...called('蛋糕7777') } },
  { name: 'form report', path: '/form/rec/getReport', body: { formId: '8000000' } },
  { name: 'form report, by an option', path: '/form/rec/getReport', body: { formId: '8000000', ...smallOnes } },
  ...bookCalls.map((call) => ({ ...call, teamOf: 'acct' })),
  ...customerCalls.flatMap((call) => [
    { ...call, name: `${call.name}, manager`, teamOf: 'crm' },
    { ...call, name: `${call.name}, salesperson`, teamOf: 'crm', as: 'sun' as const },
  ]),
]

/**
 * Unlike `month`, this is the current month up to its last day, including days still to come. How
 * many records fall into it depends on the day of the month on which the benchmark runs.
 */
const thisMonth = { startDate: monthStart(), endDate: monthEnd() }
/**
 * This call takes the month in Chinese notation and without a leading zero, such as "2024年3月", not
 * "2024-03" as in `lastMonth`.
 */
const daily = { reptType: '日报', reptDate: formatDate(today(), 'YYYY年M月') }
/**
 * Lines for goods 2000001 to 2000003, one piece of each. The receipt and the delivery of the stock
 * product send the same lines, so the two measurements differ by the kind of note and not by its
 * size. The key is `price` here, not `stdPrice` as in `sold`.
 */
const noteLines = [1, 2, 3].map((number) => ({ prodId: String(2000000 + number), qty: 1, price: '3' }))

/**
 * Has no `recId`, so it can serve as the body of a new record; `pictured` adds one to correct an
 * existing record. Its date is the current day, which lies within `thisMonth`, the range that the
 * home page of the cash product lists.
 */
const cashRecord = { inOut: 'in', amount: '1', recDate: today() }
/**
 * A list with one file, whose id comes from `fill`, so no upload is needed before the calls that
 * send it.
 */
const receipt = [{ fileId: firstPictureIds.cash, fileName: '小票.jpg' }]
/**
 * The fixed `recId` makes repeated corrections hit the same record instead of adding new ones. The
 * call that takes the picture off spreads this object and then sets `fileList` to an empty array,
 * which wins because it comes later. Its `before` sends this object as it is and so puts the
 * picture back; otherwise a second run would find no picture to remove.
 */
const pictured = { recId: '16000001', ...cashRecord, fileList: receipt }
/**
 * The goods are also the first of `noteLines`, so the receipt, this correction and the delivery in
 * the daily list concern the same product.
 */
const picturedGoods = { prodId: '2000001', prodName: '商品1', initQty: 1000000, imgFileId: firstPictureIds.stock }
/**
 * Names the payroll whose items are listed. The member's own payslip is asked for by `itemId`
 * instead.
 */
const slip = { payId: '17000001' }

/** Everyday calls by product: they must be as fast in a company's tenth year as in its first. */
const dailyCallsOf: Record<string, Omit<MeasuredCall, 'teamOf'>[]> = {
  cash: [
    { name: 'home', path: '/cash/rec/getList', body: thisMonth },
    { name: 'balances', path: '/cash/rec/getBalanceList' },
    { name: 'balances a month ago', path: '/cash/rec/getBalanceList', body: { date: month.endDate } },
    { name: 'a record saved', path: '/cash/rec/create', body: cashRecord },
    { name: 'a record with a picture saved', path: '/cash/rec/create', body: { ...cashRecord, fileList: receipt } },
    { name: 'its text corrected', path: '/cash/rec/update', body: pictured },
    {
      name: 'its picture taken off',
      path: '/cash/rec/update',
      body: { ...pictured, fileList: [] },
      before: { body: pictured },
    },
  ],
  stock: [
    { name: 'home', path: '/stock/report/getStockWarnCount' },
    { name: 'stock', path: '/stock/prod/getStockListTemp' },
    { name: 'stock in a month', path: '/stock/report/getStockReport', body: month },
    { name: 'notes', path: '/stock/stockin/getListWithItem' },
    { name: 'a receipt saved', path: '/stock/stockin/create', body: { itemList: noteLines } },
    { name: 'goods with a picture corrected', path: '/stock/prod/update', body: picturedGoods },
    { name: 'a delivery saved', path: '/stock/stockout/create', body: { itemList: noteLines } },
  ],
  vip: [
    { name: 'home', path: '/vip/report/getTodayInfo' },
    { name: 'stock', path: '/vip/stock/getStockList' },
    { name: 'stock in a month', path: '/vip/report/getStockReport', body: month },
    { name: 'sales', path: '/vip/sale/getListWithItem' },
    { name: 'members', path: '/vip/cus/getList' },
    { name: 'a sale saved', path: '/vip/sale/create', body: { bizType: 'amt', cusId: '4500001', itemList: sold } },
  ],
  lend: [
    { name: 'home', path: '/lend/lend/getStatusReportForUser' },
    { name: 'home, requests', path: '/lend/lend/getList' },
    { name: 'management', path: '/lend/lend/getStatusReportForTeam' },
    { name: 'not returned', path: '/lend/lend/getNoReturnItemList' },
    { name: 'overdue', path: '/lend/lend/getOverdueItemList' },
    { name: 'stock', path: '/lend/prod/getStockList' },
    { name: 'stock, what is lent first', path: '/lend/prod/getList', body: { sort: 'noReturnQty', order: 'desc' } },
  ],
  acct: [
    { name: 'vouchers', path: '/acct/voucher/getList' },
    { name: 'closing the month', path: '/acct/settle/getInfo' },
    { name: 'trial balance', path: '/acct/leger/getAcMoveList', body: { startPeriod: period, endPeriod: period } },
    { name: 'balance sheet', path: '/acct/report/getBalancesheet', body: { period } },
    { name: 'profit statement', path: '/acct/report/getProfitloss', body: { period } },
    { name: 'expenses of a year', path: '/acct/report/getExpense', body: { year: period.slice(0, 4) } },
    ...bookCalls.filter(({ name }) => name === 'a voucher saved'),
  ],
  crm: [
    { name: 'home, today', path: '/crm/report/getSummary' },
    { name: 'home, birthdays', path: '/crm/cus/getBirthdateCount' },
    { name: 'home, reminders', path: '/crm/remind/getTodayQty' },
    { name: 'home, alerts', path: '/crm/salesProcess/getAlertQty' },
    { name: 'home, pool alerts', path: '/crm/salesProcess/getSetPublicQty' },
    { name: 'home, by status', path: '/crm/cus/getAllStatusSumList' },
    { name: 'home, by tag', path: '/crm/cus/getCusTagSumList' },
    { name: 'home, by level', path: '/crm/cus/getAllLevelSumList' },
    { name: 'customers', path: '/crm/cus/getList', body: { ifPublic: 'claim' } },
    { name: 'statuses', path: '/crm/cusstatus/getList' },
    { name: 'follow-ups', path: '/crm/act/getList' },
    { name: 'opportunities', path: '/crm/oppt/getList' },
    { name: 'deals', path: '/crm/bizrecord/getListWithItem' },
    { name: 'reminders', path: '/crm/remind/getTodayList' },
    { name: 'sign-ins', path: '/crm/outsign/getList' },
    { name: 'report, entered in a month', path: '/crm/report/getCusQtyList', body: month },
    {
      name: 'report, entered in a year',
      path: '/crm/report/getCusQtyListByYear',
      body: { year: month.startDate.slice(0, 4) },
    },
    { name: 'report, owned', path: '/crm/report/getSalesCusQtyList' },
    { name: 'report, follow-ups', path: '/crm/report/getActList', body: { actDate: lastMonth.ym } },
  ],
  proj: [
    { name: 'home', path: '/proj/project/getList', body: { ifFinish: 'N' } },
    { name: 'own tasks', path: '/proj/task/getMyOwnList' },
    { name: 'tasks with others', path: '/proj/task/getMyJoinList' },
    { name: 'all tasks', path: '/proj/task/getList' },
    { name: 'report, own tasks', path: '/proj/report/getTaskList' },
    { name: 'report, projects', path: '/proj/report/getProjectList' },
  ],
  workrept: [
    { name: 'home', path: '/workrept/rept/getMyList', body: daily },
    { name: 'reports', path: '/workrept/rept/getList', body: { reptType: '日报' } },
    { name: 'today', path: '/workrept/rept/getTodayInfo' },
  ],
  attend: [
    { name: 'home', path: '/attend/rec/getTodayIn' },
    { name: 'today', path: '/attend/team/getStatByToday', body: { date: today() } },
    { name: 'clocks of a day', path: '/attend/rec/getList', body: { date: today() } },
    { name: 'own month', path: '/attend/rec/getMyList', body: lastMonth },
    { name: 'everybody’s month', path: '/attend/rec/getStatList', body: lastMonth },
  ],
  check: [
    { name: 'home', path: '/check/check/getCount', body: { userId: '100001' } },
    { name: 'inspections', path: '/check/check/getList', body: thisMonth },
    { name: 'report of the month', path: '/check/report/getUserList', body: { checkDate: today().slice(0, 7) } },
  ],
  star: [
    { name: 'home', path: '/star/team/getRankList', body: { period: '本月' } },
    { name: 'flowers', path: '/star/star/getTrackListByTeam', body: { pageRows: 20 } },
    { name: 'how many are left', path: '/star/star/getUserSendStarQty' },
    { name: 'own page', path: '/star/team/getMemberInfo', body: { userId: '100001' } },
  ],
  notice: [{ name: 'home', path: '/notice/notice/getList' }],
  filing: [
    { name: 'home, shared', path: '/filing/manage/getShareRootList' },
    { name: 'home, own', path: '/filing/manage/getPersonalRootList' },
    { name: 'a folder', path: '/filing/manage/getFolderFileList', body: { folderId: '18000001' } },
    { name: 'favourites', path: '/filing/favor/getList' },
    { name: 'what was done with a file', path: '/filing/file/getLog', body: { fileId: firstPictureIds.filing } },
    {
      name: 'a file renamed',
      path: '/filing/file/updateName',
      body: { fileId: firstPictureIds.filing, fileName: '合同' },
    },
  ],
  salary: [
    { name: 'home', path: '/salary/mySalary/getItemList' },
    { name: 'own payslip', path: '/salary/mySalary/getItemInfo', body: { itemId: '17500001' } },
    { name: 'payrolls', path: '/salary/teamSalary/getMainList', body: { year: Number(today().slice(0, 4)) } },
    { name: 'a payroll', path: '/salary/teamSalary/getItemList', body: slip },
  ],
  jxc: [
    { name: 'quotations', path: '/jxc/quo/getList' },
    { name: 'quotations of a month', path: '/jxc/quo/getList', body: month },
    { name: 'a quotation', path: '/jxc/quo/getInfo', body: { quoId: '19000001' } },
    { name: 'customers', path: '/jxc/cus/getList' },
    { name: 'a quotation approved', path: '/jxc/quo/approve', body: { quoIds: '19000001' } },
  ],
  appr: [
    { name: 'home', path: '/appr/my/getMyQty' },
    { name: 'own applications', path: '/appr/apply/getMyApplyList' },
    { name: 'to decide', path: '/appr/applyApprove/getMyNeedApproveList' },
    { name: 'decided', path: '/appr/applyApprove/getMyApproveList' },
    { name: 'copies', path: '/appr/apply/getCopytoMeList' },
    { name: 'all applications', path: '/appr/apply/getList' },
  ],
  form: [
    { name: 'home', path: '/form/form/getList', body: { ifValue: 'Y' } },
    { name: 'home, own records', path: '/form/form/getMyPostFormList' },
    { name: 'records', path: '/form/rec/getList', body: { formId: '8000000' } },
  ],
}
/**
 * Flattens the table into one list, in the order in which products and calls are written above.
 * The product's key becomes both `teamOf` and a prefix of the name, because names such as "home"
 * recur: the first entry becomes "cash: home". Other fields are copied, so "acct: a voucher saved"
 * keeps its `isUnrepeatable`. A new key has to equal the `projectId` of a team in the sample
 * company; otherwise `company.call` finds no team and sends the request without a `teamId`.
 */
export const dailyCalls: MeasuredCall[] = Object.entries(dailyCallsOf).flatMap(([teamOf, calls]) =>
  calls.map((call) => ({ ...call, name: `${teamOf}: ${call.name}`, teamOf })),
)
