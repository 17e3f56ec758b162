import { noNoticesMessage } from '@/rules/notices'
import { tell } from '../shell/dialogs'
import { cachedTeam } from './useTeam'

/** Whether the server can send notices. Assumes so until the team has loaded. */
export const canNotify = (teamId = '') => cachedTeam(teamId).value?.ifCanNotify !== 'N'

/** Like `canNotify`, for when people ask for a notice: if the server can't send any, tells them. */
export function canNotifyOrTell(teamId?: string) {
  if (canNotify(teamId)) return true
  void tell(noNoticesMessage)
  return false
}
