import { and, eq, sql } from 'drizzle-orm'
import type { Database } from '../../database'
import { compare, negate, round } from '../../../rules/decimals'
import { formatMoney, formatQuantity } from '../../../rules/numbers'
import { refuse } from '../../calls/refusal'
import type { Team } from '../../calls/guards'
import { contains, moneyText, plainNumber } from '../../database/sqlText'
import { goods } from '../../tables/goods'
import { customer, timesMove } from '../../tables/vip'
import { goodsColumns } from '../goods/documents'

/** Column for queries of customers: the balance of a customer's prepaid card. */
export const balAmt = moneyText(
  sql`(select coalesce(sum(amount), 0) from card_move where card_move.cus_id = ${customer.cusId})`,
)
/** Column for queries of customers: how many times a customer can still use prepaid services. */
export const balTimes = plainNumber(
  sql`(select coalesce(sum(qty), 0) from times_move where times_move.cus_id = ${customer.cusId})`,
)

/**
 * Locks this customer and runs `change`, which may lower the balance of their prepaid card or services. Refuses the
 * call if a balance falls below zero: because of a sale, or because a prepayment was reduced or deleted after it had
 * been spent.
 */
export async function changeBalances<T>(
  db: Database,
  { teamId }: Team,
  cusId: string,
  change: (lockedCustomer: typeof customer.$inferSelect) => Promise<T>,
) {
  const isThere = and(eq(customer.cusId, cusId), eq(customer.teamId, teamId))
  const [lockedCustomer] = await db.select().from(customer).where(isThere).for('update')
  if (!lockedCustomer) refuse('所选会员不存在或已被删除，请重新选择', 'cusId')
  const result = await change(lockedCustomer)

  const [card] = await db.select({ balAmt }).from(customer).where(eq(customer.cusId, cusId))
  if (compare(card!.balAmt, '0') < 0) refuse(`储值卡余额不足，还差${formatMoney(negate(card!.balAmt))}元`)
  const [short] = await servicesLeft(db, cusId, sql`sum(${timesMove.qty}) < 0`).limit(1)
  if (short) refuse(`“${short.prodName}”的剩余次数不足，还差${formatQuantity(negate(short.noUseTimes))}次`)
  return result
}

/** Refuses the call unless each service is bought or used a whole number of times. */
export function requireWholeTimes(itemList: readonly { qty: string }[]) {
  const index = itemList.findIndex(({ qty }) => compare(round(qty, 0), qty))
  if (index >= 0) refuse(`第${index + 1}行服务的次数必须是整数`)
}

/**
 * The services that a customer has prepaid: how many of each were bought, and how many are left. Without `having`,
 * leaves out services that are used up.
 */
export const servicesLeft = (db: Database, cusId: string, having = sql`sum(${timesMove.qty}) > 0`, keyword = '') =>
  db
    .select({
      ...goodsColumns,
      chargeTimes: plainNumber(sql`coalesce(sum(${timesMove.qty}) filter (where ${timesMove.qty} > 0), 0)`),
      noUseTimes: plainNumber(sql`sum(${timesMove.qty})`),
    })
    .from(timesMove)
    .innerJoin(goods, eq(goods.prodId, timesMove.prodId))
    .where(and(eq(timesMove.cusId, cusId), contains(keyword, goods.prodName)))
    .groupBy(goods.prodId)
    .having(having)
    .orderBy(goods.prodId)
    .$dynamic()
