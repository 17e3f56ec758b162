import { and, asc, eq, inArray, sql, type SQL } from 'drizzle-orm'
import { compare } from '../../rules/decimals'
import { formatQuantity } from '../../rules/numbers'
import type { Team } from '../calls/guards'
import { refuse } from '../calls/refusal'
import type { Database } from '../database'
import { goods, stockMove } from '../tables/goods'
import { lend, lendLine } from '../tables/lending'

export const qtyInStock = sql<string>`coalesce(sum(${stockMove.qty}), 0)`

/** The average price of all that has come in, at which stock is valued. */
export const averagePrice = sql<string>`coalesce(sum(${stockMove.amount}) filter (where ${stockMove.qty} > 0)
  / nullif(sum(${stockMove.qty}) filter (where ${stockMove.qty} > 0), 0), 0)`

/**
 * What so many of one kind of goods are worth at the average price of all that had come in `until` then. It multiplies
 * before it divides: a price such as 10 / 3, cut off somewhere, would shift a cent.
 */
export const valueOf = (quantity: SQL, until = sql`true`) => sql<string>`coalesce(round(${quantity}
  * sum(${stockMove.amount}) filter (where ${until} and ${stockMove.qty} > 0)
  / nullif(sum(${stockMove.qty}) filter (where ${until} and ${stockMove.qty} > 0), 0), 2), 0)`

/** Numbers without zeros at their end: "12.5", as pages show quantities and prices. */
export const plainNumber = (value: unknown) => sql<string>`trim_scale(${value})::text`
export const moneyText = (value: unknown) => sql<string>`round(${value}, 2)::text`

/** Ends the call for amounts that nobody means, and that no column could hold. */
export function refuseHuge(...amounts: string[]) {
  if (amounts.some((amount) => compare(amount, '1000000000000') >= 0)) refuse('金额太大，请检查数量和单价')
}

/** Quantity and value of each of these goods now; to be joined by `prodId`. */
export const stockOf = (db: Database, teamId: string) =>
  db
    .select({
      prodId: stockMove.prodId,
      stockQty: qtyInStock.as('stock_qty'),
      stockAmt: valueOf(qtyInStock).as('stock_amt'),
    })
    .from(stockMove)
    .where(eq(stockMove.teamId, teamId))
    .groupBy(stockMove.prodId)
    .as('stock')

/** How many of each of these goods, or of all, are lent and still to come back. */
export const unreturned = (db: Database, teamId: string, prodIds?: readonly string[]) =>
  db
    .select({ prodId: lendLine.prodId, qty: sql<string>`sum(${lendLine.lendQty} - ${lendLine.returnQty})`.as('qty') })
    .from(lendLine)
    .innerJoin(lend, eq(lend.lendId, lendLine.lendId))
    .where(
      and(
        eq(lendLine.teamId, teamId),
        eq(lend.lendStatus, '待归还'),
        prodIds ? inArray(lendLine.prodId, [...prodIds]) : undefined,
      ),
    )
    .groupBy(lendLine.prodId)

/** Each row of goods with its stock and the price at which that is valued. */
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
      prodId: stockMove.prodId,
      stockQty: plainNumber(qtyInStock),
      stockAmt: moneyText(valueOf(qtyInStock)),
      stockPrice: plainNumber(sql`round(${averagePrice}, 4)`),
    })
    .from(stockMove)
    .where(and(eq(stockMove.teamId, teamId), inArray(stockMove.prodId, [...prodIds])))
    .groupBy(stockMove.prodId)
  return new Map(found.map(({ prodId, ...stock }) => [prodId, stock]))
}

/** Keeps goods as they are until the call has ended; ends it when they are not all the team's. */
export async function lockGoods(db: Database, { teamId, projectId }: Team, ids: readonly string[]) {
  const prodIds = [...new Set(ids)]
  if (!prodIds.length) return []
  const locked = await db
    .select({ prodId: goods.prodId, prodName: goods.prodName, prodType: goods.prodType, unit: goods.unit })
    .from(goods)
    .where(and(eq(goods.teamId, teamId), inArray(goods.prodId, prodIds)))
    // In one order for everybody, or two notes with the same goods would wait for each other.
    .orderBy(asc(goods.prodId))
    .for('update')
  if (locked.length < prodIds.length)
    refuse(`所选${projectId === 'lend' ? '物品' : '商品'}不存在或已被删除，请重新选择`)
  return locked
}

/**
 * Does a change that may take from the stock of these goods, which nobody else changes meanwhile. It ends the call
 * when they are not all the team's, or when more would leave than is there and the team hasn't allowed that.
 */
export async function changeStock<T>(db: Database, team: Team, ids: readonly string[], change: () => Promise<T>) {
  const locked = await lockGoods(db, team, ids)
  if (!locked.length || team.settings.ifEnableNegativeStock === 'Y') return change()

  const prodIds = locked.map(({ prodId }) => prodId)
  const before = await stockByGoods(db, team.teamId, prodIds)
  const result = await change()
  const after = await stockByGoods(db, team.teamId, prodIds)
  for (const { prodId, prodName, unit } of locked) {
    const [had = '0', has = '0'] = [before.get(prodId)?.stockQty, after.get(prodId)?.stockQty]
    // Stock that was below zero already may be brought nearer to it.
    if (compare(has, '0') < 0 && compare(has, had) < 0) {
      refuse(`“${prodName}”库存不足，现有${formatQuantity(had)}${unit}`)
    }
  }
  return result
}
