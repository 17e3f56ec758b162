import dayjs from 'dayjs'
import { and, eq, getTableColumns, lt } from 'drizzle-orm'
import { previousDay, formatDate, now } from '../../rules/dates'
import type { Team } from '../calls/guards'
import { runInQueue } from '../calls/queues'
import type { Database } from '../database'
import type { YesNo } from '../database/columns'
import { inTransaction } from '../database/inTransaction'
import { notify } from '../external/notices'
import { productWork } from '../products'
import type { EntryPeriod } from '../products/types'
import { reportReader, team as teams, teamMember } from '../tables/teams'
import { isInTeam } from './members'
import { localTimeOf } from './teamRecord'
import { logFailure } from '../log'

type Reader = typeof reportReader.$inferSelect

/** In place of a member's `userId`, this means that the whole team gets the daily report. */
export const wholeTeamUserId = '0'

/**
 * Switches daily reports on or off. Reports contain only what is entered after they were switched on; switching them on
 * again changes nothing.
 */
export const switchDailyReports = (db: Database, teamId: string, userId: string, ifOn: YesNo) =>
  ifOn === 'Y'
    ? db.insert(reportReader).values({ teamId, userId }).onConflictDoNothing()
    : db.delete(reportReader).where(rowOf({ teamId, userId }))

const rowOf = ({ teamId, userId }: Pick<Reader, 'teamId' | 'userId'>) =>
  and(eq(reportReader.teamId, teamId), eq(reportReader.userId, userId))

/**
 * A record is dated when its transaction begins, but others see it only when the transaction has ended. Daily reports
 * therefore leave out the last few minutes: otherwise, they would miss records that are still being saved.
 */
const minutesToSave = 5

/**
 * Sends each reader one report an evening. It covers everything that was entered since their last report, whatever date
 * it has.
 */
export async function sendDailyReports(db: Database, at = now()) {
  const until = dayjs(at).subtract(minutesToSave, 'minute').format('YYYY-MM-DD HH:mm:ss')
  const readers = await db
    .select({ ...getTableColumns(reportReader), team: teams })
    .from(reportReader)
    .innerJoin(teams, eq(teams.teamId, reportReader.teamId))
    .where(lt(reportReader.reportedUntil, until))
  for (const { team, ...reader } of readers) {
    if (lastEvening(localTimeOf(team, reader.reportedUntil)) === lastEvening(localTimeOf(team, until))) continue
    const sending = runInQueue('scheduled notices', () => sendReport(db, team, reader, until))
    await sending.catch((error) => logFailure('daily report not sent', error))
  }
}

/** Date of the latest evening up to `time`. Evenings begin at 20:00: for "2024-03-07 19:59", it is "2024-03-06". */
const lastEvening = (time: string) => (time.slice(11, 13) < '20' ? previousDay(time) : time.slice(0, 10))

async function sendReport(db: Database, team: Team, reader: Reader, until: string) {
  const since = reader.reportedUntil
  await inTransaction(db, async (open) => {
    const isUnsent = and(rowOf(reader), eq(reportReader.reportedUntil, since))
    const changed = await open.update(reportReader).set({ reportedUntil: until }).where(isUnsent).returning()
    // Another server, sharing the database, may have been faster.
    if (changed.length) await notifyReaders(open, team, reader, { since, until })
  })
}

async function notifyReaders(db: Database, team: Team, { userId }: Reader, entered: EntryPeriod) {
  const { teamId, teamName, projectId } = team
  const { dailyReport, subscribedReport } = productWork[projectId]!
  const isReader = and(isInTeam(teamId), userId === wholeTeamUserId ? undefined : eq(teamMember.userId, userId))
  const members = team.ifValue === 'Y' ? await db.select().from(teamMember).where(isReader) : []
  if (!members.length) return
  const report =
    userId === wholeTeamUserId
      ? await dailyReport?.(db, team, entered)
      : await subscribedReport?.(db, { team, member: members[0]! }, entered)
  if (!report) return
  const begin = formatDate(localTimeOf(team, entered.since), 'M月D日HH:mm')
  await notify(
    db,
    members.map((member) => member.userId),
    { text: `${teamName}：${begin}以来${report}`, page: `/${projectId}/home/main?teamId=${teamId}` },
  )
}
