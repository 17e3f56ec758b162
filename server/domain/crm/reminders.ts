import { and, asc, desc, eq, exists, inArray, isNotNull, not, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { formatDate, dateWithWeekday } from '../../../rules/dates'
import type { Membership } from '../../calls/guards'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { noticeTo } from '../../external/notices'
import { orEmpty } from '../../database/sqlText'
import { crmRecord } from '../../tables/crm'
import { crmOppt, reminder } from '../../tables/crmDeals'
import { team as teams, teamMember } from '../../tables/teams'
import { logFailure } from '../../log'
import { isInTeam } from '../members'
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

/** Column values for a reminder whose time was changed: it is sent again, even if it was sent or tried before. */
export const unsentState = { ifNoticed: 'N', firstTriedAt: null, lastTriedAt: null } as const

const isDue = and(eq(reminder.ifNoticed, 'N'), sql`${reminder.remindDate} <= localtimestamp`)
const isMissed = sql`${reminder.remindDate} < current_date`

/**
 * Sends all reminders that are due. If one fails, later runs try again for a day. If reminders of earlier days are
 * still unsent, for example because the server was off, each person gets them as one notice.
 */
export async function sendReminders(db: Database) {
  await passOnReminders(db)
  await dropReminders(db)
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
    .having(mayRetry(sql`max(${reminder.lastTriedAt})`))
    .orderBy(sql`min(${reminder.remindDate})`)
  for (const notice of notices) await sendNotice(db, notice).catch((error) => logFailure('reminder not sent', error))
}

/**
 * Column by which reminders are grouped into notices: each of today's has a notice of its own, those of earlier days
 * share one (null).
 */
const ofToday = sql<string | null>`case when ${isMissed} then null else ${reminder.remindId}::text end`

/** Whether the last attempt to send a notice was over five minutes ago: no server can still be busy with it. */
const mayRetry = (lastTriedAt: SQLWrapper) =>
  sql`coalesce(${lastTriedAt} < localtimestamp - interval '5 minutes', true)`

/**
 * Gives former members' open reminders to the current salesperson of the customer or lead. Until a current member is
 * its salesperson, the reminders stay where they are. So do those that were sent more than a week ago: nobody needs a
 * hundred old ones at once.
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
  const sentAt = sql`coalesce(${reminder.lastTriedAt}, ${reminder.remindDate})`
  const wasSentLongAgo = and(eq(reminder.ifNoticed, 'Y'), sql`${sentAt} < localtimestamp - interval '7 days'`)!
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

/** Makes sure that a due reminder is no longer sent if it was ticked off, or if sending it has failed for a whole day. */
async function dropReminders(db: Database) {
  const wasTriedEnough = sql`${reminder.lastTriedAt} >= ${reminder.firstTriedAt} + interval '1 day'`
  await db
    .update(reminder)
    .set({ ifNoticed: 'Y' })
    .where(and(isDue, or(eq(reminder.ifFinish, 'Y'), wasTriedEnough)))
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
  // If several servers share the database, the first one to record its try sends the notice.
  const taken = await db
    .update(reminder)
    .set({
      firstTriedAt: sql`coalesce(${reminder.firstTriedAt}, localtimestamp)`,
      lastTriedAt: sql`localtimestamp`,
    })
    .where(and(isDue, eq(reminder.ifFinish, 'N'), isToTell, mayRetry(reminder.lastTriedAt)))
    .returning()
  if (!taken.length) return
  const notice = remindId
    ? { text: textOf(taken[0]!), page: `/crm/remind/info?remindId=${remindId}&teamId=${teamId}` }
    : { text: textOfMissed(taken), page: `/crm/remind/main?teamId=${teamId}&ifPast=Y` }
  const send = await noticeTo(db, [userId], notice)
  await send()
  const remindIds = taken.map((told) => told.remindId)
  await db
    .update(reminder)
    .set({ ifNoticed: 'Y' })
    // If a reminder's time was changed while it was being sent, `lastTriedAt` is null again: it is sent anew at that
    // time.
    .where(and(inArray(reminder.remindId, remindIds), isNotNull(reminder.lastTriedAt)))
}

type Reminder = typeof reminder.$inferSelect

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

/** Deletes all reminders about a lead, customer or opportunity. */
export const removeRemindersOf = (db: Database, docId: string) => db.delete(reminder).where(eq(reminder.docId, docId))
