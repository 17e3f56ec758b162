import type { Plugin } from 'vite'

/** In development one process serves app and API; a saved server file answers the next request. */
export function serveApi(): Plugin {
  return {
    name: 'serve-api',
    apply: (_, { command, isPreview }) => command === 'serve' && !isPreview && !process.env.VITEST,
    async configureServer(vite) {
      const { openServerData } = await vite.ssrLoadModule('/server/data.ts')
      const data = await openServerData()
      vite.httpServer?.on('close', () => data.close())
      vite.middlewares.use(async (request, response, next) => {
        const { serverListener, isForServer } = await vite.ssrLoadModule('/server/http.ts')
        if (isForServer(request)) serverListener(data)(request, response)
        else next()
      })
    },
  }
}
