/** "已归还" is the last status of goods that were borrowed, "已出库" that of goods taken for good. */
export const lendStatuses = ['待审批', '已拒绝', '待出库', '待归还', '已出库', '已归还'] as const
export type LendStatus = (typeof lendStatuses)[number]

export type LendAction = 'delete' | 'approve' | 'lend' | 'return' | 'edit'

interface Viewer {
  isAdministrator: boolean
  /** True for the administrator too. */
  isSupervisor: boolean
  isApplicant: boolean
}

/** Returns what a person may do with a request to borrow goods, depending on its status. */
export function lendActions(status: LendStatus, { isAdministrator, isSupervisor, isApplicant }: Viewer): LendAction[] {
  switch (status) {
    case '待审批':
    case '已拒绝':
      return isSupervisor ? ['delete', 'approve', 'edit'] : isApplicant ? ['delete', 'edit'] : []
    case '待出库':
      return isSupervisor ? ['delete', 'lend', 'edit'] : []
    case '待归还':
      return isSupervisor ? ['delete', 'return'] : []
    case '已出库':
    case '已归还':
      return isAdministrator ? ['delete'] : []
  }
}
