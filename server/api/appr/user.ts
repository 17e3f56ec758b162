/*
 * Lets an administrator change who a member's supervisor is, after checking that it is someone
 * else and belongs to the team.
 */
import { overwrite, saved } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { administrator } from '../../calls/guards'
import { requireMember, updateMember } from '../../domain/members'
import { refuse } from '../../calls/refusal'

/** Sets or removes a member's supervisor. */
export const updateSupervisorUserId = overwrite(
  administrator,
  { userId: fields.id, supervisorUserId: fields.optionalId },
  async ({ db, team }, { userId, supervisorUserId }) => {
    if (supervisorUserId === userId) refuse('上级主管不能是本人')
    if (supervisorUserId) await requireMember(db, team, supervisorUserId)
    // Drizzle skips undefined values in an update, so a missing supervisor must become null to
    // clear the column.
    await updateMember(db, team, userId, { supervisorUserId: supervisorUserId ?? null })
    return saved()
  },
)
