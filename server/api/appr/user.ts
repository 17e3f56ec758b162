import { command, saved } from '../../endpoint'
import * as fields from '../../fields'
import { administrator } from '../../guards'
import { requireMember, updateMember } from '../../members'
import { refuse } from '../../refusal'

/** Chooses who is above a member, or nobody. */
export const updateSupervisorUserId = command(
  administrator,
  { userId: fields.id, supervisorUserId: fields.optionalId },
  async ({ db, team }, { userId, supervisorUserId }) => {
    if (supervisorUserId === userId) refuse('上级主管不能是本人')
    if (supervisorUserId) await requireMember(db, team, supervisorUserId)
    await updateMember(db, team, userId, { supervisorUserId: supervisorUserId ?? null })
    return saved()
  },
)
