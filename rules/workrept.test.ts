/*
 * Checks how the name and the last day of a report's period follow from a day, and how names lead
 * back to periods. The lists of periods are compared by their short names, and every test passes
 * its own day, so that results don't depend on today's date.
 */
import { expect, it } from 'vitest'
import {
  isOpenForEditing,
  parseReportPeriod,
  periodsIn,
  reportPeriod,
  shortPeriodName,
  type ReportType,
} from './workrept'

it.each<[ReportType, string, string, string]>([
  ['日报', '2025-01-01', '2025年1月1日', '2025-01-01'],
  ['周报', '2025-01-01', '2024年12月30日至2025年1月5日', '2025-01-05'],
  // Sunday ends the week.
  ['周报', '2024-03-10', '2024年3月4日至2024年3月10日', '2024-03-10'],
  ['月报', '2024-02-01', '2024年2月', '2024-02-29'],
  ['年报', '2025-06-30', '2025年中', '2025-06-30'],
  ['年报', '2025-07-01', '2025年末', '2025-12-31'],
])('%s of %s covers %s, until %s', (type, day, reptDate, endDate) => {
  expect(reportPeriod(type, day)).toEqual({ reptDate, endDate })
  // Of a week's name, parsing uses just the first date and derives the week from it again.
  expect(parseReportPeriod(type, reptDate)).toEqual({ reptDate, endDate })
})

// A name is valid only if the period derived from it has exactly the same name. 30 February rolls
// over into March, and the week of 1 January 2025 begins on 30 December.
it.each<[ReportType, string]>([
  ['日报', '2025年2月30日'],
  ['日报', '2025年02月03日'],
  ['周报', '2025年1月1日至2025年1月7日'],
  ['月报', '2025年13月'],
  ['月报', '2025年中'],
  ['年报', '2025年'],
  ['年报', ''],
])('%s has no period %s', (type, reptDate) => expect(parseReportPeriod(type, reptDate)).toBeUndefined())

it('lists periods that have begun, the latest first', () => {
  const named = (type: ReportType, listed: string, day: string) =>
    periodsIn(type, listed, day).map(({ reptDate }) => shortPeriodName(type, reptDate, listed))
  expect(named('日报', '2024年2月', '2024-02-03')).toEqual(['3日', '2日', '1日'])
  expect(named('日报', '2024年2月', '2024-05-01')).toHaveLength(29)
  // The month begins after the given day, so nothing is listed.
  expect(named('日报', '2024年3月', '2024-02-03')).toEqual([])
  expect(named('月报', '2024年', '2024-02-03')).toEqual(['2月', '1月'])
  expect(named('年报', '2024年', '2024-07-01')).toEqual(['2024年末', '2024年中'])
  // The week around New Year is listed once, under the year of its Sunday.
  expect(named('周报', '2023年', '2024-05-01').at(-1)).toBe('2022年12月26日至1月1日')
  expect(named('周报', '2024年', '2024-01-09')).toEqual(['1月8日至1月14日', '1月1日至1月7日'])
  expect(named('周报', '2022年', '2024-05-01')[0]).toBe('12月19日至12月25日')
  // The current week is listed under the current year, where people look for it.
  expect(named('周报', '2022年', '2022-12-28')[0]).toBe('12月26日至2023年1月1日')
  // On this Sunday the current year is 2023, so 2022 ends with the week before.
  expect(named('周报', '2022年', '2023-01-01')[0]).toBe('12月19日至12月25日')
})

// The last day counts: with one day more, 15 May is still open. -1 removes the limit.
it.each([
  [0, '2023-05-14', true],
  [0, '2023-05-15', false],
  [1, '2023-05-15', true],
  [1, '2023-05-16', false],
  [-1, '2033-05-16', true],
])('with %i days more, a period until 2023-05-14 may be edited on %s: %s', (days, day, isOpen) =>
  expect(isOpenForEditing('2023-05-14', days, day)).toBe(isOpen),
)
