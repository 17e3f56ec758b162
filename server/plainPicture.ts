import { readFile } from 'node:fs/promises'

/** How JPEG, PNG and GIF begin. */
const plain = /^(\xff\xd8\xff|\x89PNG|GIF8)/

/** Reads a picture that came from outside, turned upright. */
export async function plainPicture(source: string | Buffer) {
  const content = typeof source === 'string' ? await readFile(source) : source
  // Whatever a file calls itself: other formats can name further files to read.
  if (!plain.test(content.toString('latin1', 0, 4))) throw new Error('not a plain picture')
  const { default: sharp } = await import('sharp')
  return sharp(content).rotate()
}
