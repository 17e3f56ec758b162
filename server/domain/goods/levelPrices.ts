import { and, eq, inArray } from 'drizzle-orm'
import * as v from 'valibot'
import { levelPrice } from '../../../rules/vip'
import * as fields from '../../calls/fields'
import type { Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { createGroupFinder } from '../../createGroupFinder'
import type { Database } from '../../database'
import { goodsLevelPrice } from '../../tables/goods'
import { customerLevel } from '../../tables/vip'

/**
 * In requests and replies, goods have a price field for each membership level, named by the level's id: "100123_price".
 */
type LevelPrices = { [name: `${string}_price`]: string }

export const toLevelPriceFields = (prices: readonly (readonly [levelId: string, price: string])[]) =>
  Object.fromEntries(prices.map(([levelId, price]) => [`${levelId}_price`, price])) as LevelPrices

/**
 * Prices that a team has set for these goods, by membership level. For levels without one, the price follows from the
 * level's discount.
 */
export const savedLevelPrices = (db: Database, prodIds: readonly string[]) =>
  db
    .select()
    .from(goodsLevelPrice)
    .where(inArray(goodsLevelPrice.prodId, [...prodIds]))

/** Adds to a store's goods the price for each membership level. */
export async function withLevelPrices<Row extends { prodId: string; stdPrice: string }>(
  db: Database,
  { teamId, projectId, settings }: Team,
  rows: readonly Row[],
): Promise<(Row & LevelPrices)[]> {
  const levels =
    projectId === 'vip' ? await db.select().from(customerLevel).where(eq(customerLevel.teamId, teamId)) : []
  if (!levels.length || !rows.length) return [...rows] as (Row & LevelPrices)[]
  const prodIds = rows.map(({ prodId }) => prodId)
  const saved = settings.ifEnableMultiLevelPrice === 'Y' ? await savedLevelPrices(db, prodIds) : []
  const savedPricesOf = createGroupFinder(saved, 'prodId')
  return rows.map((row) => {
    const ownPrices = new Map(savedPricesOf(row.prodId).map(({ levelId, price }) => [levelId, price]))
    return {
      ...row,
      ...toLevelPriceFields(
        levels.map(({ levelId, disRate }) => [levelId, levelPrice(row.stdPrice, disRate, ownPrices.get(levelId))]),
      ),
    }
  })
}

/** Saves the level prices from a form for goods. A price that is left out stays, an empty one is deleted. */
export async function saveLevelPrices(db: Database, { teamId }: Team, prodId: string, sent: object) {
  const levels = await db.select().from(customerLevel).where(eq(customerLevel.teamId, teamId))
  for (const { levelId, levelName } of levels) {
    const typed = (sent as Record<string, unknown>)[`${levelId}_price`]
    if (typed === undefined) continue
    const checked = v.safeParse(fields.price(levelName), typed)
    if (!checked.success) refuse(checked.issues[0].message, `${levelId}_price`)
    const price = checked.output
    await db
      .delete(goodsLevelPrice)
      .where(and(eq(goodsLevelPrice.prodId, prodId), eq(goodsLevelPrice.levelId, levelId)))
    if (price) await db.insert(goodsLevelPrice).values({ teamId, prodId, levelId, price })
  }
}
