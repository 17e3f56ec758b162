import { plainNumber } from '../../database/sqlText'
import { and, desc, eq, gt, lt, sql, type SQL } from 'drizzle-orm'
import * as v from 'valibot'
import { query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, permit, permitsOf, type Team } from '../../calls/guards'
import { isStockOfGoods } from '../../domain/goods/stock'
import { periodFields, stockMoves } from '../../domain/goods/reports'
import { goods } from '../../tables/goods'
import { stockTotal } from '../../tables/totals'
import { settingsOf } from '../../domain/teamRecord'

const reader = permit('stockreport_read')

export const getStockRecList = query(
  reader,
  { ...periodFields, prodId: fields.optionalId, ...fields.paging },
  ({ db, team }, wanted) => stockMoves(db, team, wanted),
)

/** Stock movements of one item since the beginning. Without `rows`, up to 1000 at once. */
export const getStockRecListByProd = query(
  recordGuard(goods, 'prodId', reader),
  { page: fields.paging.page, rows: v.optional(fields.wholeNumber('每页行数', 1, 1000), 1000) },
  ({ db, team, record: { prodId } }, paging) => stockMoves(db, team, { startDate: '', endDate: '', ...paging, prodId }),
)

const stockQty = sql`coalesce(${stockTotal.qty}, 0)`
/** SQL conditions: the stock of the goods is above their upper limit, or below their lower one. */
const beyondLimits = { highWarn: gt(stockQty, goods.highQty), lowWarn: lt(stockQty, goods.lowQty) }
const inUse = ({ teamId }: Team) => and(eq(goods.teamId, teamId), eq(goods.ifValue, 'Y'))

/**
 * How many goods have a stock above their upper limit, and how many below their lower one. Both are 0 if the team
 * doesn't use stock warnings, or if the caller may not read stock reports: every member's home page calls this.
 */
export const getStockWarnCount = query(anyMember, {}, async ({ db, team, member }) => {
  const mayRead = permitsOf({ team, member }).includes('stockreport_read')
  if (!mayRead || settingsOf(team).ifEnableStockWarn !== 'Y') return { highWarn: 0, lowWarn: 0 }
  const counted = (condition: SQL) => sql<number>`(count(*) filter (where ${condition}))::int`
  const [counts] = await db
    .select({ highWarn: counted(beyondLimits.highWarn), lowWarn: counted(beyondLimits.lowWarn) })
    .from(goods)
    .leftJoin(stockTotal, isStockOfGoods)
    .where(inUse(team))
  return counts!
})

export const getStockWarnList = query(
  reader,
  { warnType: v.picklist(['highWarn', 'lowWarn'], '请选择超储或短缺'), ...fields.paging },
  async ({ db, team }, { warnType, page, rows }) => {
    const found = await db
      .select({
        row: {
          prodId: goods.prodId,
          prodName: goods.prodName,
          prodSpec: goods.prodSpec,
          unit: goods.unit,
          stockQty: plainNumber(stockQty),
        },
        // Counted in the same query: a second one would have to add up all stock again.
        total: sql<number>`(count(*) over ())::int`,
      })
      .from(goods)
      .leftJoin(stockTotal, isStockOfGoods)
      .where(and(inUse(team), beyondLimits[warnType]))
      .orderBy(desc(goods.prodId))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list: found.map(({ row }) => row), total: found[0]?.total ?? 0 }
  },
)
