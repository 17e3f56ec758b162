/*
 * Tells the caller who they are in the team: profile, role and permits. Pictures and phone number
 * come from the account, the rest from the membership that the guard has found.
 */
import { eq } from 'drizzle-orm'
import { query } from '../../calls/endpoint'
import { anyMember, permitsOf } from '../../calls/guards'
import { exams } from '../../content'
import { account } from '../../tables/people'

/**
 * Turns a list into an object for lookups by name: ['add', 'edit'] becomes { add: true, edit: true
 * }.
 */
const asObject = (permits: readonly string[]) => Object.fromEntries(permits.map((permit) => [permit, true]))

/** The caller as a member of the team. */
export const getInfo = query(anyMember, {}, async ({ db, team, member }) => {
  const [person] = await db
    .select({ avatarUrl: account.avatarUrl, smallAvatarUrl: account.smallAvatarUrl, mobile: account.mobile })
    .from(account)
    .where(eq(account.userId, member.userId))
  const { userId, userName, role, groupName, ifSubscribeReport, ifValue } = member
  const permitActIdListObj = asObject(permitsOf({ team, member }))
  // Depends on the team's product alone, not on the caller.
  const ifExam = exams[team.projectId] ? 'Y' : 'N'
  const caller = { userId, userName, role, groupName, ifSubscribeReport, ifMember: 'Y', ifValue }
  return { ...person!, ...caller, permitActIdListObj, ifExam }
})

export const getPermitAct = query(anyMember, {}, async (membership) => asObject(permitsOf(membership)))
