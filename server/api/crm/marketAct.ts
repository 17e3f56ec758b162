/*
 * Lets a team keep its marketing activities: members page through them, open one, and enter,
 * change or delete one. The list carries only a shortened text of each activity, and the details
 * return the whole row that the guard has already loaded. Entering and changing share one form and
 * one check of the dates, which runs before anything is written.
 */
import { and, desc, eq, getTableColumns, gte, lte } from 'drizzle-orm'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { rowsContaining } from '../../database/longTexts'
import { truncatedForList } from '../../database/sqlText'
import { removeReactions } from '../../domain/comments'
import { activityEditor } from '../../domain/crm/marketing'
import { crmMarketAct, crmMarketCus } from '../../tables/crmDeals'

/** Marketing activities that overlap with the requested period, latest first. */
export const getList = query(
  anyMember,
  {
    keyword: fields.text('搜索内容'),
    startDate: fields.optionalDate('开始日期'),
    endDate: fields.optionalDate('结束日期'),
    ...fields.paging,
  },
  async ({ db, team }, { keyword, startDate, endDate, page, rows }) => {
    const { actId, actName, detail } = crmMarketAct
    // Two periods overlap if each starts before the other ends. An activity from 10 to 20 March is
    // found for 15 to 31 March, since 20 is not before 15 and 10 is not after 31. A missing bound
    // becomes `undefined`, which `and` skips; the team condition is always there, hence the `!`.
    const among = and(
      eq(crmMarketAct.teamId, team.teamId),
      startDate ? gte(crmMarketAct.endDate, startDate) : undefined,
      endDate ? lte(crmMarketAct.startDate, endDate) : undefined,
    )!
    // The ID breaks ties between activities that start on the same day; without it, a row could
    // appear on two pages or on none.
    const list = await db
      .select({ ...getTableColumns(crmMarketAct), detail: truncatedForList(detail, rows) })
      .from(crmMarketAct)
      .where(await rowsContaining(db, actId, among, keyword, actName, detail))
      .orderBy(desc(crmMarketAct.startDate), desc(actId))
      .limit(rows)
      .offset((page - 1) * rows)
    return { list }
  },
)

export const getInfo = query(recordGuard(crmMarketAct, 'actId'), {}, async ({ record }) => record)

const content = {
  actName: fields.requiredText('活动名称', 100),
  startDate: fields.date('开始日期'),
  endDate: fields.date('结束日期'),
  detail: fields.text('活动内容', 10_000),
}

function requireOrder({ startDate, endDate }: { startDate: string; endDate: string }) {
  // Compares the dates as text. Equal dates pass, so an activity may last a single day.
  if (endDate < startDate) refuse('结束日期不能早于开始日期', 'endDate')
}

export const create = command(anyMember, content, async ({ db, member }, activity) => {
  requireOrder(activity)
  const [created] = await db
    .insert(crmMarketAct)
    .values({ ...activity, editorId: member.userId })
    .returning({ actId: crmMarketAct.actId })
  return saved(created!)
})

export const update = overwrite(activityEditor, content, async ({ db }, { actId, ...activity }) => {
  requireOrder(activity)
  await db.update(crmMarketAct).set(activity).where(eq(crmMarketAct.actId, actId))
  return saved()
})

const remove = command(activityEditor, {}, async ({ db }, { actId }) => {
  // What hangs on the activity goes first and the activity itself last, so that no entry is left
  // pointing to a deleted activity.
  await db.delete(crmMarketCus).where(eq(crmMarketCus.actId, actId))
  await removeReactions(db, actId)
  await db.delete(crmMarketAct).where(eq(crmMarketAct.actId, actId))
  return deleted()
})
export { remove as delete }
