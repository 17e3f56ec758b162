import { and, asc, desc, eq, gt, inArray, sql } from 'drizzle-orm'
import { goodsNoun } from '../../../products'
import { compare, subtract } from '../../../rules/decimals'
import { formatUpToFourDecimals } from '../../../rules/numbers'
import type { Team } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import type { Database } from '../../database'
import { moneyText, plainNumber } from '../../database/sqlText'
import { createGroupFinder } from '../../createGroupFinder'
import { goods } from '../../tables/goods'
import { lend, lendLine } from '../../tables/lend'
import { stockDay, stockTotal } from '../../tables/totals'
import { settingsOf } from '../teamRecord'

/** Join condition for the stock of goods. Goods that never moved have no row in `stockTotal`. */
export const isStockOfGoods = and(eq(stockTotal.teamId, goods.teamId), eq(stockTotal.prodId, goods.prodId))

/** Refuses the call if an amount is too large for its column, which can only be a typing error. */
export function refuseHuge(...amounts: string[]) {
  if (amounts.some((amount) => compare(amount, '1000000000000') >= 0)) refuse('金额太大，请检查数量和单价')
}

/** Quantity of each of the goods that is lent and not yet returned. Reads only open loans, which are few. */
export const lentQuantities = (db: Database, teamId: string) =>
  db
    .select({ prodId: lendLine.prodId, qty: sql<string>`sum(${lendLine.lendQty} - ${lendLine.returnQty})`.as('qty') })
    .from(lendLine)
    .innerJoin(lend, eq(lend.lendId, lendLine.lendId))
    .where(and(eq(lend.teamId, teamId), eq(lend.lendStatus, '待归还')))
    .groupBy(lendLine.prodId)

/** Adds to each of the goods its stock, with average price and value. */
export async function withStock<Row extends { prodId: string }>(db: Database, teamId: string, rows: readonly Row[]) {
  const stock = await stockByGoods(
    db,
    teamId,
    rows.map(({ prodId }) => prodId),
  )
  return rows.map((row) => ({
    ...row,
    ...(stock.get(row.prodId) ?? { stockQty: '0', stockAmt: '0.00', stockPrice: '0' }),
  }))
}

async function stockByGoods(db: Database, teamId: string, prodIds: readonly string[]) {
  if (!prodIds.length) return new Map<string, never>()
  const found = await db
    .select({
      prodId: stockTotal.prodId,
      stockQty: plainNumber(stockTotal.qty),
      stockAmt: moneyText(stockTotal.value),
      stockPrice: plainNumber(sql`round(${stockTotal.price}, 4)`),
    })
    .from(stockTotal)
    .where(and(eq(stockTotal.teamId, teamId), inArray(stockTotal.prodId, [...prodIds])))
  return new Map(found.map(({ prodId, ...stock }) => [prodId, stock]))
}

/** Locks these goods until the transaction ends. Refuses the call if one of them doesn't belong to the team. */
export async function lockGoods(db: Database, { teamId, projectId }: Team, ids: readonly string[]) {
  const prodIds = [...new Set(ids)]
  if (!prodIds.length) return []
  const locked = await db
    .select({ prodId: goods.prodId, prodName: goods.prodName, prodType: goods.prodType, unit: goods.unit })
    .from(goods)
    .where(and(eq(goods.teamId, teamId), inArray(goods.prodId, prodIds)))
    // Always in the same order: otherwise, two notes with the same goods could end in a deadlock.
    .orderBy(asc(goods.prodId))
    .for('update')
  if (locked.length < prodIds.length) refuse(`所选${goodsNoun(projectId)}不存在或已被删除，请重新选择`)
  return locked
}

/** Refuses the call if one of the goods is disabled: a form that was opened earlier may still offer it. */
export async function refuseDisabled(db: Database, prodIds: readonly string[]) {
  const isDisabled = and(inArray(goods.prodId, [...prodIds]), eq(goods.ifValue, 'N'))
  const [disabled] = await db.select({ prodName: goods.prodName }).from(goods).where(isDisabled).limit(1)
  if (disabled) refuse(`“${disabled.prodName}”已禁用，请先从单据中删除`)
}

/**
 * Locks these goods and runs `change`, which changes their stock. Every such change must go through here, even if it
 * only adds stock: otherwise, two could end in a deadlock.
 *
 * Unless the team allows negative stock, refuses the call if the stock would fall below zero: now or, with `firstDay`,
 * on that day or any day since.
 */
export async function changeStock<T>(
  db: Database,
  team: Team,
  ids: readonly string[],
  change: () => Promise<T>,
  firstDay?: string,
) {
  const locked = await lockGoods(db, team, ids)
  if (!locked.length || settingsOf(team).ifEnableNegativeStock === 'Y') return change()

  const prodIds = locked.map(({ prodId }) => prodId)
  const before = await stockSince(db, team.teamId, prodIds, firstDay)
  const result = await change()
  const after = await stockSince(db, team.teamId, prodIds, firstDay)
  for (const { prodId, prodName, unit } of locked) {
    const days = after(prodId)
    const short = days.filter(({ qty }) => compare(qty, '0') < 0)
    if (!short.length) continue
    const daysBefore = before(prodId)
    const hadOn = (wanted: string) => daysBefore.findLast(({ day }) => day <= wanted)!.qty
    // Stock that was below zero before may still rise.
    const worse = short.find(({ day, qty }) => compare(qty, hadOn(day)) < 0)
    if (!worse) continue
    const when = worse === days.at(-1) ? '库存不足，现有' : `在${worse.day}库存不足，当天只有`
    refuse(`“${prodName}”${when}${formatUpToFourDecimals(hadOn(worse.day))}${unit}`)
  }
  return result
}

/**
 * Returns a function that finds the stock of goods: only today's or, with `since`, the stock at the end of that day and
 * of each later day on which it changed.
 */
async function stockSince(db: Database, teamId: string, prodIds: readonly string[], since = '') {
  const now = await stockByGoods(db, teamId, prodIds)
  const { prodId, day, inQty, outQty } = stockDay
  const isLater = and(eq(stockDay.teamId, teamId), inArray(prodId, [...prodIds]), gt(day, since))
  const moves = since
    ? await db
        .select({ prodId, day, qty: plainNumber(sql`${inQty} - ${outQty}`) })
        .from(stockDay)
        // Also reads days that have lost all their documents: their stock may have fallen.
        .where(isLater)
        .orderBy(desc(day))
    : []
  const movesOf = createGroupFinder(moves, 'prodId')
  return (prodId: string) => {
    let left = now.get(prodId)?.stockQty ?? '0'
    const days = movesOf(prodId).map(({ day, qty }) => {
      const atItsEnd = { day, qty: left }
      left = subtract(left, qty)
      return atItsEnd
    })
    return [...days, { day: since, qty: left }].reverse()
  }
}
