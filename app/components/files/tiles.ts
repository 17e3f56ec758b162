import { reactive } from 'vue'
import type { FileSource } from '@/app/phone/files'
import { uploadFile, type FileRecord } from '@/app/utils/uploads'

/** A tile of `FileTiles`: a saved file, or an upload that is under way or has failed. */
export interface Tile {
  key: number | string
  /** Undefined until the file has been uploaded and saved. */
  file?: FileRecord
  picked?: File
  percent?: number
  error?: unknown
  cancel?: AbortController
  /** The uploaded file, so that it needn't be sent again if only saving it has failed. */
  uploaded?: FileRecord
}

/** Settings that `AttachmentGrid` passes on to `FileTiles`. */
export interface FileChoice {
  title?: string
  required?: boolean
  sources?: FileSource[]
  most?: number
}

let keys = 0
export const tileFor = (picked: File): Tile => reactive({ key: keys++, picked, percent: 0 })

/** Uploads the tile's file and passes it to `save`. If either fails, the tile gets the error; a second call retries. */
export async function send(tile: Tile, teamId: string, save: (file: FileRecord) => unknown) {
  tile.error = undefined
  tile.cancel = new AbortController()
  const { signal } = tile.cancel
  try {
    tile.uploaded ??= await uploadFile(teamId, tile.picked!, {
      signal,
      onProgress: (percent) => (tile.percent = percent),
    })
    if (!signal.aborted) await save(tile.uploaded)
  } catch (error) {
    tile.error = error
  }
}
