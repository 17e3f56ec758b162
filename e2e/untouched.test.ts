/*
 * Opens the editors listed for each product, touches nothing, taps the back button and expects to
 * land on the office home page without a question about unsaved content. Before the tests, one
 * phone signs in and collects the teams it has joined. Each test then completes its addresses with
 * the ids of sample records, which it looks up through the list endpoints, and opens the editors
 * side by side in new pages of the same browser context, so that they share its session. Addresses
 * that did ask are gathered and compared with an empty list, so a failure names them.
 */
import { beforeAll, expect, test } from 'vitest'
import { phoneWith, startApp, type Phone } from './app'

/**
 * The pages on which people write, by product: for something new and, where an id is named, for a record of the sample
 * team. That is found in the section's `getList`, or in the list that is named beside the address.
 */
const editors: Record<string, (string | [address: string, list: string, which?: object])[]> = {
  vip: [
    'cus/edit',
    'cus/edit?cusId',
    'cuslevel/edit',
    'cuslevel/edit?levelId',
    'prod/edit',
    'prod/edit?prodId',
    'sale/editamt',
    'sale/edittimes',
    ['sale/editamt?saleId', 'sale/getListWithItem', { bizType: 'amt' }],
    ['sale/edittimes?saleId', 'sale/getListWithItem', { bizType: 'times' }],
    ['sd/edit?saleId', 'sale/getListWithItem', { ifSd: 'N' }],
    'sd/edit?sdId',
    'charge/editamt',
    'charge/edittimes',
    ['charge/editamt?chargeId', 'charge/getListWithItem', { chargeType: 'amt' }],
    ['charge/edittimes?chargeId', 'charge/getListWithItem', { chargeType: 'times' }],
    'stockin/edit',
    ['stockout/edit?outId', 'stockout/getListWithItem'],
    'team/editfreight',
    'team/editnotice',
  ],
  stock: [
    'prod/edit',
    'prod/edit?prodId',
    'unit/edit?unitId',
    ['cat/edit?catId', 'cat/getTreeList'],
    'refer/edit',
    'refer/edit?refId',
    'stockin/edit',
    ['stockin/edit?inId', 'stockin/getListWithItem'],
    'stockout/edit',
    ['stockout/edit?outId', 'stockout/getListWithItem'],
    'user/editpermit?userId',
  ],
  lend: [
    'prod/edit',
    'prod/edit?prodId',
    'lend/edit',
    'lend/edit?lendId',
    ['lend/edit_qty_remark?type=approve&lendId', 'lend/getList', { lendStatus: '待审批' }],
    ['lend/edit_qty_remark?type=return&lendId', 'lend/getList', { lendStatus: '待归还' }],
    ['stockin/edit?inId', 'stockin/getListWithItem'],
  ],
  acct: [
    'voucher/edit',
    ['voucher/edit?vId', 'voucher/getList', { ifApprove: 'N' }],
    'ac/edit?pId=1101',
    ['ac/editname?acId', 'ac/getList', { selfName: '办公费' }],
    'assit/edit?entryId',
  ],
  attend: [
    'work/edit?bukaType=补卡',
    'work/edit?bukaType=请假',
    ['work/edit?fromAdmin=Y&bukaId', 'buka/getList', { applyStatus: '已通过' }],
    'team/editattendtime',
    'team/editleaveday',
    'team/edittemplate',
    'mysetting/editusername',
  ],
  workrept: [
    'rept/edit?reptType=周报&reptDate=2026年第1周',
    ['rept/edit?recId', 'rept/getList', { userName: '林小满' }],
    'team/editdatatemplate',
    'team/edittemplate',
    'team/editteamname',
    'user/editusername?userId',
  ],
  check: [
    ['check/edit?pointId', 'point/getList'],
    'group/edit',
    'group/edit?groupId',
    'point/edit',
    'point/edit?pointId',
  ],
  proj: ['proj/create', 'proj/create_tpl', 'team/create'],
  salary: ['teamsalary/upload'],
  star: [['star/send?userId', 'user/getList', { userName: '孙芒种' }]],
  office: ['mysetting/editusername', 'mysetting/getmobile', 'reply/edit?projectId=notice'],
  cash: [
    'rec/edit_in',
    'rec/edit_out',
    ['rec/edit_out?recId', 'rec/getList', { isInOut: 'out' }],
    'ac/edit',
    'ac/edit?acId',
    'type/edit?typeId',
    'my/editusername',
  ],
  crm: [
    'cus/edit',
    'cus/edit?cusId',
    'lead/edit',
    'lead/edit?cusId',
    'lead/edittocus?cusId',
    ['lead/createFromExternal', 'lead/getList'],
    'act/edit',
    'act/edit?actId',
    'oppt/edit',
    'oppt/edit?opptId',
    'bizrecord/edit',
    ['bizrecord/edit?recId', 'bizrecord/getListWithItem'],
    'cusman/edit',
    'cusman/edit?manId',
    'agent/edit',
    'agent/edit?agentId',
    'marketact/edit',
    ['marketact/edit?actId', 'marketAct/getList'],
    'prod/edit?prodId',
    'cusfield/main',
    'cusfield/edit',
    'leadfield/main',
    ['cusstatus/edit?statusId', 'cusstatus/getList'],
    ['user/edituserpermit?userId', 'user/getList'],
    'setting/saleprocess',
    'team/bindteam',
  ],
  form: ['form/edit', 'form/edit?formId', ['rec/edit?formId', 'form/getList']],
  notice: ['notice/edit', 'notice/edit?noticeId', ['type/edit?noticeTypeId', 'noticetype/getList']],
  appr: [
    'form/edit',
    'form/edit?formId',
    ['apply/edit?formId', 'form/getList'],
    ['apply/edit?applyId', 'apply/getMyApplyList', { applyStatus: '草稿' }],
    ['user/editsuper?userId', 'user/getList'],
  ],
  filing: [
    'root/edit?type=share',
    ['root/editpermit?rootType=share&rootId', 'manage/getShareRootList'],
    ['root/editname?rootId', 'manage/getPersonalRootList'],
  ],
}

