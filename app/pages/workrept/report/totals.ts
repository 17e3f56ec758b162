import type { ObjOf } from '@/app/utils/request'

/** How many reports there are, in all and for each period. */
export function reportTotalsRow({ columnList, list }: ObjOf<'/workrept/report/getList'>) {
  const count = (column: string) => String(list.filter((row) => row[column] === 'Y').length)
  const periods = Object.fromEntries(columnList.slice(2).map((column) => [column, count(column)]))
  return { ...periods, 姓名: '报告数量', 合计: list.reduce((sum, row) => sum + row.合计, 0) }
}
