import { computed, reactive, shallowRef, type ShallowRef } from 'vue'
import type { TeamRecord } from '@/server/teamRecord'
import type { Privilege } from '@/products'
import { onReturn, usePage } from '../shell/page'
import { tell } from '../shell/dialogs'
import { homePath, relaunch } from '../shell/stack'
import { getValue, setValue } from './localstore'
import { send } from './request'

const teams = new Map<string, ShallowRef<TeamRecord | undefined>>()

/** What is known of the team on this device; every page of the team shares it. */
function known(teamId: string) {
  if (!teams.has(teamId)) teams.set(teamId, shallowRef(getValue<TeamRecord>(teamId, 'teamInfo')))
  return teams.get(teamId)!
}

/**
 * The team of this page with the signed-in member in it: at once as the device knows it, then as the server
 * does. A team that is over, or that the person has left, leads to the home.
 */
export function useTeam() {
  const { query, path } = usePage()
  const teamId = query.teamId ?? ''
  const projectId = path.split('/')[1]!
  const record = known(teamId)

  async function reload() {
    const { obj } = (await send(`/${projectId}/team/getInfo`, { teamId })) as { obj: TeamRecord }
    if (obj.ifValue === 'N') {
      await tell('团队已解散或你已不是团队成员', { confirmButtonText: '另选团队' })
      return relaunch(homePath)
    }
    record.value = obj
    setValue(teamId, 'teamInfo', obj)
  }
  const loaded = reload()
  onReturn(reload)

  const isAdministrator = computed(() => record.value?.ifAdmin === 'Y')
  const isSupervisor = computed(() => isAdministrator.value || record.value?.role === '主管')
  return reactive({
    teamId,
    projectId,
    /** Empty until it is known. */
    team: computed(() => record.value ?? ({} as Partial<TeamRecord>)),
    isAdministrator,
    /** "管理员" or "主管". */
    isSupervisor,
    has: (privilege?: Privilege) =>
      !privilege ||
      (privilege === 'supervisor' ? isSupervisor.value : !!record.value?.permitActs.includes(privilege.permit)),
    /** Ends when the server has answered for the first time. */
    loaded,
    reload,
  })
}
