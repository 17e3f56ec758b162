import { and, desc, eq, sql } from 'drizzle-orm'
import * as v from 'valibot'
import { rankedPeriods } from '../../../rules/star'
import { Answer, query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { findRank, isSenderVisibleTo, paging, rankMembers } from '../../domain/star/flowers'
import { isThisMember, selectMembers } from '../../domain/members'
import { flower } from '../../tables/star'

export const getRankList = query(
  anyMember,
  { period: v.picklist(rankedPeriods, '请选择时间'), ...paging },
  async ({ db, ...membership }, { period, pageIndex, pageRows }) => {
    const { userId } = membership.member
    const rows = await rankMembers(db, membership, period)
      // Members with the same number of flowers are sorted by who reached it first.
      .orderBy(desc(sql`count(*)`), sql`max(${flower.sendDate})`, sql`max(${flower.starId})`)
      .limit(pageRows)
      .offset((pageIndex - 1) * pageRows)
    /** The caller's own row of the ranking, whatever page it is on. Undefined if the caller has no flowers. */
    const own = await findRank(db, membership, period, userId)
    return new Answer(null, '', { userId, rows, own })
  },
)

export const getMemberInfo = query(
  anyMember,
  { userId: fields.id, period: v.optional(v.picklist(rankedPeriods, '请选择时间'), '累计') },
  async ({ db, ...membership }, { teamId, userId, period }) => {
    const [member] = await selectMembers(db).where(isThisMember(teamId, userId))
    if (!member) refuse('该用户不是团队成员')
    const ofTeam = eq(flower.teamId, teamId)
    const ranked = await findRank(db, membership, period, userId)
    return new Answer(null, '', {
      userId,
      userName: member.userName,
      avatarUrl: member.smallAvatarUrl,
      rank: ranked?.rank,
      receiveStarQty: await db.$count(flower, and(ofTeam, eq(flower.receiverId, userId))),
      /** Leaves out anonymous flowers, unless the caller sent them or is the administrator. */
      sendStarQty: await db.$count(flower, and(ofTeam, eq(flower.senderId, userId), isSenderVisibleTo(membership))),
    })
  },
)
