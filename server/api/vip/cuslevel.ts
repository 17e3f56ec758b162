/*
 * Maintains the customer levels of a team, each with a position, a name and a discount rate of at
 * most 1. Any member may list them, while creating, changing and deleting need `cus_edit`. A level
 * can be deleted only when no customer has it, and the goods prices stored for it go with it.
 */
import { and, asc, count, eq } from 'drizzle-orm'
import * as v from 'valibot'
import { add, compare } from '../../../rules/decimals'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, permit } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { contains } from '../../database/sqlText'
import { goodsLevelPrice } from '../../tables/goods'
import { customer, customerLevel as level } from '../../tables/vip'

export const getList = query(
  anyMember,
  { keyword: fields.text('名称'), ...fields.pagingOrAll },
  async ({ db, team }, { keyword, page, rows }) => {
    // The page and the count share this condition, so `total` covers all matches and not just the
    // rows returned.
    const matches = and(eq(level.teamId, team.teamId), contains(keyword, level.levelName))
    // `levelId` settles the order of levels with the same `sortId`. Without it, a level could show
    // up on two pages or on none.
    const list = await db
      .select()
      .from(level)
      .where(matches)
      .orderBy(asc(level.sortId), asc(level.levelId))
      .limit(rows)
      .offset((page - 1) * rows)
    const [counted] = await db.select({ total: count() }).from(level).where(matches)
    return { list, ...counted! }
  },
)

export const getInfo = query(recordGuard(level, 'levelId'), {}, async ({ record }) => ({
  ...record,
  disRate: add(record.disRate, '0'),
}))

/**
 * A rate of 1 is accepted and 1.5 is refused. Valibot goes on to the later checks after one fails,
 * so the comparison puts "0" in place of an empty rate, which `nonEmpty` has already reported.
 */
const content = {
  sortId: fields.wholeNumber('序号'),
  levelName: fields.requiredText('级别名称', 50),
  disRate: v.pipe(
    fields.price('折扣率', '0.88'),
    // Refuses an empty discount rate instead of taking it for 0, which would make everything free.
    v.nonEmpty('请输入折扣率'),
    v.check((rate) => compare(rate || '0', '1') <= 0, '折扣率不能大于1'),
  ),
}

/** Each of the goods in a list has a price for every level: with thousands of levels, one list would stall the server. */
const maxLevels = 100

export const create = command(permit('cus_edit'), content, async ({ db, team }, { sortId, levelName, disRate }) => {
  // With 99 levels the hundredth can still be added; with 100 the next is refused.
  if ((await db.$count(level, eq(level.teamId, team.teamId))) >= maxLevels) refuse(`级别不能超过${maxLevels}个`)
  const values = { teamId: team.teamId, sortId, levelName, disRate }
  const [created] = await db.insert(level).values(values).returning({ levelId: level.levelId })
  return saved(created!)
})

const owned = recordGuard(level, 'levelId', permit('cus_edit'))

export const update = overwrite(owned, content, async ({ db, record }, { sortId, levelName, disRate }) => {
  await db.update(level).set({ sortId, levelName, disRate }).where(eq(level.levelId, record.levelId))
  return saved()
})

const remove = command(owned, {}, async ({ db, record: { levelId } }) => {
  // One customer is enough to refuse, and the message names that customer as an example.
  const [holder] = await db
    .select({ cusName: customer.cusName })
    .from(customer)
    .where(eq(customer.levelId, levelId))
    .limit(1)
  if (holder) refuse(`“${holder.cusName}”等会员属于该级别，不能删除`)
  // Prices go before their level, so that none is left pointing to a level that no longer exists.
  await db.delete(goodsLevelPrice).where(eq(goodsLevelPrice.levelId, levelId))
  await db.delete(level).where(eq(level.levelId, levelId))
  return deleted()
})
export { remove as delete }
