import { computed, reactive, shallowRef, toRaw, type ShallowRef } from 'vue'
import type { TeamRecord } from '@/server/domain/teamRecord'
import type { Privilege } from '@/products'
import { onPullDown, onReturn, useFrame, usePage } from '../shell/page'
import { leaveTeam, usualFarewell } from '../shell/failures'
import { stack, type StackedPage } from '../shell/stack'
import { useRequestState } from './requestState'
import { forget, getValue, setValue } from './localstore'
import { HandledError, request, type ReplyOf } from './request'
import { getUserId } from './session'

const teams = new Map<string, ShallowRef<TeamRecord | undefined>>()

/** What is known of the team on this device; every page of the team shares it. */
export function cachedTeam(teamId: string) {
  const key = `${getUserId()}.${teamId}`
  if (!teams.has(key)) teams.set(key, shallowRef(getValue<TeamRecord>(teamId, 'teamInfo')))
  return teams.get(key)!
}

/**
 * Notes the visit; the record shown is the first that the page's address names beside the team. Picking something
 * for another page is none.
 */
export function logVisit(page: string, { teamId, ...query }: Readonly<Record<string, string>>) {
  if (page.endsWith('/pick')) return
  const recId = Object.entries(query).find(([key]) => key !== 'projectId' && /Id$/.test(key))?.[1]
  request('/center/userAccessLog/create', { teamId, recId, page }, { silent: true }).catch(() => undefined)
}

/** The product of a page's team. Pages that all products open are told it. */
export const productOf = ({ path, query }: Pick<StackedPage, 'path' | 'query'>) =>
  path.startsWith('/office/') ? query.projectId! : path.split('/')[1]!

/**
 * The team of this page with the signed-in member in it: at once as the device knows it, then as the server
 * does. A team that is over, or that the person has left, leads to the home, unless `mayStay` says that the page is
 * for others, too.
 */
export function useTeam(farewell = usualFarewell, mayStay = async () => false) {
  const { query, path } = usePage()
  const { page } = useFrame()
  page.farewell = farewell
  const teamId = query.teamId ?? ''
  const projectId = productOf({ path, query })
  const record = cachedTeam(teamId)

  const keep = (fields: Partial<TeamRecord>) => {
    record.value = { ...record.value, ...fields } as TeamRecord
    setValue(teamId, 'teamInfo', record.value)
  }

  const { state, ask } = useRequestState({
    isAround: true,
    get isReady(): boolean {
      return !!record.value
    },
  })
  const reload = () => ask(() => request(`/${projectId}/team/getInfo`, { teamId }), take)

  async function take({ obj }: ReplyOf<`/${string}/team/getInfo`>) {
    if (obj.ifValue === 'Y') {
      // The home then shows the company of this team.
      setValue('ALL', 'chosenCompany', obj.coId ?? '')
      return keep(obj)
    }
    record.value = undefined
    forget(teamId)
    if (await mayStay().catch(() => false)) return
    // Other requests of the page may have led away already.
    if (stack.includes(page)) leaveTeam()
    throw new HandledError('noTeam')
  }
  void reload()
  onReturn(reload)
  onPullDown(reload)
  logVisit(path, query)

  const isAdministrator = computed(() => record.value?.ifAdmin === 'Y')
  const isSupervisor = computed(() => isAdministrator.value || record.value?.role === '主管')
  const setting = (name: string) => String((record.value as Record<string, unknown> | undefined)?.[name] ?? '')
  return reactive({
    teamId,
    projectId,
    /** Empty until it is known. */
    team: computed(() => record.value ?? ({} as Partial<TeamRecord>)),
    /** The team's name; until it is known, the title with which the page was opened, or else this one. */
    nameOr: (title: string) => record.value?.teamName ?? (page.title || title),
    /** For `LoadState`, on pages that show little else. */
    isReady: computed(() => !!record.value),
    hasFailed: computed(() => state.hasFailed),
    retry: reload,
    isAdministrator,
    /** "管理员" or "主管". */
    isSupervisor,
    has: (privilege: Privilege = 'member') => {
      if (privilege === 'member') return true
      if (privilege === 'supervisor') return isSupervisor.value
      return !!record.value?.permitActs.includes(privilege.permit)
    },
    /** Whether a switch of the team's product is on. */
    isOn: (flag: string) => setting(flag) === 'Y',
    /** What the team has chosen for its product, such as its word for customers; "" until it is known. */
    setting,
    /** Ends when the server has answered, and asks it once more where it hasn't. */
    whenLoaded: () => (toRaw(state).hasFailed ? reload() : toRaw(state).answer),
    reload,
    /** Takes over what the server has just changed in the team. */
    keep,
  })
}
