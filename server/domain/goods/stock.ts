import { and, asc, eq, gt, gte, inArray, lt, sql, type SQL } from 'drizzle-orm'
import { goodsNoun } from '../../../products'
import { compare, negate, subtract, sum } from '../../../rules/decimals'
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

export const prodIdsOf = (lines: readonly { prodId: string }[]) => lines.map(({ prodId }) => prodId)

/** Adds to each of the goods its stock, with average price and value. */
export async function withStock<Row extends { prodId: string }>(db: Database, teamId: string, rows: readonly Row[]) {
  const stock = await stockByGoods(db, teamId, prodIdsOf(rows))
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
 * `days` are all days on which `change` lets goods come in or leave; omit them if it only adds stock. Unless the team
 * allows negative stock, refuses the call if the stock would fall below zero on one of these days or later.
 */
export async function changeStock<T>(
  db: Database,
  team: Team,
  ids: readonly string[],
  change: () => Promise<T>,
  ...days: (string | SQL)[]
) {
  const locked = await lockGoods(db, team, ids)
  if (!locked.length || !days.length || settingsOf(team).ifEnableNegativeStock === 'Y') return change()

  const { prodId, day, inQty, outQty, qty } = stockDay
  const prodIds = prodIdsOf(locked)
  const isOfGoods = and(eq(stockDay.teamId, team.teamId), inArray(prodId, prodIds))
  const changedDays = sql.join(days, sql`, `)
  const readMoves = () =>
    db
      .select({ prodId, day, qty: plainNumber(sql`${inQty} - ${outQty}`) })
      .from(stockDay)
      .where(and(isOfGoods, sql`${day} in (${changedDays})`))
  const before = await readMoves()
  const result = await change()
  const reverted = before.map((move) => ({ ...move, qty: negate(move.qty) }))
  const changesOf = createGroupFinder([...(await readMoves()), ...reverted], 'prodId')

  const isSinceChange = gte(day, sql`least(${changedDays})::date`)
  const short = await db
    .select({ prodId, day, qty: plainNumber(qty) })
    .from(stockDay)
    .where(and(isOfGoods, isSinceChange, lt(qty, '0')))
    .orderBy(asc(prodId), asc(day))
  for (const found of short) {
    const changes = changesOf(found.prodId).filter((change) => change.day <= found.day)
    const added = sum(changes.map((change) => change.qty))
    // Stock that was below zero before may still rise.
    if (compare(added, '0') >= 0) continue
    const { prodName, unit } = locked.find(({ prodId }) => prodId === found.prodId)!
    const hasLater = await db.$count(stockDay, and(isOfGoods, eq(prodId, found.prodId), gt(day, found.day)))
    const when = hasLater ? `在${found.day}库存不足，当天只有` : '库存不足，现有'
    refuse(`“${prodName}”${when}${formatUpToFourDecimals(subtract(found.qty, added))}${unit}`)
  }
  return result
}
