import { computed } from 'vue'
import { whileBusy } from '@/app/shell/busy'
import { tell } from '@/app/shell/dialogs'
import { changePart } from '@/app/utils/changePart'
import { request } from '@/app/utils/request'
import { clockingSettings, type Team } from '../clocks'

/** The team's clocking points: networks and places. Saving one list also switches the team to that way of clocking. */
export function usePoints(team: Team) {
  const { teamId } = team
  const networks = computed(() => clockingSettings(team).wifiSSID?.split(',').filter(Boolean) ?? [])
  const places = computed(() => team.team.gpsList ?? [])
  const change = (busyText: string, send: () => Promise<unknown>) =>
    whileBusy(busyText, async () => {
      await changePart(() => [clockingSettings(team).pointType, networks.value, places.value], send)
      await team.reload()
    })
  return {
    networks,
    places,
    saveNetworks: (names: string[], busyText = '保存中...') =>
      change(busyText, () => request('/attend/team/updateWifi', { teamId, wifiSSID: names.join() })),
    savePlaces: (gpsList: GpsPoint[], busyText = '保存中...') =>
      change(busyText, () => request('/attend/team/updateMultiGPS', { teamId, gpsList })),
    clockAnywhere: () => change('设置中...', () => request('/attend/team/updatePointTypeToNone', { teamId })),
  }
}
export type GpsPoint = NonNullable<Team['team']['gpsList']>[number]

/**
 * Returns the clocking points without one of them. The last one must stay, or nobody could clock in any more: in that
 * case, says so and returns undefined.
 */
export function withoutPointUnlessLast<Point>(points: readonly Point[], index: number, kind: 'WIFI' | 'GPS') {
  if (points.length > 1) return points.toSpliced(index, 1)
  tell(`至少需要保留一个${kind}打卡点`)
}
