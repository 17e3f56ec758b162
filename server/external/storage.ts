import { mkdir, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { runInQueue } from '../calls/queues'
import { refuse } from '../calls/refusal'
import { logFailure } from '../log'
import { pathOnDisk, usesDiskStorage } from './diskStorage'
import { signUpload, storageAddress } from './uploadForm'

/** Address of a file, which anybody who knows it can open. `thumbnailAddress` returns the address of its thumbnail. */
export const fileAddress = (teamId: string, fileId: string) => `${storageAddress()}/${teamId}/${fileId}`

/** Stores a file that this server has made itself, and returns its address. */
export async function storeFile(teamId: string, fileId: string, content: Buffer) {
  if (usesDiskStorage()) {
    const path = pathOnDisk(teamId, fileId)
    await mkdir(dirname(path), { recursive: true })
    await writeFile(path, content)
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
    ? read(pathOnDisk(teamId, fileId))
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
export async function readFromBucket<Result>(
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
