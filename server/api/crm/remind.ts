/*
 * Lets members set reminders for themselves, on their own or about a customer, lead or
 * opportunity. Two guards divide the rights: whoever may see the owner's work may read a reminder
 * and mark it finished, but only the owner may edit or delete it. Moving, finishing or deleting a
 * reminder also passes it to `withdrawReminders`, after the row has been written.
 */
import { and, eq } from 'drizzle-orm'
import * as v from 'valibot'
import { isDateTime, now } from '../../../rules/dates'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, stricterGuard, recordGuard, type Membership } from '../../calls/guards'
import { refuse, refuseGone, refuseAccess } from '../../calls/refusal'
import type { Database } from '../../database'
import { maySeeOppt } from '../../domain/crm/opportunities'
import { maySeeRecord, maySeeWorkOf } from '../../domain/crm/records'
import {
  countTodaysOpenReminders,
  pageOfReminders,
  selectReminders,
  withdrawReminders,
  type When,
} from '../../domain/crm/reminders'
import { crmRecord } from '../../tables/crm'
import { crmOppt, reminder } from '../../tables/crmDeals'

/** Reminders of the caller or, with `userId`, of a member whose work the caller may see. */
const listOf = (when: When) =>
  query(
    anyMember,
    { userId: fields.optionalId, ...fields.paging },
    async ({ db, ...membership }, { userId = membership.member.userId, page, rows }) => {
      // Without `userId` the list is the caller's own; this check matters when another member is
      // asked for.
      if (!maySeeWorkOf(membership, userId)) refuseAccess()
      return { list: await pageOfReminders(db, membership, when, { userId, page, rows }) }
    },
  )
export const getTodayList = listOf('today')
export const getUnExpiredList = listOf('later')
export const getExpiredList = listOf('past')

export const getTodayQty = query(anyMember, {}, ({ db, ...membership }) => countTodaysOpenReminders(db, membership))

const reader = stricterGuard(
  recordGuard(reminder, 'remindId'),
  'member who sees the reminder',
  ({ record, ...membership }) => maySeeWorkOf(membership, record.userId),
)
const owner = stricterGuard(
  recordGuard(reminder, 'remindId'),
  'owner of the reminder',
  ({ record, member }) => record.userId === member.userId,
)

export const getInfo = query(
  reader,
  {},
  async ({ db, record }) => (await selectReminders(db, eq(reminder.remindId, record.remindId)))[0]!,
)

const content = {
  subject: fields.text('主题'),
  remindDate: v.pipe(v.string('请选择提醒时间'), v.nonEmpty('请选择提醒时间'), v.check(isDateTime, '提醒时间不正确')),
  detail: fields.text('跟进内容', 5000),
}

/** Refuses a time in the past: the reminder would never be sent. */
function refusePast(remindDate: string) {
  // Compares text up to the minute, so the current minute is still accepted: at 09:30:45, a
  // reminder for 09:30 passes and one for 09:29 is refused.
  if (remindDate < now().slice(0, 16)) refuse('提醒时间已经过了，请重新选择', 'remindDate')
}

function refuseEmpty(subject: string, detail: string) {
  if (!subject && !detail) refuse('请填写主题或跟进内容', 'detail')
}

/** Refuses a reminder about a customer, lead or opportunity that is gone, or that the member may not see. */
async function requireDocument(db: Database, membership: Membership, docType: string, docId: string) {
  const { teamId } = membership.team
  // Customers and leads share one table, so any type but `oppt` is looked up there. The count also
  // ties the document to this team.
  const [isThere, isSeen] =
    docType === 'oppt'
      ? [
          await db.$count(crmOppt, and(eq(crmOppt.opptId, docId), eq(crmOppt.teamId, teamId))),
          await maySeeOppt(db, membership, { opptId: docId }),
        ]
      : [
          await db.$count(crmRecord, and(eq(crmRecord.cusId, docId), eq(crmRecord.teamId, teamId))),
          await maySeeRecord(db, membership, { cusId: docId }),
        ]
  // Existence comes first, so that a deleted document is reported as gone and not as forbidden.
  if (!isThere) refuseGone()
  if (!isSeen) refuseAccess()
}

export const create = command(
  anyMember,
  {
    ...content,
    docType: v.optional(v.picklist(['', 'cus', 'lead', 'oppt'], '单据类型不正确'), ''),
    docId: fields.optionalId,
  },
  async ({ db, ...membership }, { docType, docId, subject, remindDate, detail }) => {
    refuseEmpty(subject, detail)
    refusePast(remindDate)
    if (docId) await requireDocument(db, membership, docType, docId)
    // A lead is stored as `cus`, like a customer, and so is a document sent without a type.
    // Without an ID the type is dropped, as it would refer to nothing.
    const about = docId ? { docId, docType: docType === 'oppt' ? docType : ('cus' as const) } : {}
    const { team, member } = membership
    const [created] = await db
      .insert(reminder)
      .values({ ...about, teamId: team.teamId, userId: member.userId, subject, remindDate, detail })
      .returning({ remindId: reminder.remindId })
    return saved(created!, '添加成功')
  },
)

export const update = overwrite(owner, content, async ({ db, record }, { subject, remindDate, detail }) => {
  refuseEmpty(subject, detail)
  // Ignores seconds, so 09:30 from the form equals a stored 09:30:00. An unmoved reminder skips
  // the check for past times, which lets its text be corrected after it was due.
  const isMoved = remindDate.slice(0, 16) !== record.remindDate.slice(0, 16)
  if (isMoved) refusePast(remindDate)
  // A new time sets `ifNoticed` back to `N`, as the earlier notice was for the old time. If the
  // time is unchanged, the spread of `false` leaves both columns alone.
  await db
    .update(reminder)
    .set({ subject, detail, ...(isMoved && { remindDate, ifNoticed: 'N' }) })
    .where(eq(reminder.remindId, record.remindId))
  if (isMoved) await withdrawReminders(db, [record])
  return saved()
})

const remove = command(owner, {}, async ({ db, record }) => {
  await db.delete(reminder).where(eq(reminder.remindId, record.remindId))
  await withdrawReminders(db, [record])
  return deleted()
})
export { remove as delete }

/**
 * Uses `reader`, not `owner`, so a supervisor of the work can tick it off too. Marking it
 * unfinished changes only `ifFinish`.
 */
const finishing = (ifFinish: 'Y' | 'N') =>
  command(reader, {}, async ({ db, record }) => {
    await db.update(reminder).set({ ifFinish }).where(eq(reminder.remindId, record.remindId))
    if (ifFinish === 'Y') await withdrawReminders(db, [record])
    return saved(null, '设置成功')
  })
export const setFinish = finishing('Y')
export const setUnFinish = finishing('N')
