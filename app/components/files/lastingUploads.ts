import { computed, onUnmounted, ref } from 'vue'
import { confirm, tell } from '@/app/shell/dialogs'
import { loginPath } from '@/app/shell/failures'
import { HandledError } from '@/app/shell/handledError'
import { getOpenOverlays } from '@/app/shell/overlays'
import { useFrame } from '@/app/shell/page'
import { currentPage, lastingNotices, unsentFiles } from '@/app/shell/stack'
import type { StackedPage } from '@/app/shell/stackedPage'
import { pause } from '@/app/utils/pause'
import { getUserId, requireSamePerson } from '@/app/utils/session'
import { permanentErrorMessage, type FileRecord } from '@/app/utils/uploads'
import { send, tileFor, type Tile } from './tiles'

/** Uploads that are under way or have failed, by person and record. They go on after the record's page has closed. */
const uploads = ref<Record<string, Tile[]>>({})
/** Open pages that show a record, with the key of the record in `uploads`. */
const openPages = new Set<{ key: string; page: StackedPage; content: Content }>()
/** Errors that a dialog has already told. If another attempt fails, its error is a new one. */
const toldErrors = new Set<unknown>()

const isUnderWay = ({ error }: Tile) => !error
const isUntold = ({ error }: Tile) => !toldErrors.has(error)
/** Uploads of the person who is signed in. Those of an earlier person stay in `uploads`, in case they come back. */
const ownUploads = () =>
  Object.keys(uploads.value)
    .filter((key) => key.startsWith(`${getUserId()} `))
    .flatMap((key) => uploads.value[key]!)
lastingNotices.add(() => (ownUploads().some(isUntold) ? unsentFiles : ''))

const isRefusal = (error: unknown): error is HandledError =>
  error instanceof HandledError && !['network', 'sessionTimeout'].includes(error.reason)

/** Loaded data that a page shows of the record: the result of `useLoaded` or `usePagedList`. */
interface Content {
  reload: () => Promise<unknown>
  answer?: Promise<unknown>
}

interface UploadTarget {
  /** Kind and id of the record, such as "task 7". */
  record: string
  teamId: string
  /** Names the record in messages, such as "任务“租摊位”". */
  recordName: () => string
  /** Adds an uploaded file to the record. */
  save: (file: FileRecord, picked: File) => Promise<unknown>
  content: Content
  /** Called after a file has been added, if no other upload to the record is left. */
  onCompletion?: () => unknown
}

/**
 * Uploads files to a record and saves each as soon as it has arrived, even if the record's page has closed meanwhile. If
 * the page is opened again, it still shows the unfinished uploads. Tells the person about failures on other pages.
 */
export function useLastingUploads({ record, teamId, recordName, save, content, onCompletion }: UploadTarget) {
  const userId = getUserId()
  const key = `${userId} ${record}`
  const unfinished = () => uploads.value[key] ?? []
  const drop = (tile: Tile) => (uploads.value[key] = unfinished().filter((other) => other.key !== tile.key))

  const opened = { key, page: useFrame().page, content }
  openPages.add(opened)
  onUnmounted(() => {
    openPages.delete(opened)
    void tellFailures()
  })
  const pagesOfRecord = () => [...openPages].filter((other) => other.key === key)
  const isOnScreen = () => pagesOfRecord().some(({ page }) => page === currentPage())

  async function upload(tile: Tile) {
    await send(tile, teamId, async (file) => {
      requireSamePerson(userId)
      await save(file, tile.picked!)
      await Promise.allSettled(pagesOfRecord().map(showNewFiles))
      drop(tile)
      if (!unfinished().length) onCompletion?.()
    })
    const { error } = tile
    // `request` tells refusals on the record's page, and `uploadFile` says everywhere that a file is too large.
    if (isRefusal(error) && (isOnScreen() || permanentErrorMessage(error))) toldErrors.add(error)
    else if (error instanceof HandledError && !isOnScreen()) error.isTold = true
    // Also called on the record's page: if the session has expired, the sign-in page is about to cover it.
    void tellFailures()
  }

  /** Failed uploads that no dialog has told yet, once all others have ended and another page is on screen. */
  function failuresToTell() {
    const isOver = !isOnScreen() && getUserId() === userId && !unfinished().some(isUnderWay)
    return isOver ? unfinished().filter(isUntold) : []
  }

  async function tellFailures() {
    await untilDialogsClose()
    const failed = failuresToTell()
    if (!failed.length) return
    for (const { error } of failed) toldErrors.add(error)
    const message = `${recordName()}有文件上传失败`
    const refusal = failed.map(({ error }) => error).find(isRefusal)
    if (refusal) await tell(`${message}：${refusal.message || '您没有权限'}`)
    // Trying again would fail before the person has signed in, and in browsers, signing in discards the files.
    else if (currentPage()?.path === loginPath) await tell(`${message}，请登录后重新上传`)
    else if (await confirm(message, '重试')) failed.forEach(upload)
  }

  return {
    uploads: computed(unfinished),
    upload,
    add(picked: File[]) {
      const added = picked.map(tileFor)
      uploads.value[key] = [...unfinished(), ...added]
      added.forEach(upload)
    },
    giveUp(tile: Tile) {
      tile.cancel?.abort()
      drop(tile)
    },
  }
}

async function showNewFiles({ content }: { content: Content }) {
  await content.reload()
  // If files arrive together, only the reply to the newest request is shown.
  await content.answer
}

let turn = Promise.resolve()
/**
 * Waits until no dialog or sheet is open. Messages that no tap has caused would otherwise replace an open question, whose
 * caller would then never get an answer. Callers that wait together continue one by one.
 */
const untilDialogsClose = () => (turn = turn.then(waitForDialogs))

async function waitForDialogs() {
  // Begins with a pause, in which the previous caller's dialog opens.
  do await pause(250)
  while (getOpenOverlays().length)
}
