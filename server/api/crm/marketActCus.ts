/*
 * Links customers to marketing activities, one entry per pair of activity and customer, with a
 * remark and the member who added it. Reading needs only membership, while adding a customer needs
 * the right to change the activity. Changing or removing an entry is also open to the member who
 * added it, which `requireEntry` decides after the guard has loaded the activity. A separate list
 * offers customers to choose from and marks those already taking part.
 */
import { and, asc, eq } from 'drizzle-orm'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, recordGuard, type Membership } from '../../calls/guards'
import { refuse, refuseGone, refuseAccess } from '../../calls/refusal'
import type { Database } from '../../database'
import { activityEditor, isWriterOrSupervisor } from '../../domain/crm/marketing'
import { pageOfRecords, recordFilters, maySeeRecord } from '../../domain/crm/records'
import { crmRecord } from '../../tables/crm'
import { crmMarketAct, crmMarketCus } from '../../tables/crmDeals'

/** Every member may see who takes part in an activity. */
const anyActivity = recordGuard(crmMarketAct, 'actId')
type Activity = typeof crmMarketAct.$inferSelect

/**
 * The pair identifies an entry; with only one half of it, an update or delete would hit the
 * entries of other customers or activities.
 */
const entryOf = (actId: string, cusId: string) => and(eq(crmMarketCus.actId, actId), eq(crmMarketCus.cusId, cusId))

/**
 * The customer's name is read from the customer's record, so a renamed customer appears under the
 * new name. The inner join leaves out entries whose customer no longer exists.
 */
const selectEntries = (db: Database) =>
  db
    .select({
      actId: crmMarketCus.actId,
      cusId: crmMarketCus.cusId,
      cusName: crmRecord.cusName,
      remark: crmMarketCus.remark,
      editorId: crmMarketCus.editorId,
    })
    .from(crmMarketCus)
    .innerJoin(crmRecord, eq(crmRecord.cusId, crmMarketCus.cusId))

/** Customers who take part in an activity, in the order in which they were added. */
export const getList = query(anyActivity, fields.paging, async ({ db }, { actId, page, rows }) => ({
  list: await selectEntries(db)
    .where(eq(crmMarketCus.actId, actId))
    .orderBy(asc(crmMarketCus.createDate), asc(crmMarketCus.cusId))
    .limit(rows)
    .offset((page - 1) * rows),
}))

export const getInfo = query(anyActivity, { cusId: fields.id }, async ({ db }, { actId, cusId }) => {
  const [found] = await selectEntries(db).where(entryOf(actId, cusId))
  return found ?? refuseGone()
})

/** Customers that the caller may see. `ifActCus` tells whether they take part in the activity already. */
export const getCusList = query(
  anyMember,
  { actId: fields.id, keyword: recordFilters.keyword, ...fields.paging },
  async ({ db, ...membership }, { actId, ...asked }) => {
    const { list, total } = await pageOfRecords(db, membership, 'Y', asked)
    // `anyMember` checks the team but not the activity, so the team condition makes the ID of
    // another team's activity match nothing.
    const joined = await db
      .select({ cusId: crmMarketCus.cusId })
      .from(crmMarketCus)
      .where(and(eq(crmMarketCus.actId, actId), eq(crmMarketCus.teamId, membership.team.teamId)))
    const joinedIds = new Set(joined.map(({ cusId }) => cusId))
    return {
      list: list.map((customer) => ({
        ...customer,
        ifActCus: joinedIds.has(customer.cusId) ? ('Y' as const) : ('N' as const),
      })),
      total,
    }
  },
)

const remark = fields.text('备注', 5000)

export const create = command(
  activityEditor,
  { cusId: fields.chosenId('请选择客户'), remark },
  async ({ db, record: _, ...membership }, { actId, cusId, remark }) => {
    // The guard covers only the activity. Whether the caller may see the chosen customer has to be
    // checked here.
    if (!(await maySeeRecord(db, membership, { cusId }))) refuseAccess()
    const { team, member } = membership
    // A customer who already takes part causes a conflict, which inserts nothing and returns no
    // row. The empty result then leads to the refusal below, so there is no need to look for the
    // entry beforehand.
    const added = await db
      .insert(crmMarketCus)
      .values({ actId, cusId, remark, teamId: team.teamId, editorId: member.userId })
      .onConflictDoNothing()
      .returning({ cusId: crmMarketCus.cusId })
    if (!added.length) refuse('该客户已加入活动')
    return saved({ cusId }, '加入成功')
  },
)

/** Refuses callers who neither added this customer to the activity nor may change the activity itself. */
async function requireEntry(db: Database, record: Activity, membership: Membership, cusId: string) {
  // Locks the entry, so that within a transaction it can't change between this check and the write
  // that follows in `update` or `remove`.
  const [entry] = await db.select().from(crmMarketCus).where(entryOf(record.actId, cusId)).for('update')
  if (!entry) refuseGone()
  if (!isWriterOrSupervisor(membership, record) && !isWriterOrSupervisor(membership, entry)) refuseAccess()
}

export const update = overwrite(
  anyActivity,
  { cusId: fields.id, remark },
  async ({ db, record, ...membership }, { actId, cusId, remark }) => {
    // The guard lets in members who may only read, so this call must come before the write.
    await requireEntry(db, record, membership, cusId)
    await db.update(crmMarketCus).set({ remark }).where(entryOf(actId, cusId))
    return saved()
  },
)

const remove = command(anyActivity, { cusId: fields.id }, async ({ db, record, ...membership }, { actId, cusId }) => {
  await requireEntry(db, record, membership, cusId)
  await db.delete(crmMarketCus).where(entryOf(actId, cusId))
  return deleted()
})
export { remove as delete }
