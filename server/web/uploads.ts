import busboy from 'busboy'
import { eq, sql } from 'drizzle-orm'
import { existsSync } from 'node:fs'
import { mkdir, rename, rm, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { InDatabase } from '../calls/queues'
import { arrivingAs, pathOnDisk, writeUpload } from '../external/diskStorage'
import { maxFileSize, readPolicy } from '../external/uploadForm'
import { logFailure } from '../log'
import { storedFile } from '../tables/files'

type Outcome = 200 | 400 | 403 | 500

/** Stores the file of an upload form, and returns the HTTP status for the phone. */
export async function receiveUpload(inDatabase: InDatabase, request: Request): Promise<Outcome> {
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
  const [teamId, fileId] = allowed.key.split('/') as [string, string]
  const target = pathOnDisk(teamId, fileId)
  const arriving = arrivingAs(fileId)
  try {
    // An upload that is repeated after a lost reply doesn't change the stored file.
    if (existsSync(target)) {
      content.resume()
    } else {
      for (const path of [target, arriving]) await mkdir(dirname(path), { recursive: true })
      if ((await writeUpload(arriving, content, allowed.most)) < allowed.least) return 400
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
