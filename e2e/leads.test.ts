/*
 * Follows leads and customers through the CRM as several people work on them at once. Four phones
 * share one server: a manager, two salespeople and an outsider, with a session and screen each.
 * Actions go through the screens, while `samples.ask` calls the server directly to prepare
 * settings or read what was really saved. The tests share one team and run in order, so changes to
 * its customers and settings carry over to those further down.
 */
import { beforeAll, expect, test } from 'vitest'
import { metresBetween } from '../rules/places'
import { startApp, type Phone } from './app'
import { openSamples, type Samples } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let manager: Phone, seller: Phone, colleague: Phone, outsider: Phone
let samples: Samples
let teamId: string
beforeAll(async () => {
  app = await startApp()
  // A new lead gets the phone's position. Without permission, a message would cover the form.
  const located = { permissions: ['geolocation'], geolocation: { latitude: 30.27, longitude: 120.15 } }
  ;[manager, outsider] = [await app.phone(located), await app.phone(located)]
  ;[seller, colleague] = [await app.phone(), await app.phone()]
  await manager.signIn()
  await seller.signIn('孙芒种')
  await colleague.signIn('周白露')
  samples = await openSamples(manager)
  teamId = samples.teamOf('crm')
  // Both settings belong to the whole team and are made before any phone opens a list, since the
  // first test returns a lead to the pool and claims it there.
  await samples.ask('/crm/team/updateIfEnablePublicLead', { teamId, ifEnablePublicLead: 'Y' })
  await samples.ask('/crm/team/updateIfFreeClainLead', { teamId, ifFreeClainLead: 'Y' })
})

/**
 * Pages underneath stay in the document with the class `under`. Without this filter, a field of
 * the same name on a covered page could match too.
 */
const top = ({ page }: Phone) => page.locator('.page:not(.under)')
const field = (phone: Phone, name: string) => top(phone).getByLabel(name, { exact: true })
const leadsOf = (phone: Phone) => phone.open(`/crm/lead/main_claim?teamId=${teamId}`)
const showMenu = (phone: Phone, name: string) =>
  top(phone).locator('.record').filter({ hasText: name }).getByLabel('更多').click()

