/*
 * Checks that confirmed data outlives the server process, however that process ends. One server
 * and its data folder are shared by the tests and set up once, so each test has to leave that
 * server running for the next. New demo sessions serve as the data written.
 */
import { once } from 'node:events'
import { beforeAll, expect, test } from 'vitest'
import { freePort } from '../scripts/freePort.mjs'
import { startServer } from './app'
import { startServerProcess } from './launch'

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})

test('a server that is killed while it writes loses nothing that it had confirmed', async () => {
  const answered: string[] = []
  const keepWriting = async () => {
    // The loop has no exit of its own: it ends when a request rejects because the server is gone.
    // An id is therefore recorded only after its reply has arrived.
    for (;;) answered.push((await server.post('/center/login/loginByDemo')).sessionId)
  }
  const writers = Promise.allSettled(Array.from({ length: 8 }, keepWriting))
  await expect.poll(() => answered.length).toBeGreaterThan(30)
  await server.stop('SIGKILL')
  // `allSettled` turns the expected rejections into results, so awaiting the writers doesn't fail
  // the test.
  await writers

  await server.start()
  // The newest ids were confirmed closest to the kill, so they are the likeliest to be lost.
  const latest = answered.slice(-200)
  const replies = await Promise.all(
    latest.map((session) => server.post('/center/userTeam/getJoinedTeamListByCo2', {}, session)),
  )
  expect(replies.map(({ state }) => state)).toEqual(latest.map(() => 'success'))
})

test('a second server refuses to open the data folder of the first, and says why', async () => {
  // The second process gets a different temporary folder, so its refusal can't depend on both
  // sharing one.
  const elsewhere = { TMPDIR: server.folder }
  await expect(startServerProcess(server.folder, await freePort(), elsewhere)).rejects.toThrow(
    '另一个服务进程正在使用数据目录',
  )
  expect((await server.post('/center/login/loginByDemo')).state).toBe('success')
})

test('stopping npm stops the server, which closes its data folder first', async () => {
  await server.stop()
  const npm = await startServerProcess(server.folder, await freePort(), {}, ['npm', 'start'])
  // The signal goes to npm, not to the server. The restart below on the same folder works only if
  // the server has let go of it.
  npm.kill('SIGTERM')
  await once(npm, 'exit')
  await server.start()
  expect((await server.post('/center/login/loginByDemo')).state).toBe('success')
})
