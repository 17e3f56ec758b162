import { open } from 'node:fs/promises'
import type { Sharp } from 'sharp'

/** The first bytes of JPEG, PNG and GIF files. */
const plain = /^(\xff\xd8\xff|\x89PNG|GIF8)/

/**
 * Pictures with more pixels are refused. Only the best phones reach this number, but a tiny file may claim to have far
 * more, and each pixel needs up to six bytes of memory.
 */
const maxPixels = 51_000_000
/**
 * Pictures with more pixels count as large. Photos have fewer, because the app makes them smaller before sending them.
 */
const manyPixels = 6_000_000

const earlier: Record<'small' | 'large', Promise<unknown>> = { small: Promise.resolve(), large: Promise.resolve() }

/**
 * Opens an uploaded JPEG, PNG or GIF, turns it upright and passes it to `draw`. Throws for other formats and for huge
 * pictures. To save memory, pictures are drawn one after the other. Small ones have a queue of their own, so that they
 * never wait for large ones.
 */
export async function processPicture<Drawn>(source: string | Buffer, draw: (picture: Sharp) => Promise<Drawn>) {
  // Accept only plain pictures, judged by their content and not by the file's name: other formats can make the server
  // read further files.
  if (!plain.test(await beginningOf(source))) throw new Error('not a plain picture')
  const { default: sharp } = await import('sharp')
  const { width, height } = await sharp(source).metadata()
  const size = width * height > manyPixels ? 'large' : 'small'
  // Without `failOn`, a photo that lacks its last rows couldn't be drawn at all.
  const options = { limitInputPixels: maxPixels, failOn: 'none' } as const
  const drawn = earlier[size].then(() => draw(sharp(source, options).rotate()))
  earlier[size] = drawn.catch(() => {})
  return drawn
}

async function beginningOf(source: string | Buffer) {
  if (typeof source !== 'string') return source.toString('latin1', 0, 4)
  const file = await open(source)
  const { buffer } = await file.read(Buffer.alloc(4)).finally(() => file.close())
  return buffer.toString('latin1')
}
