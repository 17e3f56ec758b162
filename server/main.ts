import { createAdaptorServer } from '@hono/node-server'
import { openServerData } from './data'
import { createServer } from './http'
import { serveApp } from './serveApp'
import { settings } from './settings'

const data = await openServerData()
const app = createServer(data)
serveApp(app)

const server = createAdaptorServer({ fetch: app.fetch })
server.listen(settings.port, settings.host, () => {
  const address = settings.host === '0.0.0.0' ? '127.0.0.1' : settings.host
  console.log(`dizi: ${settings.publicUrl || `http://${address}:${settings.port}`}`)
})

/** Calls under way are answered before the database closes. */
async function stop() {
  server.close(async () => {
    await data.close()
    process.exit(0)
  })
  if ('closeIdleConnections' in server) server.closeIdleConnections()
}
process.once('SIGINT', stop)
process.once('SIGTERM', stop)
server.once('error', async (error) => {
  console.error(error.message)
  await data.close()
  process.exit(1)
})
