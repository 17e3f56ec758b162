import { ref, watch, type Ref } from 'vue'
import { now, period, periodNames, today } from '@/rules/dates'
import type { Period } from '../components/filters/filters'

/**
 * Today's date, as open pages show it. After midnight, it changes as soon as a refresh succeeds; see
 * refreshOnResume.ts.
 */
export const currentDay = ref(today())

/**
 * The device's date and time, such as "2024-03-07 09:30:00", updated every few seconds. While a sheet or dialog is
 * open, the value stays the same, so that nothing refreshes behind it.
 */
export const currentTime = ref(now())

/**
 * Moves `shown` on to the new day, month or year if the page stays open, unless the person has chosen another one. The
 * value can be a day ("2024-03-07"), a month ("2024-03") or a year ("2024").
 */
export function followToday(shown: Ref<string>) {
  watch(currentDay, (day, before) => {
    const { length } = shown.value
    if (shown.value === before.slice(0, length)) shown.value = day.slice(0, length)
  })
  return shown
}

/**
 * Like `followToday`, for named periods. When a new month begins, "本月" (this month) gets the new dates. "上月" (last
 * month) keeps its dates but loses its name, which now means another month.
 */
export function followNamedPeriod(shown: Ref<Partial<Period>>) {
  watch(currentDay, (day, before) => {
    const { selName, startDate, endDate = '' } = shown.value
    const name = periodNames.find((name) => name === selName)
    if (!name) return
    const { name: _, ...dates } = period(name, day)
    if (dates.startDate === startDate && dates.endDate === endDate) return
    shown.value = { ...shown.value, ...(endDate >= before ? dates : { selName: '' }) }
  })
}
