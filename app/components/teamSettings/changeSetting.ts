import { whileBusy } from '@/app/shell/busy'
import { send } from '@/app/utils/request'
import type { useTeam } from '@/app/utils/useTeam'

export type PageTeam = ReturnType<typeof useTeam>

/**
 * Sends a new value under the name that products/ gives, and shows what the server has made of it. It touches no other
 * setting: whatever others have changed in the team meanwhile is no reason to ask.
 */
export const changeSetting = (team: PageTeam, name: string, sent: object, busyText = '设置中...') =>
  whileBusy(busyText, async () => {
    const { obj } = await send(`/${team.projectId}/team/${name}`, { teamId: team.teamId, ...sent, asOf: '' })
    team.keep(obj as object)
  })

/** For forms: what the team has set, as the server knows it now. */
export const loadSettings = ({ projectId, teamId }: PageTeam) =>
  send(`/${projectId}/team/getInfo`, { teamId }) as Promise<{ obj: Record<string, string> }>
