/** Periods for which members can be ranked by the flowers that colleagues gave them. */
export const rankedPeriods = ['本月', '上月', '本年', '累计'] as const
export type RankedPeriod = (typeof rankedPeriods)[number]
