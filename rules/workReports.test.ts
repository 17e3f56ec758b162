/*
 * Checks the names of periods at their edges: a week may span two years, and the second half-year
 * begins on 1 July.
 */
import { expect, it } from 'vitest'
import { reportPeriod, type ReportType } from './workReports'

it.each<[ReportType, string, string]>([
  ['日报', '2025-01-01', '2025年1月1日'],
  ['周报', '2025-01-01', '2024年12月30日至2025年1月5日'],
  // Sunday ends the week.
  ['周报', '2024-03-10', '2024年3月4日至2024年3月10日'],
  ['月报', '2025-01-31', '2025年1月'],
  ['年报', '2025-06-30', '2025年中'],
  ['年报', '2025-07-01', '2025年末'],
])('%s of %s covers %s', (type, day, covered) => expect(reportPeriod(type, day)).toBe(covered))
