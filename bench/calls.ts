/** The measured calls: one entry each. All are made by the demo account. */
export interface MeasuredCall {
  name: string
  path: string
  /** Of the team of this product, whose id goes with the body. */
  teamOf?: string
  body?: object
}

export const calls: MeasuredCall[] = [
  { name: 'sign-in', path: '/center/login/loginByDemo' },
  { name: 'home, 500 teams', path: '/center/userTeam/getJoinedTeamListByCo2' },
  { name: 'cash records, first of 5,000 pages', path: '/cash/rec/getList', teamOf: 'cash', body: { rows: 20 } },
]
