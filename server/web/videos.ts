import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { settings } from '../settings'

/** Videos that introduce the products: files that the operator has put into DATA_DIR/videos. */
const pathOf = (name: string) => join(settings.dataFolder, 'videos', name)

/** File name of a product's video; "" if there is none. The file cabinet's begins with "filling", not "filing". */
export function introductionVideoFileName(projectId: string) {
  const name = `${projectId === 'filing' ? 'filling' : projectId}_wxapp_intro.mp4`
  return existsSync(pathOf(name)) ? name : ''
}

export const videos = new Hono()
videos.get('/lanhe/video/:name{\\w+\\.mp4}', (context, next) =>
  serveStatic({ path: pathOf(context.req.param('name')) })(context, next),
)
