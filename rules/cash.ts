import { previousDay, today } from './dates'
import { round, subtract, sum } from './decimals'
import type { Money } from './money'

/**
 * Whether a member may change or delete a cash record. The administrator may change all records; operators ("操作员")
 * only their own, and only those of today and yesterday.
 */
export function mayChangeCashRecord(
  member: { role?: string; userId?: string },
  record: { recDate: string; creatorId: string },
  day = today(),
) {
  if (member.role === '管理员') return true
  const isRecent = [day, previousDay(day)].includes(record.recDate)
  return member.role === '操作员' && isRecent && record.creatorId === member.userId
}

export const mayAddCashRecords = (role?: string) => role === '管理员' || role === '操作员'

/**
 * Merges all rows beyond the tenth into one, "其他". Its amount is the total less the first ten. The rows must be
 * sorted already, the largest first.
 */
export function topTenAndOthers<Row extends { typeName: string; amount: Money }>(
  sortedRows: readonly Row[],
  total: Money,
) {
  if (sortedRows.length <= 10) return sortedRows
  const largest = sortedRows.slice(0, 10)
  const rest = round(subtract(total, sum(largest.map(({ amount }) => amount))), 2)
  return [...largest, { typeName: '其他', amount: rest }]
}
