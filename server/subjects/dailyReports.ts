import { and, eq, inArray, isNull, lt, or, sql } from 'drizzle-orm'
import { now, today } from '../../rules/dates'
import type { Database } from '../database'
import { noticeTo } from '../outside/notices'
import { productWork } from '../products'
import { team, teamMember } from '../tables/teams'

const reportedProducts = Object.keys(productWork).filter((projectId) => productWork[projectId]!.dailyReport)

/** From this hour on the day's work counts as done. */
const firstHour = '20'

export async function sendDailyReports(db: Database, day = today(), hour = now().slice(11, 13)) {
  if (hour < firstHour) return
  const waiting = and(
    eq(team.ifValue, 'Y'),
    inArray(team.projectId, reportedProducts),
    sql`${team.settings} ->> 'ifEnablePushDailyReport' = 'Y'`,
    or(isNull(team.reportedOn), lt(team.reportedOn, day)),
  )
  for (const { teamId } of await db.select({ teamId: team.teamId }).from(team).where(waiting)) {
    const send = await db.transaction(async (transaction) => {
      const handle = transaction as unknown as Database
      // Taken by whoever marks it first, where several servers share the database.
      const [taken] = await handle
        .update(team)
        .set({ reportedOn: day })
        .where(and(eq(team.teamId, teamId), waiting))
        .returning()
      return taken && prepare(handle, taken, day)
    })
    await send?.()
  }
}

async function prepare(db: Database, { teamId, teamName, projectId }: typeof team.$inferSelect, day: string) {
  const report = await productWork[projectId]!.dailyReport!(db, teamId, day)
  if (!report) return
  const members = await db
    .select({ userId: teamMember.userId })
    .from(teamMember)
    .where(and(eq(teamMember.teamId, teamId), eq(teamMember.ifValue, 'Y')))
  const userIds = members.map(({ userId }) => userId)
  return noticeTo(db, userIds, { text: `${teamName}：${report}`, page: `/${projectId}/home/main?teamId=${teamId}` })
}
