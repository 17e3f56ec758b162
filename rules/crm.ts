/** How far a sale has come. Each of a team's own statuses stands for one of them. */
export const salesStages = [
  '阶段一',
  '阶段二',
  '阶段三',
  '阶段四',
  '阶段五',
  '结束-成单',
  '结束-输单',
  '结束-无效',
] as const
