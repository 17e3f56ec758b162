/*
 * Builds the endpoints for one kind of record, leads or customers. In each, a guard admits the
 * caller and hands over the team, the member and, where needed, the records; the handler then
 * checks what depends on the input and leaves most of the work to the domain functions. `kind`
 * selects the records to list or claim, the pool settings that apply, and the wording and link of
 * notices.
 */
import { and, eq } from 'drizzle-orm'
import type { RecordKind } from '../../../rules/crm'
import { command, deleted, overwrite, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, isSupervisor, recordGuard, recordsGuard, supervisor, type Membership } from '../../calls/guards'
import { refuse, refuseAccess } from '../../calls/refusal'
import type { Database } from '../../database'
import { notify } from '../../external/notices'
import { crmClaim, crmContact, crmFocus, crmRecord } from '../../tables/crm'
import { crmAct, crmAgent, crmDeal, crmMarketCus, crmOppt } from '../../tables/crmDeals'
import { removeReactions } from '../comments'
import { removeAct } from './acts'
import { createRecord, recordFields, updateRecord } from './forms'
import { removeOppt } from './opportunities'
import { assignRecords, membersMayClaim, requirePool } from './owners'
import { pageOfRecords, readRecord, recordEditor, recordFilters, recordReader, recordSortParams } from './records'
import { removeRemindersOf } from './reminders'
import { settingsOf } from '../teamRecord'

/** The endpoints that leads and customers share. */
export const sharedRecordEndpoints = (kind: RecordKind) => ({
  getList: query(
    anyMember,
    { ...recordFilters, ...recordSortParams, ...fields.paging },
    ({ db, ...membership }, asked) => pageOfRecords(db, membership, kind === 'cus' ? 'Y' : 'N', asked),
  ),

  getInfo: query(recordReader, {}, ({ db, record, ...membership }) => readRecord(db, membership, record)),

  create: command(
    anyMember,
    {
      ...recordFields,
      ifPublic: fields.yesNoOrBoth,
      agentId: fields.optionalId,
      ifNoticeSalesAfterCreate: fields.yesNoOrBoth,
    },
    async ({ db, team, member }, { ifPublic, agentId, ifNoticeSalesAfterCreate, ...form }) => {
      // Any member may create a record, but naming an agent takes a supervisor. Checking this
      // first means that a refused call creates nothing.
      if (agentId) await requireAgent(db, { team, member }, agentId)
      // `||` also turns an empty choice into "N", which `??` would leave empty.
      const origin = { ifPublic: ifPublic || ('N' as const), creatorId: member.userId, agentId }
      const outcome = await createRecord(db, team, kind, form, origin)
      const { cusId } = outcome.obj
      // Without a `cusId` there is no record to link to, so nobody is notified, but the caller
      // still gets the outcome.
      if (cusId && ifNoticeSalesAfterCreate === 'Y' && form.salesId) {
        const noun = kind === 'cus' ? settingsOf(team).cusLabel : '线索'
        const text = `${member.userName}为您新增了${noun}：${form.cusName}`
        // For a lead "c1" in team "t1" this gives /crm/lead/info?cusId=c1&teamId=t1.
        const page = `/crm/${kind}/info?cusId=${cusId}&teamId=${team.teamId}`
        await notify(db, [form.salesId], { text, page })
      }
      return outcome
    },
  ),

  update: overwrite(recordEditor, recordFields, ({ db, team, record }, form) => updateRecord(db, team, record, form)),

  remove: command(recordGuard(crmRecord, 'cusId', supervisor), {}, async ({ db, record: { cusId } }) => {
    // Signed deals block the deletion, so this comes before anything is removed.
    if (await db.$count(crmDeal, eq(crmDeal.cusId, cusId))) refuse('已有签单记录，不能删除')
    // `removeOppt` also clears the reminders and reactions of each opportunity, which a plain
    // delete on the table would skip.
    for (const oppt of await db.select().from(crmOppt).where(eq(crmOppt.cusId, cusId))) await removeOppt(db, oppt)
    for (const act of await db.select().from(crmAct).where(eq(crmAct.cusId, cusId))) await removeAct(db, act)
    for (const table of [crmFocus, crmClaim, crmContact, crmMarketCus]) {
      await db.delete(table).where(eq(table.cusId, cusId))
    }
    // These belong to the record itself, under its own id.
    await removeRemindersOf(db, cusId)
    await removeReactions(db, cusId)
    await db.delete(crmRecord).where(eq(crmRecord.cusId, cusId))
    return deleted()
  }),

  /**
   * Takes records out of the public pool. Supervisors can assign them to anybody, other members only to themselves and
   * only if the team allows it.
   */
  claim: command(
    recordsGuard(crmRecord, 'cusIds', anyMember, {
      column: crmRecord.cusId,
      only: { ifCus: kind === 'cus' ? 'Y' : 'N' },
    }),
    { salesId: fields.optionalId },
    async ({ db, records, ...membership }, { salesId }) => {
      const { team, member } = membership
      // Naming a salesperson takes a supervisor. Without a name the team's setting decides, even
      // for supervisors: if it is off, they must pass a `salesId`, be it their own.
      if (salesId ? !isSupervisor(membership) : !membersMayClaim(team, kind)) refuseAccess()
      requirePool(team, kind)
      // Somebody else may have claimed a record while this call waited for the lock.
      const taken = records.find(({ ifPublic }) => ifPublic === 'N')
      // One taken record refuses the whole call: if one of three is gone, the other two stay in
      // the pool.
      if (taken) refuse(`“${taken.cusName}”已被认领`)
      await assignRecords(db, team, records, salesId ?? member.userId)
      return saved(null, salesId ? '分配成功' : '认领成功')
    },
  ),
})

/** Refuses the call unless the caller is a supervisor and `agentId` is one of the team's sales agents. */
async function requireAgent(db: Database, membership: Membership, agentId: string) {
  // The role is tested first, so other members don't learn whether an agent exists.
  if (!isSupervisor(membership)) refuseAccess()
  // An agent of another team counts as missing and gets the same message.
  const isThere = and(eq(crmAgent.agentId, agentId), eq(crmAgent.teamId, membership.team.teamId))
  if (!(await db.$count(crmAgent, isThere))) refuse('代理商不存在或已被删除')
}
