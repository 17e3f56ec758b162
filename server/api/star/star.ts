/*
 * Gives flowers and reads them back. `send` writes the rows, and it shares its count of the
 * current month with `getUserSendStarQty`, so the number shown and the number enforced agree. The
 * other queries go through `findFlowers` with the caller's membership, because what a reply tells
 * about an anonymous sender depends on who asks.
 */
import { and, eq } from 'drizzle-orm'
import { Answer, command, query, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember, findTeamAndMember, recordGuard } from '../../calls/guards'
import { refuse } from '../../calls/refusal'
import { countSentThisMonth, findFlowers, isSenderVisibleTo, paging } from '../../domain/star/flowers'
import { requireMember } from '../../domain/members'
import { settingsOf } from '../../domain/teamRecord'
import { flower } from '../../tables/star'

export const send = command(
  anyMember,
  { receiverId: fields.id, reason: fields.text('送花原因'), ifRealName: fields.yesNo },
  async ({ db, team, member }, { teamId, receiverId, ...given }) => {
    const senderId = member.userId
    if (receiverId === senderId) refuse('收花人不能是自己')
    const receiver = await findTeamAndMember(db, teamId, receiverId)
    // Somebody who never joined has no `member`, and somebody who left has another `ifValue`; both
    // get the same refusal.
    if (receiver?.member?.ifValue !== 'Y') refuse('该用户已不是团队成员')
    // Locks the sender's membership: two flowers at once could otherwise exceed the month's limit.
    await requireMember(db, team, senderId)
    // The count must come after the lock above. With a quota of 2, a count of 1 passes and a count
    // of 2 is refused; a quota of 0 skips the count.
    const quota = Number(settingsOf(team).monthStarQty)
    if (quota && (await countSentThisMonth(db, teamId, senderId)) >= quota) refuse('本月送花数已达到上限')
    await db.insert(flower).values({ teamId, senderId, receiverId, ...given })
    return saved(null, '送花成功')
  },
)

/** How many flowers the caller has given this month, and how many a member may give a month (0: no limit). */
export const getUserSendStarQty = query(anyMember, {}, async ({ db, team, member }, { teamId }) => {
  const monthStarQty = Number(settingsOf(team).monthStarQty)
  return new Answer(await countSentThisMonth(db, teamId, member.userId), '', { monthStarQty })
})

export const getInfo = query(recordGuard(flower, 'starId'), {}, async ({ db, record, ...membership }) => {
  // The guard's `record` holds the sender as stored, so it isn't returned. The flower is read
  // again in the form this caller may see.
  const [found] = await findFlowers(db, membership, eq(flower.starId, record.starId))
  return new Answer(null, '', found!)
})

export const getTrackListByTeam = query(
  anyMember,
  paging,
  async ({ db, ...membership }, asked) =>
    new Answer(null, '', { rows: await findFlowers(db, membership, undefined, asked) }),
)

const ofMember = { userId: fields.id, ...paging }

export const getReceiveStarListByMember = query(
  anyMember,
  ofMember,
  async ({ db, ...membership }, { userId, ...asked }) =>
    new Answer(null, '', { rows: await findFlowers(db, membership, eq(flower.receiverId, userId), asked) }),
)

export const getSendStarListByMember = query(
  anyMember,
  ofMember,
  async ({ db, ...membership }, { userId, ...asked }) => {
    // Blank sender fields wouldn't be enough here: a flower listed under a member's name already
    // tells who gave it, so hidden ones must be left out.
    const isWanted = and(eq(flower.senderId, userId), isSenderVisibleTo(membership))
    return new Answer(null, '', { rows: await findFlowers(db, membership, isWanted, asked) })
  },
)
