import { serveStatic } from '@hono/node-server/serve-static'
import type { Context } from 'hono'
import { readFileSync } from 'node:fs'
import type { Server } from '../calls/http'
import { markBrowserWithoutSession } from '../calls/sessionCookie'

const root = 'dist/app'

/** Serves the built app. All its pages have the same HTML document. */
export function serveApp(server: Server) {
  const document = readFileSync(`${root}/index.html`, 'utf8')
  const links: { address: string; files: string[] }[] = JSON.parse(readFileSync(`${root}/.vite/links.json`, 'utf8'))
  /** Adds preload links, so that the browser loads the page's own files together with the app's. */
  const documentFor = (path: string) => {
    const files = links.find(({ address }) => new RegExp(address).test(path))?.files ?? []
    return document.replace('</head>', `${files.map(preload).join('')}</head>`)
  }
  const sendDocument = (context: Context) => {
    markBrowserWithoutSession(context)
    return context.html(documentFor(context.req.path), 200, { 'cache-control': 'no-cache' })
  }
  server.get(
    '/assets/*',
    serveStatic({
      root,
      precompressed: true,
      onFound: (_path, context) => context.header('cache-control', 'public, max-age=31536000, immutable'),
    }),
  )
  server.get('/', sendDocument)
  server.get(
    '/*',
    serveStatic({
      root,
      onFound(path, context) {
        context.header('cache-control', 'no-cache')
        // Browsers would save the licenses instead of showing them.
        if (path.endsWith('.md')) context.header('content-type', 'text/plain; charset=utf-8')
      },
    }),
  )
  server.get('/*', (context) => (/\.\w+$/.test(context.req.path) ? context.notFound() : sendDocument(context)))
}

const preload = (file: string) =>
  `<link ${file.endsWith('.css') ? 'rel="preload" as="style"' : 'rel="modulepreload"'} crossorigin href="/${file}" />`
