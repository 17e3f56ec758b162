/*
 * Sends requests to a test server to check what all API calls have in common: sessions and
 * sign-in, the limits of teams and products, rules for other websites, unusual or oversized input,
 * and fairness between calls. Most tests call through `lin`, who stays signed in throughout; tests
 * that age a session or need a second person sign in somebody else. Requests that need special
 * headers, or whose reply headers matter, go directly to `testServer.server.request`. The tests
 * share one database and the `settings` object, so a changed setting or clock has to be put back.
 */
import { eq, sql } from 'drizzle-orm'
import { expect, test, vi } from 'vitest'
import { settings } from '../settings'
import { session } from '../tables/people'
import { openTestServer, teamIdOfProduct, type Caller } from '../testing/server'
import { sessionCookieName } from './sessionCookie'
import { forgetOldSessions } from './sessions'

const testServer = await openTestServer()
const lin = await testServer.signIn('lin')

/**
 * Teams grouped by product; each group has its own `teamList`.
 */
const joined = async (caller: Caller) => (await caller('/center/userTeam/getJoinedTeamListByCo2')).obj

test('people without a session are asked to sign in, whatever they send', async () => {
  // The paths include one for which no product is needed, one inside a product and one that
  // changes data. The team doesn't exist, but the missing session is reported first.
  for (const path of ['/center/userTeam/getJoinedTeamListByCo2', '/cash/team/getInfo', '/center/userTeam/setHidden']) {
    expect((await testServer.stranger(path, { teamId: 'x' })).state).toBe('sessionTimeout')
  }
})

test('only the demo account can sign in with a password, and guessing gets slow', async () => {
  const signIn = (userId: string, pwd: string) =>
    testServer.stranger('/center/login/loginByUserIdAndPwd', { userId, pwd })
  expect(await signIn('100001', 'dizzis')).toMatchObject({
    state: 'success',
    obj: { userId: '100001' },
    sessionId: expect.any(String),
  })
  // The same password is refused for another existing person, so it isn't the password but the
  // account that is special.
  const somebody = (await testServer.signIn('sun')).userId
  expect((await signIn(somebody, 'dizzis')).state).toBe('error')
  // Stops the clock: after a few wrong passwords, the first wait lasts only a second. On a busy machine, it could be
  // over before the next call.
  vi.useFakeTimers({ toFake: ['Date'] })
  // Each wrong guess counts towards the wait. After five of them, even the right password is
  // refused until the wait is over.
  for (let guess = 0; guess < 5; guess++) await signIn('100001', `guess${guess}`)
  expect((await signIn('100001', 'dizzis')).msg).toContain('尝试次数过多，请1秒后再试')
  vi.useRealTimers()
})

test('a session that is used doesn’t end, and its cookie is renewed once a day', async () => {
  const zhou = await testServer.signIn('zhou')
  // Sets back the time at which the session was last used, then makes a call with it. Each run
  // sets the time anew, so the cases don't depend on each other. It sends the request directly,
  // because the cookie is in the reply's headers.
  const kept = async (restedHours: number) => {
    const seenAt = sql`localtimestamp - ${restedHours} * interval '1 hour'`
    await testServer.db.update(session).set({ seenAt }).where(eq(session.userId, zhou.userId))
    const headers = { cookie: `${sessionCookieName}=${zhou.session}` }
    const reply = await testServer.server.request('/center/my/getInfo', { method: 'POST', headers, body: '{}' })
    return [(await reply.json()).state, reply.headers.get('set-cookie')]
  }
  // 34560000 seconds are 400 days. The renewed cookie keeps the same session token.
  const renewed = expect.stringMatching(new RegExp(`^${sessionCookieName}=${zhou.session}; Max-Age=34560000;`))
  // 23 and 25 hours lie on both sides of a day, after which the cookie is renewed.
  expect(await kept(23)).toEqual(['success', null])
  expect(await kept(25)).toEqual(['success', renewed])

  // If the server has a public address, sessions of the demo's visitors end after a day.
  settings.publicUrl = 'https://dizi.example'
  try {
    // With a public address, the cookie is renewed earlier: not yet after half an hour, but before
    // 23 hours have passed.
    expect(await kept(0.5)).toEqual(['success', null])
    expect(await kept(23)).toEqual(['success', renewed])
    expect(await kept(25)).toEqual(['sessionTimeout', null])
    // The ended session was only refused so far; this removes its row. The call by lin shows that
    // a session in recent use stays.
    await forgetOldSessions(testServer.db)
    expect(await testServer.db.$count(session, eq(session.userId, zhou.userId))).toBe(0)
    expect((await lin('/center/my/getInfo')).state).toBe('success')
  } finally {
    // Other tests read the same settings object, so the address is cleared even if a check fails.
    settings.publicUrl = ''
  }
})

