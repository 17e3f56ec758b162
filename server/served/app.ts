import { serveStatic } from '@hono/node-server/serve-static'
import { readFileSync } from 'node:fs'
import type { Server } from '../calls/http'

const root = 'dist/app'

/** The built app. Each of its pages has an address of its own, and all of them are the same document. */
export function serveApp(server: Server) {
  const document = readFileSync(`${root}/index.html`, 'utf8')
  server.get(
    '/assets/*',
    serveStatic({
      root,
      precompressed: true,
      onFound: (_path, context) => context.header('cache-control', 'public, max-age=31536000, immutable'),
    }),
  )
  server.get('/*', serveStatic({ root, onFound: (_path, context) => context.header('cache-control', 'no-cache') }))
  server.get('/*', (context) =>
    /\.\w+$/.test(context.req.path) ? context.notFound() : context.html(document, 200, { 'cache-control': 'no-cache' }),
  )
}
