import type { Direction } from '../../../rules/goods'
import { findTeamAndMember } from '../../calls/guards'
import type { Database } from '../../database'
import { createNote } from '../../domain/goods/notes'
import { goods, goodsCategory } from '../../tables/goods'
import { dateAgo } from './dates'
import type { SampleUserIds } from './people'

type Goods = Omit<typeof goods.$inferInsert, 'teamId' | 'catId'>

/** Adds goods and their categories. Returns the ids of the goods in the same order. */
export async function addSampleGoods(db: Database, teamId: string, byCategory: Readonly<Record<string, Goods[]>>) {
  const prodIds: string[] = []
  for (const [catName, list] of Object.entries(byCategory)) {
    const [category] = await db.insert(goodsCategory).values({ teamId, catName }).returning()
    const values = list.map((each, index) => ({
      code: String(100_001 + prodIds.length + index),
      ...each,
      teamId,
      catId: category!.catId,
    }))
    const created = await db.insert(goods).values(values).returning({ prodId: goods.prodId })
    prodIds.push(...created.map(({ prodId }) => prodId))
  }
  return prodIds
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