test('a lead from an invitation can be returned to the pool, claimed by one person only, and turned into a customer', async () => {
  await leadsOf(seller)
  await seller.sees('更多')
  // A double tap must still leave the menu open, as its entry is tapped next.
  await seller.doubleTap('更多')
  await seller.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await seller.tap('邀请客户填写')
  await seller.sees('链接已复制，请粘贴发给好友')
  const invitation = await seller.page.evaluate(() => navigator.clipboard.readText())

  await outsider.signIn('郑新来')
  // The copied text has several lines, and the second is the link: 'text\nlink' splits into
  // ['text', 'link'], of which [1] is opened.
  await outsider.open(invitation.split('\n')[1]!)
  await field(outsider, '名称').fill('云上花店')
  // Three digits are too few on purpose: the refusal below must appear before a full number is
  // entered.
  await field(outsider, '手机').fill('139')
  await outsider.tap('下一步')
  await outsider.sees('浙江省 杭州市 西湖区')
  const labels = await top(outsider).locator('.van-field__label').allInnerTexts()
  // Keeps those internal labels that the form really shows. Comparing the result with an empty
  // list makes a failure name the labels that leaked.
  const internal = ['业务员', '状态', '标签', '级别'].filter((label) => labels.includes(label))
  expect(internal, 'outsiders see what the company notes about them').toEqual([])
  await outsider.tap('保存')
  await outsider.sees('手机号只能是以1开头的11位数字')
  await field(outsider, '手机').fill('13912345678')
  await outsider.tap('保存')
  await outsider.sees('提交成功')
  await outsider.tap('继续提交新数据')
  // The same name is entered a second time, so that the form has a duplicate to report before
  // anything is saved.
  await field(outsider, '名称').fill('云上花店')
  await outsider.tap('下一步')
  await outsider.sees(/线索名重复/)
  await outsider.tap('重新编辑')

  await leadsOf(seller)
  await showMenu(seller, '云上花店')
  await seller.page.locator('.crm-record-menu:focus').waitFor()
  await seller.tap('丢公海')
  await seller.type('取消原因', '不在我的片区')
  await seller.tap('确定')
  await seller.sees('已丢入公海')

  // Both open the menu while the lead is still free. The seller's screen is therefore out of date
  // when he taps, and the server has to decide.
  for (const phone of [colleague, seller]) {
    await phone.open(`/crm/lead/main_public?teamId=${teamId}`)
    await showMenu(phone, '云上花店')
  }
  await colleague.tap('认领')
  // Waiting until the lead has left the colleague's list settles who is first. Without it, the two
  // claims could arrive in either order.
  await expect.poll(() => colleague.shown('云上花店').count()).toBe(0)
  await seller.tap('认领')
  await seller.sees('“云上花店”已被认领')

  await leadsOf(colleague)
  await showMenu(colleague, '云上花店')
  await colleague.type('快速填写跟进', '想先试吃')
  await colleague.tap('保存跟进')
  await colleague.sees('想先试吃')
  await top(colleague).getByRole('button', { name: '云上花店' }).click()
  await colleague.tap('认领记录')
  // The reason typed by the seller must have reached the history that the next owner reads.
  await colleague.sees('丢公海：不在我的片区')
  await colleague.page.goBack()
  await showMenu(colleague, '云上花店')
  await colleague.tap('转客户')
  await field(colleague, '编号').fill('H001')
  await colleague.tap('保存')
  // The list of leads loses the entry once it has been converted, which also shows that saving is
  // finished before the manager looks for the customer.
  await expect.poll(() => colleague.shown('云上花店').count()).toBe(0)

  await manager.open(`/crm/cus/main_claim?teamId=${teamId}`)
  await manager.tap('云上花店')
  await manager.sees('H001')
  await manager.sees('周白露')
  // The lead has become a customer: links to the lead now open the customer.
  await manager.open(manager.page.url().replace('/crm/cus/', '/crm/lead/'))
  await manager.sees('H001')

  // At first, the customer has the position of the phone on which the lead was written.
  const customer = async () => (await samples.ask('/crm/cus/getList', { teamId, keyword: '云上花店' })).obj.list[0]
  // The server sends the coordinates as text under these two names, whereas `metresBetween` is
  // given numbers.
  const positionOf = ({ gpsJd, gpsWd }: Record<string, string>) => ({
    longitude: Number(gpsJd),
    latitude: Number(gpsWd),
  })
  // Taken before the edit, as the position to measure the move from.
  const written = await customer()
  await manager.open(`/crm/cus/edit?teamId=${teamId}&cusId=${written.cusId}`)
  await field(manager, '座机').fill('0571-88001199')
  await top(manager).getByLabel('选择位置').click()
  // A checked entry shows that the list of places has arrived.
  await top(manager).getByRole('radio', { checked: true }).waitFor()
  // The map loads later than the list of places.
  await top(manager).locator('.leaflet-container').waitFor()
  await manager.page.mouse.move(300, 250)
  await manager.page.mouse.down()
  // Drags the map 250 pixels to the left, from x 300 to x 50. The intermediate steps make it a
  // movement rather than a jump.
  await manager.page.mouse.move(50, 250, { steps: 5 })
  await manager.page.mouse.up()
  await top(manager).getByRole('button', { name: '确定' }).click()
  // The form has to settle after the place is confirmed, so that saving includes the new position.
  await manager.hasLoaded()
  await manager.tap('保存')
  await manager.sees('保存成功')
  expect(metresBetween(positionOf(written), positionOf(await customer()))).toBeGreaterThan(400)

  const customers = '**/crm/cus/getList'
  await manager.page.route(customers, (route) => route.abort())
  await manager.open(`/crm/cus/map?teamId=${teamId}`)
  await manager.sees('重试')
  // A failed request must not look like an empty result, so the text for no data may not appear
  // beside the offer to retry.
  expect(await manager.shown('暂无数据').count()).toBe(0)
  await manager.page.unroute(customers)
  await manager.tap('重试')
  await top(manager).getByTitle('云上花店').click()
  await top(manager).locator('.chosen').getByLabel('更多').click()
  // Listening starts before the tap, because the request for the number may go out immediately.
  const dialled = manager.page.waitForRequest(/^tel:/)
  await manager.tap('拨打电话')
  expect((await dialled).url()).toBe('tel:0571-88001199')

  // Without a connection, the home shows the last figures. The sample company's real ones hardly differ.
  const figures = { getBirthdateCount: 1, getTodayQty: 2, getAlertQty: 3, getSetPublicQty: 4 }
  for (const [call, obj] of Object.entries(figures))
    await seller.page.route(`**/${call}`, (route) => route.fulfill({ json: { state: 'success', obj } }))
  await seller.open(`/crm/home/main?teamId=${teamId}`)
  await seller.hasLoaded()
  // Playwright tries the newest matching route first, so this one overrides the prepared replies
  // above. It comes after the first load, which has to succeed for there to be figures to show
  // again.
  await seller.page.route('**/crm/*/get*', (route) => route.abort())
  await seller.page.reload()
  const counters = top(seller).locator('.counters')
  await expect.poll(() => counters.innerText()).toBe('生日提醒\n1\n今日待办\n2\n过程提醒\n3\n公海提醒\n4')
  // The phone is used on, so neither the prepared figures nor the failures may remain.
  await seller.page.unrouteAll()
})

