/*
 * Lists a person's reminders by time window, counts today's open ones, and pushes notices for
 * those that have come due. Lists and count share one filter over team, person and window, while
 * sending goes through the due reminders of all teams at once. Sending has two stages: a
 * transaction marks the due rows and prepares their notices, and the prepared sends run only after
 * it has ended.
 */
import { and, asc, desc, eq, sql, type SQL } from 'drizzle-orm'
import { formatDate } from '../../../rules/dates'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { noticeTo } from '../../outside/notices'
import { orEmpty } from '../../database/sqlText'
import { crmRecord } from '../../tables/crm'
import { reminder } from '../../tables/crmDeals'
import { team as teams, teamMember } from '../../tables/teams'
import { inTransaction } from '../../database/inTransaction'
import { logFailure } from '../../log'

/** When reminders are due, with the order in which people look at them. */
const whens = {
  today: {
    matches: sql`${reminder.remindDate} >= current_date and ${reminder.remindDate} < current_date + 1`,
    order: asc(reminder.remindDate),
  },
  later: { matches: sql`${reminder.remindDate} >= current_date + 1`, order: asc(reminder.remindDate) },
  past: { matches: sql`${reminder.remindDate} < current_date`, order: desc(reminder.remindDate) },
}
export type When = keyof typeof whens

/** The document's page depends on what it is now: leads become customers. */
export const selectReminders = (db: Database, matches: SQL | undefined) =>
  db
    .select({
      remindId: reminder.remindId,
      teamId: reminder.teamId,
      userId: reminder.userId,
      docType: sql<
        '' | 'cus' | 'lead' | 'oppt'
      >`case when ${crmRecord.ifCus} = 'N' then 'lead' else ${reminder.docType} end`,
      docId: orEmpty(reminder.docId),
      subject: reminder.subject,
      remindDate: reminder.remindDate,
      detail: reminder.detail,
      ifFinish: reminder.ifFinish,
    })
    .from(reminder)
    .leftJoin(crmRecord, and(eq(reminder.docType, 'cus'), eq(crmRecord.cusId, reminder.docId)))
    .where(matches)
    .$dynamic()

interface Asked {
  userId: string
  /**
   * Counts from 1: page 3 with 20 rows skips 40. Page 0 would make the offset negative, which the
   * database rejects.
   */
  page: number
  rows: number
}

/**
 * The windows split at the database's midnight, not at the current time, so a reminder for 09:00
 * still belongs to today at 17:00 and becomes past only the next day.
 */
const ofPerson = ({ team }: Membership, userId: string, when: When) =>
  and(eq(reminder.teamId, team.teamId), eq(reminder.userId, userId), whens[when].matches)

/**
 * The id breaks ties between equal times; without it such rows could repeat or go missing from one
 * page to the next.
 */
export const pageOfReminders = (db: Database, membership: Membership, when: When, { userId, page, rows }: Asked) =>
  selectReminders(db, ofPerson(membership, userId, when))
    .orderBy(whens[when].order, asc(reminder.remindId))
    .limit(rows)
    .offset((page - 1) * rows)

/** What is left of today's. */
export const countTodays = (db: Database, membership: Membership) =>
  db.$count(reminder, and(ofPerson(membership, membership.member.userId, 'today'), eq(reminder.ifFinish, 'N')))

/** Tells people what they wanted to be told by now. */
export async function sendReminders(db: Database) {
  // Marks and prepared notices stand or fall together: if preparing throws, the rollback leaves
  // the reminders due for the next call.
  const sending = await inTransaction(db, async (open) => {
    // Taken by whoever marks them first, where several servers share the database.
    const due = await open
      .update(reminder)
      .set({ ifNoticed: 'Y' })
      .where(and(eq(reminder.ifNoticed, 'N'), sql`${reminder.remindDate} <= localtimestamp`))
      .returning()
    const steps = []
    for (const { remindId, teamId, userId, subject, detail, remindDate, ifFinish } of due) {
      // The row is already marked by now, so a reminder skipped here isn't picked up again later.
      if (ifFinish === 'Y' || !(await isStillMember(open, teamId, userId))) continue
      // An empty detail leaves no trailing comma: 09:30 with only the subject 回访 gives
      // "09:30提醒：回访".
      const text = `${formatDate(remindDate, 'HH:mm')}提醒：${[subject, detail].filter(Boolean).join('，')}`
      const page = `/crm/remind/info?remindId=${remindId}&teamId=${teamId}`
      steps.push(await noticeTo(open, [userId], { text, page }))
    }
    return steps
  })
  // One failed send is logged and the rest still go out. Its mark stays, so it isn't tried again.
  for (const send of sending) await send().catch((error) => logFailure('reminder not sent', error))
}

const isStillMember = (db: Database, teamId: string, userId: string) =>
  db
    .select({ userId: teamMember.userId })
    .from(teamMember)
    .innerJoin(teams, eq(teams.teamId, teamMember.teamId))
    .where(
      and(
        eq(teamMember.teamId, teamId),
        eq(teamMember.userId, userId),
        eq(teamMember.ifValue, 'Y'),
        eq(teams.ifValue, 'Y'),
      ),
    )
    .then((found) => found.length > 0)

/**
 * Goes by the document alone, so reminders of every person go, finished or not. The query runs
 * once the caller awaits it.
 */
export const removeRemindersOf = (db: Database, docId: string) => db.delete(reminder).where(eq(reminder.docId, docId))
