import { toast, whileBusy } from '../shell/busy'
import { confirm } from '../shell/dialogs'
import { homePath, relaunch } from '../shell/stack'
import { forget } from './localstore'
import { request } from './request'

/** Lets the signed-in person leave a team, when they really want to. */
export async function exitTeam({ projectId, teamId }: { projectId: string; teamId: string }) {
  if (!(await confirm('确定要退出该团队吗?', '退出'))) return
  // Whoever leaves does so whatever else others have changed about them.
  await whileBusy('退出中...', () => request(`/${projectId}/user/exit`, { teamId, asOf: '' }))
  forget(teamId)
  await relaunch(homePath)
  toast('退出成功')
}