test('tags chosen quickly on a slow connection are all saved, without a warning about other people’s changes', async () => {
  await manager.open(`/crm/cus/main_claim?teamId=${teamId}`)
  // Each request waits 300 ms, so the next chip is tapped while earlier changes are still on their
  // way.
  await manager.page.route('**/crm/cus/**', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 300))
    await route.continue()
  })
  await showMenu(manager, '湖畔书房')
  // The order matters for the comparison below: four tags, then the status, then the level, just
  // as `marked` puts them together.
  const words = ['咖啡馆', '企业下午茶', '生日蛋糕', '老客户介绍', '方案报价', '重要']
  const menu = manager.page.locator('.crm-record-menu')
  for (const name of words) {
    const chip = menu.getByRole('button', { name, exact: true })
    // A chip that is already pressed is skipped, since the aim is to have all of them chosen in
    // the end.
    if ((await chip.getAttribute('aria-pressed')) === 'false') await chip.click()
  }
  const marked = async () => {
    const { obj } = await samples.ask('/crm/cus/getList', { teamId, keyword: '湖畔书房' })
    const { cusStatus, tag, level } = obj.list[0]
    return [...tag.split(','), cusStatus, level]
  }
  await expect.poll(marked).toEqual(words)
  await manager.hasLoaded()
  // Exactly six pressed chips means that an earlier status or level hasn't stayed marked beside
  // the new one.
  expect(await menu.locator('[aria-pressed=true]').allInnerTexts()).toHaveLength(words.length)
  expect(await manager.shown(/刚刚被修改过/).count()).toBe(0)
  await manager.page.unroute('**/crm/cus/**')
})

test('editing a customer keeps the salesperson assigned meanwhile, and a changed setting shows its new value', async () => {
  const { obj } = await samples.ask('/crm/cus/getList', { teamId, keyword: '湖畔书房' })
  const { cusId } = obj.list[0]
  const { obj: members } = await samples.ask('/crm/user/getList', { teamId })
  const { userId: salesId } = members.find(({ userName }: { userName: string }) => userName === '周白露')
  await manager.open(`/crm/cus/edit?teamId=${teamId}&cusId=${cusId}`)
  await field(manager, '备注').fill('改由后门送货')
  // The assignment happens while the form is open with the former salesperson. Saving afterwards
  // must change the remark without writing that old name back.
  await samples.ask('/crm/cus/updateSales', { teamId, cusIds: cusId, salesId })
  await manager.tap('保存')
  await manager.sees('保存成功')
  const { obj: customer } = await samples.ask('/crm/cus/getInfo', { cusId })
  expect(customer).toMatchObject({ salesName: '周白露', remark: '改由后门送货' })

  await manager.open(`/crm/setting/baseinfosetting?teamId=${teamId}`)
  await manager.tap('开启公海线索功能')
  await manager.tap('关闭')
  await manager.tap('确认')
  // The new value has to appear on the page that is already open, without loading it again.
  await manager.sees('未开启')
})

