import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { access, open, readdir, rm, stat, statfs } from 'node:fs/promises'
import { dirname, join, parse } from 'node:path'
import type { Readable } from 'node:stream'
import { refuse } from '../calls/refusal'
import { settings } from '../settings'

/** True if uploaded files are on this server's own disk, not in object storage. */
export const usesDiskStorage = () => !settings.storage.host

const folder = () => join(settings.dataFolder, 'files')

export const pathOnDisk = (teamId: string, fileId: string) => join(folder(), teamId, fileId)

/** A thumbnail is stored beside its picture. */
export const thumbnailPath = (path: string) => `${path}@!wh200`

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
 * Path of a file that is still arriving. The name contains the time, so that `endEarlierTries` can tell which try of an
 * upload is the latest.
 */
export const arrivingAs = (name: string) =>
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
export async function writeUpload(path: string, content: Readable, most: number) {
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
  const path = pathOnDisk(teamId, fileId)
  for (const removed of [path, thumbnailPath(path)]) await rm(removed, { force: true })
}
