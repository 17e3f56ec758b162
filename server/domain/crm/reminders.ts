import { and, asc, desc, eq, exists, inArray, isNotNull, ne, not, notInArray, or, sql, type SQL } from 'drizzle-orm'
import { formatDate, dateWithWeekday } from '../../../rules/dates'
import type { Membership, Team } from '../../calls/guards'
import { runInQueue } from '../../calls/queues'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { inTransaction } from '../../database/inTransaction'
import { notify } from '../../external/notices'
import { orEmpty } from '../../database/sqlText'
import { crmRecord } from '../../tables/crm'
import { crmOppt, reminder } from '../../tables/crmDeals'
import { team as teams, teamMember } from '../../tables/teams'
import { unsentNotice } from '../../tables/unsentNotices'
import { logFailure } from '../../log'
import { isInTeam, isSupervisorIn } from '../members'
import { excerpt } from '../noticeTexts'

/** Groups reminders by the day on which they are due, each group with its own order. */
const whens = {
  today: {
    matches: sql`${reminder.remindDate} >= current_date and ${reminder.remindDate} < current_date + 1`,
    order: asc(reminder.remindDate),
  },
  later: { matches: sql`${reminder.remindDate} >= current_date + 1`, order: asc(reminder.remindDate) },
  past: { matches: sql`${reminder.remindDate} < current_date`, order: desc(reminder.remindDate) },
}
export type When = keyof typeof whens

/**
 * `docType` is computed from the record's present state: a lead may have become a customer since the reminder was
 * written.
 */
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

type Asked = Paging & { userId: string }

const ofPerson = ({ team }: Membership, userId: string, when: When) =>
  and(eq(reminder.teamId, team.teamId), eq(reminder.userId, userId), whens[when].matches)

/**
 * Returns a page of the reminders of the member `userId`. Callers must check whether the caller may see them
 * (`maySeeWorkOf`).
 */
export const pageOfReminders = (db: Database, membership: Membership, when: When, { userId, page, rows }: Asked) =>
  selectReminders(db, ofPerson(membership, userId, when))
    .orderBy(whens[when].order, asc(reminder.remindId))
    .limit(rows)
    .offset((page - 1) * rows)

/** Number of the member's unfinished reminders for today. */
export const countTodaysOpenReminders = (db: Database, membership: Membership) =>
  db.$count(reminder, and(ofPerson(membership, membership.member.userId, 'today'), eq(reminder.ifFinish, 'N')))

const isDue = and(eq(reminder.ifNoticed, 'N'), sql`${reminder.remindDate} <= localtimestamp`)
const isMissed = sql`${reminder.remindDate} < current_date`

/**
 * Sends all reminders that are due. If reminders of earlier days are still unsent, because the server was off, each
 * person gets them as one notice.
 */
export async function sendReminders(db: Database) {
  await passOnReminders(db)
  // Reminders that were ticked off in time are no longer sent, even if somebody unticks them later.
  await db
    .update(reminder)
    .set({ ifNoticed: 'Y' })
    .where(and(isDue, eq(reminder.ifFinish, 'Y')))
  const membership = db
    .select({ userId: teamMember.userId })
    .from(teamMember)
    .innerJoin(teams, eq(teams.teamId, teamMember.teamId))
    .where(and(isInTeam(reminder.teamId), eq(teamMember.userId, reminder.userId), eq(teams.ifValue, 'Y')))
  const notices = await db
    .select({ teamId: reminder.teamId, userId: reminder.userId, remindId: ofToday })
    .from(reminder)
    .where(and(isDue, exists(membership)))
    .groupBy(reminder.teamId, reminder.userId, ofToday)
    .orderBy(sql`min(${reminder.remindDate})`)
  for (const notice of notices) {
    const sending = runInQueue('scheduled notices', () => sendNotice(db, notice))
    await sending.catch((error) => logFailure('reminder not sent', error))
  }
}

/**
 * Column by which reminders are grouped into notices: each of today's has a notice of its own, those of earlier days
 * share one (null).
 */
const ofToday = sql<string | null>`case when ${isMissed} then null else ${reminder.remindId}::text end`

/**
 * Gives former members' open reminders to the current salesperson of the customer or lead. Until a current member is
 * its salesperson, the reminders stay where they are. So do those that were due more than a week ago and have been
 * sent: nobody needs a hundred old ones at once.
 */
