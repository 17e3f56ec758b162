import { computed, reactive, shallowRef, toRaw, type ShallowRef } from 'vue'
import type { TeamRecord } from '@/server/domain/teamRecord'
import type { Privilege } from '@/products'
import { HandledError } from '../shell/handledError'
import { onPullDown, onReturn, useFrame, usePage } from '../shell/page'
import { leaveTeamPages, noLongerMemberNotice } from '../shell/failures'
import { stack } from '../shell/stack'
import type { StackedPage } from '../shell/stackedPage'
import { useRequestState } from './requestState'
import { deleteStoredValues, getValue, setValue } from './localstore'
import { request, type ReplyOf } from './request'
import { getUserId } from './session'

const teams = new Map<string, ShallowRef<TeamRecord | undefined>>()

/** The team's record as this device last loaded it. All pages of the team share the ref. */
export function cachedTeam(teamId: string) {
  const key = `${getUserId()}.${teamId}`
  if (!teams.has(key)) teams.set(key, shallowRef(getValue<TeamRecord>(teamId, 'teamInfo')))
  return teams.get(key)!
}

/** Logs a visit to a page, with the first record id in its query. Visits to pickers aren't logged. */
export function logVisit(page: string, { teamId, ...query }: Readonly<Record<string, string>>) {
  if (page.endsWith('/pick')) return
  const recId = Object.entries(query).find(([key]) => key !== 'projectId' && /Id$/.test(key))?.[1]
  request('/center/userAccessLog/create', { teamId, recId, page }, { silent: true }).catch(() => undefined)
}

/** Returns the product that a page belongs to. Pages under /office/ serve all products and have it in their query. */
export const productOfPage = ({ path, query }: Pick<StackedPage, 'path' | 'query'>) =>
  path.startsWith('/office/') ? query.projectId! : path.split('/')[1]!

/**
 * The team of this page, with the signed-in member's rights: first as stored on the device, then from the server. If
 * the person is no longer in the team, opens the home page, unless `mayStay` returns true.
 */
export function useTeam(notMemberNotice = noLongerMemberNotice, mayStay = async () => false) {
  const { query, path } = usePage()
  const { page } = useFrame()
  page.notMemberNotice = notMemberNotice
  const teamId = query.teamId ?? ''
  const projectId = productOfPage({ path, query })
  const record = cachedTeam(teamId)

  const keep = (fields: Partial<TeamRecord>) => {
    record.value = { ...record.value, ...fields } as TeamRecord
    setValue(teamId, 'teamInfo', record.value)
  }

  const { state, ask } = useRequestState({
    isBesideRecord: true,
    get isReady(): boolean {
      return !!record.value
    },
  })
  const reload = () => ask(() => request(`/${projectId}/team/getInfo`, { teamId }), take)

  async function take({ obj }: ReplyOf<`/${string}/team/getInfo`>) {
    if (obj.ifValue === 'Y') {
      // When the home page opens next, it shows the company that this team belongs to.
      setValue('ALL', 'chosenCompany', obj.coId ?? '')
      return keep(obj)
    }
    record.value = undefined
    deleteStoredValues(teamId)
    if (await mayStay().catch(() => false)) return
    // Another request may have closed this page already.
    if (stack.includes(page)) leaveTeamPages()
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
    /** An empty object until the team has loaded. */
    team: computed(() => record.value ?? ({} as Partial<TeamRecord>)),
    /** The team's name. Until it has loaded: the title with which the page was opened, or else `title`. */
    nameOr: (title: string) => record.value?.teamName ?? (page.title || title),
    /** With `isReady` and `hasFailed`, pages can pass the team to `LoadState`, which shows whether it has loaded. */
    isReady: computed(() => !!record.value),
    hasFailed: computed(() => state.hasFailed),
    isAdministrator,
    /** Whether the member's role is "管理员" or "主管". */
    isSupervisor,
    has: (privilege: Privilege = 'member') => {
      if (privilege === 'member') return true
      if (privilege === 'supervisor') return isSupervisor.value
      return !!record.value?.permitActs.includes(privilege.permit)
    },
    /** Whether this yes-no setting of the team is on. */
    isOn: (flag: string) => setting(flag) === 'Y',
    /** Returns a setting of the team, such as its word for customers; "" until the team has loaded. */
    setting,
    /** Resolves when the team has loaded. If loading has failed, tries again. */
    whenLoaded: () => (toRaw(state).hasFailed ? reload() : toRaw(state).answer),
    reload,
    /** Updates fields of the team on this device, after the server has changed them. */
    keep,
  })
}
