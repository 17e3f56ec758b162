/*
 * Tests staff rights, the home page, exam scores, avatars and customer messages through requests
 * to a single test server. The tests share its data and the sessions of `lin` and `zhao`, and run
 * in the order written, so what one changes is still there for the next. `zhao` is staff
 * throughout, while `lin` is an ordinary user who manages teams.
 */
import { createHash } from 'node:crypto'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { settings } from '../../settings'
import { openTestServer, teamIdOfProduct } from '../../testing/server'

// The token goes into the signatures that `tell` makes below, and `gh_crm` must come back as the
// project 'crm' in the list of messages.
Object.assign(settings.customerService, { token: 'token', miniPrograms: { gh_crm: 'crm' } })
const testServer = await openTestServer()
const [lin, zhao] = [await testServer.signIn('lin'), await testServer.signIn('zhao')]
settings.staffUserIds = [zhao.userId]

test('only staff see all teams and make companies', async () => {
  const company = { coName: '立春茶行', ownerId: lin.userId }
  // The body carries fields for all four paths, and each must answer with the missing right, not
  // with an input error.
  for (const path of ['/admin/team/getList', '/admin/co/create', '/admin/co/getOwner', '/admin/userMessage/getList']) {
    expect((await lin(path, { ...company, userId: lin.userId })).state).toBe('noPermit')
  }
  const teamId = await teamIdOfProduct(lin, 'cash')
  expect((await zhao('/admin/team/getList', { keyword: teamId })).obj.list).toMatchObject([
    { teamId, adminId: lin.userId, userQty: 6 },
  ])
  // A percent sign is a wildcard in SQL's `like`. As a keyword it must be taken literally, or it
  // would match all teams.
  expect((await zhao('/admin/team/getList', { keyword: '%' })).obj.list).toEqual([])

  expect((await zhao('/admin/co/create', { ...company, ownerId: '999' })).state).toBe('error')
  await zhao('/admin/co/create', company)
  expect((await lin('/center/co/getList')).obj).toContainEqual(expect.objectContaining({ coName: '立春茶行' }))
})

test('a team disappears from the home page of members who leave it, and of everybody when it is dissolved', async () => {
  const sun = await testServer.signIn('sun')
  const [left, dissolved, kept] = [
    await teamIdOfProduct(lin, 'star'),
    await teamIdOfProduct(lin, 'notice'),
    await teamIdOfProduct(lin, 'lend'),
  ]
  // Answers in the order left, dissolved, kept.
  const atHome = async (caller: typeof lin) => {
    const teams = (await caller('/center/userTeam/getJoinedTeamList')).obj.map(
      (team: { teamId: string }) => team.teamId,
    )
    return [left, dissolved, kept].map((teamId) => teams.includes(teamId))
  }
  expect(await atHome(sun)).toEqual([true, true, true])
  await sun('/star/user/exit', { teamId: left })
  await lin('/notice/team/setUnValue', { teamId: dissolved })
  // `sun` loses the team he left and the dissolved one; `lin` loses only the latter.
  expect([await atHome(sun), await atHome(lin)]).toEqual([
    [false, false, true],
    [true, false, true],
  ])
})

test('exam scores stay between 0 and 100, and are shown to the team’s members alone', async () => {
  const hand = (score: unknown, project = 'cash') => zhao('/center/exam/update', { project, score })
  // -1 and 100.1 are out of range, while '80' and null aren't numbers: text isn't converted.
  for (const score of [-1, 100.1, '80', null]) expect((await hand(score)).state).toBe('error')
  expect((await hand(80, 'nothing')).state).toBe('error')
  expect((await hand(50)).obj).toEqual({ level: '不及格' })
  // Two right answers out of three give 66.66…, which must pass and must be read back below
  // without rounding.
  expect((await hand((2 / 3) * 100)).obj).toEqual({ level: '及格' })
  expect((await zhao('/center/exam/getUserProjectScore', { project: 'cash' })).obj.score).toBe((2 / 3) * 100)

  const teamId = await teamIdOfProduct(lin, 'cash')
  const scores = (await lin('/center/exam/getTeamProjectScore', { teamId })).obj
  expect(scores).toHaveLength(6)
  // All six members are listed, but only `zhao` has taken the exam; the others have an empty
  // level, which the filter drops.
  expect(scores.filter(({ level }: { level: string }) => level)).toMatchObject([{ userId: zhao.userId, level: '及格' }])
  await zhao('/cash/user/exit', { teamId })
  // The list starts from the members, so whoever leaves vanishes from it along with their score.
  expect((await lin('/center/exam/getTeamProjectScore', { teamId })).obj).toHaveLength(5)
  const outsider = await testServer.signIn('new')
  expect((await outsider('/center/exam/getTeamProjectScore', { teamId })).state).toBe('noMember')
})

