/*
 * Checks that sample times of today stay between midnight and now, in order and distinct, whatever
 * the hour of the first start, and that times of yesterday are left as planned.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { addDays, now, today } from '../../../rules/dates'
import { workingTime } from './dates'

afterEach(() => void vi.useRealTimers())

test.each([
  ['at midnight', '2029-01-01 00:00:20'],
  ['before the shop opens', '2028-12-31 05:40:00'],
  ['early on a Monday', '2029-01-01 07:10:00'],
  ['in the afternoon', '2028-02-29 15:30:00'],
  ['at night', '2028-02-29 23:59:00'],
])('if the server first starts %s, records of today are in the past and in their order', (_, start) => {
  // With the T and no zone, the start is read as local time.
  vi.useFakeTimers({ now: new Date(start.replace(' ', 'T')), toFake: ['Date'] })
  const times = ['06:45', '11:40', '15:20', '18:59']
  const written = times.map((time) => workingTime(today(), time))
  // The fixed format sorts as text in order of time; the set would expose duplicates.
  expect(written).toEqual([...new Set(written)].sort())
  expect(written[0]! >= `${today()} 00:00:00`).toBe(true)
  expect(written.at(-1)! <= now()).toBe(true)

  const yesterday = addDays(today(), -1)
  expect(times.map((time) => workingTime(yesterday, time))).toEqual(times.map((time) => `${yesterday} ${time}:00`))
})
