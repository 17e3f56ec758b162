/*
 * Tests the calendar rules for periods, lists of days, formatting and the checks of typed dates.
 * Nearly all tests pass the current day as an argument, so their results don't depend on when they
 * run. Only the test about midnight replaces the clock.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  datesBetween,
  formatDate,
  isDate,
  isDateTime,
  monthEnd,
  monthStart,
  period,
  shortDate,
  shortTime,
  type PeriodName,
  today,
  weekdayName,
} from './dates'

// Without this, tests after the one with fake timers would still see its frozen time.
afterEach(() => vi.useRealTimers())

// 2024-03-10 is a Sunday, so its week began six days earlier. For 上月 on 31 March, the month is
// counted back from 1 March, as February has no 31st.
test.each<[PeriodName, string, string, string]>([
  ['不限', '2024-03-05', '', ''],
  ['今日', '2024-03-05', '2024-03-05', '2024-03-05'],
  ['昨日', '2024-01-01', '2023-12-31', '2023-12-31'],
  ['本周', '2024-03-04', '2024-03-04', '2024-03-10'],
  ['本周', '2024-03-10', '2024-03-04', '2024-03-10'],
  ['上周', '2024-03-10', '2024-02-26', '2024-03-03'],
  ['本月', '2024-02-29', '2024-02-01', '2024-02-29'],
  ['上月', '2024-01-31', '2023-12-01', '2023-12-31'],
  ['上月', '2024-03-31', '2024-02-01', '2024-02-29'],
  ['本年', '2024-03-05', '2024-01-01', '2024-12-31'],
  ['去年', '2024-03-05', '2023-01-01', '2023-12-31'],
])('%s on %s is %s to %s', (name, day, startDate, endDate) => {
  expect(period(name, day)).toEqual({ name, startDate, endDate })
})

test('periods change at midnight, without a restart', () => {
  // Months count from 0 here, so 11 is December. The time is local, as in `today`.
  vi.useFakeTimers({ now: new Date(2024, 11, 31, 23, 59, 59) })
  expect(period('今日').endDate).toBe('2024-12-31')
  vi.advanceTimersByTime(1000)
  expect(today()).toBe('2025-01-01')
  expect(period('本年').startDate).toBe('2025-01-01')
})

test('offsets in months also work across years', () => {
  expect([monthStart(-3, '2024-01-31'), monthEnd(13, '2024-01-31')]).toEqual(['2023-10-01', '2025-02-28'])
})

// For the reversed range the difference is -2 days, which gives a length of -1; `Array.from`
// treats that as 0.
test.each([
  ['2024-02-28', '2024-03-01', ['2024-02-28', '2024-02-29', '2024-03-01']],
  ['2024-03-01', '2024-02-28', []],
  ['9999-12-30', '9999-12-31', ['9999-12-30', '9999-12-31']],
])('lists the days from %s to %s', (startDate, endDate, dates) => {
  expect(datesBetween(startDate, endDate)).toEqual(dates)
})

test('dates with slashes or with a time are formatted by the pattern', () => {
  expect(formatDate('2024/3/5')).toBe('2024-03-05')
  expect(formatDate('2024-03-05 09:07', 'M月D日 HH:mm')).toBe('3月5日 09:07')
  expect([formatDate(''), formatDate(undefined), formatDate('soon')]).toEqual(['', '', ''])
  expect(weekdayName('2024-03-05 09:07:02')).toBe('周二')
})

// The second argument stands for today; only its year is compared.
test('short dates have the year unless it is the current one', () => {
  expect([shortDate('2024-03-05', '2024-12-31'), shortTime('2024-03-05 09:07:02', '2024-12-31')]).toEqual([
    '3月5日',
    '03-05 09:07',
  ])
  expect([shortDate('2024-12-31', '2025-01-01'), shortTime('2024-12-31 09:07:02', '2025-01-01')]).toEqual([
    '2024年12月31日',
    '2024-12-31 09:07',
  ])
})

// 30 February rolls over to 1 March when parsed, so formatting it doesn't return the same text.
test.each([
  ['2024-02-29', true],
  ['2024-02-30', false],
  ['2023-02-29', false],
  ['2024-2-9', false],
  ['2024-02-29 10:00', false],
  ['', false],
  ['Invalid Date', false],
])('"%s" is a date: %s', (text, yes) => expect(isDate(text)).toBe(yes))

// 24:00 likewise becomes 00:00 of the next day and no longer matches.
test.each([
  ['2024-02-29 23:59', true],
  ['2024-02-29 23:59:59', true],
  ['2024-02-30 10:00', false],
  ['2024-02-29 24:00', false],
  ['2024-02-29', false],
  ['', false],
  ['Invalid Date', false],
])('"%s" is a date with time: %s', (text, yes) => expect(isDateTime(text)).toBe(yes))
