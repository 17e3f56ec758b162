/*
 * Runs two server processes on one database and one folder, and checks that together they behave
 * like a single server. Requests alternate between them, so whatever one process kept only in its
 * own memory would be missing at the other. This covers sessions, upload permits, signed links,
 * repeated forms, password limits and daily reports. A small local HTTP server receives the
 * notices, so that the tests can count them. The whole group is skipped where no PostgreSQL is
 * found.
 */
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import pg from 'pg'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { freePort } from '../scripts/freePort.mjs'
import { startPostgres } from '../scripts/postgres.mjs'
import { findPostgres } from '../scripts/findPostgres.mjs'
import { startServerProcess } from './launch'
import { findJoinedTeams } from './samples'

/** Speeds up the servers' timers: work that is due every ten minutes is done every half second. */
const inAHurry = `const { setInterval } = globalThis
  globalThis.setInterval = (work, time) => setInterval(work, time / 1200)`

describe.skipIf(!findPostgres())('two processes on one PostgreSQL, with requests to each in turn', () => {
  const folder = mkdtempSync(join(tmpdir(), 'dizi-two-'))
  const notices: string[] = []
  const gateway = createServer(async (request, response) => {
    notices.push(((await json(request)) as { text: string }).text)
    response.end()
  })
  let postgres: Awaited<ReturnType<typeof startPostgres>>
  let processes: Promise<ChildProcess>[] = []
  let addresses: string[]
  let session = ''

  beforeAll(async () => {
    postgres = await startPostgres(findPostgres()!)
    // Port 0 lets the system choose a free port. It is known only once the server listens, so the
    // settings that contain it are built afterwards.
    gateway.listen(0, '127.0.0.1')
    await once(gateway, 'listening')
    // Both processes get the same settings. The timer script is loaded before the server's own
    // code, and it is encoded because spaces would split NODE_OPTIONS into several options.
    const settings = {
      DATABASE_URL: postgres.url,
      NOTICE_URL: `http://127.0.0.1:${(gateway.address() as { port: number }).port}`,
      NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(inAHurry)}`,
    }
    const ports = [await freePort(), await freePort()]
    addresses = ports.map((port) => `http://127.0.0.1:${port}`)
    // The promises are stored before they are awaited. If one process fails to start, the cleanup
    // can still find and stop the other.
    processes = ports.map((port) => startServerProcess(folder, port, settings))
    await Promise.all(processes)
    session = (await post('/center/login/loginByDemo')).sessionId
  })
  afterAll(async () => {
    for (const started of await Promise.allSettled(processes)) {
      if (started.status === 'rejected') continue
      started.value.kill()
      // Waits for the real end of each process, because it may use the database and the folder
      // until then. Both are removed afterwards.
      await once(started.value, 'exit')
    }
    gateway.close()
    await postgres?.stop()
    rmSync(folder, { recursive: true })
  })

  const ask = (path: string, options?: RequestInit) => {
    // Swaps the two addresses before each request, so that consecutive calls go to different
    // processes. This happens before anything is awaited, so it also holds for calls made at the
    // same moment.
    addresses.reverse()
    return fetch(addresses[0] + path, options)
  }
  const post = async (path: string, body: object = {}) => {
    const headers = { 'content-type': 'application/json', cookie: `ASP.NET_SessionId=${session}` }
    return (await ask(path, { method: 'POST', headers, body: JSON.stringify(body) })).json()
  }
  const teamsOf = async (product: string) =>
    (await findJoinedTeams(post)).filter(({ projectId }) => projectId === product).map(({ teamId }) => teamId)

  test('an upload permitted by one process is accepted by the other, and both serve the file', async () => {
    const [teamId] = await teamsOf('cash')
    const { obj } = await post('/ossUpload/getSignature', { teamId, fileName: 'a.txt', fileSize: 4 })
    const form = new FormData()
    const fields = { key: `${teamId}/${obj.fileId}`, policy: obj.policyBase64, signature: obj.signature }
    for (const [name, value] of Object.entries(fields)) form.append(name, value)
    form.append('file', new Blob(['text']))
    expect((await ask('/files', { method: 'POST', body: form })).status).toBe(200)
    // The loop only serves to ask twice. As the requests alternate, each process delivers the file
    // once.
    for (const _ of addresses) expect(await (await ask(obj.fileUrl)).text()).toBe('text')
  })

  test('a link signed by one process opens at the other without a session', async () => {
    const [teamId] = await teamsOf('acct')
    const [{ vId }] = (await post('/acct/voucher/getList', { teamId, page: 1, rows: 1 })).obj.list
    const address = `/acct/voucher/printNote?vId=${vId}&type=pdf`
    const { obj: signed } = await post('/common/signLink', { address })
    expect(await (await ask(signed)).text()).toMatch(/^%PDF/)
    // The same address without a signature is refused. This shows that the signature opened the
    // link, and not a missing check of the session.
    expect(await (await ask(address)).json()).toMatchObject({ state: 'sessionTimeout' })
  })

  test('a form that is sent several times, even at the same moment, is saved once', async () => {
    const [teamId] = await teamsOf('cash')
    // All six requests carry the same formId, three to each process. They must all get the id of
    // one record, and the income must be 12.50 rather than a multiple of it.
    const form = { teamId, inOut: 'in', amount: '12.5', recDate: '2020-01-31', formId: '1-2-3-4/0' }
    const replies = await Promise.all(Array.from({ length: 6 }, () => post('/cash/rec/create', form)))
    expect(new Set(replies.map(({ obj }) => obj.recId)).size).toBe(1)
    const january = { startDate: '2020-01-01', endDate: '2020-01-31' }
    expect((await post('/cash/rec/getList', { teamId, ...january })).obj.income).toBe('12.50')
  })

  test('both processes share one limit on wrong passwords', async () => {
    const tries = Array.from({ length: 40 }, (_, index) =>
      post('/center/login/loginByUserIdAndPwd', { userId: '100001', pwd: `guess${index}` }),
    )
    const wrong = (await Promise.all(tries)).filter(({ msg }) => msg === '帐号或密码不正确')
    // The server checks five wrong passwords, then refuses further ones. On a slow machine, a few more may get through.
    // Ten would mean that each process counts for itself.
    expect(wrong.length).toBeGreaterThanOrEqual(5)
    // Of the 40 simultaneous tries, each process gets 20, so two separate counters would let
    // through 2 × 5 = 10.
    expect(wrong.length).toBeLessThan(10)
  })

  test('only one process sends a team’s daily report', async () => {
    const reports = () => notices.filter((text) => text.includes('以来收入1.00元'))
    const database = new pg.Client(postgres.url)
    await database.connect()
    // The second team's report becomes due only after the first team's has arrived. This leaves time for a duplicate of
    // the first report, which the check after the loop would find.
    for (const [index, teamId] of (await teamsOf('cash')).entries()) {
      const record = { teamId, inOut: 'in', amount: '1', recDate: '2020-02-01' }
      const { recId } = (await post('/cash/rec/create', record)).obj
      await post('/cash/team/updateIfEnablePushDailyReport', { teamId, ifEnablePushDailyReport: 'Y' })
      // Both updates are in one query, so that no report is sent between them. Reports are sent in the evening: if the
      // last one was two days ago, the next is due at any time of day.
      const twoDaysAgo = `localtimestamp - interval '2 days'`
      // PostgreSQL runs these statements in one transaction, in which localtimestamp doesn't
      // change. The record and the end of the last report therefore get exactly the same time.
      await database.query(`
        update cash_record set create_date = ${twoDaysAgo} where rec_id = ${recId};
        update report_reader set reported_until = ${twoDaysAgo} where team_id = ${teamId}`)
      // The number of reports grows by one per team, so the loop goes on only after this team's
      // report has come.
      await expect.poll(reports).toHaveLength(index + 1)
    }
    expect(reports()).toHaveLength(2)
    await database.end()
  })
})
