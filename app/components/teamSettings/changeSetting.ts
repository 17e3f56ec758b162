import { whileBusy } from '@/app/shell/busy'
import { send } from '@/app/utils/request'
import type { useTeam } from '@/app/utils/useTeam'

export type PageTeam = ReturnType<typeof useTeam>

/** Sends a new value under the name that products/ gives, and shows what the server has made of it. */
export const changeSetting = (team: PageTeam, name: string, sent: object, busyText = '设置中...') =>
  whileBusy(busyText, async () => {
    const { obj } = await send(`/${team.projectId}/team/${name}`, { teamId: team.teamId, ...sent })
    team.keep(obj as object)
  })
