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

/** Lists of flowers have words of their own for a page and its rows. */
export const paging = {
  pageIndex: fields.paging.page,
  pageRows: v.optional(fields.paging.rows.wrapped, 1000),
}
type Page = v.InferOutput<v.ObjectSchema<typeof paging, undefined>>

/**
 * Who gave an anonymous flower only they themselves and the administrator may learn. Whatever tells of senders, be it
 * a name, a list or a number, looks at these flowers alone.
 */
export const hasKnownSender = (membership: Membership) =>
  isAdministrator(membership)
    ? sql`true`
    : or(eq(flower.ifRealName, 'Y'), eq(flower.senderId, membership.member.userId))!

/** The newest first, with what the team says of them. */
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
      // All that is told of the sender comes from the joined rows, which are only there for those who may know.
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
      and(eq(sender.teamId, flower.teamId), eq(sender.userId, flower.senderId), hasKnownSender(membership)),
    )
    .leftJoin(senderAccount, eq(senderAccount.userId, sender.userId))
    .where(and(eq(flower.teamId, team.teamId), isWanted))
    .orderBy(desc(flower.sendDate), desc(flower.starId))
    .limit(pageRows)
    .offset((pageIndex - 1) * pageRows)
  return withLikes(db, await withComments(db, found, 'starId'), 'starId', member.userId)
}

/** From its first day up to the one after its last. */
const isIn = ({ startDate, endDate }: { startDate: string; endDate: string }) =>
  and(gte(flower.sendDate, startDate), lt(flower.sendDate, sql`${endDate}::date + 1`))!

/**
 * The members who got flowers in a period, with their places: also those who have left since. Who has as many as another
 * shares the place.
 */
export const rankMembers = (db: Database, { team }: Membership, name: RankedPeriod) =>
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
    .where(and(eq(flower.teamId, team.teamId), name === '累计' ? undefined : isIn(period(name))))
    .groupBy(teamMember.userId, teamMember.userName, account.smallAvatarUrl)

/** A member's own row of the ranking; none without a flower. */
export async function findRank(db: Database, membership: Membership, name: RankedPeriod, userId: string) {
  const ranked = rankMembers(db, membership, name).as('ranked')
  const [place] = await db.select().from(ranked).where(eq(ranked.userId, userId))
  return place
}

/** How many flowers a member has given this month, anonymous ones too. */
export const countSentThisMonth = (db: Database, teamId: string, userId: string) =>
  db.$count(flower, and(eq(flower.teamId, teamId), eq(flower.senderId, userId), isIn(period('本月'))))

const months = Array.from({ length: 12 }, (_, index) => index + 1)

/**
 * What each member gave or got in the months of a year: all who are there now, and those who have left since. Among
 * what others gave, anonymous flowers don't count.
 */
export function countByMonth(db: Database, membership: Membership, year: number, by: 'senderId' | 'receiverId') {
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
        by === 'senderId' ? hasKnownSender(membership) : undefined,
      ),
    )
    .where(eq(teamMember.teamId, teamId))
    .groupBy(teamMember.userId, teamMember.userName, teamMember.yjm, teamMember.ifValue)
    .having(or(eq(teamMember.ifValue, 'Y'), sql`count(${flower.starId}) > 0`))
    .orderBy(desc(qty()), asc(teamMember.yjm), asc(teamMember.userId))
}
