/*
 * Takes a newcomer through joining, being admitted, disabled and enabled again, and leaving, once
 * for each of three products. Each row of the table supplies the steps that differ on admission
 * and a question to the server that shows whether a certain right is held. Both phones are shared
 * and keep their state, so sign-in and mobile number are handled only when the app asks for them.
 * Each round ends with the newcomer leaving the team.
 */
import { beforeAll, expect, test } from 'vitest'
import { startApp, type Phone } from './app'
import { findJoinedTeams } from './samples'

let app: Awaited<ReturnType<typeof startApp>>
let owner: Phone
let newcomer: Phone
beforeAll(async () => {
  app = await startApp()
  owner = await app.phone()
  newcomer = await app.phone()
  // The invitation is read from the clipboard later, which the browser refuses without this
  // permission.
  await owner.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await owner.signIn('林小满')
  await owner.sees('小满烘焙坊')
})

/** Sends a request from this person's phone and returns the reply. */
const ask = (phone: Phone, path: string, body: object) =>
  phone.page.evaluate(
    async ([path, body]) => (await fetch(path, { method: 'POST', body: JSON.stringify(body) })).json(),
    [path, body] as const,
  )

/**
 * Looks only at visible cells of the top page, so a count of 0 means that the person is gone from
 * the list on screen.
 */
const row = (phone: Phone, name: string) =>
  phone.page.locator('.page:not(.under) .van-cell', { hasText: name }).filter({ visible: true })

test.each([
  {
    way: 'with a name and a role',
    projectId: 'crm',
    // Waits for the name from the application before typing, as a field that is filled late could
    // overwrite the new one. The space and the `&` must survive saving and display.
    async admit() {
      await expect.poll(() => owner.page.getByPlaceholder('请输入名称').inputValue()).toBe('郑新来')
      await owner.type('请输入名称', '小郑 & 徒弟')
      await owner.tap('主管')
      await owner.tap('保存')
    },
    name: '小郑 & 徒弟',
    isTrustedAtOnce: true,
    hasRight: async (teamId: string) => (await ask(newcomer, '/crm/my/getInfo', { teamId })).obj.role === '主管',
  },
  {
    way: 'by choosing a role',
    projectId: 'cash',
    admit: () => owner.tap('设为查阅员'),
    name: '郑新来',
    isTrustedAtOnce: false,
    // Finds out by trying: anything but noPermit counts as having the right. Each call that is
    // permitted also creates an account.
    hasRight: async (teamId: string) =>
      (await ask(newcomer, '/cash/ac/create', { teamId, acName: '零钱' })).state !== 'noPermit',
  },
  {
    way: 'at once',
    projectId: 'stock',
    admit: () => undefined,
    name: '郑新来',
    isTrustedAtOnce: false,
    // The permissions are keys of an object, so `in` tells whether this one was granted, whatever
    // its value.
    hasRight: async (teamId: string) =>
      'stockout_del' in (await ask(newcomer, '/stock/my/getInfo', { teamId })).obj.permitActIdListObj,
  },
])(
  'somebody who joins $projectId, admitted $way, can be disabled, comes back with the same rights and leaves',
  async (product) => {
    const { projectId, name, isTrustedAtOnce } = product
    const teams = await findJoinedTeams((path) => ask(owner, path, {}))
    const { teamId, teamName } = teams.find((team) => team.projectId === projectId)!

    const roster = `/${projectId}/user/main?teamId=${teamId}`
    await owner.open(roster)
    await owner.tap('添加成员')
    await owner.tap('邀请成员加入')
    await owner.tap('分享给好友')
    await owner.sees(/^链接已复制/)
    // Takes the address out of the copied sentence, up to the next white space.
    const invitation = /http\S+/.exec(await owner.page.evaluate(() => navigator.clipboard.readText()))![0]

    await newcomer.open(invitation)
    await signInIfAsked()
    await newcomer.sees(teamName)
    await bindMobileIfAsked()
    await newcomer.page.getByLabel('姓名').fill('郑新来')
    await newcomer.tap('申请加入')
    await expect.poll(newcomer.title).toBe('等待审批')
    // WeChat's own menu sends the address of the page on screen instead of the invitation.
    await newcomer.open(owner.page.url())
    await expect.poll(newcomer.title).toBe('加入团队')
    await newcomer.sees('等待审批')

    await owner.open(`/${projectId}/team/main?teamId=${teamId}`)
    await owner.tap('待审批成员')
    await owner.tap('同意')
    await product.admit()
    // An empty waiting list shows that the admission is complete before the newcomer opens the
    // team.
    await owner.sees('暂无数据')

    await newcomer.open(roster)
    await newcomer.sees(name)
    expect(await product.hasRight(teamId), 'has the right of the role chosen on admission').toBe(isTrustedAtOnce)
    await owner.open(roster)
    // The number was bound without spaces, so the search has to ignore them.
    await owner.type('搜索', '139 1234 5678')
    await row(owner, name).click()
    // Picks the first role that isn't set, which must turn the tested right around: true becomes
    // false for crm, false becomes true for cash and stock.
    await owner.page.getByRole('radio', { checked: false }).first().click()
    await owner.sees('设置成功')
    expect(await product.hasRight(teamId), 'has the right of the role chosen later').toBe(!isTrustedAtOnce)

    await owner.tap('禁用')
    // The first tap asks, the second confirms under the same label. Enabling works alike.
    await owner.tap('禁用')
    await expect.poll(() => row(owner, name).count()).toBe(0)
    await newcomer.page.reload()
    await newcomer.sees(/^团队已解散或你已不是团队成员/)

    await owner.tap('已禁用的成员')
    await owner.tap('启用')
    await owner.tap('启用')
    await owner.sees('暂无数据')
    // Compares with the role chosen later, not with the one from admission, so a return to the
    // first role would fail.
    expect(await product.hasRight(teamId), 'has the same right after coming back').toBe(!isTrustedAtOnce)

    await newcomer.open(`/${projectId}/my/main?teamId=${teamId}`)
    await newcomer.tap('退出团队')
    await newcomer.tap('退出')
    await newcomer.sees('退出成功')
    await owner.open(roster)
    // Waits for another member first: a list that hasn't loaded would also count 0.
    await owner.sees('孙芒种')
    expect(await row(owner, name).count()).toBe(0)
  },
)

