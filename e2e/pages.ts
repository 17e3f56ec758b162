import { readdirSync } from 'node:fs'
import { families } from '../products/families'
import type { Phone } from './app'
import { openSamples } from './samples'

/** Paths of all page files, such as "crm/cus/info" and "[goods]/unit/edit". */
const pages = readdirSync('app/pages', { recursive: true, encoding: 'utf8' })
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => /^(?!components\/).*\/[a-z][^/]*\.vue$/.test(file))
  .map((file) => file.replace('.vue', ''))

/**
 * Divides the pages by folder among several test files, about a hundred pages each. "others" gets all remaining
 * folders.
 */
const parts = {
  customers: ['crm', 'jxc'],
  days: ['attend', 'cash', 'check', 'notice', 'office', 'star', 'workrept'],
  trade: ['[goods]', '[trade]', 'lend', 'salary', 'stock', 'vip'],
  others: [] as string[],
}
export type PageGroup = keyof typeof parts
const partOf = (page: string) =>
  Object.entries(parts).find(([, folders]) => folders.includes(page.split('/')[0]!))?.[0] ?? 'others'
/** Paths of the group's page files, such as "crm/cus/info" and "[goods]/unit/edit". */
export const pagesOfGroup = (group: PageGroup) => pages.filter((page) => partOf(page) === group)

/**
 * Returns the product in which a folder's pages are tested. For a folder that several products share, such as
 * "[goods]", this is one of them.
 */
const productOf = (folder: string) =>
  folder === '[projectId]' ? 'cash' : (families[folder.slice(1, -1) as keyof typeof families]?.[0] ?? folder)

type Ids = Record<string, string>

/**
 * Endpoints that return the sample record for a page, or for all pages of a folder such as "crm/remind". Folders that
 * aren't listed here use their own `getList`. If there are several endpoints, each gets the ids that the earlier ones
 * returned.
 */
const lists: Record<string, string[]> = {
  '[goods]/cat': ['cat/getTreeList'],
  '[goods]/stockin': ['stockin/getListWithItem'],
  '[trade]/stockout': ['stockout/getListWithItem'],
  'attend/work': ['buka/getList'],
  'crm/marketcus': ['marketact/getList', 'marketActCus/getList'],
  'crm/remind': ['remind/getUnExpiredList'],
  'filing/file': ['favor/getList'],
  'filing/log': ['favor/getList'],
  'filing/root': ['manage/getShareRootList'],
  'filing/sharelink': ['favor/getList'],
  'form/notice': ['form/getList'],
  'form/rec': ['form/getList', 'rec/getList'],
  'notice/type': ['noticetype/getList'],
  'office/forum': ['/forum/rec/getListByProject'],
  'office/website': ['/website/page/getList'],
  'proj/proj': ['project/getList'],
  'salary/mysalary': ['mySalary/getItemList'],
  'salary/teamsalary': ['mySalary/getItemList'],
  'star/star': ['star/getTrackListByTeam'],
  'stock/report/stockrec': ['prod/getList'],
  'stock/stockout': ['stockout/getListWithItem'],
  'vip/charge': ['charge/getListWithItem'],
  'vip/prod/pick_times': ['cus/getList'],
  'vip/sale': ['sale/getListWithItem'],
}

/**
 * Query parameters that a page needs besides the ids of its record. Functions compute parameters from these ids.
 * Constant parameters are also sent to the endpoints in `lists`, which find the record.
 */
const queries: Record<string, Ids | ((ids: Ids) => Ids)> = {
  'acct/ac/edit': { pId: '1101' },
  'form/notice/edit': ({ formId }) => ({ reqParam: JSON.stringify({ formId }) }),
  'form/rec/scan': ({ formId = '' }) => ({ templateId: formId }),
  'lend/lend/edit_qty_remark': { type: 'approve' },
  'office/common/place': { latitude: '30.25', longitude: '120.16', title: '云栖咖啡' },
  'office/common/ymprinter': { projectId: 'crm' },
  'office/exam/exam': { projectId: 'crm' },
  'office/forum/info': { projectId: 'crm' },
  'office/forum/project': { projectId: 'crm' },
  'office/project/intro': { projectId: 'crm' },
  'office/usermessage/info': { userOpenId: 'nobody', projectId: 'crm' },
  'office/website/info': { pageType: 'news' },
}

/**
 * Returns the samples and `addressOf`, which turns the path of a page file, such as "[goods]/unit/edit", into an
 * address with the ids of sample records.
 */
export async function createAddressFinder(phone: Phone) {
  const samples = await openSamples(phone)

  async function addressOf(page: string) {
    const [folder = '', section = '', name = ''] = page.split('/')
    const product = productOf(folder)
    const more = queries[page] ?? {}
    const user = await samples.find(product, 'user/getList', 'userId', { userName: '孙芒种' })
    let record: Ids = user ? { userId: String(user.userId) } : {}
    for (const list of lists[page] ?? lists[`${folder}/${section}`] ?? [`${section}/getList`])
      record = { ...record, ...(await samples.ids(product, list, { ...record, ...more })) }
    // Pages in the folder "office" work with teams of any product: use the CRM's.
    const teamId = samples.teamOf(product) || samples.teamOf('crm')
    const query = { ...record, teamId, ...(typeof more === 'function' ? more(record) : more) }
    const shown = name.replace('[inOut]', 'out').replace('[slot]', 'in').replace('[list]', 'approve')
    return `/${product}/${section}/${shown}?${new URLSearchParams(query)}`
  }

  return { samples, addressOf }
}