test('a person orders and hides their own teams, and nobody else’s', async () => {
  const zhao = await testServer.signIn('zhao')
  const before = (await joined(lin))[0].teamList.map((team: { teamId: string }) => team.teamId)
  // Copies the list first, because `reverse` changes an array in place.
  const turned = [...before].reverse()
  // The last two ids aren't teams of lin's. They are passed over, and the order of the others is
  // still saved.
  await lin('/center/userTeam/updateSort', { teamIds: [...turned, '1', 'x;drop'].join(',') })
  await lin('/center/userTeam/setHidden', { teamId: turned[0] })
  const { teamList } = (await joined(lin))[0]
  expect(teamList.map((team: { teamId: string }) => team.teamId)).toEqual(turned)
  expect(teamList[0].ifHidden).toBe('Y')
  // Order and hiding belong to a person, not to the team: for zhao, nothing is hidden.
  expect((await joined(zhao))[0].teamList.every((team: { ifHidden: string }) => team.ifHidden === 'N')).toBe(true)
})

test('a person’s teams can be sorted by many calls at the same moment', async () => {
  const before: string[] = (await joined(lin)).flatMap(({ teamList }: { teamList: { teamId: string }[] }) =>
    teamList.map(({ teamId }) => teamId),
  )
  // Every second call names the teams in reverse. If each call locked rows in the order it was
  // given, two of them could wait for each other and the database would end one with an error.
  const orders = Array.from({ length: 40 }, (_, n) => (n % 2 ? [...before].reverse() : before).join(','))
  const replies = await Promise.all(orders.map((teamIds) => lin('/center/userTeam/updateSort', { teamIds })))
  // The set has a single member only if all 40 calls have succeeded.
  expect(new Set(replies.map(({ state }) => state))).toEqual(new Set(['success']))
})

test('a team can only be reached by paths of its own product', async () => {
  const teamId = await teamIdOfProduct(lin, 'cash')
  expect((await lin('/cash/team/getInfo', { teamId })).obj).toMatchObject({ ifAdmin: 'Y', role: '管理员' })
  // Capitals in a path don't matter.
  expect((await lin('/CASH/Team/getinfo', { teamId })).obj.ifAdmin).toBe('Y')
  // A team of another product gets the same answer as a team to which the caller doesn't belong,
  // so the reply doesn't tell that it exists.
  expect((await lin('/crm/team/getInfo', { teamId })).obj).toEqual({ teamId, ifValue: 'N' })
  const newcomer = await testServer.signIn('new')
  expect((await newcomer('/cash/team/getInfo', { teamId })).obj).toEqual({ teamId, ifValue: 'N' })
})

