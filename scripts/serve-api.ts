import type { Plugin } from 'vite'
import type { ServerData } from '../server/data'

/** A global variable survives Vite's restarts: a process can open the data folder only once. */
const kept = globalThis as { serverData?: Promise<ServerData> }

/**
 * During development, serves the API in the same process as the app. A changed server file takes effect with the next
 * request.
 */
export function serveApi(): Plugin {
  return {
    name: 'serve-api',
    apply: (_, { command, isPreview }) => command === 'serve' && !isPreview && !process.env.VITEST,
    async configureServer(vite) {
      kept.serverData ??= vite.ssrLoadModule('/server/data.ts').then(async ({ openServerData, startScheduledJobs }) => {
        const data = await openServerData()
        startScheduledJobs(data)
        return data
      })
      const data = await kept.serverData
      vite.middlewares.use(async (request, response, next) => {
        try {
          const { serverListener, isForServer } = await vite.ssrLoadModule('/server/calls/http.ts')
          if (isForServer(request)) await serverListener(data)(request, response)
          else next()
        } catch (error) {
          // A file was saved with a mistake: Vite reports it in the terminal, and the next save can correct it.
          next(error)
        }
      })
    },
  }
}
