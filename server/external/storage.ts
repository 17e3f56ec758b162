import { serveStatic } from '@hono/node-server/serve-static'
import busboy from 'busboy'
import { eq, sql } from 'drizzle-orm'
import { Hono, type Context } from 'hono'
import { getMimeType } from 'hono/utils/mime'
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { existsSync } from 'node:fs'
import { access, link, mkdir, open, readdir, rename, rm, stat, statfs, writeFile } from 'node:fs/promises'
import { dirname, join, parse } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { fileKind, nameWithExtension, thumbnailAddress } from '../../rules/files'
import { processPicture } from '../pictures/redraw'
import { signingSecret } from '../secret'
import { refuse } from '../calls/refusal'
import { runInQueue, type InDatabase, type UseDatabase } from '../calls/queues'
import { preparedQuery } from '../calls/prepared'
import { settings } from '../settings'
import { cabinetItem } from '../tables/filing'
import { attachment, storedFile } from '../tables/files'
import { team } from '../tables/teams'
import { logFailure } from '../log'

export const maxFileSize = 200_000_000

/** True if uploaded files are on this server's own disk, not in object storage. */
export const usesDiskStorage = () => !settings.storage.host

/**
 * Phones upload files directly to the storage, with a form that this server signs for one file. The storage is an OSS
 * host or, if none is set, this server's own disk, for which the same form works.
 */
const storageAddress = () => settings.storage.host || `${settings.publicUrl}/files`

/** Address of a file, which anybody who knows it can open. `thumbnailAddress` returns the address of its thumbnail. */
export const fileAddress = (teamId: string, fileId: string) => `${storageAddress()}/${teamId}/${fileId}`

/**
 * Signs the upload of one file of exactly `mostBytes`, or of any size from `leastBytes`. `formFields` has all fields of
 * the upload form except the file itself. `accessId`, `policyBase64` and `signature` are only for older versions of the
 * app, which build the form themselves.
 */
export function signUpload(teamId: string, fileId: string, mostBytes: number, leastBytes = mostBytes) {
  const key = `${teamId}/${fileId}`
  const conditions = [
    ['eq', '$key', key],
    ['content-length-range', leastBytes, mostBytes],
  ]
  const { host, region, accessId } = settings.storage
  const policyBase64 = encodePolicy(conditions)
  const signature = signatureOf(policyBase64)
  const signedFields: Record<string, string> =
    host && region ? signVersion4(conditions) : { policy: policyBase64, OSSAccessKeyId: accessId, signature }
  return {
    ossHost: storageAddress(),
    accessId: accessId || 'dizi',
    policyBase64,
    signature,
    formFields: { key, success_action_status: '200', ...signedFields },
  }
}

const encodePolicy = (conditions: object[]) =>
  Buffer.from(JSON.stringify({ expiration: new Date(Date.now() + 3_600_000).toISOString(), conditions })).toString(
    'base64',
  )

/** Signature version 4, the only one that new buckets accept. */
function signVersion4(conditions: object[]) {
  const { region, accessId, accessSecret } = settings.storage
  const time = new Date().toISOString().replace(/[-:]|\.\d+/g, '')
  const scope = [time.slice(0, 8), region, 'oss', 'aliyun_v4_request']
  const signed = {
    'x-oss-signature-version': 'OSS4-HMAC-SHA256',
    'x-oss-credential': [accessId, ...scope].join('/'),
    'x-oss-date': time,
  }
  const policy = encodePolicy([...Object.entries(signed).map(([name, value]) => ({ [name]: value })), ...conditions])
  const hmac = (key: string | Buffer, text: string) => createHmac('sha256', key).update(text).digest()
  const signingKey = scope.reduce<string | Buffer>(hmac, `aliyun_v4${accessSecret}`)
  return { ...signed, policy, 'x-oss-signature': hmac(signingKey, policy).toString('hex') }
}

/** Stores a file that this server has made itself, and returns its address. */
export async function storeFile(teamId: string, fileId: string, content: Buffer) {
  if (usesDiskStorage()) {
    await mkdir(join(folder(), teamId), { recursive: true })
    await writeFile(join(folder(), teamId, fileId), content)
  } else {
    const { ossHost, formFields } = signUpload(teamId, fileId, content.length)
    const form = new FormData()
    for (const [name, value] of Object.entries(formFields)) form.append(name, value)
    form.append('file', new Blob([new Uint8Array(content)]))
    const response = await fetch(ossHost, {
      method: 'POST',
      body: form,
      // After a redirect, `fetch` would read a page instead of storing the file.
      redirect: 'manual',
      signal: AbortSignal.timeout(30_000),
    })
    if (!response.ok) throw new Error(`the object storage answered HTTP ${response.status}; check the OSS settings`)
  }
  return fileAddress(teamId, fileId)
}

/**
 * Passes `read` the path of a file on the disk, or the content of a file in object storage. To save memory, only four
 * downloaded files are read at a time.
 */
