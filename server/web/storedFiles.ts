import { serveStatic } from '@hono/node-server/serve-static'
import { eq, sql } from 'drizzle-orm'
import { Hono, type Context } from 'hono'
import { getMimeType } from 'hono/utils/mime'
import { open } from 'node:fs/promises'
import { fileKind, nameWithExtension, thumbnailAddress } from '../../rules/files'
import { preparedQuery } from '../calls/prepared'
import type { UseDatabase } from '../calls/queues'
import { pathOnDisk, usesDiskStorage } from '../external/diskStorage'
import { fileAddress, readFromBucket } from '../external/storage'
import { thumbnailOf } from '../pictures/thumbnails'
import { cabinetItem } from '../tables/filing'
import { attachment, storedFile } from '../tables/files'
import { team } from '../tables/teams'
import { receiveUpload } from './uploads'

/**
 * Serves uploaded files from this server's disk or, if they are in object storage, redirects there. Also accepts signed
 * uploads to the disk.
 */
export function storedFileRoutes(useDatabase: UseDatabase) {
  const storage = new Hono()

  storage.post('/files', async (context) => {
    // Phones then upload to object storage: files that arrive here would only fill the disk.
    if (!usesDiskStorage()) return context.notFound()
    const status = await receiveUpload((step) => useDatabase(context, step), context.req.raw).catch(() => 400 as const)
    return context.body(null, status)
  })

  // Older versions of the app request thumbnails ("@!wh200") from object storage. It redirects them to this address,
  // and may write "@" as "%40".
  storage.get('/files/:teamId{\\d+}/:name{[0-9a-f]{32}(\\.[0-9a-z]+)?((@|%40)!wh200)?}', async (context, next) => {
    const { teamId, name } = context.req.param()
    const [fileId = '', isSmall] = name.split('@!')
    // Pages that only know a file's id ask this server, even if the file is in object storage. All files but pictures,
    // videos and sound come through this server: object storage knows neither their names nor a text's encoding.
    if (!usesDiskStorage() && isMedia(fileId) && context.req.query('save') === undefined) {
      const address = fileAddress(teamId, fileId)
      return context.redirect(isSmall === undefined ? address : thumbnailAddress(address))
    }
    // Profile pictures have no row in `stored_file`: they are always served.
    const [file] = await useDatabase(context, (db) => fileOf(db).execute({ fileId }))
    if (file && (file.droppedAt || file.ifTeamValue === 'N')) return context.notFound()
    const fileName = file?.fileName ?? undefined
    if (!usesDiskStorage()) return sendStoredFile(context, teamId, fileId, fileName)
    const whole = pathOnDisk(teamId, fileId)
    const path = isSmall === undefined ? whole : await thumbnailOf(whole, context.req.raw)
    return fromDisk(path, teamId, fileId, fileName)(context, next)
  })

  return storage
}

const fileOf = preparedQuery((db) => {
  const attachmentName = db
    .select({ fileName: attachment.fileName })
    .from(attachment)
    .where(eq(attachment.fileId, storedFile.fileId))
    .limit(1)
  return db
    .select({
      droppedAt: storedFile.droppedAt,
      ifTeamValue: team.ifValue,
      fileName: sql<string | null>`coalesce(${cabinetItem.itemName}, ${storedFile.ownName}, (${attachmentName}))`,
    })
    .from(storedFile)
    .innerJoin(team, eq(team.teamId, storedFile.teamId))
    .leftJoin(cabinetItem, eq(cabinetItem.itemId, storedFile.fileId))
    .where(eq(storedFile.fileId, sql.placeholder('fileId')))
    .prepare('stored_file_of_id')
})

const isMedia = (fileId: string) => ['picture', 'video', 'sound'].includes(fileKind(fileId))

const fromDisk = (path: string, teamId: string, fileId: string, fileName?: string) =>
  serveStatic({
    path,
    onFound: async (_path, context) => {
      // Browsers keep pictures, videos and sound, which never change. They ask for other files each time, because
      // people may have renamed them.
      context.header('cache-control', isMedia(fileId) ? 'private, max-age=31536000, immutable' : 'private, no-cache')
      const headers = await safeHeaders(teamId, fileId, fileName)
      for (const [name, value] of Object.entries(headers)) context.header(name, value)
    },
  })

/**
 * Headers that make the browser go by the file's ending, not its content: an uploaded file could otherwise run scripts.
 */
async function safeHeaders(teamId: string, fileId: string, fileName?: string) {
  const isText = fileKind(fileId) === 'text'
  const type = isText ? `text/plain; charset=${encodingOf(await readStart(teamId, fileId))}` : shownInBrowser(fileId)
  const name = fileName && `; filename*=UTF-8''${encodeForHeader(nameWithExtension(fileName, fileId))}`
  return {
    'x-content-type-options': 'nosniff',
    'content-type': type ?? 'application/octet-stream',
    ...((name || !type) && { 'content-disposition': `${type ? 'inline' : 'attachment'}${name ?? ''}` }),
  }
}

/** Also encodes the four characters that `encodeURIComponent` leaves as they are, but RFC 8187 doesn't allow. */
const encodeForHeader = (name: string) =>
  encodeURIComponent(name).replace(/['()*]/g, (mark) => `%${mark.charCodeAt(0).toString(16)}`)

/** Sends a file under the name that people gave it, without revealing its permanent address. */
export async function sendStoredFile(context: Context, teamId: string, fileId: string, fileName?: string) {
  if (usesDiskStorage()) {
    const sent = await fromDisk(pathOnDisk(teamId, fileId), teamId, fileId, fileName)(context, async () => {})
    return sent ?? context.notFound()
  }
  const headers = await safeHeaders(teamId, fileId, fileName)
  if (context.req.method === 'HEAD') return new Response(null, { headers })
  const stored = await readFromBucket(teamId, fileId, (reply) => reply, context.req.header('range'))
  if (!stored) return context.notFound()
  const kept = ['content-length', 'content-range', 'accept-ranges'].flatMap((header) => {
    const value = stored.headers.get(header)
    return value ? [[header, value]] : []
  })
  return new Response(stored.body, {
    status: stored.status,
    headers: { ...Object.fromEntries(kept), ...headers },
  })
}

const startLength = 65_536

async function readStart(teamId: string, fileId: string) {
  if (!usesDiskStorage()) {
    const start = await readFromBucket(teamId, fileId, (reply) => reply.arrayBuffer(), `bytes=0-${startLength - 1}`)
    return Buffer.from(start ?? new ArrayBuffer())
  }
  const file = await open(pathOnDisk(teamId, fileId))
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(startLength))
    return buffer.subarray(0, bytesRead)
  } finally {
    await file.close()
  }
}

/**
 * Encoding of a text. Older Windows programs write Chinese in GB18030, which browsers don't recognize. A byte order
 * mark takes precedence over the encoding that is declared.
 */
function encodingOf(start: Buffer) {
  if (/^(efbbbf|fffe|feff)/.test(start.toString('hex', 0, 3))) return 'utf-8'
  try {
    // `stream` allows for a character that is cut off at the end.
    new TextDecoder('utf-8', { fatal: true }).decode(start, { stream: start.length === startLength })
    return 'utf-8'
  } catch {
    return 'gb18030'
  }
}

function shownInBrowser(fileId: string) {
  // iPhones film in this format, which Hono's list of types lacks.
  if (fileId.endsWith('.mov')) return 'video/quicktime'
  return isMedia(fileId) || fileId.endsWith('.pdf') ? getMimeType(fileId) : undefined
}
