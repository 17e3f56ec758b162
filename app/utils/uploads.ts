import type { FileRecord } from '@/server/domain/files'
import { fileKind, fileSizeMessage, isFileTooLarge, refusedSizeMessage } from '@/rules/files'
import { pickFiles, type FileSource } from '../phone/files'
import { siteAddress } from '../phone/platform'
import { toast } from '../shell/busy'
import { whileCancellable } from '../shell/cancellable'
import { tell } from '../shell/dialogs'
import { handleFailure } from '../shell/failures'
import { HandledError } from '../shell/handledError'
import { noteUploads } from '../shell/keepInput'
import { currentPage } from '../shell/stack'
import { compressPhoto, withoutUnreadablePictures } from './photos'
import { request, type ObjOf } from './request'
import { getUserId, requireSamePerson } from './session'

export type { FileRecord }

type Signature = ObjOf<'/ossUpload/getSignature'>

interface Sending {
  /** Called with the percentage that has been sent. */
  onProgress?: (percent: number) => void
  /** Cancels the upload. */
  signal?: AbortSignal
}

/**
 * Uploads a file; photos are made smaller first. If the connection is lost, tries three more times before it throws.
 */
export async function uploadFile(teamId: string, picked: File, sending: Sending = {}): Promise<FileRecord> {
  const userId = getUserId()
  const file = await compressPhoto(picked)
  const pauses = [1000, 3000, 10_000]
  while (true) {
    requireSamePerson(userId)
    try {
      return await uploadOnce(teamId, file, sending)
    } catch (error) {
      const isRefused = error instanceof HandledError && error.reason !== 'network'
      const pause = pauses.shift()
      if (isRefused || !pause || sending.signal?.aborted) throw error
      await new Promise((resolve) => {
        setTimeout(resolve, pause)
        sending.signal?.addEventListener('abort', resolve)
      })
    }
  }
}

async function uploadOnce(teamId: string, file: File, sending: Sending) {
  if (sending.signal?.aborted) throw new Error('cancelled')
  const { obj: form } = await request('/ossUpload/getSignature', {
    teamId,
    fileName: file.name.slice(-12),
    ownName: file.name.slice(-200),
    fileSize: file.size,
  })
  await post(form, file, sending)
  const { fileId, fileName, fileSize, fileType, fileUrl } = form
  return { fileId, fileName, fileSize, fileType, fileUrl }
}

/** Uses XMLHttpRequest because `fetch` can't report how much has been sent. */
function post(form: Signature, file: File, { onProgress, signal }: Sending) {
  const body = new FormData()
  for (const [name, value] of Object.entries(form.formFields)) body.append(name, value)
  // The file must come last: the file storage ignores all fields after it.
  body.append('file', file)
  return new Promise<void>((resolve, reject) => {
    if (signal?.aborted) throw new Error('cancelled')
    const call = new XMLHttpRequest()
    call.upload.onprogress = ({ loaded, total }) => onProgress?.(Math.floor((loaded / total) * 100))
    call.onload = () => {
      if (call.status === 200) resolve()
      else reject(call.status === 413 ? refusedSize() : new Error(`HTTP ${call.status}`))
    }
    call.onerror = () => reject(new Error('connection lost'))
    call.onabort = () => reject(new Error('cancelled'))
    signal?.addEventListener('abort', () => call.abort())
    call.open('POST', form.ossHost)
    call.send(body)
  })
}

function refusedSize() {
  handleFailure('error', refusedSizeMessage)
  return new HandledError('error', refusedSizeMessage, 'fileSize')
}

/** Returns why the file can never be uploaded, or "" if another attempt may succeed. */
export const permanentErrorMessage = (error: unknown) =>
  error instanceof HandledError && error.field === 'fileSize' ? error.message : ''

/**
 * Lets the person pick files for a list, or a single video. If a file is too large, says so and returns []. Videos may be
 * larger: only the server limits their size.
 */
export async function pickForUpload(source: FileSource, maxFiles: number) {
  const isVideo = source === '视频'
  const picked = await pickFiles(source, maxFiles > 1 && !isVideo)
  const files = picked.slice(0, maxFiles)
  if (picked.length > maxFiles) toast(`最多还能添加${maxFiles}个文件`)
  if (!isVideo && files.some(({ size }) => isFileTooLarge(size))) {
    await tell(fileSizeMessage)
    return []
  }
  return usableFiles(source, files)
}

/** "聊天文件" may also be pictures that this phone can't read. */
const usableFiles = (source: FileSource, files: File[]) =>
  source === '聊天文件' ? files : withoutUnreadablePictures(files)

/** Lets the person pick one file, whose size only the server limits. Returns undefined if they cancel. */
export async function pickOneForUpload(source: FileSource = '拍照或相册') {
  const [file] = await usableFiles(source, await pickFiles(source))
  return file
}

/** Lets the person pick one file, and uploads it. Returns undefined if they cancel or the upload fails. */
export async function pickAndUploadFile(teamId: string, source?: FileSource) {
  const file = await pickOneForUpload(source)
  return file && uploadWhileBusy(teamId, file)
}

/**
 * Uploads a file while the person waits. Returns undefined if that fails, and says so, or if the person cancels it by
 * going back.
 */
export function uploadWhileBusy(teamId: string, file: File, busyText = '上传中...') {
  const stopNoting = noteUploads(currentPage()!)
  return whileCancellable(busyText, (signal) => uploadFile(teamId, file, { signal }))
    .catch((error) => {
      if (!(error instanceof HandledError)) toast('上传失败，请重试')
      return undefined
    })
    .finally(stopNoting)
}

/** Address of a file of which only the id is known. */
export const fileAddress = (teamId: string, fileId: string) => `${siteAddress}/files/${teamId}/${fileId}`

/** Name that records show for an attached file, instead of its name on the phone: "文件.pdf", "视频.mp4". */
export const attachmentName = ({ fileType }: Pick<FileRecord, 'fileType'>) =>
  (fileKind(fileType) === 'video' ? '视频' : '文件') + fileType
