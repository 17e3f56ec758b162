import { spawn } from 'node:child_process'
import { installPackages } from './prepare.mjs'

installPackages()
await import('./types.mjs')
const { createServer } = await import('vite')
const server = await createServer({
  server: { port: Number(process.env.PORT || 8080), host: process.env.HOST || '127.0.0.1' },
})
await server.listen()
server.printUrls()

// Updates the types of the app's requests when a file with endpoints is added or deleted.
const isEndpoints = (file) => file.includes('/server/api/')
for (const event of ['add', 'unlink']) {
  server.watcher.on(event, (file) => isEndpoints(file) && spawn(process.execPath, ['scripts/types.mjs']))
}

async function stop() {
  await server.close()
  await (await globalThis.serverData)?.close()
  process.exit(0)
}
process.once('SIGINT', stop)
process.once('SIGTERM', stop)
