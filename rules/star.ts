/** Periods for which the ranking by flowers is offered. */
export const rankedPeriods = ['本月', '上月', '本年', '累计'] as const
export type RankedPeriod = (typeof rankedPeriods)[number]
