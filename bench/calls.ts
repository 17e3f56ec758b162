import { monthEnd, monthStart } from '../rules/dates'

/** The measured calls: one entry each. All are made by the demo account. */
export interface MeasuredCall {
  name: string
  path: string
  /** Of the team of this product, whose id goes with the body. */
  teamOf?: string
  body?: object
}

const month = { startDate: monthStart(-1), endDate: monthEnd(-1) }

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
]
