/*
 * Lets members change their own name in the team. The name passes through withInitials before
 * updateMember saves it.
 */
import { overwrite } from '../../calls/endpoint'
import * as fields from '../../calls/fields'
import { anyMember } from '../../calls/guards'
import { withInitials, updateMember } from '../../domain/members'

export const updateUserName = overwrite(
  anyMember,
  { userName: fields.requiredText('姓名', 50) },
  ({ db, team, member }, { userName }) => updateMember(db, team, member.userId, withInitials(userName)),
)
