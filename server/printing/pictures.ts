import type { Sharp } from 'sharp'
import { processPicture } from '../pictures/redraw'

/** Limit for the parts of one picture. A page of paper holds six. */
const maxParts = 30

/**
 * Shrinks an uploaded picture for printing. Cuts long screenshots into parts, from top to bottom, because nobody could
 * read them on a single page.
 */
export const drawForPrinting = (stored: string | Buffer) =>
  processPicture(stored, async (picture) => {
    const { width, height } = (await picture.metadata()).autoOrient
    const isLong = height > 2.5 * width
    const size = isLong ? { width: 700 } : { width: 1200, height: 1200, fit: 'inside' as const }
    const shrunk = picture.resize({ ...size, withoutEnlargement: true }).flatten({ background: '#fff' })
    return isLong ? cutIntoParts(shrunk) : [await shrunk.jpeg().toBuffer()]
  })

/** All parts have the same shape, like a phone's screen. They overlap, so that each line is complete in one of them. */
async function cutIntoParts(picture: Sharp) {
  const { default: sharp } = await import('sharp')
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true })
  const { width, height } = info
  const overlap = Math.ceil(width / 10)
  const step = Math.ceil(Math.max(1.7 * width, height / maxParts))
  const parts: Buffer[] = []
  for (let top = 0; top + overlap < height; top += step) {
    const missing = Math.max(0, top + step + overlap - height)
    const part = sharp(data, { raw: info }).extract({ left: 0, top, width, height: step + overlap - missing })
    parts.push(await part.extend({ bottom: missing, background: '#fff' }).jpeg().toBuffer())
  }
  return parts
}
