/*
 * Sends texts through `toWheels` and back through `fromWheels`, with fixed clocks because the
 * fallback depends on the current time.
 */
import { expect, it } from 'vitest'
import { fromWheels, toWheels, type DateUnit } from './dateWheels'

const now = new Date('2024-02-29T09:41:00')

// Any minute except 00 becomes 30, so 08:17:20 opens on 08:30. Impossible days and other words
// fall back to `now`.
it.each<[DateUnit, text: string, opensOn: string]>([
  ['year', '2023', '2023'],
  ['month', '2023-11', '2023-11'],
  ['day', '2023-11-05', '2023-11-05'],
  ['minute', '2023-11-05 08:30', '2023-11-05 08:30'],
  ['minute', '2023-11-05 08:17:20', '2023-11-05 08:30'],
  ['minute', '2023-11-05 00:00', '2023-11-05 00:00'],
  ['day', '', '2024-02-29'],
  ['month', '', '2024-02'],
  ['minute', '', '2024-02-29 10:00'],
  ['day', '2023-02-30', '2024-02-29'],
  ['day', '不限', '2024-02-29'],
])('wheels for a %s that open with "%s" show %s', (unit, text, opensOn) => {
  expect(fromWheels(toWheels(text, unit, now))).toBe(opensOn)
})

// The hour is added before rounding down: 22:59 becomes 23:59, then 23:00.
it.each([
  ['2024-02-29T22:59', '2024-02-29 23:00'],
  ['2024-02-29T23:00', '2024-03-01 00:00'],
])('at %s, wheels without a value show the next full hour, %s', (now, offered) => {
  expect(fromWheels(toWheels('', 'minute', new Date(now)))).toBe(offered)
})

// Adding an hour here too would show 1 March.
it('wheels without a value show today, even shortly before midnight', () => {
  expect(fromWheels(toWheels('', 'day', new Date('2024-02-29T23:30')))).toBe('2024-02-29')
})
