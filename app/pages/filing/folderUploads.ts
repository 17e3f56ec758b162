import { computed, reactive, watch } from 'vue'
import { toast } from '@/app/shell/busy'
import { request } from '@/app/utils/request'
import { permanentErrorMessage, uploadFile, type FileRecord } from '@/app/utils/uploads'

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
  /** Set once the file is stored. Adding it to the folder takes another request, which may still fail. */
  stored?: FileRecord
}

/** Uploads into all folders. They go on while other pages are open. */
const underWay = reactive(new Set<Upload>())

/** Uploads into one folder. A failed one stays listed until it is tried again or cancelled. */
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
      // The storage may have converted a picture, so the extension comes from the stored file.
      const fileName = picked.name.replace(/\.[^.]*$/, '') + stored.fileType
      await request('/filing/file/create', { teamId, folderId, fileId: stored.fileId, fileName })
      underWay.delete(upload)
      // People who may only upload don't see the new files in the folder, so tell them.
      if (!uploads.value.length) toast('上传完成')
    } catch (error) {
      upload.hasFailed = true
      upload.refusal = permanentErrorMessage(error)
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