// The first two are the origins of pages inside a Capacitor app. The third only begins like the
// first, so origins have to be compared as a whole; 'null' is what browsers send for pages without
// an origin of their own.
test.each([
  ['https://localhost', 200],
  ['capacitor://localhost', 200],
  ['https://localhost.example', 403],
  ['null', 403],
])('uploads from pages at %s are answered with %i', async (origin, status) => {
  const headers = { origin, host: 'dizi.test', 'access-control-request-method': 'POST' }
  const asked = await testServer.server.request('/files', { method: 'OPTIONS', headers })
  // A successful answer to a preflight request may have another status than 200, such as 204, so
  // only `ok` is checked.
  expect(asked.ok).toBe(status === 200)
  expect(asked.headers.get('access-control-allow-origin')).toBe(status === 200 ? origin : null)
})

test('pages work under any host name, and other websites can neither read nor frame them', async () => {
  const ask = (method: string, path: string, headers: object) =>
    testServer.server.request(path, { method, headers: { host: 'behind-the-proxy', ...headers } })
  const origin = 'https://second-name.example'
  // The page itself is delivered, but without the header that would let a script of the other
  // origin read it.
  const opened = await ask('GET', '/acct/voucher/printNote', { origin, accept: 'text/html' })
  expect(opened.status).toBe(200)
  expect(opened.headers.get('access-control-allow-origin')).toBe(null)
  expect(opened.headers.get('content-security-policy')).toContain("frame-ancestors 'self' https://localhost capacitor:")
  expect((await ask('GET', '/shared', {})).headers.get('content-security-policy')).toMatch(/frame-ancestors 'none'$/)

  // Origin and host differ in all three calls, as they do behind a proxy, so it is
  // `sec-fetch-site`, which browsers set themselves, that decides.
  const post = async (site: string) =>
    (await ask('POST', '/center/login/getWebLogin', { origin, 'sec-fetch-site': site })).status
  expect([await post('same-origin'), await post('same-site'), await post('cross-site')]).toEqual([200, 403, 403])
})

// Unusable content is answered with status 200 and the state 'error', while another website's
// origin gets status 403. The nested lists are 90,000 deep, which could exhaust the stack of code
// that calls itself for each level.
test.each([
  ['broken JSON', '{"teamId":', {}, 200, 'error'],
  ['a list instead of an object', '[]', {}, 200, 'error'],
  ['many nested lists', `{"teamName":"x","formId":"1","more":${'['.repeat(9e4)}${']'.repeat(9e4)}}`, {}, 200, 'error'],
  ['more than a megabyte', JSON.stringify({ teamId: 'x'.repeat(1_100_000) }), {}, 200, 'error'],
  ['another website’s origin', '{}', { origin: 'https://elsewhere.example' }, 403, undefined],
])('a request with %s does no harm', async (_name, body, headers, status, state) => {
  // The request has a valid session, so a refusal is due to its content or origin. The bodies are
  // plain ASCII, so their length in characters is also their length in bytes.
  const response = await testServer.server.request('http://dizi.test/cash/team/create', {
    method: 'POST',
    body,
    headers: {
      ...headers,
      host: 'dizi.test',
      'content-length': String(body.length),
      cookie: `ASP.NET_SessionId=${lin.session}`,
    },
  })
  expect(response.status).toBe(status)
  if (state) expect((await response.json()).state).toBe(state)
})

test.each([
  { accept: '*/*', type: 'application/json' },
  { accept: 'text/json', type: 'text/json' },
])('replies have the type $type for programs that accept $accept', async ({ accept, type }) => {
  // The second call has no session, so the type is checked for a refusal, too.
  for (const path of ['/center/login/loginByDemo', '/center/my/getInfo']) {
    const reply = await testServer.server.request(path, { method: 'POST', headers: { accept }, body: '{}' })
    expect(reply.headers.get('content-type')).toBe(type)
  }
})

test('a request of more than a megabyte is refused, unless it uploads a file', async () => {
  const post = (path: string, headers: Record<string, string>) =>
    testServer.server.request(path, { method: 'POST', body: `password=${'x'.repeat(1_100_000)}`, headers })
  for (const path of ['/shared?linkId=1', '/wechat/messages', '/outside']) {
    // The body has 9 + 1,100,000 = 1,100,009 bytes. The second round doesn't announce this length,
    // so the limit must also hold while the body is read.
    for (const headers of [{ 'content-length': '1100009' }, {}]) {
      expect(await (await post(path, headers as {})).text()).toContain('内容太长')
    }
  }
})

