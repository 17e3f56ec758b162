import { getRequestListener } from '@hono/node-server'
import { Server } from 'node:http'
import { startScheduledJobs, openServerData } from './data'
import { createServer } from './calls/http'
import { answerInOrder } from './calls/pipelining'
import { exitWithReason } from './exitWithReason'
import { maySignInAsSample } from './external/standIns'
import { missingSettingsMessage, signInWays } from './external/wechat'
import { serveApp } from './web/app'
import { settings } from './settings'

const data = await openServerData().catch((error) =>
  exitWithReason(
    error,
    settings.databaseUrl ? '无法打开数据库，请检查 DATABASE_URL 和 PostgreSQL 服务：' : '无法打开数据：',
  ),
)
const app = createServer(data)
startScheduledJobs(data)
serveApp(app)

// Uploading a video over a slow connection can take longer than Node's usual limit of five minutes. The upload's
// signature is valid for an hour.
const server = new Server({ requestTimeout: 3_600_000 }, answerInOrder(getRequestListener(app.fetch)))
// Closes connections on which nothing has moved for ten minutes. Replies that a client never reads would otherwise keep
// their memory.
server.setTimeout(600_000)
server.listen(settings.port, settings.host, () => {
  const address = settings.host === '0.0.0.0' ? '127.0.0.1' : settings.host
  if (maySignInAsSample()) {
    console.log(
      `注意：能访问端口 ${settings.port} 的任何人都可以用示例人员的身份登录。正式使用前，请在 settings.local.env 中设置 PUBLIC_URL。`,
    )
  } else if (settings.demo.isOpen) {
    console.log('注意：任何人都可以用“登录演示帐号”进入示例公司。不需要时，请在 settings.local.env 中设置 DEMO=off。')
  }
  // Without any of them, only the demo account could sign in, and the sign-in page wouldn't say why.
  if (settings.publicUrl && signInWays.every((way) => missingSettingsMessage(way))) {
    console.log(missingSettingsMessage('web'))
  }
  console.log(`dizi: ${settings.publicUrl || `http://${address}:${settings.port}`}`)
})

let isStopping = false
/**
 * Gives the calls under way two seconds to finish, then closes the database. Idle connections, which browsers leave
 * open, are closed at once.
 */
function stop() {
  // With `npm start`, Ctrl-C sends the signal twice: once from the terminal, once from npm.
  if (isStopping) return
  isStopping = true
  console.log('dizi: 正在停止')
  server.close(async () => {
    await data.close()
    process.exit(0)
  })
  server.closeIdleConnections()
  setTimeout(() => server.closeAllConnections(), 2000)
}
process.on('SIGINT', stop)
process.on('SIGTERM', stop)
server.once('error', async (error: NodeJS.ErrnoException) => {
  const isTaken = error.code === 'EADDRINUSE'
  const { host, port } = settings
  console.error(
    isTaken
      ? `端口 ${port} 已被其他程序占用。请停止那个程序，或用环境变量 PORT 另选一个端口`
      : `无法使用 HOST=${host} 和 PORT=${port}，请检查这两个环境变量：${error.message}`,
  )
  await data.close()
  process.exit(1)
})