async function passOnReminders(db: Database) {
  const customerOfOpportunity = db
    .select({ cusId: crmOppt.cusId })
    .from(crmOppt)
    .where(eq(crmOppt.opptId, reminder.docId))
  const cusId = sql`case ${reminder.docType} when 'oppt' then ${customerOfOpportunity} else ${reminder.docId} end`
  const salesperson = db
    .select({ salesId: crmRecord.salesId })
    .from(crmRecord)
    .innerJoin(teamMember, and(isInTeam(crmRecord.teamId), eq(teamMember.userId, crmRecord.salesId)))
    .where(and(eq(crmRecord.cusId, cusId), eq(crmRecord.teamId, reminder.teamId)))
  const wasSentLongAgo = and(
    eq(reminder.ifNoticed, 'Y'),
    sql`${reminder.remindDate} < localtimestamp - interval '7 days'`,
  )!
  // A join with all customers and leads would take seconds in a new database, which has no statistics yet.
  const left = db
    .select({ remindId: reminder.remindId, salesId: sql`(${salesperson})`.as('sales_id') })
    .from(reminder)
    .innerJoin(teamMember, and(eq(teamMember.teamId, reminder.teamId), eq(teamMember.userId, reminder.userId)))
    .where(and(eq(teamMember.ifValue, 'N'), eq(reminder.ifFinish, 'N'), not(wasSentLongAgo)))
    .as('left')
  await db
    .update(reminder)
    .set({ userId: sql`${left.salesId}` })
    .from(left)
    .where(and(eq(reminder.remindId, left.remindId), isNotNull(left.salesId)))
}

/**
 * Gives coming reminders about these customers and leads to their new salesperson. People who can still open what the
 * reminder is about keep theirs: supervisors, colleagues with access to the records of the salesperson or of the
 * opportunity's owner, and participants of the opportunity.
 */
export async function handOverReminders(db: Database, team: Team, cusIds: string[], salesId: string) {
  const hasAccess = sql`${teamMember.permitUserIds} @> ${JSON.stringify([salesId])}::jsonb`
  const peopleWithAccess = db
    .select({ userId: teamMember.userId })
    .from(teamMember)
    .where(and(isInTeam(team.teamId), or(isSupervisorIn(team), hasAccess)))
  const opportunities = db
    .select({ opptId: crmOppt.opptId })
    .from(crmOppt)
    .innerJoin(teamMember, and(eq(teamMember.teamId, crmOppt.teamId), eq(teamMember.userId, reminder.userId)))
    .where(
      and(
        eq(crmOppt.opptId, reminder.docId),
        inArray(crmOppt.cusId, cusIds),
        ne(crmOppt.ownerId, reminder.userId),
        sql`not ${teamMember.permitUserIds} @> to_jsonb(${crmOppt.ownerId}::text)`,
        sql`not ${crmOppt.joinerIds} @> to_jsonb(${reminder.userId}::text)`,
      ),
    )
  await db
    .update(reminder)
    .set({ userId: salesId })
    .where(
      and(
        eq(reminder.teamId, team.teamId),
        or(inArray(reminder.docId, cusIds), exists(opportunities)),
        eq(reminder.ifNoticed, 'N'),
        eq(reminder.ifFinish, 'N'),
        notInArray(reminder.userId, peopleWithAccess),
      ),
    )
}

interface ReminderNotice {
  teamId: string
  userId: string
  remindId: string | null
}

async function sendNotice(db: Database, { teamId, userId, remindId }: ReminderNotice) {
  const isToTell = remindId
    ? eq(reminder.remindId, remindId)
    : and(eq(reminder.teamId, teamId), eq(reminder.userId, userId), isMissed)
  await inTransaction(db, async (open) => {
    // If several servers share the database, only one of them finds the reminders unsent.
    const told = await open
      .update(reminder)
      .set({ ifNoticed: 'Y' })
      .where(and(isDue, eq(reminder.ifFinish, 'N'), isToTell))
      .returning()
    if (!told.length) return
    const notice = remindId
      ? { text: textOf(told[0]!), page: pageOf(told[0]!) }
      : { text: textOfMissed(told), page: `/crm/remind/main?teamId=${teamId}&ifPast=Y` }
    await notify(open, [userId], notice)
  })
}

type Reminder = typeof reminder.$inferSelect

const pageOf = ({ remindId, teamId }: Reminder) => `/crm/remind/info?remindId=${remindId}&teamId=${teamId}`

const contentOf = ({ subject, detail }: Reminder) => [subject, detail].filter(Boolean).join('，')

const textOf = (told: Reminder) => `${formatDate(told.remindDate, 'HH:mm')}提醒：${contentOf(told)}`

/** Names only the latest missed reminders, each in a few words: the page behind the notice lists all. */
function textOfMissed(missed: Reminder[]) {
  const latest = missed.sort((one, other) => (one.remindDate < other.remindDate ? 1 : -1)).slice(0, 5)
  const lines = latest.map(
    (each) =>
      `${dateWithWeekday(each.remindDate)} ${formatDate(each.remindDate, 'HH:mm')} ${excerpt(contentOf(each), 20)}`,
  )
  return `您错过了${missed.length}条提醒：${lines.join('；')}${missed.length > latest.length ? '；…' : ''}`
}

/** Keeps reminders that were finished, moved or deleted from being sent late, after a failure of the gateway. */
export const withdrawReminders = (db: Database, reminders: Reminder[]) =>
  db.delete(unsentNotice).where(inArray(unsentNotice.page, reminders.map(pageOf)))

/** Deletes all reminders about a lead, customer or opportunity. */
export const removeRemindersOf = async (db: Database, docId: string) =>
  withdrawReminders(db, await db.delete(reminder).where(eq(reminder.docId, docId)).returning())
