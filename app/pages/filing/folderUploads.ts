import { computed, reactive, watch } from 'vue'
import { toast } from '@/app/shell/busy'
import { request } from '@/app/utils/request'
import { finalRefusal, uploadFile, type FileRecord } from '@/app/utils/uploads'

/** Where uploads go. */
interface Folder {
  teamId: string
  folderId: string
}

export interface Upload extends Folder {
  picked: File
  percent: number
  hasFailed: boolean
  refusal?: string
  cancel: AbortController
  /** The storage has it; what may still be missing is its entry in the cabinet. */
  stored?: FileRecord
}

/** They go on while the person looks elsewhere in the app. */
const underWay = reactive(new Set<Upload>())

/** What is on its way into a folder. Each upload fails alone, and waits there until it is tried again or given up. */
export function useFolderUploads(folder: Folder, onArrival: () => unknown) {
  const uploads = computed(() => [...underWay].filter(({ folderId }) => folderId === folder.folderId))
  watch(
    () => uploads.value.length,
    (now, before) => now < before && onArrival(),
  )

  async function send(upload: Upload) {
    upload.hasFailed = false
    try {
      upload.stored ??= await uploadFile(upload.teamId, upload.picked, {
        signal: upload.cancel.signal,
        onProgress: (percent) => (upload.percent = percent),
      })
      if (!underWay.has(upload)) return
      const { teamId, folderId, picked, stored } = upload
      // The storage knows only the end of the name, and may have made another kind of picture of it.
      const fileName = picked.name.replace(/\.[^.]*$/, '') + stored.fileType
      await request('/filing/file/create', { teamId, folderId, fileId: stored.fileId, fileName })
      underWay.delete(upload)
      // Who may only upload finds no trace of the files in the folder.
      if (!uploads.value.length) toast('上传完成')
    } catch (error) {
      upload.hasFailed = true
      upload.refusal = finalRefusal(error)
    }
  }

  return {
    uploads,
    send,
    add(files: readonly File[]) {
      for (const picked of files) {
        const upload = reactive({ ...folder, picked, percent: 0, hasFailed: false, cancel: new AbortController() })
        underWay.add(upload)
        void send(upload)
      }
    },
    giveUp(upload: Upload) {
      underWay.delete(upload)
      upload.cancel.abort()
    },
  }
}