test('characters that the database refuses are removed from texts', async () => {
  const teamId = await teamIdOfProduct(lin, 'cash')
  // PostgreSQL can't store a zero character in a text, and half of a surrogate pair has no valid
  // UTF-8 form.
  const acName = '零钱\0\ud83d'
  expect((await lin('/cash/ac/create', { teamId, acName, formId: acName })).state).toBe('success')
  const { obj } = await lin('/cash/ac/getList', { teamId })
  // The closing quotation mark shows that nothing is left after the name.
  expect(JSON.stringify(obj)).toContain('"零钱"')
})

test('a refusal names all mistakes in a form at once', async () => {
  // `field` names the first mistake, while `mistakes` has the message for each field.
  expect(await lin('/crm/oppt/create', { cusId: '', opptName: '', expectAmt: '-1' })).toMatchObject({
    field: 'cusId',
    mistakes: { cusId: '请选择客户', opptName: '请输入名称', expectAmt: '预计销售金额不能小于0' },
  })
})

test('an unknown path is not found', async () => {
  expect((await lin('/cash/nothing/here')).state).toBe('HTTP 404')
  // A zero character in the address leads to an ordinary 404, not to an error of the database.
  expect((await testServer.server.request('/shared?linkId=%00')).status).toBe(404)
})

test('new requests are read while a crowd of calls is carried out', async () => {
  let looks = 0
  // Runs once in each turn of the event loop and schedules itself for the next. The server can
  // read new requests only between turns, so `looks` counts its chances to do so.
  const look = () => {
    looks++
    next = setImmediate(look)
  }
  let next = setImmediate(look)
  await Promise.all(Array.from({ length: 100 }, () => joined(lin)))
  clearImmediate(next)
  // For 100 calls, this means at least one turn per call on average. If the calls ran in one
  // block, there would be only a few.
  expect(looks).toBeGreaterThanOrEqual(100)
})

test('other calls don’t wait until a long document is ready for the printer', async () => {
  const teamId = await teamIdOfProduct(lin, 'stock')
  const { prodId } = (await lin('/stock/prod/create', { teamId, prodName: '螺丝', unit: '盒' })).obj
  // A thousand lines with remarks of 240 characters make the document long enough for a blocked
  // server to show.
  const itemList = Array(1000).fill({ prodId, qty: '1', remark: '加急'.repeat(120) })
  const { inId } = (await lin('/stock/stockin/create', { teamId, itemList })).obj
  await lin('/stock/team/addYmPrinter', { teamId, ymPrinterId: 'YM1', ymPrinterKey: '8812' })
  const url = `/stock/stockin/printNote?inId=${inId}&teamId=${teamId}`
  const shareWaited = async () => {
    let [longestWait, isPrinted] = [0, false]
    const start = performance.now()
    const printing = lin('/stock/print/printToYmPrinter', { teamId, ymPrinterId: 'YM1', url })
    void printing.finally(() => (isPrinted = true))
    // Makes small calls one after another until printing has ended, and keeps the longest time
    // that one of them took.
    while (!isPrinted) {
      const asked = performance.now()
      await joined(lin)
      longestWait = Math.max(longestWait, performance.now() - asked)
    }
    expect((await printing).state).toBe('success')
    // If a call waits 300 ms while printing takes 1000 ms, the share is 0.3. If printing held up
    // the server throughout, it would be close to 1.
    return longestWait / (performance.now() - start)
  }
  // Longest wait of another call, as a share of the printing time. Only the smallest of three counts, because loading
  // the font or other programs on the machine may also delay calls.
  const shares = [await shareWaited(), await shareWaited(), await shareWaited()]
  expect(Math.min(...shares)).toBeLessThan(0.5)
})