test('only pictures are accepted as avatars, and are stored as squares', async () => {
  // Builds the request by hand, because the picture travels as form data; the cookie makes it
  // `lin`'s.
  const send = async (content: Buffer | string) => {
    const body = new FormData()
    body.append('e/photo.jpg', new File([new Uint8Array(Buffer.from(content))], 'photo.jpg'))
    const headers = { host: 'localhost', cookie: `ASP.NET_SessionId=${lin.session}` }
    return (await testServer.server.request('/center/my/updateAvatar', { method: 'POST', body, headers })).json()
  }
  // The file is called photo.jpg but holds an SVG, so the content must decide, not the name.
  expect((await send('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')).state).toBe('error')
  const drawing = { width: 900, height: 700, channels: 4, background: 'transparent' } as const
  const photo = await sharp({ create: drawing }).png().toBuffer()
  const { avatarUrl } = (await send(photo)).obj
  expect((await lin('/center/my/getInfo')).obj.avatarUrl).toBe(avatarUrl)
  const stored = await testServer.server.request(avatarUrl)
  const shown = sharp(Buffer.from(await stored.arrayBuffer()))
  // The height shrinks from 700 to 600 and the width to about 771, of which the middle 600 remain.
  expect(await shown.metadata()).toMatchObject({ width: 600, height: 600 })
  // Transparent areas become white.
  expect((await shown.stats()).channels.map(({ min }) => min)).toEqual([255, 255, 255])

  // The new picture replaces the former one on the disk, too.
  const next = (await send(photo)).obj.avatarUrl
  const statuses = [avatarUrl, next].map(async (url) => (await testServer.server.request(url)).status)
  expect(await Promise.all(statuses)).toEqual([404, 200])
})

test('customer messages are accepted only from WeChat, and each is saved once', async () => {
  // WeChat signs with the SHA-1 of token, timestamp and nonce, sorted and joined. The '1' and '2'
  // must equal the `timestamp` and `nonce` in the address.
  const tell = (message: object, token = 'token') => {
    const signature = createHash('sha1').update([token, '1', '2'].sort().join('')).digest('hex')
    const text = { ToUserName: 'gh_crm', FromUserName: 'sun', CreateTime: 1, MsgType: 'text', ...message }
    // Sends the id as a bare number with all its digits. These ids have 17, more than a JavaScript
    // number holds exactly: those ending in 2 and 3 would become the same.
    const body = JSON.stringify(text).replace(/"MsgId":"(\d+)"/, '"MsgId":$1')
    return testServer.server.request(`/wechat/messages?signature=${signature}&timestamp=1&nonce=2`, {
      method: 'POST',
      body,
    })
  }
  expect((await tell({ MsgId: '1', Content: '假的' }, 'guess')).status).toBe(403)
  // Each pair is the id's last digit and the time. The third repeats the second, as if it were
  // delivered again, and must still be answered with success. The newest is the one ending in 3:
  // the id ending in 4 is higher but its time is earlier, and the id decides only between equal
  // times.
  for (const [last, CreateTime] of [
    [4, 1],
    [2, 2],
    [2, 2],
    [3, 2],
  ]) {
    const message = { MsgId: `2345678901234567${last}`, CreateTime, Content: `第${last}条` }
    expect(await (await tell(message)).text()).toBe('success')
  }
  // An event isn't a message of the customer, so the count below stays at three.
  await tell({ MsgId: '4', MsgType: 'event' })

  const { list } = (await zhao('/admin/userMessage/getList')).obj
  expect(list).toMatchObject([{ userOpenId: 'sun', userName: '孙芒种', projectId: 'crm', lastContent: '第3条' }])
  expect((await zhao('/admin/userMessage/getInfo', list[0])).obj).toHaveLength(3)
})