test('tagging several customers replaces their tags, and asks first only if some would be lost', async () => {
  const tagsOf = async () => {
    const { obj } = await samples.ask('/crm/cus/getList', { teamId, ifPublic: 'claim' })
    return obj.list.map(({ tag }: { tag: string }) => tag)
  }
  async function tagAll(...names: string[]) {
    await manager.open(`/crm/cus/main_claim?teamId=${teamId}`)
    // The steps are tapped in this order, with the tags between opening the choice and saving. Any
    // question that follows is left to the caller.
    for (const step of ['批量设置', '全选', '改标签', ...names, '保存设置']) await manager.tap(step)
  }
  const before = await tagsOf()
  // Counts customers whose tags would change by more than an addition. Of '', '咖啡馆' and '咖啡馆,生日蛋糕'
  // only the last counts, as it would lose 生日蛋糕.
  const losing = before.filter((tag: string) => tag && tag !== '咖啡馆').length
  await tagAll('咖啡馆')
  await manager.sees(`所选的${before.length}个中，有${losing}个会失去原有的其他标签，确定要保存吗?`)
  await manager.tap('再看看')
  // Declining the question must leave all tags alone. The selection stays, so saving can be tapped
  // again directly.
  expect(await tagsOf()).toEqual(before)
  await manager.tap('保存设置')
  await manager.tap('保存')
  await expect.poll(tagsOf).toEqual(before.map(() => '咖啡馆'))

  // Everyone has 咖啡馆 by now, so nothing is lost and no question is answered here. If one came up,
  // the tags would stay unsaved and the poll would fail.
  await tagAll('咖啡馆', '生日蛋糕')
  await expect.poll(tagsOf).toEqual(before.map(() => '咖啡馆,生日蛋糕'))
})

test('a manager can assign a customer of the pool to a colleague', async () => {
  const { obj } = await samples.ask('/crm/cus/getList', { teamId, ifPublic: 'public' })
  // Takes whichever customer is first in the pool, so the test doesn't rely on a certain name.
  const { cusId, cusName } = obj.list[0]
  await manager.open(`/crm/cus/main_public?teamId=${teamId}`)
  await showMenu(manager, cusName)
  await manager.tap('分配')
  await manager.tap('确定')
  await manager.tap('周白露')
  // Asks the server rather than the screen, because what counts is the person stored with the
  // customer.
  const salesperson = async () => (await samples.ask('/crm/cus/getInfo', { cusId })).obj.salesName
  await expect.poll(salesperson, { message: 'somebody else got the customer' }).toBe('周白露')
})

test('a salesperson is notified of a new lead if its author has chosen so', async () => {
  await manager.open(`/crm/lead/edit?teamId=${teamId}`)
  await field(manager, '名称').fill('转角面馆')
  await manager.tap('下一步')
  await manager.tap('业务员')
  await manager.tap('周白露')
  // The notice depends on this choice, made before saving.
  await manager.tap('保存时,推送消息给业务员')
  await manager.tap('保存')
  await manager.tap('暂不创建')
  const sent = await (await fetch(`${app.server.address}/outside`)).text()
  // Captures the word after the arrow: '→ 周白露 为您新增了线索：转角面馆' gives 周白露. Since [^→]* can't cross
  // another arrow, the recipient of an earlier message isn't taken for this one.
  expect(/→ (\S+) [^→]*为您新增了线索：转角面馆/.exec(sent)?.[1], 'who is told of the new lead').toBe('周白露')
})
