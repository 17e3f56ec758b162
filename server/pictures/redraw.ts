import { open } from 'node:fs/promises'
import type { Sharp } from 'sharp'

/** How JPEG, PNG and GIF begin. */
const plain = /^(\xff\xd8\xff|\x89PNG|GIF8)/

/** As many as the best phones take. A tiny file may say that it holds far more, and each takes up to six bytes. */
const maxPixels = 51_000_000
/** What the app makes of a photo before it sends it has fewer. */
const manyPixels = 6_000_000

const earlier: Record<'small' | 'large', Promise<unknown>> = { small: Promise.resolve(), large: Promise.resolve() }

/**
 * Draws with a picture that came from outside, turned upright. For the memory's sake large ones wait for each other; small
 * ones never wait for them.
 */
export async function drawOneByOne<Drawn>(source: string | Buffer, draw: (picture: Sharp) => Promise<Drawn>) {
  // Whatever a file calls itself: other formats can name further files to read.
  if (!plain.test(await beginningOf(source))) throw new Error('not a plain picture')
  const { default: sharp } = await import('sharp')
  const { width, height } = await sharp(source).metadata()
  const size = width * height > manyPixels ? 'large' : 'small'
  const drawn = earlier[size].then(() => draw(sharp(source, { limitInputPixels: maxPixels }).rotate()))
  earlier[size] = drawn.catch(() => {})
  return drawn
}

async function beginningOf(source: string | Buffer) {
  if (typeof source !== 'string') return source.toString('latin1', 0, 4)
  const file = await open(source)
  const { buffer } = await file.read(Buffer.alloc(4)).finally(() => file.close())
  return buffer.toString('latin1')
}

/** Makes another picture of one that came from outside. */
export const redraw = (source: Buffer, change: (picture: Sharp) => Sharp) =>
  drawOneByOne(source, (picture) => change(picture).toBuffer())
