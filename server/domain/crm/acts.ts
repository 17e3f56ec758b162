/*
 * Reads and deletes the follow-ups of the CRM, and decides who may see them. The same visibility
 * conditions serve the check of a single follow-up and the lists, so a change to them affects
 * both. For a page, the filters become one SQL condition, which chooses the rows and, if needed,
 * counts them; comments are added last.
 */
import { and, asc, desc, eq, gte, or, sql, type SQL } from 'drizzle-orm'
import { toActType } from '../../../rules/crm'
import { stricterGuard, recordGuard, type Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { rowsContaining } from '../../database/longTexts'
import { isOnPage, type Paging } from '../../database/paging'
import { orEmpty } from '../../database/sqlText'
import { crmRecord } from '../../tables/crm'
import { account } from '../../tables/people'
import { crmAct, crmOppt } from '../../tables/crmDeals'
import { teamMember } from '../../tables/teams'
import { documentTotal } from '../../tables/totals'
import { removeReactions, withComments } from '../comments'
import { opptsVisibleTo } from './opportunities'
import { isOfVisibleMember, visibleTo } from './records'
import { totalOfDocuments } from '../documentTotals'
import { replaceFiles } from '../files'

type Act = typeof crmAct.$inferSelect

/** Members who see a lead, customer or opportunity also see all its follow-ups. */
const isOfVisibleRecord = (membership: Membership) =>
  sql`exists (select from ${crmRecord} where ${crmRecord.cusId} = ${crmAct.cusId} and ${visibleTo(membership)})`
/**
 * A follow-up whose `opptId` is null never matches, because SQL's `=` isn't true for null.
 */
const isOfVisibleOppt = (membership: Membership) =>
  sql`exists (select from ${crmOppt} where ${crmOppt.opptId} = ${crmAct.opptId} and ${opptsVisibleTo(membership)})`

/**
 * Any one of three reasons is enough: the member may see the author's work, the lead or customer,
 * or the opportunity. An unknown `actId` counts 0 rows and gives false.
 */
export async function maySeeAct(db: Database, membership: Membership, { actId }: Pick<Act, 'actId'>) {
  const isSeen = or(
    isOfVisibleMember(membership, crmAct.editorId),
    isOfVisibleRecord(membership),
    isOfVisibleOppt(membership),
  )
  return (await db.$count(crmAct, and(eq(crmAct.actId, actId), isSeen))) > 0
}

/**
 * `recordGuard` supplies the follow-up as `record`; what remains of its result is the membership
 * that `maySeeAct` needs.
 */
export const actReader = stricterGuard(
  recordGuard(crmAct, 'actId'),
  'member who sees the follow-up',
  ({ record, ...membership }, db) => maySeeAct(db, membership, record),
)

/**
 * Left joins keep follow-ups without an opportunity, and those whose author has no entry in the
 * team; the latter appear under the name of their account. The customer record and the account are
 * required.
 */
export const selectActs = (db: Database, matches: SQL | undefined) =>
  db
    .select({
      actId: crmAct.actId,
      teamId: crmAct.teamId,
      cusId: crmAct.cusId,
      cusName: crmRecord.cusName,
      ifCus: crmRecord.ifCus,
      opptId: orEmpty(crmAct.opptId),
      opptName: orEmpty(crmOppt.opptName),
      actDate: crmAct.actDate,
      actType: crmAct.actType,
      detail: crmAct.detail,
      outsign_location: crmAct.location,
      outsign_gpsJd: orEmpty(crmAct.gpsJd),
      outsign_gpsWd: orEmpty(crmAct.gpsWd),
      remindDate: sql<string>`coalesce(to_char(${crmAct.remindDate}, 'YYYY-MM-DD HH24:MI'), '')`,
      editorId: crmAct.editorId,
      editorName: sql<string>`coalesce(${teamMember.userName}, ${account.userName})`,
      editorAvatarUrl: account.smallAvatarUrl,
      createDate: crmAct.createDate,
    })
    .from(crmAct)
    .innerJoin(crmRecord, eq(crmRecord.cusId, crmAct.cusId))
    .innerJoin(account, eq(account.userId, crmAct.editorId))
    .leftJoin(crmOppt, eq(crmOppt.opptId, crmAct.opptId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, crmAct.teamId), eq(teamMember.userId, crmAct.editorId)))
    .where(matches)
    .$dynamic()

