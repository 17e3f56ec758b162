import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type axe from 'axe-core'
import { beforeAll, expect, test } from 'vitest'
import { families } from '../products/families'
import { phoneWith, startApp, type Phone } from './app'
import { openSamples } from './samples'

const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** Every page by its file: "crm/cus/info", "[goods]/unit/edit". */
const pages = readdirSync('app/pages', { recursive: true, encoding: 'utf8' })
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => /^(?!components\/).*\/[a-z][^/]*\.vue$/.test(file))
  .map((file) => file.replace('.vue', ''))

/** One product shows what all of a family share. */
const productOf = (folder: string) =>
  folder === '[projectId]' ? 'cash' : (families[folder.slice(1, -1) as keyof typeof families]?.[0] ?? folder)

type Ids = Record<string, string>

/**
 * Where a page or the pages of a section find their record, if not in the section's `getList`. Where there are several
 * lists, each is asked for what hangs on the record before.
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

/** What else an address names, or a list wants to know. */
const queries: Record<string, Ids | ((ids: Ids) => Ids)> = {
  'acct/ac/edit': { pId: '1101' },
  'form/notice/edit': ({ formId }) => ({ reqParam: JSON.stringify({ formId }) }),
  'form/rec/scan': ({ formId = '' }) => ({ templateId: formId }),
  'lend/lend/edit_qty_remark': { type: 'approve' },
  'office/common/place': { latitude: '30.25', longitude: '120.16', title: '云栖咖啡' },
  'office/exam/exam': { projectId: 'crm' },
  'office/forum/info': { projectId: 'crm' },
  'office/forum/project': { projectId: 'crm' },
  'office/project/intro': { projectId: 'crm' },
  'office/usermessage/info': { userOpenId: 'nobody', projectId: 'crm' },
  'office/website/info': { pageType: 'news' },
}

/** They lead on by themselves, or are about what can't be here: notices need a service that sends them. */
const unseen = ['form/notice/info', 'office/home/main', 'salary/common/soterauth', 'vip/team/switch']

/** The folders of app/pages whose pages one test file looks at; "others" has the rest. */
const parts = {
  customers: ['crm', 'form', 'jxc', 'office'],
  days: ['attend', 'cash', 'check', 'notice', 'star', 'workrept'],
  trade: ['[goods]', '[trade]', 'lend', 'salary', 'stock', 'vip'],
  others: [] as string[],
}
const partOf = (page: string) =>
  Object.entries(parts).find(([, folders]) => folders.includes(page.split('/')[0]!))?.[0] ?? 'others'

const options: axe.RunOptions = {
  resultTypes: ['violations'],
  preload: false,
  // It takes long, and finds nothing serious.
  rules: { region: { enabled: false } },
}

export function everybodyReads(part: keyof typeof parts) {
  let app: Awaited<ReturnType<typeof startApp>>
  let lin: Phone
  let samples: Awaited<ReturnType<typeof openSamples>>
  beforeAll(async () => {
    app = await startApp({ STAFF_USER_IDS: '100001' })
    lin = await app.phone()
    await lin.page.context().grantPermissions(['geolocation'])
    await lin.page.context().setGeolocation({ latitude: 30.25, longitude: 120.16 })
    await lin.signIn()
    samples = await openSamples(lin)
    await addRecords()
  })

  /** What the sample company doesn't have. */
  async function addRecords() {
    const { ask, teamOf, ids } = samples
    const crm = { teamId: teamOf('crm') }
    await ask('/crm/remind/create', { ...crm, subject: '回访', remindDate: '2099-01-01 09:00' })
    const other = { ...crm, jxcTeamId: teamOf('jxc'), mobile: '13800000000' }
    await ask('/crm/bindJxc/sendSmsForBind', other)
    const messages = await (await fetch(`${app.server.address}/outside`)).text()
    await ask('/crm/bindJxc/updateJxc', { ...other, code: /验证码是(\d{6})/.exec(messages)![1] })
    await ask('/crm/marketActCus/create', {
      ...(await ids('crm', 'marketact/getList')),
      ...(await ids('crm', 'cus/getList')),
    })
    await ask('/attend/outsign/create', { teamId: teamOf('attend'), location: '云栖咖啡', gpsJD: 120.16, gpsWD: 30.25 })
  }

  async function addressOf(page: string) {
    const [folder = '', section = '', name = ''] = page.split('/')
    const product = productOf(folder)
    const more = queries[page] ?? {}
    const user = await samples.find(product, 'user/getList', 'userId', { userName: '孙芒种' })
    let record: Ids = user ? { userId: String(user.userId) } : {}
    for (const list of lists[page] ?? lists[`${folder}/${section}`] ?? [`${section}/getList`])
      record = { ...record, ...(await samples.ids(product, list, { ...record, ...more })) }
    // The office has pages for teams of any product.
    const teamId = samples.teamOf(product) || samples.teamOf('crm')
    const query = { ...record, teamId, ...(typeof more === 'function' ? more(record) : more) }
    const shown = name.replace('[inOut]', 'out').replace('[slot]', 'in').replace('[list]', 'approve')
    return `/${product}/${section}/${shown}?${new URLSearchParams(query)}`
  }

  /** What keeps somebody from reading or using the page: pale text, buttons without a name or inside others… */
  async function faults(phone: Phone, page: string) {
    const address = await addressOf(page)
    await phone.open(address)
    await phone.hasLoaded()
    // Half faded in, a text is paler than it will be.
    await phone.page.addStyleTag({ content: '* { transition: none !important; animation: none !important }' })
    await phone.page.evaluate(checker)
    const found = await phone.page.evaluate(async (options) => {
      const { axe: check } = globalThis as unknown as { axe: typeof axe }
      const { violations } = await check.run(options)
      const refusals = [...document.querySelectorAll<HTMLElement>('.page:not(.under) .load-failed, .van-dialog')]
        .map((refusal) => refusal.innerText)
        .filter((text) => /^(加载失败|提示)/.test(text))
      return [
        ...refusals,
        ...violations
          .filter(({ impact }) => impact === 'serious' || impact === 'critical')
          .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`)),
      ]
    }, options)
    const { pathname } = new URL(phone.page.url())
    if (!address.startsWith(pathname)) found.push(`leads to ${pathname}`)
    return found.map((fault) => `${address} ${fault}`)
  }

  test('everybody can read and use every page', async () => {
    const left = pages.filter((page) => partOf(page) === part && !unseen.includes(page))
    const found: string[] = []
    async function look() {
      const phone = phoneWith(await lin.page.context().newPage())
      for (let page = left.pop(); page; page = left.pop()) found.push(...(await faults(phone, page)))
    }
    await Promise.all([look(), look(), look()])
    expect(found).toEqual([])
  })
}
