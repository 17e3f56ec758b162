import { request, type ObjOf } from '@/app/utils/request'
import { loadAll } from '@/app/utils/paging'

export type Account = ObjOf<'/acct/ac/getList'>['list'][number]

/** Loads the team's whole chart: it is small, and can then be searched without further requests. */
export const loadChart = (teamId: string) => loadAll((paging) => request('/acct/ac/getList', { teamId, ...paging }))

/** How far an account is below the first level. */
export const depthOf = ({ path }: { path: string }) => path.split('-').length - 2
