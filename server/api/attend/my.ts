import { query } from '../../calls/endpoint'
import { anyMember } from '../../calls/guards'

/** The caller's place in the team. */
export const getSysInfo = query(anyMember, {}, async ({ member: { userId, userName, role } }) => ({
  sysTeamUser: { userId, userName, role },
}))
