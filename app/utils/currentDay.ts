import { ref, watch, type Ref } from 'vue'
import { now, period, periodNames, today } from '@/rules/dates'
import type { Period } from '../components/filters/filters'

/** The day that open pages show. After midnight, it changes as soon as a refresh succeeds; see refreshOnResume.ts. */
export const currentDay = ref(today())

/** The device's time, updated every few seconds. It stands still while a sheet or dialog is open. */
export const currentTime = ref(now())

/**
 * Lets a page that stays open go on to the next day, month or year ("2024-03-07", "2024-03" or "2024", whichever the
 * value is), unless the person has chosen another.
 */
export function followToday(shown: Ref<string>) {
  watch(currentDay, (day, before) => {
    const { length } = shown.value
    if (shown.value === before.slice(0, length)) shown.value = day.slice(0, length)
  })
  return shown
}

/**
 * Like `followToday`, for named periods: "本月" moves on to its new dates; "上月" keeps its dates and drops the name, which
 * now means other ones.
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
