import { and, asc, desc, eq, gte, lt, or, sql, type SQL } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import * as v from 'valibot'
import { period } from '../../../rules/dates'
import type { RankedPeriod } from '../../../rules/star'
import * as fields from '../../calls/fields'
import { isAdministrator, type Membership } from '../../calls/guards'
import type { Database } from '../../database'
import { flower } from '../../tables/star'
import { account } from '../../tables/people'
import { teamMember } from '../../tables/teams'
import { withComments, withLikes } from '../comments'
import { orEmpty } from '../../database/sqlText'

/**
 * Paging for lists of flowers, by which members thank each other. These calls have their own names for `page` and
 * `rows`.
 */
export const paging = {
  pageIndex: fields.paging.page,
  pageRows: v.optional(fields.paging.rows.wrapped, 1000),
}
type Page = v.InferOutput<v.ObjectSchema<typeof paging, undefined>>

/**
 * Condition for thank-you flowers whose sender the member may know: only the sender and the administrator know who sent
 * an anonymous one. Every name, list or number of senders must be limited to these flowers.
 */
export const isSenderVisibleTo = (membership: Membership) =>
  isAdministrator(membership)
    ? sql`true`
    : or(eq(flower.ifRealName, 'Y'), eq(flower.senderId, membership.member.userId))!

/**
 * Finds thank-you flowers with their comments and likes, the newest first. Without paging, returns only the newest one.
 * If `isWanted` filters by sender, it must include `isSenderVisibleTo`: otherwise, it would reveal anonymous senders.
 */
export async function findFlowers(
  db: Database,
  membership: Membership,
  isWanted?: SQL,
  { pageIndex, pageRows }: Page = { pageIndex: 1, pageRows: 1 },
) {
  const { team, member } = membership
  const [sender, receiver] = [alias(teamMember, 'sender'), alias(teamMember, 'receiver')]
  const [senderAccount, receiverAccount] = [alias(account, 'sender_account'), alias(account, 'receiver_account')]
  const found = await db
    .select({
      starId: flower.starId,
      // The sender's fields come from joined rows, which are missing unless the member may know the sender.
      senderId: orEmpty(sender.userId),
      senderName: orEmpty(sender.userName),
      senderAvatarUrl: orEmpty(senderAccount.smallAvatarUrl),
      receiverId: flower.receiverId,
      receiverName: receiver.userName,
      receiverAvatarUrl: receiverAccount.smallAvatarUrl,
      reason: flower.reason,
      sendDate: flower.sendDate,
      ifRealName: flower.ifRealName,
    })
    .from(flower)
    .innerJoin(receiver, and(eq(receiver.teamId, flower.teamId), eq(receiver.userId, flower.receiverId)))
    .innerJoin(receiverAccount, eq(receiverAccount.userId, flower.receiverId))
    .leftJoin(
      sender,
      and(eq(sender.teamId, flower.teamId), eq(sender.userId, flower.senderId), isSenderVisibleTo(membership)),
    )
    .leftJoin(senderAccount, eq(senderAccount.userId, sender.userId))
    .where(and(eq(flower.teamId, team.teamId), isWanted))
    .orderBy(desc(flower.sendDate), desc(flower.starId))
    .limit(pageRows)
    .offset((pageIndex - 1) * pageRows)
  return withLikes(db, await withComments(db, found, 'starId'), 'starId', member.userId)
}

/** Condition for flowers sent in a period, including its last day. */
const isIn = ({ startDate, endDate }: { startDate: string; endDate: string }) =>
  and(gte(flower.sendDate, startDate), lt(flower.sendDate, sql`${endDate}::date + 1`))!

/**
 * Ranks members by how many thank-you flowers they got in a period, including former members. Members with the same
 * number share a rank. The caller sorts the rows.
 */
export const rankMembers = (db: Database, { team }: Membership, periodName: RankedPeriod) =>
  db
    .select({
      userId: teamMember.userId,
      userName: teamMember.userName,
      avatarUrl: account.smallAvatarUrl,
      qty: sql<number>`count(*)::int`.as('qty'),
      rank: sql<number>`(rank() over (order by count(*) desc))::int`.as('rank'),
    })
    .from(flower)
    .innerJoin(teamMember, and(eq(teamMember.teamId, flower.teamId), eq(teamMember.userId, flower.receiverId)))
    .innerJoin(account, eq(account.userId, teamMember.userId))
    .where(and(eq(flower.teamId, team.teamId), periodName === '累计' ? undefined : isIn(period(periodName))))
    .groupBy(teamMember.userId, teamMember.userName, account.smallAvatarUrl)

/** A member's row in the ranking, or undefined if they got no flower. */
export async function findRank(db: Database, membership: Membership, periodName: RankedPeriod, userId: string) {
  const ranked = rankMembers(db, membership, periodName).as('ranked')
  const [row] = await db.select().from(ranked).where(eq(ranked.userId, userId))
  return row
}

/** How many thank-you flowers a member has given in the current month, including anonymous ones. */
export const countSentThisMonth = (db: Database, teamId: string, userId: string) =>
  db.$count(flower, and(eq(flower.teamId, teamId), eq(flower.senderId, userId), isIn(period('本月'))))

const months = Array.from({ length: 12 }, (_, index) => index + 1)

/**
 * Number of flowers that each member gave or got in each month of a year. Former members appear only if they had any.
 * Anonymous flowers don't count for their senders, unless the caller may know them.
 */
export function countByMemberAndMonth(
  db: Database,
  membership: Membership,
  year: number,
  by: 'senderId' | 'receiverId',
) {
  const { teamId } = membership.team
  const qty = (isCounted?: SQL) => sql<number>`(count(${flower.starId}) filter (where ${isCounted ?? sql`true`}))::int`
  const ofMonths = months.map((month) => [`m${month}`, qty(sql`extract(month from ${flower.sendDate}) = ${month}`)])
  return db
    .select({
      userId: teamMember.userId,
      userName: teamMember.userName,
      total: qty(),
      ...(Object.fromEntries(ofMonths) as Record<`m${number}`, SQL<number>>),
    })
    .from(teamMember)
    .leftJoin(
      flower,
      and(
        eq(flower.teamId, teamMember.teamId),
        eq(flower[by], teamMember.userId),
        isIn({ startDate: `${year}-01-01`, endDate: `${year}-12-31` }),
        by === 'senderId' ? isSenderVisibleTo(membership) : undefined,
      ),
    )
    .where(eq(teamMember.teamId, teamId))
    .groupBy(teamMember.userId, teamMember.userName, teamMember.yjm, teamMember.ifValue)
    .having(or(eq(teamMember.ifValue, 'Y'), sql`count(${flower.starId}) > 0`))
    .orderBy(desc(qty()), asc(teamMember.yjm), asc(teamMember.userId))
}