/**
 * An empty string counts as no filter, just like a missing field.
 */
interface ActFilters {
  cusId?: string
  opptId?: string
  salesId?: string
  actType?: string
  /** Finds only follow-ups written from `startDate` to `endDate`, both days included. */
  startDate?: string
  endDate?: string
}

/**
 * Condition for the follow-ups that match the filters, and whose author's work the member may see. If the filters name
 * a customer or opportunity that the member sees, follow-ups by all authors match.
 */
export const actsMatching = (membership: Membership, asked: ActFilters) =>
  and(
    eq(crmAct.teamId, membership.team.teamId),
    or(
      isOfVisibleMember(membership, crmAct.editorId),
      asked.cusId ? isOfVisibleRecord(membership) : undefined,
      asked.opptId ? isOfVisibleOppt(membership) : undefined,
    ),
    narrowedTo(asked),
  )

/**
 * Returns undefined if no filter is set, which `pageOfActs` relies on. The end date is compared
 * with the start of the next day: '2026-01-31' finds everything before 2026-02-01, whatever the
 * time of day.
 */
const narrowedTo = ({ cusId, opptId, salesId, actType, startDate, endDate }: ActFilters) =>
  and(
    cusId ? eq(crmAct.cusId, cusId) : undefined,
    opptId ? eq(crmAct.opptId, opptId) : undefined,
    salesId ? eq(crmAct.editorId, salesId) : undefined,
    actType ? eq(crmAct.actType, toActType(actType)) : undefined,
    startDate ? gte(crmAct.createDate, startDate) : undefined,
    endDate ? sql`${crmAct.createDate} < ${endDate}::date + 1` : undefined,
  )

type Asked = ActFilters &
  Paging & {
    detail?: string
    sort: '' | 'createDate' | 'actDate'
    /**
     * Only 'asc' sorts upwards; any other value means descending.
     */
    order: string
  }

/** A page of follow-ups with their comments. By default, the latest written ones come first. */
export async function pageOfActs(db: Database, membership: Membership, asked: Asked) {
  const { detail, sort, order, page, rows, ...wanted } = asked
  // Never undefined, because the condition on the team is always part of it.
  const among = actsMatching(membership, wanted)!
  const matches = await rowsContaining(db, crmAct.actId, among, detail, crmAct.detail)
  const towards = order === 'asc' ? asc : desc
  // The id decides between equal dates. Without it, follow-ups of the same day could change places
  // between two calls, and show up on two pages or on none.
  const sorted = [towards(crmAct[sort || 'createDate']), towards(crmAct.actId)]
  // The same order is needed twice: to choose the rows of the page, and to sort the rows that the
  // outer query returns.
  const found = await selectActs(db, isOnPage(db, crmAct.actId, matches, sorted, { page, rows })).orderBy(...sorted)
  // Stored totals know nothing of search text or filters, so they serve only the plain list;
  // otherwise the matching rows are counted.
  const total =
    detail || narrowedTo(wanted)
      ? await db.$count(crmAct, matches)
      : (await totalOfDocuments(db, membership.team, 'crm_act', isOfVisibleMember(membership, documentTotal.ownerId)))
          .qty
  return { list: await withComments(db, found, 'actId'), total }
}

/**
 * Files, comments and likes are found by the follow-up's id, so they have to be removed along with
 * its row.
 */
export async function removeAct(db: Database, { actId, teamId }: Pick<Act, 'actId' | 'teamId'>) {
  await replaceFiles(db, teamId, actId, [])
  await removeReactions(db, actId)
  await db.delete(crmAct).where(eq(crmAct.actId, actId))
}
