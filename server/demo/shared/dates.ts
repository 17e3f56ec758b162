import dayjs from 'dayjs'
import { asc, eq } from 'drizzle-orm'
import { timeOf } from '../../../rules/attend'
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

/** A time between 9:00 and 13:00 that differs from day to day. `minutesLater` is for what follows, such as a comment. */
export const variedTime = (daysAgo: number, minutesLater = 0) =>
  workingTime(dateAgo(daysAgo), timeOf(9 * 60 + ((94 + daysAgo * 89) % 240) + minutesLater))

/** Moves an approval to an earlier day. Each step takes up to an hour and a half. */
export async function backdateApproval(db: Database, docId: string, daysAgo: number) {
  // The id keeps applications of the same day apart.
  const pace = 10 + ((Number(docId) * 7) % 80)
  const after = (steps: number) => variedTime(daysAgo, pace * (steps + 1))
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
