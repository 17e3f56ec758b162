import { eq } from 'drizzle-orm'
import { command, query } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { named, updateMember } from '../../subjects/members'
import { permitsOf } from '../../calls/permits'
import { account } from '../../tables/people'

const asObject = (permits: readonly string[]) => Object.fromEntries(permits.map((permit) => [permit, true]))

/** The caller as a member of the team. */
export const getInfo = query(anyMember, {}, async ({ db, team, member }) => {
  const [person] = await db
    .select({ avatarUrl: account.avatarUrl, smallAvatarUrl: account.smallAvatarUrl, mobile: account.mobile })
    .from(account)
    .where(eq(account.userId, member.userId))
  const { userId, userName, role, groupName, ifSubscribeReport } = member
  const permitActIdListObj = asObject(permitsOf({ team, member }))
  return { ...person!, userId, userName, role, groupName, ifSubscribeReport, permitActIdListObj }
})

export const getPermitAct = query(anyMember, {}, async (membership) => asObject(permitsOf(membership)))

export const updateUserName = command(
  anyMember,
  { userName: fields.requiredText('姓名', 50) },
  ({ db, team, member }, { userName }) => updateMember(db, team, member.userId, named(userName)),
)
