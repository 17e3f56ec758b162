import { watch } from 'vue'
import { useFrame } from '@/app/shell/page'
import { currentPage, refreshQuietly } from '@/app/shell/stack'
import { currentTime } from '@/app/utils/currentDay'
import { request } from '@/app/utils/request'
import { today } from '@/rules/dates'
import { capital, type Slot } from './clocks'

/** Loads one of today's clock times of the signed-in member, with what the team requires for it. */
export async function loadToday(teamId: string, { way, pair }: Slot) {
  const name = `${capital[way]}${pair}` as const
  const { obj } = await request(`/attend/rec/getToday${name}`, { teamId })
  const { pointType, wifiSSID, ...fields } = obj
  const of = fields as Record<string, string | number | undefined>
  const text = (field: string) => String(of[field] ?? '')
  return {
    day: today(),
    pointType,
    wifiSSID,
    isDone: of[`ifAttend${name}`] === 'Y',
    time: text(`my${capital[way]}Time${pair}`),
    /** The required time; "无" if the member may clock at any time. */
    due: text(`${way}Time${pair}`),
    status: text(`${way}Status${pair}`),
    diff: text(`${way}Diff${pair}`),
  }
}

/**
 * Refreshes a page that stays in sight every ten minutes. The team's working day ends hours after midnight, and only the
 * server knows when: yesterday's clocks would otherwise stay on the page all morning.
 */
export function followWorkingDay(clocks: { readonly isLoading: boolean }) {
  const { page } = useFrame()
  watch(
    () => currentTime.value.slice(0, '2024-03-07 09:3'.length),
    // Coming back to the page has already refreshed it if the clocks are loading.
    () => currentPage() === page && !clocks.isLoading && refreshQuietly().catch(() => undefined),
  )
}