export const readStoredFile = <Result>(
  teamId: string,
  fileId: string,
  read: (file: string | Buffer) => Promise<Result>,
) =>
  usesDiskStorage()
    ? read(join(folder(), teamId, fileId))
    : runInQueue('downloads', async () => read(await download(teamId, fileId)))

async function download(teamId: string, fileId: string) {
  const content = await readFromBucket(teamId, fileId, (reply) => reply.arrayBuffer())
  if (!content) throw new Error('the file is gone')
  return Buffer.from(content)
}

/**
 * Passes `read` the bucket's reply, and returns the result; undefined if the file is gone. Refuses the call if the
 * bucket fails or `read` isn't done in time: the file would otherwise seem to be missing.
 */
async function readFromBucket<Result>(
  teamId: string,
  fileId: string,
  read: (reply: Response) => Result | Promise<Result>,
  range?: string,
) {
  const waiting = new AbortController()
  const timer = setTimeout(() => waiting.abort(new Error('no answer in time')), 30_000)
  try {
    const reply = await fetch(fileAddress(teamId, fileId), {
      // `fetch` would decompress a compressed file, and its `content-length` would then be wrong.
      headers: { 'accept-encoding': 'identity', ...(range && { range }) },
      signal: waiting.signal,
    })
    if (reply.status === 404) return undefined
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
    return await read(reply)
  } catch (error) {
    logFailure('the object storage failed; check OSS_HOST', error)
    refuse('文件暂时无法打开，请稍后再试')
  } finally {
    clearTimeout(timer)
  }
}

const signatureOf = (policy: string) =>
  createHmac('sha1', settings.storage.accessSecret || signingSecret())
    .update(policy)
    .digest('base64')

/**
 * Path (`key`) and allowed sizes of the file whose upload was signed. Undefined if this server didn't sign it or the
 * signature has expired.
 */
function readPolicy({ policy = '', signature = '', key }: Record<string, string | undefined>) {
  const expected = Buffer.from(signatureOf(policy))
  const given = Buffer.from(signature)
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
  const { expiration, conditions } = JSON.parse(Buffer.from(policy, 'base64').toString()) as {
    expiration: string
    conditions: [[string, string, string], [string, number, number]]
  }
  const [[, , signedKey], [, least, most]] = conditions
  return key === signedKey && Date.parse(expiration) > Date.now() ? { key: signedKey, least, most } : undefined
}

const folder = () => join(settings.dataFolder, 'files')

/**
 * Refuses an upload that would leave less than a tenth of the disk free, or less than 1 GB of a large one: on a full
 * disk, nobody could save a record or sign in.
 */
export async function requireDiskSpace(bytes: number) {
  if (!usesDiskStorage()) return
  const { bavail, blocks, bsize } = await statfs(folder())
  if (bavail * bsize - bytes < Math.min((blocks * bsize) / 10, 1_000_000_000)) {
    refuse('服务器空间快用完了，暂时不能上传照片和文件，不带文件的内容仍可保存')
  }
}

/**
 * Serves uploaded files from this server's disk or, if they are in object storage, redirects there. Also accepts signed
 * uploads to the disk.
 */
