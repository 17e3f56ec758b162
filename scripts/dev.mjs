import { installPackages } from './prepare.mjs'

installPackages()
await import('./types.mjs')
const { createServer } = await import('vite')
const server = await createServer({
  server: { port: Number(process.env.PORT || 8080), host: process.env.HOST || '127.0.0.1' },
})
await server.listen()
server.printUrls()
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => server.close().then(() => process.exit(0)))
