import { accessSync, chmodSync, constants, mkdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { reasonInWords } from './exitWithReason'
import { settings } from './settings'

/**
 * Makes the folders for uploads and backups. Without them the server still starts, because most of the work needs
 * neither.
 */
export function prepareFolders() {
  for (const folder of ['files', 'backups'].map((name) => join(settings.dataFolder, name))) {
    try {
      mkdirSync(folder, { recursive: true })
      accessSync(folder, constants.W_OK)
      denyOtherUsers(folder)
    } catch (error) {
      console.error(`注意：上传文件或备份会失败：${reasonInWords(error as Error)}`)
    }
  }
}

/**
 * Keeps the machine's other users out of the folder. Its group keeps its rights, because several accounts may share it.
 */
export function denyOtherUsers(folder: string) {
  const { mode } = statSync(folder)
  if (!(mode & 0o007)) return
  try {
    chmodSync(folder, mode & 0o7770)
  } catch {
    console.error(`注意：本机其他用户能进入 ${folder}，而服务无权更改。请运行 chmod o= ${folder}`)
  }
}
