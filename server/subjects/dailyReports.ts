/*
 * Sends teams their daily reports in the evening, at most once per team and day. The date stored
 * on the team row is what keeps this rule: a team is marked and its notices are prepared in one
 * transaction, and they are sent after that. A report may go to all members, or be made separately
 * for each subscriber.
 */
import { and, eq, exists, inArray, isNull, lt, or, sql } from 'drizzle-orm'
import { now, today } from '../../rules/dates'
import type { Database } from '../database'
import { noticeTo } from '../outside/notices'
import { productWork } from '../products'
import type { ProductWork } from '../products/types'
import { team, teamMember } from '../tables/teams'
import { inTransaction } from '../database/inTransaction'

const productsWith = (report: keyof ProductWork) =>
  Object.keys(productWork).filter((projectId) => productWork[projectId]![report])

/** From this hour on the day's work counts as done. */
const firstHour = '20'

/**
 * Hours are compared as text, which works because both have two digits: '09' and '19' stop here,
 * '20' goes on.
 */
export async function sendDailyReports(db: Database, day = today(), hour = now().slice(11, 13)) {
  if (hour < firstHour) return
  const isSubscribed = and(eq(teamMember.ifSubscribeReport, 'Y'), eq(teamMember.ifValue, 'Y'))
  // Not run by itself: it refers to the team row of the query around it and serves as the `exists`
  // condition below.
  const subscribers = db
    .select({ userId: teamMember.userId })
    .from(teamMember)
    .where(and(eq(teamMember.teamId, team.teamId), isSubscribed))
  const waiting = and(
    eq(team.ifValue, 'Y'),
    or(isNull(team.reportedOn), lt(team.reportedOn, day)),
    or(
      and(
        inArray(team.projectId, productsWith('dailyReport')),
        sql`${team.settings} ->> 'ifEnablePushDailyReport' = 'Y'`,
      ),
      and(inArray(team.projectId, productsWith('subscribedReport')), exists(subscribers)),
    ),
  )
  for (const { teamId } of await db.select({ teamId: team.teamId }).from(team).where(waiting)) {
    // The update repeats the whole condition, so a team that another server has marked since the
    // list was read returns no row and prepares nothing.
    const sending = await inTransaction(db, async (handle) => {
      // Taken by whoever marks it first, where several servers share the database.
      const [taken] = await handle
        .update(team)
        .set({ reportedOn: day })
        .where(and(eq(team.teamId, teamId), waiting))
        .returning()
      return taken ? prepare(handle, taken, day) : []
    })
    // The day is already marked, so a notice that fails here is logged and not sent again that
    // day.
    for (const send of sending) await send().catch((error) => console.error('daily report not sent:', error))
  }
}

async function prepare(db: Database, found: typeof team.$inferSelect, day: string) {
  const { teamId, teamName, projectId } = found
  // The lookup can't miss, as `waiting` admits only teams whose project is a key of `productWork`.
  const { dailyReport, subscribedReport } = productWork[projectId]!
  const members = await db
    .select()
    .from(teamMember)
    .where(and(eq(teamMember.teamId, teamId), eq(teamMember.ifValue, 'Y')))
  const tell = (report: string, told: typeof members) =>
    noticeTo(
      db,
      told.map(({ userId }) => userId),
      { text: `${teamName}：${report}`, page: `/${projectId}/home/main?teamId=${teamId}` },
    )

  const sending = []
  const forAll = await dailyReport?.(db, teamId, day)
  // An empty report sends nothing, yet the team stays marked for the day.
  if (forAll) sending.push(await tell(forAll, members))
  for (const member of subscribedReport ? members.filter(({ ifSubscribeReport }) => ifSubscribeReport === 'Y') : []) {
    // Made anew for each subscriber, since it gets the member as well as the team.
    const own = await subscribedReport!(db, { team: found, member }, day)
    if (own) sending.push(await tell(own, [member]))
  }
  return sending
}