export function storedFileRoutes(useDatabase: UseDatabase) {
  const storage = new Hono()

  storage.post('/files', async (context) => {
    // Phones then upload to object storage: files that arrive here would only fill the disk.
    if (!usesDiskStorage()) return context.notFound()
    const status = await receive((step) => useDatabase(context, step), context.req.raw).catch(() => 400 as const)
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
    const whole = join(folder(), teamId, fileId)
    const path = isSmall === undefined ? whole : await smallPictureOf(whole, context.req.raw)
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
    const sent = await fromDisk(join(folder(), teamId, fileId), teamId, fileId, fileName)(context, async () => {})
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
  const file = await open(join(folder(), teamId, fileId))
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

type Outcome = 200 | 400 | 403 | 500

/** Stores the file of an upload form, and returns the HTTP status for the phone. */
async function receive(inDatabase: InDatabase, request: Request): Promise<Outcome> {
  const form: Record<string, string> = {}
  let outcome: Promise<Outcome> = Promise.resolve(400)
  const parts = busboy({
    headers: Object.fromEntries(request.headers),
    limits: { files: 1, fields: 20, fieldSize: 10_000, fileSize: maxFileSize },
  })
  parts.on('field', (name, value) => (form[name] = value))
  parts.on('file', (_name, content) => {
    // If the upload is cut off, `pipeline` below throws. Without this listener, the file's own error would end the
    // server.
    content.on('error', () => {})
    outcome = store(inDatabase, form, content)
    // If `store` throws, the rest of the upload needn't be read: end it.
    outcome.catch((error) => parts.destroy(error))
  })
  await pipeline(Readable.fromWeb(request.body as Parameters<typeof Readable.fromWeb>[0]), parts)
  return outcome
}

/**
 * Stores one file and returns the HTTP status. Even if that fails, reads the upload to its end, because phones read the
 * reply only then. Throws if the upload was cut off, is too large or has been started again.
 */
async function store(inDatabase: InDatabase, form: Record<string, string>, content: Readable): Promise<Outcome> {
  const allowed = readPolicy(form)
  if (!allowed) {
    content.resume()
    return 403
  }
  const fileId = allowed.key.split('/')[1]!
  const target = join(folder(), allowed.key)
  const arriving = arrivingAs(fileId)
  try {
    // An upload that is repeated after a lost reply doesn't change the stored file.
    if (existsSync(target)) {
      content.resume()
    } else {
      for (const path of [target, arriving]) await mkdir(dirname(path), { recursive: true })
      if ((await write(arriving, content, allowed.most)) < allowed.least) return 400
      await rename(arriving, target)
    }
    const { size: fileSize } = await stat(target)
    await inDatabase((db) =>
      db
        .update(storedFile)
        .set({ storedAt: sql`localtimestamp`, fileSize })
        .where(eq(storedFile.fileId, fileId)),
    )
    return 200
  } catch (error) {
    // A later try of the same upload has deleted this one's file: the rest needn't be read.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') throw error
    if (content.errored) throw error
    logFailure('an uploaded file could not be stored', error)
    content.resume()
    return 500
  } finally {
    await rm(arriving, { force: true })
  }
}

/**
 * Path of a file that is still arriving. The name contains the time, so that `endEarlierTries` can tell which try of an
 * upload is the latest.
 */
const arrivingAs = (name: string) =>
  join(folder(), 'arriving', `${name}.${Date.now().toString(16)}${randomBytes(6).toString('hex')}`)
const isArriving = (name: string) => /[0-9a-f]{32}.*\.[0-9a-f]{12,}$/.test(name)

/**
 * Deletes incomplete uploads that a crash has left behind. Those younger than a day may still be arriving at another
 * server.
 */
export async function removeIncompleteUploads() {
  if (!usesDiskStorage() || !existsSync(folder())) return
  for (const name of (await readdir(folder(), { recursive: true })).filter(isArriving)) {
    const path = join(folder(), name)
    const written = await stat(path).catch(() => undefined)
    if (written && Date.now() - written.mtimeMs > 24 * 60 * 60_000) await rm(path, { force: true })
  }
}

/**
 * Writes an upload to the disk and returns its size; throws if that exceeds `most`. If the disk is full, reads on
 * to the end, because phones read the reply only then.
 */
async function write(path: string, content: Readable, most: number) {
  const file = await open(path, 'wx')
  const watching = setInterval(() => access(path).catch((error) => content.destroy(error)), 500)
  try {
    await endEarlierTries(path)
    let size = 0
    let failure: { error: unknown } | undefined
    for await (const chunk of content as AsyncIterable<Buffer>) {
      size += chunk.length
      if (size > most) content.destroy(new Error('more than was signed for'))
      else if (!failure) {
        // Each upload was accepted on its own: several that arrive together could still fill the disk.
        await requireDiskSpace(chunk.length)
          .then(() => file.appendFile(chunk))
          .catch((error) => (failure = { error }))
      }
    }
    if (failure) throw failure.error
    await file.sync()
    return size
  } finally {
    clearInterval(watching)
    await file.close()
  }
}

/**
 * Deletes the incomplete files of earlier tries of the same upload. Those tries notice it and stop, even on another
 * server.
 */
async function endEarlierTries(latest: string) {
  const folder = dirname(latest)
  const tries = (await readdir(folder)).filter((name) => name.startsWith(`${parse(latest).name}.`)).sort()
  for (const earlier of tries.slice(0, -1)) await rm(join(folder, earlier), { force: true })
}

export async function removeFileFromDisk(teamId: string, fileId: string) {
  for (const name of [fileId, smallName(fileId)]) await rm(join(folder(), teamId, name), { force: true })
}

const smallName = (name: string) => `${name}@!wh200`

/**
 * Path of the picture's thumbnail, which is made when first asked for. If that fails, the path of the picture itself.
 */
async function smallPictureOf(whole: string, { signal }: Request) {
  const small = smallName(whole)
  if (existsSync(small) || !existsSync(whole) || fileKind(whole) !== 'picture') return existsSync(small) ? small : whole
  try {
    await processPicture(whole, async (picture) => {
      // Meanwhile the phone may have given up, or another request may have made the thumbnail.
      if (signal.aborted || existsSync(small)) return
      const resized = picture.resize(200, 200, { fit: 'outside', withoutEnlargement: true })
      const drawn = await resized.toBuffer().catch(() => undefined)
      // An unreadable picture becomes its own thumbnail. Otherwise each request would try to draw it again, and keep
      // all new thumbnails waiting.
      if (!drawn) return link(whole, small)
      const arriving = arrivingAs(parse(small).base)
      await mkdir(dirname(arriving), { recursive: true })
      await writeFile(arriving, drawn)
      await rename(arriving, small)
    })
    return small
  } catch {
    return whole
  }
}
