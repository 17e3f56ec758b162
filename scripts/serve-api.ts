import type { Plugin } from 'vite'
import type { ServerData } from '../server/data'

/** Outlives Vite's own restarts, since one process may open the data folder once. */
const kept = globalThis as { serverData?: Promise<ServerData> }

/** In development one process serves app and API; a saved server file answers the next request. */
export function serveApi(): Plugin {
  return {
    name: 'serve-api',
    apply: (_, { command, isPreview }) => command === 'serve' && !isPreview && !process.env.VITEST,
    async configureServer(vite) {
      kept.serverData ??= vite.ssrLoadModule('/server/data.ts').then(async ({ openServerData, beginRegularWork }) => {
        const data = await openServerData()
        beginRegularWork(data)
        return data
      })
      const data = await kept.serverData
      vite.middlewares.use(async (request, response, next) => {
        try {
          const { serverListener, isForServer } = await vite.ssrLoadModule('/server/calls/http.ts')
          if (isForServer(request)) await serverListener(data)(request, response)
          else next()
        } catch (error) {
          // A file saved half-way: told in the terminal, and mended by the next save.
          next(error)
        }
      })
    },
  }
}
