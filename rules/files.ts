const endings = {
  picture: ['jpg', 'jpeg', 'png', 'gif'],
  video: ['avi', 'wmv', 'mpeg', 'mp4', 'mov', 'mkv', 'flv', 'rmvb', 'rm', '3gp', 'ts', 'vob'],
  sound: ['mp3'],
  word: ['doc', 'docx'],
  excel: ['xls', 'xlsx'],
  powerpoint: ['ppt', 'pptx'],
  pdf: ['pdf'],
  text: ['txt'],
}

type FileKind = keyof typeof endings | 'other'

export const fileSizeMessage = '文件大小不能超过20M'

/** Shown when the server, or a proxy in front of it, refuses a file for its size. */
export const refusedSizeMessage = '文件太大，无法上传'

export function isFileTooLarge(bytes: number) {
  return bytes >= 20_000_000
}

/** Determines a file's kind by its extension, in upper or lower case. */
export function fileKind(nameOrAddress: string): FileKind {
  const whole = fullPictureAddress(nameOrAddress)
  return kindByEnding(whole) ?? kindByEnding(whole.split('?')[0]) ?? 'other'
}

function kindByEnding(text: string) {
  const ending = text.match(/\.([^.]+)$/)?.[1].toLowerCase() ?? ''
  return (Object.keys(endings) as (keyof typeof endings)[]).find((kind) => endings[kind].includes(ending))
}

/** Removes a file's extension. Keeps other parts after a dot: "报价v1.2 终稿" has no extension. */
export const withoutExtension = (fileName: string) => fileName.replace(/\.[0-9a-z]{1,10}$/i, '')

/** Name for a downloaded file: the name that people gave it, plus the stored file's extension if it lacks that. */
export function nameWithExtension(fileName: string, fileId: string) {
  const ending = /\.\w+$/.exec(fileId)?.[0] ?? ''
  return fileName.toLowerCase().endsWith(ending) ? fileName : fileName + ending
}

/** Whether the file is in object storage. Files on this server have "/files" in their address, before the team's id. */
export const isInBucket = (address: string) => /^https?:\/\/[^/]+\/\d+\/[0-9a-f]{32}(\.\w+)?$/.test(address)

/**
 * Address of a picture's thumbnail. On this server, it ends in "@!wh200". Object storage needs a query instead: it
 * would take that ending for a part of the file's name.
 */
export function thumbnailAddress(address: string) {
  return address && address + (isInBucket(address) ? '?x-oss-process=style/wh200' : '@!wh200')
}

/** Address of the picture in full size, found from that of its thumbnail. Other addresses stay unchanged. */
export function fullPictureAddress(address: string) {
  return address.replace(/(@!|\?x-oss-process=style\/)\w+$/, '')
}
