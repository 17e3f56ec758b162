import { query } from '../../endpoint'
import * as fields from '../../fields'
import { findMembership, signedIn } from '../../guards'
import { teamRecord, type TeamRecord } from '../../teamRecord'

/** Former members, and members of a dissolved team, are told so and nothing else of the team. */
export const getInfo = query(signedIn, { teamId: fields.id }, async ({ db, userId, call }, { teamId }) => {
  const found = await findMembership(db, teamId, userId)
  const isThere = found?.team.ifValue === 'Y' && found.team.projectId === call.projectId
  if (!isThere || found.member?.ifValue !== 'Y') return { teamId, ifValue: 'N' } as TeamRecord
  return teamRecord(db, { team: found.team, member: found.member })
})