test('a broken invitation link says to ask for a new one', async () => {
  for (const page of ['cash/user/apply', 'crm/lead/createFromExternal']) {
    await newcomer.open(`/${page}?teamId=99999`)
    await newcomer.sees(/^邀请链接已失效/)
  }
})

async function signInIfAsked() {
  // Opening the invitation may lead to either page, so the title is read only once one of them has
  // appeared.
  await expect.poll(newcomer.title).toMatch(/登陆|加入团队/)
  if ((await newcomer.title()) === '加入团队') return
  await newcomer.tap('微信登录')
  await newcomer.page.getByRole('link', { name: '郑新来' }).click()
}

async function bindMobileIfAsked() {
  // `count` doesn't wait. Asked too early, it would give 0 and the binding would be skipped.
  await newcomer.hasLoaded()
  if (!(await newcomer.shown('点击绑定').count())) return
  await newcomer.tap('点击绑定')
  await newcomer.page.getByLabel('手机号', { exact: true }).fill('13912345678')
  await newcomer.tap('获取验证码')
  // The countdown shows that the code has been requested, so the message can be looked up.
  await newcomer.sees(/^\d+s$/)
  // The test server lists here what it would have sent to the outside, including the text message
  // with the six digits.
  const messages = await (await fetch(`${app.server.address}/outside`)).text()
  await newcomer.type('请输入验证码', /验证码是(\d{6})/.exec(messages)![1]!)
  await newcomer.tap('保存')
  await newcomer.sees('13912345678')
}
