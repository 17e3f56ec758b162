import { toast, whileBusy } from '../shell/busy'
import { confirm } from '../shell/dialogs'
import { homePath, relaunch } from '../shell/stack'
import { deleteStoredValues } from './localstore'
import { request } from './request'

/** Takes the signed-in person out of a team after they have confirmed it. */
export async function exitTeam({ projectId, teamId }: { projectId: string; teamId: string }) {
  if (!(await confirm('确定要退出该团队吗?', '退出'))) return
  // An empty `asOf` skips the check for other people's changes: the person may leave even if somebody has just changed
  // their membership.
  await whileBusy('退出中...', () => request(`/${projectId}/user/exit`, { teamId, asOf: '' }))
  deleteStoredValues(teamId)
  await relaunch(homePath)
  toast('退出成功')
}
