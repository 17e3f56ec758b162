/*
 * Decides which sales opportunities a member may see, reads them one at a time or by page, and
 * deletes them. The visibility rule is a single SQL condition, which serves the list, its total
 * and the guard for single records alike. Reads run in two steps: one query fetches the
 * opportunities with customer and owner, a second adds the participants. Deletion first detaches
 * or removes what refers to the opportunity, then the row itself.
 */
import { and, desc, eq, inArray, or, sql, type SQL } from 'drizzle-orm'
import { noDate } from '../../../rules/crm'
import { stricterGuard, recordGuard, type Membership } from '../../calls/guards'
import { withoutOutdatedCheck } from '../../calls/outdated'
import type { Database } from '../../database'
import type { Paging } from '../../database/paging'
import { orEmpty } from '../../database/sqlText'
import { account } from '../../tables/people'
import { crmRecord } from '../../tables/crm'
import { crmAct, crmOppt } from '../../tables/crmDeals'
import { teamMember } from '../../tables/teams'
import { removeReactions } from '../comments'
import { isOfVisibleMember, visibleTo } from './records'
import { removeRemindersOf } from './reminders'

type Oppt = typeof crmOppt.$inferSelect

/** Condition for the opportunities that a member may see: as a participant, or through their owner or customer. */
export const opptsVisibleTo = (membership: Membership): SQL =>
  and(
    eq(crmOppt.teamId, membership.team.teamId),
    or(
      isOfVisibleMember(membership, crmOppt.ownerId),
      sql`${crmOppt.joinerIds} @> ${JSON.stringify([membership.member.userId])}::jsonb`,
      sql`exists (select from ${crmRecord} where ${crmRecord.cusId} = ${crmOppt.cusId} and ${visibleTo(membership)})`,
    ),
  )!

/**
 * Counts with the same condition as the list, so a single opportunity is never judged differently
 * from a page of them. An unknown id gives 0 and thus false.
 */
export const maySeeOppt = async (db: Database, membership: Membership, { opptId }: Pick<Oppt, 'opptId'>) =>
  (await db.$count(crmOppt, and(eq(crmOppt.opptId, opptId), opptsVisibleTo(membership)))) > 0

export const opptReader = stricterGuard(
  recordGuard(crmOppt, 'opptId'),
  'member who sees the opportunity',
  ({ record, ...membership }, db) => maySeeOppt(db, membership, record),
)

/**
 * The inner join drops opportunities without a customer row, while the left join keeps those whose
 * owner has no member row in the team. `$dynamic()` lets `pageOfOppts` add its limit and offset
 * afterwards.
 */
const selectOppts = (db: Database, matches: SQL) =>
  db
    .select({
      opptId: crmOppt.opptId,
      teamId: crmOppt.teamId,
      opptName: crmOppt.opptName,
      cusId: crmOppt.cusId,
      cusName: crmRecord.cusName,
      expectAmt: orEmpty(crmOppt.expectAmt),
      expectDate: sql<string>`coalesce(${crmOppt.expectDate}::text, ${noDate})`,
      opptType: crmOppt.opptType,
      opptStatus: crmOppt.opptStatus,
      winRate: crmOppt.winRate,
      ownerId: crmOppt.ownerId,
      ownerName: orEmpty(teamMember.userName),
      joinerIds: crmOppt.joinerIds,
      remark: crmOppt.remark,
    })
    .from(crmOppt)
    .innerJoin(crmRecord, eq(crmRecord.cusId, crmOppt.cusId))
    .leftJoin(teamMember, and(eq(teamMember.teamId, crmOppt.teamId), eq(teamMember.userId, crmOppt.ownerId)))
    .where(matches)
    .orderBy(desc(crmOppt.opptId))
    .$dynamic()

/** Adds the participants to each opportunity, by one query for all. */
async function withJoiners(db: Database, oppts: Awaited<ReturnType<typeof selectOppts>>) {
  // The first opportunity supplies the team for the whole lookup, so all of them must belong to
  // one team.
  const [first] = oppts
  const userIds = oppts.flatMap(({ joinerIds }) => joinerIds)
  // Without participants there is no query. This also justifies `first!`: a user id can only come
  // from an existing opportunity.
  const people = userIds.length
    ? await db
        .select({
          userId: teamMember.userId,
          userName: teamMember.userName,
          avatarUrl: account.avatarUrl,
          smallAvatarUrl: account.smallAvatarUrl,
        })
        .from(teamMember)
        .innerJoin(account, eq(account.userId, teamMember.userId))
        .where(and(eq(teamMember.teamId, first!.teamId), inArray(teamMember.userId, userIds)))
    : []
  // Both results keep the stored order. If `joinerIds` is ['u3', 'u1'] and only u1 is still a
  // member, the text is "u3,u1" but `joinerList` holds just u1.
  return oppts.map(({ joinerIds, ...oppt }) => ({
    ...oppt,
    joinerIds: joinerIds.join(),
    joinerList: joinerIds.flatMap((userId) => people.find((person) => person.userId === userId) ?? []),
  }))
}

/**
 * Checks no access and expects an existing id: callers must have settled both.
 */
export async function readOppt(db: Database, opptId: string) {
  const found = await selectOppts(db, eq(crmOppt.opptId, opptId))
  return (await withJoiners(db, found))[0]!
}

/** Returns a page of the opportunities that the member may see, the newest first. */
export async function pageOfOppts(db: Database, membership: Membership, { page, rows }: Paging) {
  const matches = opptsVisibleTo(membership)
  // Pages count from 1: page 3 with 20 rows skips 40.
  const found = await selectOppts(db, matches)
    .limit(rows)
    .offset((page - 1) * rows)
  return { list: await withJoiners(db, found), total: await db.$count(crmOppt, matches) }
}

/** Deletes an opportunity. Its follow-ups stay with the customer. */
export async function removeOppt(db: Database, { opptId }: Pick<Oppt, 'opptId'>) {
  // Follow-ups that colleagues wrote after the caller loaded the page must not block the deletion,
  // hence the exemption from the check for outdated data.
  await withoutOutdatedCheck(db, () => db.update(crmAct).set({ opptId: null }).where(eq(crmAct.opptId, opptId)))
  await removeRemindersOf(db, opptId)
  await removeReactions(db, opptId)
  await db.delete(crmOppt).where(eq(crmOppt.opptId, opptId))
}
