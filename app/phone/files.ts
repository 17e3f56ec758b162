import { showImagePreview } from 'vant/es/image-preview'
import 'vant/es/image-preview/style'
import { fileKind, fullPictureAddress, isInBucket } from '@/rules/files'
import { toast } from '../shell/busy'
import { whileCancellable } from '../shell/cancellable'
import { choose } from '../shell/choose'
import { tell } from '../shell/dialogs'
import { open } from '../shell/stack'
import { explainCamera, watchForCamera } from './camera'
import { isIphoneApp, isPhoneApp, siteAddress } from './platform'

const pickers = {
  拍照或相册: { accept: 'image/*' },
  聊天文件: { accept: '' },
  图片: { accept: 'image/*', capture: 'environment' },
  视频: { accept: 'video/*', capture: 'environment' },
}

/**
 * Source from which people pick a file: "图片" opens the camera, "拍照或相册" the camera or the album, "视频" the video camera.
 * "聊天文件" offers all files on the phone.
 */
export type FileSource = keyof typeof pickers

/** The file field of the last pick. Before iOS 16.4, phones don't report that a pick was cancelled: the field stays. */
let lastInput: HTMLInputElement | undefined

/** Lets the person pick files. Returns [] if they cancel. */
export async function pickFiles(source: FileSource, multiple = false) {
  // In the Android app, the file chooser doesn't offer the camera: ask first whether to take a photo or pick one.
  // iPhones and browsers offer both in the chooser.
  if (source === '拍照或相册' && isPhoneApp && !isIphoneApp) {
    const way = await choose('拍照', '从相册选择')
    if (!way) return []
    if (way === '拍照') source = '图片'
  }
  const usesCamera = source === '图片' || source === '视频'
  if (usesCamera) await explainCamera()
  const input = Object.assign(document.createElement('input'), {
    type: 'file',
    hidden: true,
    multiple,
    ...pickers[source],
  })
  lastInput?.remove()
  // The field must be in the page: iPhones may otherwise delete it while the person chooses, and the files never arrive.
  lastInput = document.body.appendChild(input)
  const tellIfRefused = watchForCamera()
  const files = await new Promise<File[]>((resolve) => {
    input.onchange = input.oncancel = () => {
      input.remove()
      resolve([...(input.files ?? [])])
    }
    input.click()
  })
  if (usesCamera && !files.length) await tellIfRefused()
  return files
}

/** Opens a file in the viewer for its type. The server tells under which name documents are saved. */
export async function openFile(fileUrl: string) {
  // Pages on https can't show files from http addresses.
  const address = siteAddress.startsWith('https:') ? fileUrl.replace('http://', 'https://') : fileUrl
  switch (fileKind(address)) {
    case 'picture':
      return showPictures([address])
    case 'video':
    case 'sound':
      return open('/office/forum/video', { url: address })
    case 'text':
      return open('/office/forum/video', { url: addressOnServer(address), title: '文件' })
    case 'other': {
      // The server returns addresses without a host if its public URL isn't configured: add it.
      const { href } = new URL(addressOnServer(address), siteAddress)
      const isCopied = await copyText(href)
      return tell(isCopied ? `已复制地址:${href}到剪贴板中，可以直接粘贴到浏览器中下载该文件` : href, { title: '' })
    }
    default:
      return download(address)
  }
}

/** Shows `code` as a bar code that can be scanned. */
export const showBarCode = (code: string) =>
  openFile(`${siteAddress}/common/getBarCode?${new URLSearchParams({ code, fileType: '.jpg' })}`)

/**
 * Checks an address that a page has received in its query, and adds the host if it is only a path. Returns "" for
 * anything but http and https: a `javascript:` address could run a script.
 */
export function safeAddress(given = '') {
  try {
    const { protocol, href } = new URL(given, siteAddress)
    return given && /^https?:$/.test(protocol) ? href : ''
  } catch {
    return ''
  }
}

/** Shows pictures in full screen, to swipe through, beginning with the one at `startPosition`. */
export const showPictures = (addresses: string[], startPosition = 0) =>
  showImagePreview({
    images: addresses.map(fullPictureAddress),
    startPosition,
    closeable: true,
    closeOnPopstate: true,
    showIndex: addresses.length > 1,
  })

/** Shows a QR code that the server draws. If it can't be loaded, says so instead of showing a broken picture. */
export async function showQrCode(path: string) {
  try {
    const address = await whileCancellable('打开中...', () => preloadPicture(path))
    if (address) showPictures([address])
  } catch {
    toast('下载异常')
  }
}

/** Loads a picture from the server, and returns the address under which the page can show it. */
async function preloadPicture(path: string) {
  const src = isPhoneApp ? URL.createObjectURL(await (await import('./http')).loadFile(path)) : path
  await Object.assign(new Image(), { src }).decode()
  return src
}

/** Opens one file of a list. From a picture, the person can swipe to the list's other pictures. */
export function openFileOfList(files: readonly { fileUrl: string }[], file: { fileUrl: string }) {
  if (fileKind(file.fileUrl) !== 'picture') return openFile(file.fileUrl)
  const pictures = files.filter(({ fileUrl }) => fileKind(fileUrl) === 'picture')
  return showPictures(
    pictures.map(({ fileUrl }) => fileUrl),
    pictures.findIndex(({ fileUrl }) => fileUrl === file.fileUrl),
  )
}

/** Address on this server, which knows a file's name and a text's encoding. Object storage doesn't. */
const addressOnServer = (address: string) =>
  isInBucket(address) ? `${siteAddress}/files${new URL(address).pathname}` : address

/** Opens a document or, if the browser can't show it, saves it. Films are always saved. */
export async function download(address: string) {
  const isFilm = fileKind(address) === 'video'
  // Browsers only save files of this server, which otherwise redirects films to object storage.
  const href = addressOnServer(address) + (isFilm ? '?save' : '')
  if (isPhoneApp) return (await import('./documents')).openDocument(address, href)
  Object.assign(document.createElement('a'), {
    href,
    target: '_blank',
    rel: 'noopener',
    ...(isFilm && { download: '' }),
  }).click()
}

/** Copies a text to the clipboard. Returns whether that succeeded; `copyAndTell` also tells the person. */
export async function copyText(text: string) {
  try {
    if (isPhoneApp) {
      const { Clipboard } = await import('@capacitor/clipboard')
      await Clipboard.write({ string: text })
    } else await navigator.clipboard.writeText(text)
    return true
  } catch {
    return copyByCommand(text)
  }
}

/**
 * Copies a text where browsers refuse `navigator.clipboard`: in WeChat on Android, and on http pages. Selects nothing, so
 * that a field keeps its focus and selection while somebody is typing in it.
 */
function copyByCommand(text: string) {
  function fill(event: Event) {
    ;(event as ClipboardEvent).clipboardData!.setData('text/plain', text)
    event.preventDefault()
  }
  // Without a selection, Safari may refuse to copy unless the page also handles `beforecopy`.
  const events = ['beforecopy', 'copy']
  for (const name of events) document.addEventListener(name, fill)
  const isCopied = document.execCommand('copy')
  for (const name of events) document.removeEventListener(name, fill)
  return isCopied
}

/** Copies a text and says so. If copying fails, shows the text, so that the person can copy it by hand. */
export async function copyAndTell(text: string, success = '已复制到剪贴板') {
  if (await copyText(text)) toast(success)
  else tell(text, { title: '无法复制，请长按文字复制' })
}
