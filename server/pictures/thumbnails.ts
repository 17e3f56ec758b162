import { existsSync } from 'node:fs'
import { link, mkdir, rename, writeFile } from 'node:fs/promises'
import { dirname, parse } from 'node:path'
import { fileKind } from '../../rules/files'
import { arrivingAs, thumbnailPath } from '../external/diskStorage'
import { processPicture } from './redraw'

/**
 * Path of the picture's thumbnail, which is made when first asked for. If that fails, the path of the picture itself.
 */
export async function thumbnailOf(whole: string, { signal }: Request) {
  const small = thumbnailPath(whole)
  if (existsSync(small) || !existsSync(whole) || fileKind(whole) !== 'picture') return existsSync(small) ? small : whole
  try {
    await processPicture(whole, async (picture) => {
      // Meanwhile the phone may have given up, or another request may have made the thumbnail.
      if (signal.aborted || existsSync(small)) return
      const resized = picture.resize(200, 200, { fit: 'outside', withoutEnlargement: true })
      const drawn = await resized.toBuffer().catch(() => undefined)
      // An unreadable picture becomes its own thumbnail. Otherwise each request would try to draw it again, and keep
      // all new thumbnails waiting.
      if (!drawn) return link(whole, small)
      const arriving = arrivingAs(parse(small).base)
      await mkdir(dirname(arriving), { recursive: true })
      await writeFile(arriving, drawn)
      await rename(arriving, small)
    })
    return small
  } catch {
    return whole
  }
}
