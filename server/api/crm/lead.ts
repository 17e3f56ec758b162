import { and, desc, eq, sql } from 'drizzle-orm'
import { dailyLimiterOfCallers } from '../../calls/allowance'
import { command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyoneWithTeamLink } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { notify } from '../../external/notices'
import { orEmpty } from '../../database/sqlText'
import {
  askAboutDuplicate,
  createRecord,
  findDuplicateValues,
  fieldsForOutsiders,
  identifyingFields,
  updateRecord,
} from '../../domain/crm/forms'
import { releaseRecords } from '../../domain/crm/owners'
import { sharedRecordEndpoints } from '../../domain/crm/recordCalls'
import { recordEditor, recordReader } from '../../domain/crm/records'
import { isInTeam } from '../../domain/members'
import { crmClaim, crmRecord } from '../../tables/crm'
import { account } from '../../tables/people'
import { teamMember } from '../../tables/teams'

const { getList, getInfo, create, update, remove, claim } = sharedRecordEndpoints('lead')
export { getList, getInfo, create, update, remove as delete, claim }

const tooMany = '您今天提交的信息太多了，请明天再试'

/** Leads that somebody outside the team may enter in a day: each sends a notice to a member. */
const useAllowance = dailyLimiterOfCallers('lead from outside', { person: 50, visitor: 50 }, tooMany)

/**
 * Checks for duplicates that somebody outside the team may make in a day: without a limit, they could find out which
 * phone numbers are among the team's leads.
 */
const useCheck = dailyLimiterOfCallers('lead check from outside', { person: 100, visitor: 100 }, tooMany)

/** Tells whether a similar lead exists. Open to people outside the team, too: members invite them to enter a lead. */
export const checkRepeat = command(anyoneWithTeamLink, identifyingFields, async ({ db, team, member, call }, sent) => {
  if (member?.ifValue !== 'Y') await useCheck(db, call)
  return askAboutDuplicate(db, team, 'lead', sent)
})

/**
 * Saves a lead that somebody outside the team has filled in. It goes to the member who invited them, or to the
 * administrator if the link names no current member.
 */
export const createFromExternal = command(
  anyoneWithTeamLink,
  { ...fieldsForOutsiders, ifPublic: fields.yesNoOrBoth, salesId: fields.optionalId },
  async ({ db, team, member, userId, call }, { ifPublic, salesId: inviterId = team.adminId, ...form }) => {
    const isMember = and(isInTeam(team.teamId), eq(teamMember.userId, inviterId))
    const salesId = (await db.$count(teamMember, isMember)) ? inviterId : team.adminId
    const origin = { ifPublic: ifPublic || ('N' as const), creatorId: userId, inviterId: salesId }
    // Members may pass their phone around at a fair, where all visitors enter themselves as leads.
    const isLimited = member?.ifValue !== 'Y'
    if (isLimited && form.ifCheckRepeat !== 'N') await useCheck(db, call)
    if (isLimited) await useAllowance(db, call)
    const outcome = await createRecord(db, team, 'lead', { ...form, salesId }, origin)
    const { cusId } = outcome.obj
    if (!cusId) {
      // Nothing was saved: the person is asked about a similar lead first.
      if (isLimited) await useAllowance(db, call, -1)
      return outcome
    }
    if (origin.ifPublic === 'N') {
      const page = `/crm/lead/info?cusId=${cusId}&teamId=${team.teamId}`
      await notify(db, [salesId], { text: `您收到一条新线索：${form.cusName}`, page })
    }
    // The reply has no id, because people outside the team can't open the lead.
    return saved({}, '提交成功')
  },
)

export const sendBack = command(
  recordEditor,
  { finishReason: fields.text('原因', 500) },
  async ({ db, team, record }, { finishReason }) => {
    await releaseRecords(db, team, [record], finishReason)
    return saved(null, '已丢入公海')
  },
)

/** Converts a lead to a customer, which keeps the lead's contacts, follow-ups and comments. */
export const changeToCus = command(
  recordEditor,
  {
    cusNo: fields.requiredText('编号', 50),
    cusName: fields.requiredText('名称', 100),
    cusStatus: fields.text('状态'),
  },
  async ({ db, team, member, record }, { cusStatus, ...form }) => {
    if (record.ifCus === 'Y') refuse('该线索已经转过了')
    const another = await findDuplicateValues(db, team, 'cus', { cusNo: form.cusNo })
    if (another) refuse(`编号“${form.cusNo}”已被使用`, 'cusNo')
    const customer = { ...record, ifCus: 'Y' as const }
    await db
      .update(crmRecord)
      .set({
        ifCus: 'Y',
        leadDate: record.createDate,
        leadCreatorId: record.inviterId ?? record.creatorId,
        createDate: sql`localtimestamp(0)`,
        creatorId: member.userId,
        inviterId: null,
      })
      .where(eq(crmRecord.cusId, record.cusId))
    const status = cusStatus ? { cusStatus } : {}
    return updateRecord(db, team, customer, { ...form, ...status, valueList: [], ifCheckRepeat: 'N' })
  },
)

/** Present and former owners of the lead or customer, latest first, with how each ownership ended. */
export const getClaimTraceList = query(recordReader, fields.paging, async ({ db, record }, { page, rows }) => ({
  list: await db
    .select({
      claimId: crmClaim.claimId,
      salesId: crmClaim.salesId,
      salesName: teamMember.userName,
      salesAvatarUrl: account.smallAvatarUrl,
      claimDate: crmClaim.claimDate,
      finishStatus: crmClaim.finishStatus,
      finishReason: crmClaim.finishReason,
      finishDate: orEmpty(crmClaim.finishDate),
    })
    .from(crmClaim)
    .innerJoin(teamMember, and(eq(teamMember.teamId, crmClaim.teamId), eq(teamMember.userId, crmClaim.salesId)))
    .innerJoin(account, eq(account.userId, crmClaim.salesId))
    .where(eq(crmClaim.cusId, record.cusId))
    .orderBy(desc(crmClaim.claimId))
    .limit(rows)
    .offset((page - 1) * rows),
}))
