import { watch } from 'vue'
import { useFrame } from '@/app/shell/page'
import { currentPage, refreshQuietly } from '@/app/shell/stack'
import { currentTime } from '@/app/utils/currentDay'
import { request } from '@/app/utils/request'
import { momentInWorkingDay, requiredClockings, type WorkingHours } from '@/rules/attend'
import { now, today } from '@/rules/dates'
import { capitalizedInOut, clockingSettings, type ClockSlot, type Team } from './clocks'

/**
 * Loads one of today's clock-ins or clock-outs of the signed-in member: whether and when it was done, and the time and
 * place that the team requires.
 */
export async function loadTodaysClock(teamId: string, { way, pair }: ClockSlot) {
  const name = `${capitalizedInOut[way]}${pair}` as const
  const { obj } = await request(`/attend/rec/getToday${name}`, { teamId })
  const { pointType, wifiSSID, ...fields } = obj
  const of = fields as Record<string, string | number | undefined>
  const text = (field: string) => String(of[field] ?? '')
  return {
    day: today(),
    pointType,
    wifiSSID,
    isDone: of[`ifAttend${name}`] === 'Y',
    time: text(`my${capitalizedInOut[way]}Time${pair}`),
    /** The required time; "无" if the member may clock at any time. */
    due: text(`${way}Time${pair}`),
    status: text(`${way}Status${pair}`),
    diff: text(`${way}Diff${pair}`),
  }
}

/** The team's current working day, which may end hours after midnight. */
export function workingDay(team: Team) {
  const slots = requiredClockings(clockingSettings(team) as WorkingHours)
  // There are no slots until the team has loaded.
  return slots.length ? momentInWorkingDay(slots, now()).day : today()
}

/**
 * Refreshes the page every ten minutes while it is on top. The team's working day ends hours after midnight: without
 * this, the page would show yesterday's clock times all morning.
 */
export function useTenMinuteRefresh(clocks: { readonly isLoading: boolean }) {
  const { page } = useFrame()
  watch(
    () => currentTime.value.slice(0, '2024-03-07 09:3'.length),
    // No refresh while the clock times are being loaded, for example because people have just come back to the app.
    () => currentPage() === page && !clocks.isLoading && refreshQuietly().catch(() => undefined),
  )
}
