import { whileBusy } from '@/app/shell/busy'
import { requestUntyped } from '@/app/utils/request'
import type { useTeam } from '@/app/utils/useTeam'

export type PageTeam = ReturnType<typeof useTeam>

/**
 * Saves a team's setting at the endpoint `endpoint`, and updates the page's team from the reply. An empty `asOf` skips
 * the check for other people's changes, as no other setting is overwritten.
 */
export const changeSetting = (team: PageTeam, endpoint: string, sent: object, busyText = '设置中...') =>
  whileBusy(busyText, async () => {
    const { obj } = await requestUntyped(`/${team.projectId}/team/${endpoint}`, {
      teamId: team.teamId,
      ...sent,
      asOf: '',
    })
    team.keep(obj as object)
  })

/** Loads the team's current settings, for forms. */
export const loadSettings = ({ projectId, teamId }: PageTeam) =>
  requestUntyped(`/${projectId}/team/getInfo`, { teamId }) as Promise<{ obj: Record<string, string> }>