let app: Awaited<ReturnType<typeof startApp>>
let lin: Phone
let teams: { projectId: string; teamId: string }[]
beforeAll(async () => {
  app = await startApp()
  lin = await app.phone()
  await lin.signIn()
  // The endpoint returns companies that each hold a `teamList`. They are flattened, because the
  // tests look for a team by its `projectId` alone.
  const { obj: companies } = await ask('/center/userTeam/getJoinedTeamListByCo2')
  teams = companies.flatMap(({ teamList }: { teamList: object[] }) => teamList)
})

/**
 * Requests made through `page.request` share the cookies of the page's context, so this works only
 * after `beforeAll` has set `lin` and signed in.
 */
const ask = async (path: string, data: object = {}) => (await lin.page.request.post(path, { data })).json()

type Row = Record<string, unknown>
/** Wherever in a reply it stands. */
function findRow(reply: unknown, wanted: (row: Row) => boolean): Row | undefined {
  // `typeof null` is "object" too, hence the first check. Arrays pass, and `Object.values` then
  // yields their elements.
  if (!reply || typeof reply !== 'object') return undefined
  // An object is tested before its parts, so an outer match wins over one nested inside it.
  if (wanted(reply as Row)) return reply as Row
  // Depth first and in the order of the reply: the first match ends the search.
  for (const part of Object.values(reply)) {
    const found = findRow(part, wanted)
    if (found) return found
  }
}

async function nameRecord(product: string, teamId: string, [address, list, which = {}]: [string, string, object?]) {
  // Takes the id's name from the end of the address: "work/edit?fromAdmin=Y&bukaId" gives
  // "bukaId", as `\w` stops at "&". "ac/edit?pId=1101" ends with a value, so it doesn't match and
  // is opened as it stands.
  const idName = /\w+Id$/.exec(address)?.[0]
  if (!idName) return address
  // Asks for one page of 100 rows, so a sample record has to be among those.
  const { obj } = await ask(`/${product}/${list}`, { teamId, page: 1, rows: 100 })
  // The row must have the id itself, because a list may nest rows of several kinds. Without
  // `which` there are no conditions, and the first row with that id is taken.
  const isWanted = (row: Row) => idName in row && Object.entries(which).every(([name, value]) => row[name] === value)
  const found = findRow(obj, isWanted)
  // Stops the test with the address, so that missing sample data isn't mistaken for an editor that
  // behaves well.
  if (!found) throw new Error(`There is no sample record for ${address}`)
  return `${address}=${found[idName]}`
}

test.each(Object.keys(editors))('whoever opens an editor of %s and touches nothing leaves unasked', async (product) => {
  const teamId = teams.find(({ projectId }) => projectId === product)?.teamId ?? ''
  const asks = async (editor: (typeof editors)[string][number]) => {
    // A plain address gets its list from its first part: "cus/edit?cusId" is looked up in
    // "cus/getList".
    const [address, list, which] = typeof editor === 'string' ? [editor, `${editor.split('/')[0]}/getList`] : editor
    const named = await nameRecord(product, teamId, [address, list, which])
    const phone = phoneWith(await lin.page.context().newPage())
    // "cus/edit" gets "?teamId=", while an address that already has a query, such as
    // "cus/edit?cusId=5", gets "&teamId=".
    await phone.open(`/${product}/${named}${named.includes('?') ? '&' : '?'}teamId=${teamId}`)
    // Going back before the record has arrived would test a form that isn't filled yet.
    await phone.page.waitForLoadState('networkidle')
    // Leaves out pages marked `under`, so that the fields and the back button are looked for in
    // the other page.
    const page = phone.page.locator('.page:not(.under)')
    await page.locator('input, textarea, .van-button').first().waitFor()
    await page.getByLabel('返回').click()
    const asked = phone.page.getByRole('dialog').filter({ hasText: '还没有保存' })
    // `waitForURL` also resolves if the address matches already, so it may start after the click.
    const left = phone.page.waitForURL('**/office/home/main*').then(() => false)
    // Either the home page or the question comes first, and that decides. The other wait stays
    // pending until the page closes; its failure then does no harm, because `Promise.race` has
    // handled both promises.
    const isAsked = await Promise.race([left, asked.waitFor().then(() => true)])
    await phone.page.close()
    return isAsked ? [address] : []
  }
  // Editors that left quietly return an empty array, which `flat` removes.
  expect((await Promise.all(editors[product]!.map(asks))).flat()).toEqual([])
})
