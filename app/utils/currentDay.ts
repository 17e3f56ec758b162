import { ref, watch, type Ref } from 'vue'
import { now, period, periodNames, today } from '@/rules/dates'
import type { Period } from '../components/filters/filters'

/** The day that open pages show. A new one begins for them once the server can be asked what it holds. */
export const currentDay = ref(today())

/** The device's time, read every few seconds. Beneath a sheet or dialog it stands still: nothing changes there. */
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

/** The same for "本月" and the like. What is over keeps its days, and loses the name that is another's now. */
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
