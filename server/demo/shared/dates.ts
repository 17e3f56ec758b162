import dayjs from 'dayjs'
import { asc, eq, sql } from 'drizzle-orm'
import { addDays, today } from '../../../rules/dates'
import type { Database } from '../../database'
import { comment } from '../../tables/comments'
import { flow, flowStep } from '../../tables/flow'

export const dateAgo = (days: number) => addDays(today(), -days)

/**
 * A time in the working hours of a day, such as ("2024-03-07", "17:40"). Times of today are moved closer together, into
 * the hours that have passed: the server may first start in the morning.
 */
export function workingTime(day: string, time: string) {
  const now = dayjs()
  const planned = dayjs(`${day} ${time}`)
  const [opening, closing] = [dayjs(`${day} 06:30`), dayjs(`${day} 19:00`)]
  if (now.isAfter(closing)) return planned.format(timeFormat)
  const start = now.isAfter(opening) ? opening : opening.startOf('day')
  const share = planned.diff(start) / closing.diff(start)
  return start.add(now.diff(start) * share, 'ms').format(timeFormat)
}
const timeFormat = 'YYYY-MM-DD HH:mm:ss'

/** Moves an approval to an earlier day. It starts in the morning, and each step takes an hour and a half. */
export async function backdateApproval(db: Database, docId: string, daysAgo: number) {
  const after = (steps: number) =>
    sql`least(date_trunc('minute', localtimestamp),
      date_trunc('day', localtimestamp) - ${daysAgo} * interval '1 day' + time '09:10' + ${steps} * interval '90 minutes')`
  await db
    .update(flow)
    .set({ appliedAt: after(0) })
    .where(eq(flow.docId, docId))
  await db
    .update(comment)
    .set({ replyDate: after(0) })
    .where(eq(comment.docId, docId))
  const steps = await db.select().from(flowStep).where(eq(flowStep.docId, docId)).orderBy(asc(flowStep.stepId))
  for (const [index, { stepId, openedAt, actedAt }] of steps.entries()) {
    const times = { openedAt: openedAt && after(index), actedAt: actedAt && after(index + 1) }
    await db.update(flowStep).set(times).where(eq(flowStep.stepId, stepId))
  }
}
