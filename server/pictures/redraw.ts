import { readFile } from 'node:fs/promises'
import type { Sharp } from 'sharp'

/** How JPEG, PNG and GIF begin. */
const plain = /^(\xff\xd8\xff|\x89PNG|GIF8)/

/** As many as the best phones take. A tiny file may say that it holds far more, and each takes up to six bytes. */
const mostPixels = 51_000_000

let earlier: Promise<unknown> = Promise.resolve()

/** Makes another picture of one that came from outside, turned upright: one at a time, for the memory's sake. */
export function redraw(source: string | Buffer, change: (picture: Sharp) => Sharp): Promise<Buffer> {
  const drawn = earlier.then(async () => {
    const content = typeof source === 'string' ? await readFile(source) : source
    // Whatever a file calls itself: other formats can name further files to read.
    if (!plain.test(content.toString('latin1', 0, 4))) throw new Error('not a plain picture')
    const { default: sharp } = await import('sharp')
    return change(sharp(content, { limitInputPixels: mostPixels }).rotate()).toBuffer()
  })
  earlier = drawn.catch(() => {})
  return drawn
}
