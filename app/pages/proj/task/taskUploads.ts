import { computed, onUnmounted, ref } from 'vue'
import { send, tileFor, type Tile } from '@/app/components/files/tiles'
import { confirm, tell, untilDialogsClose } from '@/app/shell/dialogs'
import { lastingNotices, unsentFiles } from '@/app/shell/stack'
import { HandledError, request } from '@/app/utils/request'
import { getUserId } from '@/app/utils/session'
import { attachmentName } from '@/app/utils/uploads'

/** Uploads that are under way or have failed, by person and task. They go on after the task's page has closed. */
const uploads = ref<Record<string, Tile[]>>({})
/** Functions that reload the tasks on open pages, by the keys of `uploads`. */
const openTasks = new Map<string, () => Promise<unknown>>()
/** Errors that a dialog has already told. If another attempt fails, its error is a new one. */
const toldErrors = new Set<unknown>()

const isUnderWay = ({ error }: Tile) => !error
const isUntold = ({ error }: Tile) => !toldErrors.has(error)
lastingNotices.add(() => (Object.values(uploads.value).flat().some(isUntold) ? unsentFiles : ''))

const isRefusal = (error: unknown): error is HandledError =>
  error instanceof HandledError && !['network', 'sessionTimeout'].includes(error.reason)

interface TaskPage {
  taskId: string
  teamId: string
  /** Returns "" if the page hasn't loaded the task yet. */
  taskName: () => string
  reload: () => Promise<unknown>
}

/**
 * Uploads files to a task and saves each as soon as it has arrived, even if the task's page has closed meanwhile. If the
 * page is opened again, it still shows the unfinished uploads.
 */
export function useTaskUploads({ taskId, teamId, taskName, reload }: TaskPage) {
  const userId = getUserId()
  const key = `${userId} ${taskId}`
  const unfinished = () => uploads.value[key] ?? []
  const drop = (tile: Tile) => (uploads.value[key] = unfinished().filter((other) => other.key !== tile.key))

  openTasks.set(key, reload)
  onUnmounted(() => {
    openTasks.delete(key)
    void tellFailures()
  })

  async function upload(tile: Tile) {
    await send(tile, teamId, async (file) => {
      // The file's id also serves as `formId`: after a lost reply, the next try doesn't add the file twice.
      const { fileId } = file
      await request('/proj/taskFile/create', { taskId, fileId, fileName: attachmentName(file), formId: fileId })
      await openTasks
        .get(key)?.()
        .catch(() => undefined)
      drop(tile)
    })
    if (openTasks.has(key)) return
    if (isRefusal(tile.error)) tile.error.isTold = true
    void tellFailures()
  }

  /** Failed uploads that no dialog has told yet, once the task's page has closed and all other uploads have ended. */
  function failuresToTell() {
    const isOver = !openTasks.has(key) && getUserId() === userId && !unfinished().some(isUnderWay)
    return isOver ? unfinished().filter(isUntold) : []
  }

  async function tellFailures() {
    await untilDialogsClose()
    const failed = failuresToTell()
    if (!failed.length) return
    for (const { error } of failed) toldErrors.add(error)
    const name = taskName()
    const message = `任务${name && `“${name}”`}有文件上传失败`
    const refusal = failed.map(({ error }) => error).find(isRefusal)
    if (refusal) await tell(`${message}：${refusal.message || '您没有权限'}`)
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
