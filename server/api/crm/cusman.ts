/*
 * Lists, shows, creates, changes and deletes the contact persons of customers and leads. Calls
 * that name a contact pass through a chain of guards: `reader` checks that its record is visible,
 * and `editor` adds `mayChange`. `getInfo` asks `mayChange` too, so its `ifEdit` follows the same
 * rule as the guard of `update` and `delete`. Creation has no contact to check yet, so
 * `requireKnown` tests the chosen customer or lead instead.
 */
import { and, count, desc, eq, isNull, or } from 'drizzle-orm'
import * as v from 'valibot'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, isSupervisor, recordGuard, stricterGuard, type Membership } from '../../calls/guards'
import { refuseGone } from '../../calls/refusal'
import type { Database } from '../../database'
import { orEmpty } from '../../database/sqlText'
import { visibleTo, maySeeRecord } from '../../domain/crm/records'
import { crmContact, crmRecord } from '../../tables/crm'

type Contact = typeof crmContact.$inferSelect

/** Members see the contacts of customers and leads that they may see, and contacts that belong to none. */
const reader = stricterGuard(
  recordGuard(crmContact, 'manId'),
  'member who sees the record',
  ({ record: { cusId }, ...membership }, db) => !cusId || maySeeRecord(db, membership, { cusId }),
)

/** Admits supervisors, the contact's writer, and the salesperson of its customer or lead. */
async function mayChange(db: Database, membership: Membership, { editorId, cusId }: Contact) {
  // The database is asked only if the caller is neither supervisor nor writer. A contact without a
  // record ends in false here, because no salesperson can vouch for it.
  const { userId } = membership.member
  if (isSupervisor(membership) || editorId === userId) return true
  return !!cusId && (await db.$count(crmRecord, and(eq(crmRecord.cusId, cusId), eq(crmRecord.salesId, userId)))) > 0
}

/**
 * Builds on `reader`, so writers who no longer see the record can't change their contact, although
 * `mayChange` alone would admit them.
 */
const editor = stricterGuard(
  reader,
  'writer of the contact, or salesperson of its record',
  ({ record, ...membership }, db) => mayChange(db, membership, record),
)

/** Contacts visible to the caller, newest first: all, or those of one customer or lead. */
export const getList = query(
  anyMember,
  { cusId: fields.optionalId, ...fields.paging },
  async ({ db, ...membership }, { cusId, page, rows }) => {
    // `and` skips undefined conditions, so without `cusId` the list spans the team. Contacts
    // without a record need the `isNull` branch, as they have no owner to compare.
    const matches = and(
      eq(crmContact.teamId, membership.team.teamId),
      cusId ? eq(crmContact.cusId, cusId) : undefined,
      or(isNull(crmContact.cusId), visibleTo(membership)),
    )
    // Must be a left join: an inner join would drop contacts that belong to no record.
    const ofRecord = eq(crmRecord.cusId, crmContact.cusId)
    const list = await db
      .select({
        manId: crmContact.manId,
        cusId: orEmpty(crmContact.cusId),
        manName: crmContact.manName,
        mobile: crmContact.mobile,
        tel: crmContact.tel,
        remark: crmContact.remark,
        cusNo: orEmpty(crmRecord.cusNo),
        cusName: orEmpty(crmRecord.cusName),
      })
      .from(crmContact)
      .leftJoin(crmRecord, ofRecord)
      .where(matches)
      .orderBy(desc(crmContact.manId))
      .limit(rows)
      .offset((page - 1) * rows)
    // Uses the same join and conditions but no limit, so the total covers all pages.
    const [counted] = await db.select({ total: count() }).from(crmContact).leftJoin(crmRecord, ofRecord).where(matches)
    // A count without grouping returns exactly one row, even when nothing matches.
    return { list, ...counted! }
  },
)

/**
 * `cusId` has to follow the spread to replace null with an empty string.
 */
export const getInfo = query(reader, {}, async ({ db, record, ...membership }) => ({
  ...record,
  cusId: record.cusId ?? '',
  ifEdit: (await mayChange(db, membership, record)) ? ('Y' as const) : ('N' as const),
}))

/**
 * Leaves out `cusId`, which only `create` adds. A missing `sex` becomes '男'.
 */
const content = {
  manName: fields.requiredText('名称', 50),
  sex: v.optional(v.picklist(['男', '女'], '请选择性别'), '男'),
  department: fields.text('部门', 50),
  post: fields.text('职位', 50),
  mobile: fields.phone('手机'),
  tel: fields.phone('座机'),
  fax: fields.phone('传真'),
  email: fields.text('邮箱', 100),
  remark: fields.text('备注', 5000),
}

/**
 * Refuses customers and leads that the member doesn't see, unless the member entered them: whoever enters a customer
 * for a colleague also adds its first contact.
 */
async function requireKnown(db: Database, membership: Membership, cusId: string) {
  // The team condition keeps out records of other teams. Unknown and hidden ids get the same
  // message.
  const { team, member } = membership
  const isOwnEntry = and(
    eq(crmRecord.cusId, cusId),
    eq(crmRecord.teamId, team.teamId),
    eq(crmRecord.creatorId, member.userId),
  )
  if (!(await maySeeRecord(db, membership, { cusId })) && !(await db.$count(crmRecord, isOwnEntry)))
    refuseGone('客户或线索不存在，或已转给他人')
}

export const create = command(
  anyMember,
  { ...content, cusId: fields.optionalId },
  async ({ db, team, member }, { cusId, ...contact }) => {
    if (cusId) await requireKnown(db, { team, member }, cusId)
    // Storing the caller as `editorId` is what lets `mayChange` recognise the writer later.
    const [created] = await db
      .insert(crmContact)
      .values({ ...contact, cusId, teamId: team.teamId, editorId: member.userId })
      .returning({ manId: crmContact.manId })
    return saved(created!)
  },
)

/**
 * `content` has no `editorId`, so the first writer keeps their rights after a supervisor's edit.
 */
export const update = overwrite(editor, content, async ({ db, record }, contact) => {
  await db.update(crmContact).set(contact).where(eq(crmContact.manId, record.manId))
  return saved()
})

const remove = command(editor, {}, async ({ db, record }) => {
  await db.delete(crmContact).where(eq(crmContact.manId, record.manId))
  return deleted()
})
export { remove as delete }
