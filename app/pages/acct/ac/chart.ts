import { request, type ObjOf } from '@/app/utils/request'
import { mostRows } from '@/app/utils/paging'

export type Account = ObjOf<'/acct/ac/getList'>['list'][number]

/** The team's whole chart: it is small, and one finds an account in it without waiting. */
export async function loadChart(teamId: string) {
  const accounts: Account[] = []
  for (let page = 1; accounts.length === (page - 1) * mostRows; page++) {
    const { obj } = await request('/acct/ac/getList', { teamId, page, rows: mostRows })
    accounts.push(...obj.list)
  }
  return { obj: accounts }
}

/** How far an account is below the first level. */
export const levelOf = ({ path }: { path: string }) => path.split('-').length - 2
