/*
 * Answers two questions of a team's member: who they are there, and how many applications wait for
 * them.
 */
import { query } from '../../calls/endpoint'
import { anyMember } from '../../calls/guards'
import { waitingFlowCounts } from '../../domain/flow/reading'

/** The caller's name and role in the team. */
export const getSysInfo = query(anyMember, {}, async ({ member: { userId, userName, role } }) => ({
  sysTeamUser: { userId, userName, role },
}))

export const getMyQty = query(anyMember, {}, ({ db, ...membership }) => waitingFlowCounts(db, membership))
