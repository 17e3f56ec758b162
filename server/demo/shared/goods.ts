import * as icons from '@mdi/js'
import { sql } from 'drizzle-orm'
import sharp from 'sharp'
import type { Direction } from '../../../rules/goods'
import { findTeamAndMember } from '../../calls/guards'
import type { Database } from '../../database'
import { createNote } from '../../domain/goods/notes'
import { storeFile } from '../../external/storage'
import { usesDiskStorage } from '../../external/diskStorage'
import { randomSecretId } from '../../randomIds'
import { storedFile } from '../../tables/files'
import { goods, goodsCategory } from '../../tables/goods'
import { dateAgo } from './dates'
import type { SampleUserIds } from './people'

type Goods = Omit<typeof goods.$inferInsert, 'teamId' | 'catId' | 'imgFileId'> & { icon: keyof typeof icons }

/** Goods by the name of their category. */
export type SampleGoods = Readonly<Record<string, Goods[]>>

/** Colours of the pictures: ground and icon. Each category has its own. */
const colors = [
  ['#f6ead6', '#b0743a'],
  ['#f7e4e0', '#b9594c'],
  ['#e3ece5', '#5d806b'],
] as const

/** Adds goods with pictures, and their categories. Returns the ids of the goods in the same order. */
export async function addSampleGoods(db: Database, teamId: string, people: SampleUserIds, byCategory: SampleGoods) {
  const prodIds: string[] = []
  for (const [index, [catName, list]] of Object.entries(byCategory).entries()) {
    const [category] = await db.insert(goodsCategory).values({ teamId, catName }).returning()
    const pictures = await addPictures(db, teamId, people.lin, list, colors[index]!)
    const values = list.map(({ icon: _, ...each }, index) => ({
      code: String(100_001 + prodIds.length + index),
      ...each,
      teamId,
      catId: category!.catId,
      imgFileId: pictures[index],
    }))
    const created = await db.insert(goods).values(values).returning({ prodId: goods.prodId })
    prodIds.push(...created.map(({ prodId }) => prodId))
  }
  return prodIds
}

/** Draws a picture of each of the goods, and returns the ids of the files. */
async function addPictures(
  db: Database,
  teamId: string,
  userId: string,
  list: readonly Goods[],
  [ground, color]: (typeof colors)[number],
) {
  // Pictures are left out if they would go to external storage: uploading them would delay the first start.
  if (!usesDiskStorage()) return []
  const files = await Promise.all(
    list.map(async ({ icon }) => {
      const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400">
        <rect width="400" height="400" fill="${ground}"/>
        <path transform="translate(80 80) scale(10)" fill="${color}" d="${icons[icon]}"/></svg>`
      const picture = await sharp(Buffer.from(drawing)).png().toBuffer()
      const fileId = `${randomSecretId()}.png`
      await storeFile(teamId, fileId, picture)
      return { fileId, teamId, userId, fileType: '.png', fileSize: picture.length, storedAt: sql`localtimestamp` }
    }),
  )
  await db.insert(storedFile).values(files)
  return files.map(({ fileId }) => fileId)
}

export interface SampleStockNote {
  daysAgo: number
  direction: Direction
  noteType?: string
  refId?: string
  remark?: string
  /** Goods, by their index in the list of all goods, with quantity and unit price. */
  lines: [index: number, qty: string, price?: string][]
}

export async function addSampleStockNotes(
  db: Database,
  teamId: string,
  people: SampleUserIds,
  prodIds: readonly string[],
  notes: readonly SampleStockNote[],
) {
  const { team, member } = (await findTeamAndMember(db, teamId, people.lin))!
  for (const { daysAgo, direction, lines, remark = '', ...note } of notes) {
    const noteDate = dateAgo(daysAgo)
    const itemList = lines.map(([index, qty, price = '0']) => ({ prodId: prodIds[index]!, qty, price, remark: '' }))
    await createNote(db, { team: team!, member: member! }, direction, { ...note, noteDate, remark, itemList })
  }
}
