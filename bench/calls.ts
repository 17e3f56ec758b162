import { monthEnd, monthStart } from '../rules/dates'

/** The measured calls: one entry each. All are made by the demo account. */
export interface MeasuredCall {
  name: string
  path: string
  /** Of the team of this product, whose id goes with the body. */
  teamOf?: string
  body?: object
  /** Its statements name what they have written, and can't be run bare a second time. */
  isUnrepeatable?: true
}

const sold = [1, 2, 3].map((place) => ({ prodId: String(4000000 + place), qty: 1, stdPrice: '9.5' }))

const month = { startDate: monthStart(-1), endDate: monthEnd(-1) }
const lastMonth = { ym: month.startDate.slice(0, 7) }

export const calls: MeasuredCall[] = [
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
]
