import { withoutExtension } from '@/rules/files'
import { tell } from '../shell/dialogs'

/** HEIC photos are recognized by their extension, too, because some browsers give them no type. */
const isPicture = ({ type, name }: File) => type.startsWith('image/') || /\.hei[cf]$/i.test(name)

/** Opens a picture, without the time and memory that decoding it takes. Throws if this browser can't show it. */
async function loadPicture(file: File) {
  const picture = new Image()
  const src = URL.createObjectURL(file)
  await new Promise((resolve, reject) => Object.assign(picture, { onload: resolve, onerror: reject, src })).finally(
    () => URL.revokeObjectURL(src),
  )
  return picture
}

/** Leaves out pictures that this phone can't read, because nobody would see them, and says so. */
export async function withoutUnreadablePictures(files: readonly File[]) {
  const usable: File[] = []
  for (const file of files) {
    const isUsable = !isPicture(file) || (await loadPicture(file).catch(() => false))
    if (isUsable) usable.push(file)
  }
  if (usable.length < files.length) void tell('这张图片无法使用，请换一张')
  return usable
}

/** Whether a PNG has metadata, or is really a JPEG with metadata: some apps give photos the wrong extension. */
const hasMetadata = async (file: File) => /exif/i.test(await file.text())

interface PhotoSize {
  longerEdge: number
  /** Long pictures may exceed `longerEdge` to keep this: the text of a long screenshot couldn't be read otherwise. */
  shorterEdge?: number
  /** Also turns PNGs and GIFs into JPEGs, which are much smaller. */
  isAlwaysJpeg?: boolean
}
/** Safari can't draw larger pictures. */
const maxPixels = 16_000_000

let lastPhoto: Promise<unknown> = Promise.resolve()

/**
 * Turns a photo upright, makes it smaller, but still easy to read, and removes its metadata, such as the place where it
 * was taken. Returns other files unchanged, and also PNGs without metadata that wouldn't get smaller.
 */
export async function compressPhoto(file: File, size: PhotoSize = { longerEdge: 2400, shorterEdge: 1080 }) {
  const staysAsItIs = !size.isAlwaysJpeg && ['image/gif', 'image/svg+xml'].includes(file.type)
  if (!isPicture(file) || staysAsItIs) return file
  // Photos wait for each other, because drawing a large one takes 200 MB of memory.
  const drawn = lastPhoto.then(() => redraw(file, size))
  lastPhoto = drawn.catch(() => undefined)
  return drawn
}

async function redraw(file: File, { longerEdge, shorterEdge = 0, isAlwaysJpeg }: PhotoSize) {
  // Only `loadPicture` opens incomplete photos. Pictures in a format that this phone can't read are uploaded unchanged.
  // iOS 15 would lay upright photos on their side. It doesn't know this option and throws, so `loadPicture` opens them.
  const picture = await createImageBitmap(file, { imageOrientation: 'from-image' })
    .catch(() => loadPicture(file))
    .catch(() => undefined)
  if (!picture) return file
  const { width, height } = picture
  const scale = Math.min(
    1,
    Math.max(longerEdge / Math.max(width, height), shorterEdge / Math.min(width, height)),
    Math.sqrt(maxPixels / (width * height)),
  )
  const canvas = Object.assign(document.createElement('canvas'), {
    width: Math.round(width * scale),
    height: Math.round(height * scale),
  })
  // PNGs, such as screenshots, keep their transparency, unless they are long: these could take 20 MB. All others become
  // JPEGs on white, which every phone can show.
  const isLong = Math.max(canvas.width, canvas.height) > longerEdge
  const type = file.type === 'image/png' && !isLong && !isAlwaysJpeg ? 'image/png' : 'image/jpeg'
  const pen = canvas.getContext('2d')!
  if (type === 'image/jpeg') {
    pen.fillStyle = '#fff'
    pen.fillRect(0, 0, canvas.width, canvas.height)
  }
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
  if ('close' in picture) picture.close()
  const drawn = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type, 0.85))
  // Frees the memory at once. Safari limits it for all canvases together, and would free it late.
  canvas.width = 0
  if (!drawn || (type === 'image/png' && drawn.size >= file.size && !(await hasMetadata(file)))) return file
  return new File([drawn], withoutExtension(file.name) + (type === 'image/png' ? '.png' : '.jpg'), { type })
}
